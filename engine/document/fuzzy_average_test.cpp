/*
 * Tests the averages by themselves and through the paragraph and table descriptions that hold
 * them. The fixture starts each test on a new page and checks at the end that no object of the
 * format analysis lifetime is left. Averages made by Average() are plain local values outside pool
 * and lists, while Paragraph() makes page records that a test deletes, merges or makes permanent.
 */
#include "engine/document/fuzzy_average.h"

#include <gtest/gtest.h>

#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/document/paragraph_description.h"
#include "engine/document/table_description.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

// A character is 25.4 wide.
class FuzzyAverages : public testing::Test {
 protected:
  void SetUp() override { PageDocumentNewPage(); }
  void TearDown() override {
    PageDocumentNewPage();
    // A reference that is never given up shows here, whichever test lost it.
    EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
  }

  static FuzzyAverage Average(FuzzyType type, std::initializer_list<int> values, int font = 0) {
    FuzzyAverage average;
    average.type = type;
    average.font = font;
    // Samples are added without a test of fit, so a test can build ranges wider than the
    // tolerance.
    for (const int value : values) FuzzyAverageSample(value, average);
    return average;
  }
  static PpdRecord& Paragraph(int first_left, int left) {
    PpdRecord& paragraph = *PpdInitPage(ParagraphKind::kNormal);
    paragraph.font = 0;
    PpdFuzzyAdd(first_left, paragraph, FuzzyType::kFirstLineLeft);
    PpdFuzzyAdd(left, paragraph, FuzzyType::kOtherLinesLeft);
    return paragraph;
  }
};

TEST_F(FuzzyAverages, MeansAndRanges) {
  EXPECT_EQ(FuzzyAverageMean(Average(FuzzyType::kFirstLineLeft, {})), kDocUnset);
  // The sum 203 plus half the count, 1, divided by 2.
  EXPECT_EQ(FuzzyAverageMean(Average(FuzzyType::kFirstLineLeft, {100, 103})), 102);
  const FuzzyAverage tab = Average(FuzzyType::kTabPosition, {100, 110, 120});
  EXPECT_EQ(tab.min, 100);
  EXPECT_EQ(tab.max, 100) << "tabs keep their first range";
  EXPECT_EQ(FuzzyAverageMean(tab), 110);
}

TEST_F(FuzzyAverages, ValuesFitWithinTheTolerance) {
  const FuzzyAverage left = Average(FuzzyType::kFirstLineLeft, {100});
  // A quarter character is 6.35 wide, so 32 comes to 5 and 38 to 6, where the limit of twice the
  // tolerance lies.
  EXPECT_TRUE(FaValueAccepts(132, left)) << "5 quarter characters away";
  EXPECT_FALSE(FaValueAccepts(138, left)) << "6 of them";

  PpdRecord& paragraph = Paragraph(100, 100);
  PpdFuzzyAdd(132, paragraph, FuzzyType::kFirstLineLeft);
  EXPECT_EQ(paragraph.Average(FuzzyType::kFirstLineLeft)->count, 2);
  // The range is 100 to 132 by now; 200 would stretch it to 100 wide, about 16 quarters. The slot
  // drops its average and begins another.
  PpdFuzzyAdd(200, paragraph, FuzzyType::kFirstLineLeft);
  EXPECT_EQ(paragraph.Average(FuzzyType::kFirstLineLeft)->count, 1) << "it starts afresh";
  PpdDelete(&paragraph);
}

// The widths round to 25, 20 and 23. Between 25 and 20 the difference of 5 reaches a quarter of
// 20; between 25 and 23 it is 2, below the limit of 5.
TEST_F(FuzzyAverages, FontsMustBeAlike) {
  CurrentDocument().fonts[1] = CurrentDocument().fonts[0];
  CurrentDocument().fonts[1].char_width = 2032;
  CurrentDocument().fonts[2] = CurrentDocument().fonts[0];
  CurrentDocument().fonts[2].char_width = 2300;
  const FuzzyAverage a = Average(FuzzyType::kFirstLineLeft, {100});
  const FuzzyAverage b = Average(FuzzyType::kFirstLineLeft, {100}, 1);
  const FuzzyAverage c = Average(FuzzyType::kFirstLineLeft, {100}, 2);
  EXPECT_FALSE(FaCompatible(&a, &b));
  EXPECT_TRUE(FaCompatible(&a, &c));
  EXPECT_TRUE(FaCompatible(&a, nullptr));
}

