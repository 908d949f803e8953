/*
 * Compares enlarged images pixel by pixel with their sources, margins included, for the four
 * factors and four depths. Refused calls are checked for their status and for leaving the
 * destination clear.
 */
#include "ipcore/ip_expand.h"

#include <gtest/gtest.h>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

// Default arguments are not part of a function pointer's type, so calls through `expand` must name
// the depth.
struct Enlargement {
  int factor;
  IpStatus (*expand)(IpContext*, IpRows, IpSourceRows, int32_t, int32_t, int);
};
constexpr Enlargement kEnlargements[] = {
    {2, IpExpand2}, {4, IpExpand4}, {8, IpExpand8}, {16, IpExpand16}};

void CheckEnlargement(const Enlargement& by, int width, int height, int depth) {
  PackedImage source =
      PackedImage::Random(width, height, static_cast<unsigned>(width), 50, kIpMargin, depth);
  PackedImage large(width * by.factor, height * by.factor, kIpMargin, depth);
  ASSERT_EQ(by.expand(nullptr, {large.Buffer(), large.stride}, {source.Buffer(), source.stride},
                      source.FullWidth(), source.FullHeight(), depth),
            kIpOk);
  // Starts in the margin, so that a write beyond the image shows as a pixel that is not 0.
  for (int y = -kIpMargin; y < large.height + kIpMargin; ++y) {
    for (int x = -kIpMargin; x < large.width + kIpMargin; ++x) {
      const bool inside = x >= 0 && y >= 0 && x < large.width && y < large.height;
      ASSERT_EQ(large.Get(x, y), inside ? source.Get(x / by.factor, y / by.factor) : 0)
          << x << ", " << y << " of " << width << " x " << height << " by " << by.factor
          << " at depth " << depth;
    }
  }
}

TEST(IpExpand, RepeatsEveryPixelInBothDirections) {
  for (const Enlargement& by : kEnlargements) {
    for (const int depth : {1, 2, 4, 8}) {
      // Widths 31, 32 and 33 end just before, at and just after a word's end at depth 1.
      for (const int width : {1, 5, 31, 32, 33, 65}) CheckEnlargement(by, width, 2, depth);
    }
  }
  // Doubled, the row has 4960 bits or 155 words, an odd number, so only half of the last source
  // word's expansion is stored.
  CheckEnlargement(kEnlargements[0], 2480, 2, 1);
}

TEST(IpExpand, RefusesWhatItCannotEnlargeAndWritesNothing) {
  for (const Enlargement& by : kEnlargements) {
    // With margins of 32 on each side, 10 x 3 pixels give the full size of 74 x 67 used below; a
    // full width of 64 leaves no pixels.
    PackedImage source = PackedImage::Random(10, 3, 1, 100, kIpMargin);
    PackedImage large(10 * by.factor, 3 * by.factor, kIpMargin);
    const IpRows to{large.Buffer(), large.stride};
    const IpSourceRows from{source.Buffer(), source.stride};
    EXPECT_EQ(by.expand(nullptr, to, from, 74, 67, 16), kIpBadDepth);
    EXPECT_EQ(by.expand(nullptr, to, from, 64, 67, 1), kIpBadArgument);
    EXPECT_EQ(by.expand(nullptr, to, from, 74, INT32_MIN, 1), kIpBadArgument);
    EXPECT_EQ(by.expand(nullptr, to, {}, 74, 67, 1), kIpBadArgument);
    EXPECT_EQ(by.expand(nullptr, {large.Buffer(), 0}, from, 74, 67, 1), kIpBadArgument);
    EXPECT_TRUE(large.SamePixels(PackedImage(large.width, large.height)));
  }
}

}  // namespace
}  // namespace dorvane
