/*
 * Checks the estimates on drawn lines whose true boxes and baselines are known, and on entries
 * built by hand. The drawn tests read a page, teach its words to the line's estimate letter by
 * letter, and then compare rows, slope or gap with the drawing. The last two tests need neither
 * page nor reader and pin down the choice between entries and the rounding.
 */
#include "engine/words/measure/estimate.h"

#include <gtest/gtest.h>

#include <cmath>

#include "testkit/drawn_line.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::DrawText;
using testkit::TextPage;

// Fixes the resolution at 300 both ways, as the distances in the estimate depend on it: 90 columns
// are near, 150 make a slope sample and 1200 a good slope.
class EstimateTest : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  // What the first words of a line teach it, from left to right.
  static void Teach(DrawnLine& line, size_t words) {
    TextLineRec& record = line.record();
    // An estimate that exists is kept, so a second call would add to what was learnt before.
    if (record.estimate == nullptr) record.estimate = EstimateCreate();
    for (size_t i = 0; i < words; ++i) {
      Letter* letter = line.word(i)->letters;
      for (; letter != nullptr; letter = letter->next) {
        EstimateAddLetter(*line.word(i), *letter, *record.estimate);
      }
    }
  }

  testkit::WordReader reader_;
};

// Long enough for the baseline samples to reach the good slope that the test below demands.
constexpr char kText[] =
    "The quick brown fox jumps over the lazy dog; quite a few pages describe hyphens, gaps and "
    "type";

TEST_F(EstimateTest, LettersTellTheReferenceLines) {
  const TextPage page = DrawText("Hexagon types");
  DrawnLine line(page);
  line.ReadTruly(page);
  Teach(line, 2);
  const Estimate& estimate = *line.record().estimate;
  // Finds the first character with this code; the text must contain it, as the end of the list
  // isn't checked.
  const auto box = [&page](char32_t code) {
    return std::find_if(page.chars.begin(), page.chars.end(),
                        [code](const testkit::TrueChar& c) { return c.code == code; })
        ->box;
  };
  const struct {
    ReferenceList list;
    int row;
  } kCases[] = {{kBaseline, box('x').bottom},
                {kMeanLine, box('x').top},
                {kTopLine, box('H').top},
                {kBottomLine, box('p').bottom}};
  for (const auto& test : kCases) {
    const ReferenceValue found = EstimateValueAt(test.list, estimate, box('g').left);
    EXPECT_NEAR(found.value, test.row, 1) << test.list;
    // The column of the `g` can lie outside an entry, where the weight is capped at 2, so no more
    // can be asked for.
    EXPECT_GE(found.weight, 2) << test.list;
  }
  // Teach adds letters only, and gaps come from EstimateAddNeighbours, so this list is still
  // empty.
  EXPECT_EQ(EstimateValueAt(kWordGap, estimate, 0).weight, 0);
  EXPECT_NEAR(EstimateBodyHeight(estimate), box('H').Height(), 1);
}

TEST_F(EstimateTest, LettersTellTheSlope) {
  for (const double degrees : {0.0, 0.6, -0.6, 1.5, -1.5}) {
    const TextPage page = Worn(DrawText(kText), {.skew = degrees}, 1);
    DrawnLine line(page);
    line.ReadTruly(page);
    Teach(line, line.size());
    const Estimate& estimate = *line.record().estimate;
    EXPECT_EQ(estimate.slope_quality, kSlopeGood) << degrees;
    const double slope = std::tan(degrees * M_PI / 180);
    // Reciprocals are compared because a level line has the divisor kNoSlope, whose reciprocal is
    // close to 0. At 1.5 degrees the slope is 0.026, a divisor of about 38.
    EXPECT_NEAR(1.0 / estimate.slope_divisor, slope, 0.003) << degrees;
    for (const testkit::TrueChar& character : page.chars) {
      const ReferenceValue base = EstimateValueAt(kBaseline, estimate, character.box.left);
      EXPECT_NEAR(base.value, character.baseline, 3) << degrees << ' ' << character.box.left;
    }
  }
}

// That of "T_max = 4-7 °C" would leave no room for the dash.
TEST_F(EstimateTest, AnIndexSaysNothingOfItsLine) {
  const TextPage page = DrawText("Tmax");
  DrawnLine line(page);
  line.ReadTruly(page);
  const Rect& x = page.chars.back().box;
  line.record().references.x_height = x.Down();
  // Starts at the second letter: the `T` keeps its place and the others sink by half the height of
  // the `x`. The boxes of the page stay unmoved and serve as the truth.
  for (Letter* letter = line.word(0)->letters->next; letter != nullptr; letter = letter->next) {
    letter->box.top += x.Height() / 2;
    letter->box.bottom += x.Height() / 2;
  }
  Teach(line, 1);
  const Estimate& estimate = *line.record().estimate;
  EXPECT_NEAR(EstimateValueAt(kBaseline, estimate, x.left).value, x.bottom, 1);
  // Only the lowered letters could have given a mean line, so none may exist.
  EXPECT_EQ(EstimateValueAt(kMeanLine, estimate, x.left).weight, 0);
}

