/*
 * Checks the measures of a line on fragments whose right answer is known beforehand. Some tests
 * draw text, extract its fragments and compare the references with the boxes of the drawn letters;
 * the others build fragments as solid boxes, in mixtures where a plain average or the commonest
 * height would mislead. The last test moves fragments out of a line and checks where its words
 * start afterwards. Boxes include their last row and column, so rows 0 to 59 are 60 high.
 */
#include "engine/lines/line_measures.h"

#include <gtest/gtest.h>

#include <iterator>
#include <vector>

#include "engine/fragments/region_query.h"
#include "testkit/bitmap_art.h"
#include "testkit/solid_fragment.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::Solid;

// The text has ascenders and descenders, so top and bottom must match the ink exactly, while the
// baseline and the height of the x may be 2 rows off.
TEST(LineReferences, AreThoseOfTheLettersDrawn) {
  const testkit::TextPage page =
      testkit::DrawText("The quick brown fox jumps over a lazy dog, now");
  const FragmentVector fragments =
      BitmapExtractFragments(testkit::BitmapFromPage(page.image), IpConnectivity::kEight);
  LineRecord line;
  line.main.assign(fragments.begin(), fragments.end());
  LineComputeReferences(line);

  const Rect ink = page.image.InkBox();
  const Rect* x = nullptr;
  for (const testkit::TrueChar& character : page.chars) {
    if (character.code == U'x') x = &character.box;
  }
  const LineReferences& references = line.references;
  EXPECT_TRUE(references.is_known);
  EXPECT_EQ(line.box, ink);
  EXPECT_EQ(references.top, ink.top);
  EXPECT_EQ(references.bottom, ink.bottom);
  EXPECT_NEAR(references.baseline, page.chars.front().baseline, 2);
  EXPECT_NEAR(references.x_height, x->Height(), 2);
}

// Each word is one fragment then, as tall as its tallest letter.
TEST(LineReferences, AreThoseOfLettersThatTouch) {
  const testkit::TextPage page = testkit::DrawText("unable towns handled common blunders",
                                                   {.points = 10, .weight = 0.2, .tracking = -1});
  const FragmentVector fragments =
      BitmapExtractFragments(testkit::BitmapFromPage(page.image), IpConnectivity::kEight);
  // Five words of 32 letters must give fewer than ten fragments. Otherwise the letters don't touch
  // and the test would prove nothing.
  ASSERT_LT(fragments.size(), 10u);
  LineRecord line;
  line.main.assign(fragments.begin(), fragments.end());
  LineComputeReferences(line);
  // The first letter is a u, which has no ascender, so its height stands for that of an x.
  EXPECT_NEAR(line.references.x_height, page.chars.front().box.Height(), 2);
}

TEST(LineReferences, AreThoseOfTheFigureBehindAMinus) {
  LineRecord line;
  // The minus is 7 rows high and the figure 161 - 114 + 1 = 48, so the minus must not count as a
  // letter.
  line.main = {Solid({102, 138, 118, 144}), Solid({126, 114, 156, 161})};
  LineComputeReferences(line);
  EXPECT_EQ(line.references.x_height, 48);
}

// A row of prices with small, raised pence: half of all that stands there.
TEST(LineReferences, AreThoseOfThePoundsBeforeRaisedPence) {
  LineRecord line;
  for (const int left : {0, 400, 800}) {
    // Two figures of 60 rows, then two raised ones of 31 and 30. The raised ones end at row 30,
    // far above the baseline at 59.
    line.main.push_back(Solid({left, 0, left + 40, 59}));
    line.main.push_back(Solid({left + 50, 0, left + 90, 59}));
    line.main.push_back(Solid({left + 100, 0, left + 120, 30}));
    line.main.push_back(Solid({left + 125, 1, left + 145, 30}));
  }
  LineComputeReferences(line);
  EXPECT_EQ(line.references.baseline, 59);
  EXPECT_EQ(line.references.x_height, 60);
}

