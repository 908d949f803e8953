#include "ipcore/ip_run_filter.h"

#include <gtest/gtest.h>

#include <climits>
#include <tuple>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

IpRows Rows(PackedImage& image) {
  return {image.Buffer(), image.stride};
}
IpSourceRows Source(PackedImage& image) {
  return {image.Buffer(), image.stride};
}

// One row or column of `count` pixels, from (x, y) on in steps of (dx, dy).
void FilterByPixel(PackedImage& image, int x, int y, int dx, int dy, int count,
                   const IpRunSelection& selection) {
  const auto get = [&](int i) { return image.Get(x + i * dx, y + i * dy) != 0; };
  for (int first = 0, end; first < count; first = end) {
    const bool colour = get(first);
    for (end = first; end < count && get(end) == colour; ++end) {
    }
    const bool goes_on = (first == 0 || end == count) && colour == selection.outside_ink;
    const int length = goes_on ? INT_MAX : end - first;
    const bool in_range = length >= selection.least && length <= selection.greatest;
    if (colour != selection.ink || in_range != selection.in_range) continue;
    for (int i = first; i < end; ++i) image.Set(x + i * dx, y + i * dy, !colour);
  }
}

TEST(IpRunFilter, AgreesWithFilteringByPixel) {
  IpContext context;
  IpContextInit(&context, {});
  for (const int width : {1, 3, 31, 32, 33, 64, 65, 150}) {
    for (const int percent : {0, 30, 85}) {
      PackedImage image = PackedImage::Random(width, 37, width + percent, percent, kIpMargin);
      for (int options = 0; options < 16; ++options) {
        const IpRunSelection selection{.ink = (options & 1) != 0,
                                       .outside_ink = (options & 2) != 0,
                                       .least = options & 4 ? 2 : 1,
                                       .greatest = 3,
                                       .in_range = (options & 8) != 0};
        PackedImage by_row = image, by_column = image;
        for (int y = 0; y < image.height; ++y) {
          FilterByPixel(by_row, 0, y, 1, 0, width, selection);
        }
        for (int x = 0; x < width; ++x) {
          FilterByPixel(by_column, x, 0, 0, 1, image.height, selection);
        }
        for (const auto& [filter, expected] :
             {std::tuple(&IpEncodeRowRuns, &by_row), std::tuple(&IpEncodeColumnRuns, &by_column)}) {
          PackedImage apart(width, 37, kIpMargin), in_place = image;
          const int full_width = image.FullWidth(), full_height = image.FullHeight();
          EXPECT_EQ(
              filter(&context, Rows(apart), Source(image), full_width, full_height, selection),
              kIpOk);
          EXPECT_EQ(filter(&context, Rows(in_place), Source(in_place), full_width, full_height,
                           selection),
                    kIpOk);
          // Whole buffers: the margins stay clear.
          ASSERT_EQ(apart.words, expected->words) << width << " " << percent << " " << options;
          ASSERT_EQ(in_place.words, expected->words) << width << " " << percent << " " << options;
        }
      }
    }
  }
}

TEST(IpRunFilter, RefusesWhatItCannotDo) {
  PackedImage image = PackedImage::Random(40, 3, 1, 50, kIpMargin);
  const PackedImage before = image;
  for (const auto filter : {IpEncodeRowRuns, IpEncodeColumnRuns}) {
    EXPECT_EQ(filter(nullptr, Rows(image), {}, 104, 67, {}), kIpBadArgument);
    EXPECT_EQ(filter(nullptr, Rows(image), Source(image), 400, 67, {}), kIpBadArgument);
  }
  EXPECT_EQ(IpEncodeColumnRuns(nullptr, Rows(image), Source(image), 104, 67, {}), kIpNoMemory);
  EXPECT_EQ(image.words, before.words);
}

}  // namespace
}  // namespace dorvane
