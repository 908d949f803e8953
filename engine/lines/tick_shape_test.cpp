/*
 * Draws small shapes as strings and checks both tests of tick_shape.h on each, so that a tick
 * mustn't pass as a cross nor a cross as a tick. Most cases are letters and signs that come close
 * to one of the two and miss it by a single rule.
 */
#include "engine/lines/tick_shape.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

namespace dorvane {
namespace {

// Each cell is a square of 3 pixels.
Blob Drawn(const std::vector<std::string>& rows) {
  constexpr int32_t kCell = 3;
  Blob blob;
  // Edges are the last pixels inside: 7 cells reach from 0 to 20. The first string sets the width,
  // so there must be one, and the others must be as long.
  blob.box = {0, 0, kCell * static_cast<int32_t>(rows[0].size()) - 1,
              kCell * static_cast<int32_t>(rows.size()) - 1};
  for (int32_t y = 0; y <= blob.box.bottom; ++y) {
    const std::string& row = rows[static_cast<size_t>(y / kCell)];
    for (size_t end = 0, first = row.find('#'); first != row.npos; first = row.find('#', end)) {
      // A run that touches the right edge has no '.' after it, and ends with the string.
      end = std::min(row.find('.', first), row.size());
      blob.spans.push_back(
          {y, kCell * static_cast<int32_t>(first), kCell * static_cast<int32_t>(end) - 1});
    }
  }
  return blob;
}

TEST(TickShape, IsToldFromLetters) {
  // The slash is 21 pixels wide with its point at 2, and 8 * 2 < 21 puts that too near the edge.
  // The 1 has two runs low down at row 21, as an x has, but one at row 5. The minus sign is 6
  // pixels high, below the smallest mark of 8.
  const struct {
    const char* what;
    std::vector<std::string> rows;
    bool is_tick, is_cross = false;
  } kCases[] = {
      {"a thin tick",
       {".......#", "......##", "......#.", ".....##.", "#....#..", "##..##..", ".##.#...",
        "..###...", "..##...."},
       true},
      {"a thick tick",
       {"......##", ".....###", "....###.", "##..###.", "######..", ".####...", "..##...."},
       true},
      {"a slash",
       {"......#", ".....##", "....##.", "...##..", "..##...", ".##....", "##....."},
       false},
      {"a v", {"#.....#", "##...##", ".#...#.", ".##.##.", "..#.#..", "..###..", "...#..."}, false},
      {"a J", {"...###", "....#.", "....#.", "....#.", "#...#.", "##.##.", ".###.."}, false},
      {"an L", {"#.....", "#.....", "#.....", "#.....", "#.....", "######"}, false},
      {"an x",
       {"#....##", "##..##.", ".####..", "..##...", ".####..", "##..##.", "#....##"},
       false,
       true},
      {"a K", {"#...##", "#..##.", "#.##..", "###...", "#.##..", "#..##.", "#...##"}, false},
      {"a 1 with an uneven foot",
       {"...##..", "..###..", "##.##..", "#..##..", "...##..", "...##..", "...##..", "...##.#",
        "#######"},
       false},
      {"a z", {"#######", "....##.", "...##..", "..##...", ".##....", "#######"}, false},
      {"a minus sign", {"########", "########"}, false},
  };
  for (const auto& [what, rows, is_tick, is_cross] : kCases) {
    EXPECT_EQ(BlobIsTick(Drawn(rows)), is_tick) << what;
    EXPECT_EQ(BlobIsCross(Drawn(rows)), is_cross) << what;
  }
}

}  // namespace
}  // namespace dorvane
