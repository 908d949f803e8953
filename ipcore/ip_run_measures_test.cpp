/*
 * Checks the run histograms and the bit count against plain counting by pixel. Lengths finds the
 * runs or pitches of one line of pixels and AddTo enters them into a histogram; the test feeds
 * them rows and columns cut from a random image and expects the same histograms as from the fast
 * functions. Another test adds up the bits of single pixels at four depths. The last one goes
 * through the refusals and makes sure that none of them changed the histogram.
 */
#include "ipcore/ip_run_measures.h"

#include <gtest/gtest.h>

#include <vector>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

IpSourceRows Rows(PackedImage& image) {
  return {image.Buffer(), image.stride};
}

// Lengths counted in one line of pixels that stands alone.
std::vector<int> Lengths(const std::vector<uint32_t>& line, const IpRunCounting& counting) {
  std::vector<int> lengths, starts;
  const int size = static_cast<int>(line.size());
  // 1 for black runs and for pitches, which go from black run to black run; 0 for white.
  const uint32_t colour = counting.measure != IpRunMeasure::kWhite;
  for (int first = 0, end; first < size; first = end) {
    // Leaves `end` one past the run, where the next one begins.
    for (end = first; end < size && line[end] == line[first]; ++end) {
    }
    if (line[first] != colour) continue;
    starts.push_back(first);
    const bool touches_edge = first == 0 || end == size;
    if (counting.measure != IpRunMeasure::kPitch && (!touches_edge || counting.edge_runs)) {
      lengths.push_back(end - first);
    }
  }
  for (size_t i = 1; i < starts.size() && counting.measure == IpRunMeasure::kPitch; ++i) {
    if (starts[i - 1] > 0) lengths.push_back(starts[i] - starts[i - 1]);
  }
  return lengths;
}

// With `overflow` the histogram must have at least one place, as the last one is written to.
void AddTo(std::vector<uint32_t>& histogram, const std::vector<int>& lengths,
           const IpRunCounting& counting) {
  for (const int length : lengths) {
    const uint32_t amount = counting.weighted ? length : 1;
    if (length < static_cast<int>(histogram.size())) {
      histogram[length] += amount;
    } else if (counting.overflow) {
      histogram.back() += amount;
    }
  }
}

TEST(IpRunMeasures, HistogramsAgreeWithCountingByPixel) {
  IpContext context;
  IpContextInit(&context, {});
  for (const int width : {1, 31, 32, 33, 64, 65, 200}) {
    for (const int percent : {15, 50, 92}) {
      PackedImage image = PackedImage::Random(width, 50, width + percent, percent);
      // The rectangle keeps clear of the image's top and bottom, and at most widths of its sides,
      // so that pixels wrongly read outside it can change the result. Width 200 gives columns 40
      // to 171. The row steps are 4, 3 and 1.
      const int x = width / 5, y = 3, w = width - x - width / 7, h = 44, step = percent % 4 + 1;
      // The upper part of `flags` is the measure, the lowest three bits are the switches: 13 is
      // black runs with edge runs and weighting.
      for (int flags = 0; flags < 24; ++flags) {
        const IpRunCounting counting{.measure = static_cast<IpRunMeasure>(flags / 8),
                                     .edge_runs = (flags & 4) != 0,
                                     .overflow = (flags & 2) != 0,
                                     .weighted = (flags & 1) != 0};
        if (counting.measure == IpRunMeasure::kPitch && counting.edge_runs) continue;
        // Six places are few enough for longer runs to test the overflow, and the 100 in each
        // shows whether counts are added or written over.
        std::vector<uint32_t> rows(6, 100), columns(6, 100), by_row = rows, by_column = columns;
        for (int line = y; line < y + h; line += step) {
          std::vector<uint32_t> pixels;
          for (int i = x; i < x + w; ++i) pixels.push_back(image.Get(i, line));
          AddTo(by_row, Lengths(pixels, counting), counting);
        }
        for (int column = x; column < x + w; ++column) {
          std::vector<uint32_t> pixels;
          for (int i = y; i < y + h; ++i) pixels.push_back(image.Get(column, i));
          AddTo(by_column, Lengths(pixels, counting), counting);
        }
        IpRunLengthHistogram(&context, Rows(image), x, y, w, h, step, counting, rows);
        IpColumnRunLengthHistogram(&context, Rows(image), x, y, w, h, counting, columns);
        ASSERT_EQ(rows, by_row) << width << " " << percent << " " << flags;
        ASSERT_EQ(columns, by_column) << width << " " << percent << " " << flags;
      }
    }
  }
}

TEST(IpRunMeasures, InkOfRectanglesAtEveryDepth) {
  for (const int depth : {1, 2, 4, 8}) {
    PackedImage image = PackedImage::Random(100, 6, depth, 50, 0, depth);
    for (const int x : {0, 1, 31, 32, 40}) {
      // The widths reach the different cases of the count. At depth 2, x = 31 and width 33 cover
      // bits 62 to 127: the end of word 1, all of word 2 and all of word 3. Width 0 must give 0.
      for (const int width : {0, 1, 24, 31, 33, 60}) {
        uint32_t expected = 0;
        for (int y = 2; y < 5; ++y) {
          for (int i = x; i < x + width; ++i) expected += std::popcount(image.Get(i, y));
        }
        EXPECT_EQ(IpCountBits(Rows(image), x, 2, width, 3, depth), expected)
            << depth << " " << x << " " << width;
      }
    }
  }
}

TEST(IpRunMeasures, RefusalsLeaveTheHistogramAlone) {
  IpContext context;
  IpContextInit(&context, {});
  PackedImage image = PackedImage::Random(40, 3, 1);
  std::vector<uint32_t> histogram(4, 9);
  // Makes the same call along rows and along columns, and expects one status from both.
  const auto both = [&](IpContext* with, IpSourceRows rows, int x, const IpRunCounting& counting) {
    const IpStatus status = IpRunLengthHistogram(with, rows, x, 0, 40, 3, 1, counting, histogram);
    EXPECT_EQ(IpColumnRunLengthHistogram(with, rows, x, 0, 40, 3, counting, histogram), status);
    return status;
  };
  const IpRunCounting pitch_with_edges{.measure = IpRunMeasure::kPitch, .edge_runs = true};
  // Two faults at once, to fix their order: the bad argument is reported before the missing
  // context.
  EXPECT_EQ(both(nullptr, Rows(image), 0, pitch_with_edges), kIpBadArgument);
  EXPECT_EQ(both(&context, Rows(image), 0, {.measure = static_cast<IpRunMeasure>(3)}),
            kIpBadArgument);
  EXPECT_EQ(both(&context, {}, 0, {}), kIpBadArgument);
  // From x = 32 the rectangle would end at pixel 72, in a third word, where 40 pixels need only
  // two.
  EXPECT_EQ(both(&context, Rows(image), 32, {}), kIpBadArgument);
  // The count along rows refuses a missing context too, although it allocates nothing itself.
  EXPECT_EQ(both(nullptr, Rows(image), 0, {}), kIpNoMemory);
  // A step of 0 would stay on the first row for ever.
  EXPECT_EQ(IpRunLengthHistogram(&context, Rows(image), 0, 0, 40, 3, 0, {}, histogram),
            kIpBadArgument);
  EXPECT_EQ(histogram, std::vector<uint32_t>(4, 9));
}

}  // namespace
}  // namespace dorvane
