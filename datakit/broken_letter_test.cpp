/*
 * Draws glyphs as rows of text, breaks them and compares the halves as text again.
 */
#include "datakit/broken_letter.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace dorvane::datakit {
namespace {

using Rows = std::vector<std::string>;

// Takes the width from the first row, so there must be one, and no other may be shorter.
ByteMap Glyph(const Rows& rows) {
  ByteMap glyph(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()));
  for (int y = 0; y < glyph.height; ++y) {
    for (int x = 0; x < glyph.width; ++x) {
      glyph.Row(y)[x] = rows[static_cast<size_t>(y)][static_cast<size_t>(x)] == '#';
    }
  }
  return glyph;
}

Rows RowsOf(const ByteMap& glyph) {
  Rows rows;
  for (int y = 0; y < glyph.height; ++y) {
    std::string& row = rows.emplace_back();
    for (int x = 0; x < glyph.width; ++x) row += glyph.Row(y)[x] != 0 ? '#' : '.';
  }
  return rows;
}

// Column 4 has ink in one row only, fewer than any other from 3 to 8, so it is lost: the left half
// keeps four columns, the right one seven.
TEST(BrokenLetter, BreaksAtTheThinnestStroke) {
  const std::optional<LetterHalves> halves = BreakLetter(Glyph({
      "###...####..",
      "###..######.",
      "#######..###",
      "####.....###",
      "###......###",
  }));
  ASSERT_TRUE(halves);
  EXPECT_EQ(RowsOf(halves->left), Rows({"###.", "###.", "####", "####", "###."}));
  EXPECT_EQ(RowsOf(halves->right), Rows({".####..", "######.", "##..###", "....###", "....###"}));
}

// The first has the least width, but 9 rows of ink in each column. The second is 11 wide, one too
// few.
TEST(BrokenLetter, SolidAndNarrowOnesHold) {
  EXPECT_FALSE(BreakLetter(Glyph(Rows(9, std::string(12, '#')))));
  EXPECT_FALSE(BreakLetter(Glyph({"##.......##", "###########", "##.......##", "##.......##"})));
}

}  // namespace
}  // namespace dorvane::datakit