TEST_F(FuzzyAverages, LiveAsLongAsSomebodyHoldsThem) {
  PpdRecord& first = Paragraph(160, 100);
  PpdMakePermanent(first);
  FuzzyAverage* margin = first.Average(FuzzyType::kOtherLinesLeft);
  FuzzyValueSet(CurrentDocument().list_left_margin, margin);

  // A copy shares what is listed.
  PpdRecord* copy = PpdCopy(first);
  EXPECT_EQ(copy->Average(FuzzyType::kOtherLinesLeft), margin);
  // One is held by the slot of `first`, the other by the document's left margin. The copy's slot
  // counts as a page reference.
  EXPECT_EQ(margin->permanent_references, 2);
  EXPECT_EQ(margin->page_references, 1);
  PpdMergeDelete(copy, first);
  EXPECT_EQ(first.usage_count, 2);
  EXPECT_EQ(margin->page_references, 0);

  PpdDelete(&first);
  // The document's value alone keeps the average alive now.
  EXPECT_EQ(FuzzyAverageMean(*CurrentDocument().list_left_margin), 100);
  FuzzyValueSet(CurrentDocument().list_left_margin, nullptr);
  // First-line edges are in this list too, so the average at 160 must have gone as well.
  EXPECT_EQ(LearntFormats().averages[FuzzyListOf(FuzzyType::kOtherLinesLeft)], nullptr);
}

TEST_F(FuzzyAverages, ParagraphsAreKnownAgain) {
  PpdRecord& indented = Paragraph(160, 100);
  PpdMakePermanent(indented);
  // Shifts of 10 and 5 are at most 2 quarters. The other cases are 60 and 100 away, over 9 and 15
  // quarters, and one edge that doesn't fit is enough to fail.
  const struct {
    int first_left, left;
    bool is_known;
  } cases[] = {{160, 100, true}, {170, 105, true}, {100, 100, false}, {160, 200, false}};
  for (const auto& c : cases) {
    PpdRecord& paragraph = Paragraph(c.first_left, c.left);
    EXPECT_EQ(PpdFindPermanent(paragraph), c.is_known ? &indented : nullptr)
        << c.first_left << ", " << c.left;
    PpdDelete(&paragraph);
  }
}

// Both are equally used and like each other; the later one stands for both.
TEST_F(FuzzyAverages, AliasesEnd) {
  PpdRecord& a = Paragraph(100, 100);
  PpdRecord& b = Paragraph(100, 100);
  PpdMakePermanent(a);
  PpdMakePermanent(b);
  EXPECT_EQ(PpdFindAlias(b), &a);
  EXPECT_EQ(PpdFindAlias(a), nullptr);
  a.spacing_below = 1;  // nearer than its own lines: not even like itself
  PpdFuzzyAdd(50, a, FuzzyType::kLineSpacing);
  EXPECT_EQ(PpdFindAlias(a), nullptr);
}

TEST_F(FuzzyAverages, TablesMergeTheirColumns) {
  const auto table = [](int left, int right) {
    TpdRecord& made = *TpdInitPage();
    made.font = 0;
    made.columns.resize(2);
    TpdColumnFuzzyCreate(left, made, 0, TabKind::kLeft);
    TpdColumnFuzzyCreate(right, made, 1, TabKind::kRight);
    // The first column reaches 10 into the second, so that the merge has an overlap to resolve.
    made.columns[0].right = left + 200;
    made.columns[1].left = left + 190;
    return &made;
  };
  TpdRecord* known = table(100, 500);
  TpdMakePermanent(*known);
  TpdRecord* again = table(110, 495);
  TpdRecord* other = table(300, 500);
  EXPECT_EQ(TpdFindPermanent(*again), known);
  EXPECT_EQ(TpdFindPermanent(*other), nullptr);
  TpdMergeDelete(again, *known);
  EXPECT_EQ(known->usage_count, 2);
  // The mean of 100 and 110.
  EXPECT_EQ(FuzzyAverageMean(*known->columns[0].position), 105);
  // The right edges were 300 and 310, the left edges of the second column 290 and 300; the
  // smallest left edge wins.
  EXPECT_EQ(known->columns[0].right, 290) << "up to the next column";
  TpdDrop(other);
  TpdDrop(known);
  // The merge raised the usage count to 2, so a single drop leaves the table listed.
  EXPECT_EQ(LearntFormats().tables.first, known);
}

}  // namespace
}  // namespace dorvane