TEST(LineReferences, AreThoseOfTheLettersBesideALeader) {
  const std::vector<int> letters = {0, 30, 60, 2900, 2930}, few_letters = {0, 30};
  for (const int dot : {6, 9, 12}) {
    LineRecord line;
    for (const int left : dot == 6 ? few_letters : letters) {
      line.main.push_back(Solid({left, 0, left + 20, 39}));
    }
    // This makes 112 dots against two or five letters of 40 rows. They end on the same row as the
    // letters, so the baseline can't tell them apart.
    for (int left = 100; left < 2880; left += 25) {
      line.main.push_back(Solid({left, 40 - dot, left + dot - 1, 39}));
      // Round ones lack the corners of their boxes.
      line.main.back()->pixel_count = static_cast<uint32_t>(dot * dot * 6 / 10);
    }
    LineComputeReferences(line);
    EXPECT_NEAR(line.references.x_height, 40, 1) << "dots of " << dot;
  }
}

// Blurred accents touch their letters, and most of these letters have one.
TEST(LineReferences, AreThoseOfLettersWithoutAccents) {
  LineRecord line;
  // Eight of the twelve are 29 to 31 rows high and only four are 23 or 24, yet the low ones give
  // the answer.
  for (const int height : {24, 30, 30, 31, 24, 30, 24, 29, 30, 23, 31, 30}) {
    const int left = 30 * static_cast<int>(line.main.size());
    line.main.push_back(Solid({left, 40 - height, left + 20, 39}));
  }
  LineComputeReferences(line);
  EXPECT_NEAR(line.references.x_height, 24, 1);
}

// Those make no letters of the largest among them.
TEST(LineReferences, SpecksAreNoLeader) {
  LineRecord line;
  for (int i = 0; i < 60; ++i) {
    // Every tenth speck is 20 rows high, the others 6. Their tops are scattered over 30 rows, so
    // they share no baseline as the dots of a leader do.
    const int size = i % 10 == 0 ? 20 : 6, top = i * 7 % 30;
    line.main.push_back(Solid({30 * i, top, 30 * i + size - 1, top + size - 1}));
  }
  LineComputeReferences(line);
  EXPECT_LT(line.references.x_height, 10);
}

TEST(LineReferences, TakeStrokesOfAnyLength) {
  LineRecord line;
  line.main.push_back(Solid({0, 0, 999, 9}));        // a bar: longer than any counted run
  line.main.push_back(Solid({1100, 0, 1103, 399}));  // and a stroke higher
  for (int i = 0; i < 8; ++i) line.main.push_back(Solid({1200 + 10 * i, 0, 1204 + 10 * i, 29}));
  LineComputeReferences(line);
  // Row by row there are 400 runs that are 4 wide and 8 * 30 = 240 that are 5 wide, so 4 is right
  // although eight of the ten fragments are 5 wide.
  EXPECT_EQ(line.references.median_stroke_width, 4);
  EXPECT_NEAR(line.references.x_height, 30, 1);
}

TEST(LineWords, StayRightWhenAFragmentLeaves) {
  struct Case {
    int moved;
    std::vector<int> words;  // where they start afterwards
  };
  // Words of one, two and three fragments.
  const Case kCases[] = {{0, {10, 30}}, {1, {0, 20, 30}}, {2, {0, 10, 30}}, {5, {0, 10, 30}}};
  for (const Case& test : kCases) {
    LineRecord line;
    for (int i = 0; i < 6; ++i) line.main.push_back(Solid({10 * i, 0, 10 * i + 5, 9}));
    for (const int start : {0, 1, 3})
      line.word_starts.push_back(std::next(line.main.begin(), start));
    LineMoveFragmentToSecondary(line, std::next(line.main.begin(), test.moved));
    std::vector<int> words;
    for (const auto& start : line.word_starts) words.push_back((*start)->box.left);
    EXPECT_EQ(words, test.words) << test.moved;
    EXPECT_EQ(line.secondary.front()->box.left, 10 * test.moved);
    EXPECT_EQ(line.main.size(), 5u);
  }
}

}  // namespace
}  // namespace dorvane
