#include "engine/lines/line_measures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <iterator>
#include <numbers>
#include <vector>

#include "engine/fragments/region_query.h"
#include "testkit/bitmap_art.h"
#include "testkit/solid_fragment.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using testkit::Solid;

// Lines of letters that rise to the right.
FragmentVector RisingText(double degrees, int line_count, int letter_count) {
  const double rise = std::tan(degrees * std::numbers::pi / 180);
  FragmentVector fragments;
  for (int line = 0; line < line_count; ++line) {
    for (int i = 0; i < letter_count; ++i) {
      const int32_t left = 100 + 30 * i;
      const auto top = static_cast<int32_t>(500 + 60 * line - left * rise);
      fragments.push_back(Solid({left, top, left + 19, top + 24}));
    }
  }
  return fragments;
}

TEST(SkewAngle, IsFoundWhereFragmentsTellIt) {
  struct Case {
    double degrees;
    int lines, letters;
    double expected;
  };
  const Case kCases[] = {
      {0, 10, 50, 0}, {1.5, 10, 50, 1.5},   {-1.5, 10, 50, -1.5},
      {3, 10, 50, 3}, {-0.2, 10, 50, -0.2}, {9, 10, 50, 0},  // nobody scans like that
      {3, 1, 49, 0},                                         // too few to tell
      {3, 2, 50, 0},  {-3, 2, 50, -3},                       // few: only falling text is believed
  };
  for (const Case& test : kCases) {
    const double angle = SkewAngleFromFragments(RisingText(test.degrees, test.lines, test.letters));
    EXPECT_NEAR(angle, test.expected, 0.1) << test.degrees << ' ' << test.lines;
  }
}

// The lines of an open book, whose ends hang as far on the left as on the right.
TEST(SkewAngle, OfLinesThatBendIsThatBetweenTheirEnds) {
  FragmentVector fragments;
  for (int line = 0; line < 20; ++line) {
    for (int i = -30; i <= 30; ++i) {
      const int32_t left = 1000 + 30 * i, top = 500 + 60 * line + i * i / 16;
      fragments.push_back(Solid({left, top, left + 19, top + 24}));
    }
  }
  EXPECT_NEAR(SkewAngleFromFragments(fragments), 0, 0.5);
}

TEST(SkewOffsets, PutALineOntoOneRow) {
  for (const double degrees : {2.0, -2.0}) {
    const FragmentVector text = RisingText(degrees, 1, 60);
    FragmentList line(text.begin(), text.end());
    const RowRange rows = ApplySkewToFragments(line, degrees);
    const RowRange first = DeskewedRows(*line.front());
    for (const SmartFragmentPointer& fragment : line) {
      EXPECT_GE(fragment->row_offset, 1);
      EXPECT_NEAR(DeskewedRows(*fragment).top, first.top, 2);
      EXPECT_LE(rows.top, DeskewedRows(*fragment).top);
      EXPECT_GE(rows.bottom, DeskewedRows(*fragment).bottom);
    }
  }
}

TEST(LineReferences, AreThoseOfTheLettersDrawn) {
  const testkit::TextPage page =
      testkit::DrawText("The quick brown fox jumps over a lazy dog, now");
  const FragmentVector fragments =
      BitmapExtractFragments(testkit::BitmapFromPage(page.image), IpConnectivity::kEight);
  LineRecord line;
  line.main.assign(fragments.begin(), fragments.end());
  LineComputeReferences(line, 0.25);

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
  EXPECT_EQ(references.skew, 0.25f);
}

TEST(LineReferences, AreThoseOfTheLettersBesideALeader) {
  for (const int dot : {6, 9, 12}) {
    LineRecord line;
    for (const int left : {0, 30, 60, 2900, 2930})
      line.main.push_back(Solid({left, 0, left + 20, 39}));
    for (int left = 100; left < 2880; left += 25) {
      line.main.push_back(Solid({left, 40 - dot, left + dot - 1, 39}));
    }
    LineComputeReferences(line, 0);
    EXPECT_NEAR(line.references.x_height, 40, 1) << "dots of " << dot;
  }
}

TEST(LineReferences, TakeStrokesOfAnyLength) {
  LineRecord line;
  line.main.push_back(Solid({0, 0, 999, 9}));        // a bar: longer than any counted run
  line.main.push_back(Solid({1100, 0, 1103, 399}));  // and a stroke higher
  for (int i = 0; i < 8; ++i) line.main.push_back(Solid({1200 + 10 * i, 0, 1204 + 10 * i, 29}));
  LineComputeReferences(line, 0);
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
