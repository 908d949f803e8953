/*
 * Checks IpSubsample2 against a plain loop that blackens pixel x / factor for every black source
 * pixel, and checks which status unusual calls get.
 */
#include "ipcore/ip_subsample.h"

#include <gtest/gtest.h>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

TEST(IpSubsample, APixelIsBlackWhenAnyOfItsGroupIs) {
  for (const int factor : {2, 4, 8, 16, 32}) {
    for (const int count : {1, 15, 16, 17, 31, 32, 33, 64, 75}) {
      PackedImage source = PackedImage::Random(count * factor, 5, count, 60 / factor + 1);
      PackedImage result = PackedImage::Random(count, 5, factor), expected(count, 5);
      for (int y = 0; y < 5; ++y) {
        for (int x = 0; x < count * factor; ++x) {
          if (source.Get(x, y)) expected.Set(x / factor, y, 1);
        }
      }
      EXPECT_EQ(IpSubsample2(nullptr, {result.Buffer(), result.stride}, count, 5,
                             {source.Buffer(), source.stride}, factor),
                kIpOk);
      // Whole words are compared, so the bits after the last pixel must match too: with 15 pixels,
      // 17 more bits.
      EXPECT_EQ(result.words, expected.words) << factor << " " << count;
    }
  }
}

TEST(IpSubsample, RefusalsWriteNothing) {
  uint32_t source = ~0u, result = 5;
  // Sizes are checked before the factor: 8 * 64 pixels do not fit in 4 bytes, while 8 * 3 do and
  // get as far as the switch.
  EXPECT_EQ(IpSubsample2(nullptr, {&result, 4}, 8, 1, {&source, 4}, 64), kIpBadArgument);
  EXPECT_EQ(IpSubsample2(nullptr, {&result, 4}, 8, 1, {&source, 4}, 3), kIpBadDepth);
  EXPECT_EQ(IpSubsample2(nullptr, {&result, 4}, 8, 1, {&source, 4}, 8), kIpBadArgument);
  EXPECT_EQ(IpSubsample2(nullptr, {&result, 4}, 0, 1, {&source, 4}, 8), kIpOk);
  EXPECT_EQ(result, 5u);
}

}  // namespace
}  // namespace dorvane