TEST_F(EstimateTest, AWordAsksItsLine) {
  const TextPage page = DrawText("Some text here ,,");
  DrawnLine line(page);
  line.ReadTruly(page);
  WordChunk& marks = *line.word(3);
  const auto base_of = [&marks] {
    Estimate* estimate = EstimateForWord(marks, marks.box.left);
    const ReferenceValue base = EstimateValueAt(kBaseline, *estimate, marks.box.left);
    // A box gives a top line of weight 1 and no baseline, so a heavier top line must come together
    // with a baseline, and the other way round.
    EXPECT_EQ(EstimateValueAt(kTopLine, *estimate, marks.box.left).weight > 1, base.weight > 0);
    EstimateFree(estimate);
    return base;
  };
  EXPECT_EQ(base_of().weight, 0) << "from its box alone";
  Teach(line, 3);
  // The commas still tell no baseline of their own; it now comes from the line, carried to their
  // column.
  EXPECT_NEAR(base_of().value, page.chars.back().baseline, 1);
}

TEST_F(EstimateTest, OnlyNeighboursThatAreSureTellTheGap) {
  const TextPage page = DrawText("one two three");
  DrawnLine line(page, 1);
  line.ReadTruly(page);
  Teach(line, 3);
  Estimate& estimate = *line.record().estimate;
  // The third word stays without the flag, so of the two gaps beside the middle word only the left
  // one may count.
  line.word(0)->flags |= kMatchedLexicon;
  line.word(1)->flags |= kMatchedLexicon;
  EstimateAddNeighbours(*line.word(1), estimate);
  const int gap = line.word(1)->box.left - line.word(0)->box.right;
  // Column 0 lies outside the entry, but a gap isn't shifted and comes back as measured.
  EXPECT_EQ(EstimateValueAt(kWordGap, estimate, 0).value, gap);
  EXPECT_EQ(estimate.lists[kWordGap]->sample_count, 1);
}

// An entry speaks for the columns around it; the heavier one wins, then the nearer one.
TEST(EstimateValue, BetweenEntries) {
  EstEntry right{.value = 60, .first_x = 200, .last_x = 250, .weight = 3};
  EstEntry left{.next = &right, .value = 50, .first_x = 100, .last_x = 120, .weight = 3};
  Estimate estimate;
  estimate.lists[kBaseline] = &left;
  // At 150 the left entry is 30 columns away and the right one 50, at 170 it is the reverse, and a
  // heavier entry wins against the distance. Column 250 is the last one inside and keeps weight 3;
  // outside it is capped at 2.
  const struct {
    int x, left_weight, value, weight;
  } kCases[] = {{10, 3, 50, 2},  {110, 3, 50, 3}, {150, 3, 50, 2}, {170, 3, 60, 2},
                {150, 2, 60, 2}, {170, 4, 50, 2}, {250, 3, 60, 3}, {900, 3, 60, 2}};
  for (const auto& test : kCases) {
    left.weight = test.left_weight;
    const ReferenceValue found = EstimateValueAt(kBaseline, estimate, test.x);
    EXPECT_EQ(found.value, test.value) << test.x;
    EXPECT_EQ(found.weight, test.weight) << test.x;
  }
}

TEST(EstimateValue, RowsMoveAlongTheSlope) {
  // Shifts of 149 and 150 columns lie on either side of half a row, and the negative ones show
  // that halves go away from zero. The last case needs kNoSlope to be above 18000, or 9000 columns
  // would move the row.
  const struct {
    int divisor, quality, dx, row;
  } kCases[] = {{100, kSlopeRough, 149, 501},   {100, kSlopeRough, 150, 502},
                {100, kSlopeRough, -150, 498},  {-100, kSlopeGood, 150, 498},
                {100, kSlopeUnknown, 150, 500}, {Estimate::kNoSlope, kSlopeGood, 9000, 500}};
  for (const auto& test : kCases) {
    Estimate estimate;
    estimate.slope_divisor = test.divisor;
    estimate.slope_quality = static_cast<uint16_t>(test.quality);
    EXPECT_EQ(EstimateSlopeShift(estimate, test.dx, 500), test.row) << test.dx;
  }
}

}  // namespace
}  // namespace dorvane
