/*
 * Pins the feature bytes of one letter exactly and checks simpler properties on solid, empty,
 * crowded and very long shapes. Glyphs are drawn as text or filled in loops and go through
 * NnFeatureVector; one test asks NnHullFeatures directly, to tell left from right.
 */
#include "engine/classify/net_features.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <string>

#include "engine/classify/hull_features.h"

namespace dorvane {
namespace {

// All rows need the length of the first, which sets the width: the pixels are filled in one run,
// without regard to where a row begins.
ByteMap Glyph(std::initializer_list<std::string_view> rows) {
  ByteMap map(static_cast<int>(rows.begin()->size()), static_cast<int>(rows.size()));
  auto pixel = map.pixels.begin();
  for (const std::string_view row : rows) {
    pixel = std::transform(row.begin(), row.end(), pixel, [](char sign) { return sign == '#'; });
  }
  return map;
}

const ByteMap kLetterC = Glyph({
    "...#####..",
    ".########.",
    ".##....###",
    "##......##",
    "##........",
    "##........",
    "##........",
    "##......##",
    ".##....##.",
    "..######..",
});

// Each zone has eight counts, scaled so that the largest becomes 255. Here that is 3, hence the
// steps of 85. The length comes from 48 contour points: 48 / (2 * 10) = 2.4, times 51 gives 122.
TEST(NetFeatures, NeverChange) {
  NnFeatures features;
  ASSERT_TRUE(NnFeatureVector(kLetterC, features));
  std::string text;
  for (const int feature : features) text += std::to_string(feature) + " ";
  EXPECT_EQ(text,
            // Directions in the zones of the top, the middle and the bottom.
            "0 170 0 0 0 0 85 0 255 0 0 0 0 255 0 85 0 0 0 255 170 85 0 170 "
            "0 255 0 0 0 0 255 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 "
            "170 0 255 85 0 0 0 255 170 85 0 170 85 0 0 0 0 255 0 0 255 170 85 0 "
            "122 "                    // length
            "0 0 255 162 0 0 0 0 0 "  // hollows down the right side and along the bottom
            "0 0 0 0 0 0 0 0 0 ");    // and back
}

TEST(NetFeatures, HollowsShowWhereALetterOpens) {
  ByteMap mirrored = kLetterC;
  for (int y = 0; y < mirrored.height; ++y) {
    std::reverse(mirrored.Row(y), mirrored.Row(y) + mirrored.width);
  }
  // Stretches 0 to 4 run down the right side and 9 to 13 up the left one, so mirroring the glyph
  // turns the sign of the difference.
  const auto side = [](const ByteMap& glyph) {
    const HullDepths depths = NnHullFeatures(glyph);
    const float right = std::accumulate(depths.begin(), depths.begin() + 5, 0.0f);
    const float left = std::accumulate(depths.begin() + 9, depths.begin() + 14, 0.0f);
    return right - left;
  };
  EXPECT_GT(side(kLetterC), 1);
  EXPECT_LT(side(mirrored), -1);
}

TEST(NetFeatures, SolidShapesHaveNoHollows) {
  // The last one has so many places on its hull that rounding would lead past the last stretch.
  for (const auto& [width, height] : {std::pair{1, 9}, {2, 2}, {7, 1}, {30, 20}, {3, 8382}}) {
    ByteMap glyph(width, height);
    std::fill(glyph.pixels.begin(), glyph.pixels.end(), uint8_t{1});
    NnFeatures features;
    ASSERT_TRUE(NnFeatureVector(glyph, features)) << width << " x " << height;
    // Index 72 is the contour length, right behind the 72 direction counts.
    EXPECT_GT(features[72], 0);
    EXPECT_EQ(std::count(features.begin() + kNnContourFeatures, features.end(), 0), 18);
  }
}

TEST(NetFeatures, NeedSomeContoursButNotTooMany) {
  NnFeatures features;
  EXPECT_FALSE(NnFeatureVector(ByteMap(), features));
  EXPECT_FALSE(NnFeatureVector(ByteMap(10, 10), features));
  // Squares of 3 x 3 with a gap of one pixel, six in a row: 24 stay below the limit of 25
  // contours, 30 don't. Their outlines of eight pixels are long enough to count in both maps.
  for (const int rows : {4, 5}) {
    ByteMap squares(24, 4 * rows);
    for (int y = 0; y < squares.height; ++y) {
      for (int x = 0; x < squares.width; ++x) squares.Row(y)[x] = x % 4 != 3 && y % 4 != 3;
    }
    EXPECT_EQ(NnFeatureVector(squares, features), rows == 4) << 6 * rows << " squares";
  }
  // It is first enlarged to 90000 x 3, and padding would then make it 112500 high, far beyond the
  // pixel limit, so no features are computed.
  ByteMap rule(30000, 1);
  std::fill(rule.pixels.begin(), rule.pixels.end(), uint8_t{1});
  EXPECT_FALSE(NnFeatureVector(rule, features)) << "no letter, and no time to spend on it";
}

}  // namespace
}  // namespace dorvane
