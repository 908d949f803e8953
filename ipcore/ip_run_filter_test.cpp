/*
 * Runs the word-wise run filter beside a pixel-wise one on random bordered images and compares
 * whole buffers, margins included. Each selection is tried with a separate destination and in
 * place, and calls with unusable rows must leave the image alone.
 */
#include "ipcore/ip_run_filter.h"

#include <gtest/gtest.h>

#include <climits>
#include <utility>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// Finds each run's end before flipping it and goes on from there, so a flipped pixel is never read
// again as part of a later run.
void FilterByPixel(PackedImage& image, int y, const IpRunSelection& selection) {
  const auto get = [&](int x) { return image.Get(x, y) != 0; };
  for (int first = 0, end; first < image.width; first = end) {
    const bool colour = get(first);
    for (end = first; end < image.width && get(end) == colour; ++end) {
    }
    const bool goes_on = (first == 0 || end == image.width) && colour == selection.outside_ink;
    // INT_MAX stands for a run without end, which exceeds the upper limit of 3 used by the test.
    const int length = goes_on ? INT_MAX : end - first;
    const bool in_range = length >= selection.least && length <= selection.greatest;
    if (colour != selection.ink || in_range != selection.in_range) continue;
    for (int x = first; x < end; ++x) image.Set(x, y, !colour);
  }
}

TEST(IpRunFilter, AgreesWithFilteringByPixel) {
  IpContext context;
  IpContextInit(&context, {});
  for (const int width : {1, 3, 31, 32, 33, 64, 65, 150}) {
    for (const int percent : {0, 30, 85}) {
      PackedImage image = PackedImage::Random(width, 37, width + percent, percent, kIpMargin);
      // Each bit switches one setting, so all 16 combinations occur. Options 13, for example, is 1
      // + 4 + 8: black runs of 2 or 3 pixels, with white outside.
      for (int options = 0; options < 16; ++options) {
        const IpRunSelection selection{.ink = (options & 1) != 0,
                                       .outside_ink = (options & 2) != 0,
                                       .least = options & 4 ? 2 : 1,
                                       .greatest = 3,
                                       .in_range = (options & 8) != 0};
        PackedImage expected = image;
        for (int y = 0; y < image.height; ++y) FilterByPixel(expected, y, selection);
        // The separate destination starts without the source's pixels, so it only matches if the
        // filter copies unselected runs too.
        PackedImage apart(width, 37, kIpMargin), in_place = image;
        for (auto [to, from] : {std::pair(&apart, &image), std::pair(&in_place, &in_place)}) {
          EXPECT_EQ(IpEncodeRowRuns(&context, to->Rows(), from->Source(), image.FullWidth(),
                                    image.FullHeight(), selection),
                    kIpOk);
          // Whole buffers: the margins stay clear.
          ASSERT_EQ(to->words, expected.words) << width << " " << percent << " " << options;
        }
      }
    }
  }
}

TEST(IpRunFilter, RefusesWhatItCannotDo) {
  PackedImage image = PackedImage::Random(40, 3, 1, 50, kIpMargin);
  const PackedImage before = image;
  // The first call has source rows without an address, the second a width of 400 that the rows of
  // a 40-pixel image are too short for. The filter does not use its context, so null will do.
  EXPECT_EQ(IpEncodeRowRuns(nullptr, image.Rows(), {}, 104, 67, {}), kIpBadArgument);
  EXPECT_EQ(IpEncodeRowRuns(nullptr, image.Rows(), image.Source(), 400, 67, {}), kIpBadArgument);
  EXPECT_EQ(image.words, before.words);
}

}  // namespace
}  // namespace dorvane
