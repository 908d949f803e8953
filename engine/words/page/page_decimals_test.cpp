/*
 * Notes sums whose marks have a chosen height, and checks how many commas are settled as points.
 */
#include "engine/words/page/page_decimals.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// A sum whose mark is so many rows high.
void NoteSum(const char* mark, int height) {
  testkit::MadeWord word({"2 900", "1 900", mark, "2 900", "9 900"});
  Rect& box = word.letter(2).box;
  // Both edges belong to the box: 6 rows that end at 20 begin at 15.
  box.top = box.bottom - height + 1;
  NotePageDecimals(*word);
}

TEST(PageDecimals, ACommaAsLowAsThePointsOfOtherSumsIsOne) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const struct {
    int points, commas;
    // Against points of 6, a comma of 7 passes (14 <= 18) and one of 11 doesn't (22 > 18). Three
    // points are too few, and three commas would need twelve.
    int comma_height;
    size_t settled;
  } kCases[] = {{6, 1, 7, 1}, {6, 1, 11, 0}, {3, 1, 7, 0}, {6, 3, 7, 0}};
  for (const auto& [points, commas, comma_height, settled] : kCases) {
    PageDecimalsReset();
    for (int i = 0; i < points; ++i) NoteSum(". 900", 6);
    for (int i = 0; i < commas; ++i) NoteSum(", 900", comma_height);
    EXPECT_EQ(SettlePageDecimals().size(), settled) << points << ", " << commas;
  }
  PageDecimalsReset();
}

}  // namespace
}  // namespace dorvane
