/*
 * Runs the TakeInk that fills a list on one small drawing and compares the map with the expected
 * one, for different starting places, last rows and size limits.
 */
#include "engine/bitmap/take_ink.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace dorvane {
namespace {

TEST(TakeInk, FollowsOneValueWithinItsRows) {
  // Four pixels of 1 hang together from (0, 0): that one, (1, 1), (2, 0) and (2, 2). So a limit of
  // 4 still erases them, while 3 puts everything back, and with 1 as the last row (2, 2) stays.
  // The 1 at (0, 3) touches none of them.
  const std::vector<std::string> kInk = {"1.1", ".1.", "2.1", "1.."};
  const struct {
    InkPixel place;
    int bottom;
    size_t most;
    std::vector<std::string> left;
  } kCases[] = {{{0, 0}, 3, 9, {"...", "...", "2..", "1.."}},
                {{0, 0}, 1, 9, {"...", "...", "2.1", "1.."}},
                {{0, 2}, 3, 9, {"1.1", ".1.", "..1", "1.."}},
                {{0, 0}, 3, 4, {"...", "...", "2..", "1.."}},
                {{0, 0}, 3, 3, kInk}};
  for (const auto& [place, bottom, most, left] : kCases) {
    ByteMap map(3, 4);
    for (int y = 0; y < map.height; ++y) {
      for (int x = 0; x < map.width; ++x) {
        const char value = kInk[static_cast<size_t>(y)][static_cast<size_t>(x)];
        if (value != '.') map.Row(y)[x] = static_cast<uint8_t>(value);
      }
    }
    EngineVector<InkPixel> taken;
    EXPECT_EQ(TakeInk(map, place, 0, bottom, most, taken), left != kInk);
    std::vector<std::string> rows;
    for (int y = 0; y < map.height; ++y) {
      rows.emplace_back(map.Row(y), map.Row(y) + map.width);
      for (char& value : rows.back()) value = value == 0 ? '.' : value;
    }
    EXPECT_EQ(rows, left) << place.x << ',' << place.y << ' ' << bottom << ' ' << most;
  }
}

}  // namespace
}  // namespace dorvane
