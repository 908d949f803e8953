/*
 * Checks the byte map functions on small hand-made images and on random ones. Cropping and pasting
 * are compared with results worked out by hand. Rescaling is compared with a slow count over a
 * common fine grid, which knows nothing of the threshold in use and so tries one after another.
 * Deslanting is judged by the height that is left and by how straight the left edge has become.
 */
#include "engine/bitmap/byte_map.h"

#include <gtest/gtest.h>

#include <random>

namespace dorvane {
namespace {

// The fixed seed gives the same map in every run, so a failure can be repeated.
ByteMap RandomMap(int width, int height, int percent, unsigned seed) {
  ByteMap map(width, height);
  std::mt19937 random(seed);
  for (uint8_t& pixel : map.pixels) pixel = random() % 100 < static_cast<unsigned>(percent) ? 3 : 0;
  return map;
}

TEST(ByteMap, InkBoxCropsToTheInk) {
  ByteMap map(6, 5);
  map.Row(1)[2] = 1;
  map.Row(3)[4] = 2;
  int top = 0, left = 0;
  ASSERT_TRUE(ByteMapInkBox(map, top, left));
  EXPECT_EQ(std::tie(top, left, map.width, map.height), std::make_tuple(1, 2, 3, 3));
  EXPECT_EQ(map.Row(0)[0], 1);
  EXPECT_EQ(map.Row(2)[2], 2);
  ByteMap empty(3, 3);
  EXPECT_FALSE(ByteMapInkBox(empty, top, left));
  EXPECT_EQ(empty.width, 3);
}

TEST(ByteMap, PasteClipsAndKeepsWhatLiesUnderTheBackground) {
  ByteMap source(2, 2);
  source.Row(0)[0] = 5;
  source.Row(1)[1] = 6;
  ByteMap target(3, 3);
  target.pixels.assign(9, 1);
  ByteMapPaste(source, target, 2, 2);
  // Here the 6 at the source's (1, 1) lands at (0, 0); the paste before put the 5 at (2, 2), and
  // the next one lies wholly outside.
  ByteMapPaste(source, target, -1, -1);
  ByteMapPaste(source, target, 3, 0);
  EXPECT_EQ(target.pixels, (EngineVector<uint8_t>{6, 1, 1, 1, 1, 1, 1, 1, 5}));
}

// Whole units of both grids: every source pixel becomes target.width x target.height small ones.
ByteMap SlowRescale(const ByteMap& source, int width, int height, int64_t threshold) {
  // From 10 x 10 to 12 x 12 the fine grid has 120 x 120 units. A source pixel covers 12 x 12 of
  // them and a target pixel 10 x 10, so the threshold is a number out of the source's area, here
  // 100.
  ByteMap target(width, height);
  std::vector<int64_t> sums(target.pixels.size());
  for (int y = 0; y < source.height * height; ++y) {
    for (int x = 0; x < source.width * width; ++x) {
      if (source.Row(y / height)[x / width] == 0) continue;
      ++sums[static_cast<size_t>(y / source.height * width + x / source.width)];
    }
  }
  for (size_t i = 0; i < sums.size(); ++i) target.pixels[i] = sums[i] >= threshold;
  return target;
}

TEST(ByteMap, RescalesByArea) {
  struct Case {
    int width, height, percent;
  };
  for (const Case& c : {Case{10, 10, 37}, {7, 49, 60}, {31, 52, 30}, {1, 3, 100}, {5, 5, 80}}) {
    const ByteMap source = RandomMap(c.width, c.height, c.percent, 7);
    const int64_t area = int64_t{c.width} * c.height;
    const int64_t ink = area - std::count(source.pixels.begin(), source.pixels.end(), 0);
    const int percent = static_cast<int>(std::min<int64_t>(99, (area / 2 + 100 * ink) / area));
    // Two places of the tables, one of each height, pin the choice of threshold.
    ByteMap target(12, 12);
    ASSERT_TRUE(ByteMapRescale(source, target));
    bool some_threshold_fits = false;
    // One threshold must explain all 144 target pixels at once; it is tried in thousandths of a
    // target pixel's area.
    for (int64_t per_mille = 1; per_mille <= 1000 && !some_threshold_fits; ++per_mille) {
      const ByteMap slow = SlowRescale(source, 12, 12, (per_mille * area + 500) / 1000);
      some_threshold_fits = slow.pixels == target.pixels;
    }
    EXPECT_TRUE(some_threshold_fits) << c.width << " x " << c.height << ", " << percent << " %";
  }
  ByteMap nothing(4, 4);
  ByteMap target(12, 12);
  EXPECT_FALSE(ByteMapRescale(nothing, target));
}

// 37 ink pixels of 100 in a short glyph need 19 hundredths of a target pixel.
TEST(ByteMap, RescaleThresholdFollowsTheInkPercentage) {
  for (const auto& [inked, expected] : {std::pair{19, 1}, {18, 0}}) {
    ByteMap source(20, 5);  // two target pixels of 50 source pixels each
    for (int i = 0; i < 37; ++i) {
      // The left half gets half of `inked`, rounded up: 10 pixels for 19 and 9 for 18. The others
      // go to the right half, each half being filled column by column.
      const bool left = i < inked / 2 + (inked % 2);
      const int k = left ? i : i - (inked / 2 + inked % 2);
      source.Row(k % 5)[(left ? 0 : 10) + k / 5] = 1;
    }
    ByteMap target(2, 1);
    ASSERT_TRUE(ByteMapRescale(source, target));
    // Left half: 10 or 9 pixels, each worth 2 units of 100; 20 reach the threshold, 18 don't.
    EXPECT_EQ(target.pixels[0], expected) << inked;
    EXPECT_EQ(target.pixels[1], 1);
  }
}

TEST(ByteMap, DeslantStraightensAStemInEitherDirection) {
  for (const int direction : {1, -1}) {
    ByteMap map(60, 100);
    for (int y = 0; y < 100; ++y) {
      // The stem moves by one column every 30 rows, three in all, which is within a sixteenth of
      // the 60 columns. No run is longer than 4 pixels, so no row is kept for its length.
      const int x = (direction > 0 ? 0 : 3) + direction * (y / 30);
      for (int k = 0; k < 40; ++k) map.Row(y)[x + k] = k < 4 || k > 36;
    }
    ByteMapDeslant(map);
    EXPECT_NEAR(map.height, 40, 2);
    int first_least = 60, first_most = 0;
    for (int y = 0; y < map.height; ++y) {
      const uint8_t* row = map.Row(y);
      const int first = static_cast<int>(std::find(row, row + map.width, 1) - row);
      first_least = std::min(first_least, first);
      first_most = std::max(first_most, first);
    }
    EXPECT_LE(first_most - first_least, 1) << direction;
  }
}

}  // namespace
}  // namespace dorvane
