#include "engine/lines/line_grouping.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "engine/lines/bar_cut.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_passes.h"
#include "testkit/solid_fragment.h"

namespace dorvane {
namespace {

using testkit::Solid;

// Fragments at 300 dpi, where text is at least 12 pixels high. Rows are written as those of the
// page: nothing is skewed.
class LineGrouping : public testing::Test {
 protected:
  void Add(const FragmentBox& box) { builder_.working.push_back(Solid(box)); }

  // Letters side by side.
  void AddRow(int32_t top, int32_t bottom, int count, int32_t left = 100) {
    for (int i = 0; i < count; ++i) Add({left + 30 * i, top, left + 30 * i + 20, bottom});
  }

  std::vector<size_t> CountsOf(FragmentList LineRecord::*list) const {
    std::vector<size_t> counts;
    for (const LineRecord& line : lines_) counts.push_back((line.*list).size());
    return counts;
  }
  std::vector<size_t> MainCounts() const { return CountsOf(&LineRecord::main); }

  const LineBuildParams params_ = LineBuildParamsFor(300, 300);
  FragmentVector source_;
  RegionQuery query_;
  ZoneLineList lines_;
  LineBuilder builder_{params_, {}, 1, source_, query_, lines_};
};

using Counts = std::vector<size_t>;

TEST_F(LineGrouping, FindsLinesLongAndShort) {
  EXPECT_FALSE(LineBuilderGroupLines(builder_));
  AddRow(340, 364, 2);  // found although the others stand out much more
  AddRow(100, 124, 30);
  AddRow(160, 184, 28);
  AddRow(220, 244, 30);
  Add({100, 280, 700, 282});  // no text height
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{30, 28, 30, 2}));
  EXPECT_EQ(lines_.back().main.front()->box.left, 100);

  const LineRecord& first = lines_.front();
  EXPECT_TRUE(first.has_reference_rows);
  EXPECT_EQ(first.mean_line_row, 100);
  EXPECT_EQ(first.baseline_row, 124);
  EXPECT_EQ(first.x_height_rows, 25);
  EXPECT_EQ(first.text, (RowRange{100, 124}));
}

// As the number of a page can be. What is higher than any line is no letter.
TEST_F(LineGrouping, SeesALetterAloneHoweverNarrow) {
  AddRow(100, 124, 30);
  AddRow(160, 184, 30);
  Add({500, 400, 504, 424});
  Add({20, 600, 24, 900});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{30, 30, 1}));
}

TEST_F(LineGrouping, SeesLinesOfMarksAlone) {
  const struct {
    const char* what;
    std::vector<FragmentBox> marks;
    Counts expected;
  } cases[] = {
      {"dots", {{100, 180, 104, 184}, {120, 180, 124, 184}, {140, 180, 144, 184}}, {30, 3, 30}},
      {"a dash", {{100, 170, 114, 173}}, {30, 1, 30}},
      {"two dashes", {{100, 170, 114, 173}, {120, 170, 134, 173}}, {30, 2, 30}},
      {"two dots", {{100, 180, 104, 184}, {120, 180, 124, 184}}, {30, 30}},
      {"uneven specks",
       {{100, 180, 104, 184}, {120, 180, 124, 184}, {170, 180, 174, 184}},
       {30, 30}},
      {"dots on letters",
       {{104, 208, 108, 212}, {134, 208, 138, 212}, {164, 208, 168, 212}},
       {30, 33}},
  };
  for (const auto& test : cases) {
    lines_.clear();
    builder_.working.clear();
    AddRow(100, 124, 30);
    AddRow(220, 244, 30);
    for (const FragmentBox& mark : test.marks) Add(mark);
    EXPECT_TRUE(LineBuilderGroupLines(builder_));
    EXPECT_EQ(MainCounts(), test.expected) << test.what;
  }
}

// The decimal points of "-8.5 -0.8" are as high as small letters, but say nothing of the others.
TEST_F(LineGrouping, KeepsDashesBesideLargeFiguresWithPoints) {
  for (const int32_t top : {100, 260, 420}) {
    for (const int32_t left : {100, 400, 700}) {
      Add({left, top + 38, left + 24, top + 47});
      Add({left + 30, top, left + 76, top + 72});
      Add({left + 88, top + 60, left + 100, top + 72});
      Add({left + 113, top, left + 156, top + 72});
    }
  }
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{12, 12, 12}));
  EXPECT_EQ(lines_.front().x_height_rows, 73);
}

// A row of dashes between capitals stands as close to them as accents would.
TEST_F(LineGrouping, SeesRulesOfDashesBetweenCapitals) {
  AddRow(100, 158, 30);
  for (int i = 0; i < 30; ++i) Add({100 + 30 * i, 192, 120 + 30 * i, 198});
  AddRow(232, 290, 12);
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{30, 30, 12}));
}

TEST_F(LineGrouping, SeesTwoDigitsOnAnEmptyPage) {
  Add({500, 100, 509, 124});
  Add({500, 3000, 509, 3024});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{1, 1}));
}

// The stars of "************1234" outweigh them, and stand high above their feet.
TEST_F(LineGrouping, KeepsFiguresBehindStars) {
  AddRow(60, 104, 30);
  AddRow(160, 175, 12);
  AddRow(160, 204, 4, 460);
  AddRow(260, 304, 30);
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{30, 16, 30}));
}

// "96%" beside small text, whose rows alone hold much ink. The rings leave a valley above them.
TEST_F(LineGrouping, KeepsLargeFiguresBesideSmallText) {
  AddRow(40, 54, 18, 400);
  for (const FragmentBox& box : {FragmentBox{100, 100, 157, 190},
                                 {168, 100, 226, 190},
                                 {243, 100, 286, 140},
                                 {262, 100, 333, 190},
                                 {308, 150, 350, 190}}) {
    Add(box);
  }
  AddRow(176, 190, 18, 400);
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{18, 23}));
}

TEST_F(LineGrouping, PartsRowsThatSomethingTallHoldsTogether) {
  AddRow(100, 124, 20);
  Add({100, 182, 111, 201});
  Add({170, 169, 183, 201});
  Add({240, 152, 261, 177});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{20, 1, 2}));
}

// Accents of capitals, far apart and higher than a dot: a row of their own, but no line.
TEST_F(LineGrouping, MergesThinLinesIntoTheNearerNeighbour) {
  struct Case {
    int32_t top;
    Counts expected;
  };
  for (const Case& test : {Case{178, {20, 23}}, Case{162, {23, 20}}}) {
    lines_.clear();
    builder_.working.clear();
    AddRow(100, 158, 20);
    AddRow(196, 254, 20);
    for (const int32_t left : {130, 330, 600}) Add({left, test.top, left + 12, test.top + 13});
    EXPECT_TRUE(LineBuilderGroupLines(builder_));
    EXPECT_EQ(MainCounts(), test.expected) << test.top;
  }
}

TEST_F(LineGrouping, TwoAccentsAboveEachOtherAreNoLine) {
  AddRow(196, 220, 20);
  for (const int32_t left : {700, 730, 760}) Add({left, 183, left + 20, 232});
  for (const int32_t left : {130, 330, 600}) Add({left, 174, left + 12, 194});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{26}));
}

TEST_F(LineGrouping, GivesSmallFragmentsToTheLineThatClaimsThem) {
  AddRow(100, 124, 20);
  AddRow(160, 184, 20);
  Add({110, 90, 114, 94});    // a dot on an i
  Add({700, 180, 704, 187});  // a comma
  Add({300, 20, 304, 24});    // noise far above
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{21, 21}));
  EXPECT_EQ(builder_.working.size(), 1u);
}

// Those of capitals may stand just outside of their line's claim.
TEST_F(LineGrouping, ReachesForHighAccents) {
  AddRow(100, 124, 20);
  const int32_t claim_top = 86;  // half a band above the letters
  Add({112, claim_top - 4, 118, claim_top + 1});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(lines_.front().claim.top, claim_top);
  EXPECT_TRUE(builder_.working.empty());
}

// Where lines stand close, the lower one claims the rows of underscores. Below the last line nobody
// does.
TEST_F(LineGrouping, LeavesUnderscoresInTheirLine) {
  for (const int32_t top : {100, 136}) {
    AddRow(top, top + 24, 10);
    AddRow(top, top + 24, 10, 446);
    Add({388, top + 30, 440, top + 33});  // the letter before may reach over it
  }
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{21, 21}));
}

// Small print may begin right below.
TEST_F(LineGrouping, LeavesFullStopsInTheirLine) {
  for (const bool is_dot_of_i : {false, true}) {
    lines_.clear();
    builder_.working.clear();
    AddRow(100, 124, 20);
    AddRow(131, 141, 17);
    AddRow(126, 141, 3, 200);
    Add({691, 122, 695, 126});  // behind the last letter
    if (is_dot_of_i) Add({690, 130, 696, 142});
    EXPECT_TRUE(LineBuilderGroupLines(builder_));
    EXPECT_EQ(MainCounts()[0], is_dot_of_i ? 20u : 21u);
  }
}

// "37.50" of 8 points in a zone of its own: nothing reaches below the figures.
TEST_F(LineGrouping, KeepsTheDecimalPointOfOneAmount) {
  for (const int32_t left : {76, 95, 123, 141}) Add({left, 82, left + 14, 104});
  Add({115, 102, 117, 104});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{5}));
}

TEST_F(LineGrouping, LeavesRowsOfDotsOutOfTheText) {
  AddRow(100, 140, 20);
  for (int i = 0; i < 60; ++i) Add({100 + 10 * i, 146, 105 + 10 * i, 151});
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{20}));
  EXPECT_EQ(CountsOf(&LineRecord::secondary), (Counts{60}));
}

TEST_F(LineGrouping, HandsRulesToTheirLines) {
  AddRow(100, 124, 20);
  AddRow(160, 184, 20);
  for (const int32_t row : {127, 185, 900}) builder_.rules.push_back(Solid({100, row, 600, row}));
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(CountsOf(&LineRecord::rules), (Counts{1, 1}));
  EXPECT_EQ(builder_.rules.size(), 1u);
}

// They are as wide as short blanks, which lie below the letters beside them.
TEST_F(LineGrouping, TakesLargeDashesBack) {
  AddRow(100, 160, 5);
  AddRow(100, 160, 5, 400);
  for (const int32_t row : {127, 160}) {
    builder_.rules.push_back(Solid({260, row, 380, row + 5}));
    NoteAsRule(*builder_.rules.back(), builder_);
  }
  EXPECT_TRUE(LineBuilderGroupLines(builder_));
  EXPECT_EQ(MainCounts(), (Counts{11}));
  EXPECT_EQ(CountsOf(&LineRecord::rules), (Counts{1}));
  EXPECT_EQ(builder_.rule_segments.size(), 1u);
}

// --- What grouping leaves over ---

class LineLeftovers : public LineGrouping {
 protected:
  void SetUp() override {
    AddRow(100, 124, 20);
    AddRow(150, 174, 20);
    ASSERT_TRUE(LineBuilderGroupLines(builder_));
  }
};

TEST_F(LineLeftovers, CutsInkThatJoinsTwoLines) {
  Add({400, 100, 420, 174});
  LineAssignLeftovers(builder_);
  EXPECT_EQ(MainCounts(), (Counts{21, 21}));
  EXPECT_TRUE(builder_.working.empty());
}

// A comma may be as high as the smallest letters, and hang out of its line.
TEST_F(LineLeftovers, TakesTheSmallestLetters) {
  Add({691, 119, 695, 118 + builder_.params.min_text_height});
  LineAssignLeftovers(builder_);
  EXPECT_EQ(MainCounts(), (Counts{21, 20}));
}

TEST_F(LineLeftovers, KnowsWhatIsNoText) {
  struct Case {
    FragmentBox box;
    FragmentType type;
  };
  const Case kCases[] = {{{400, 100, 402, 174}, FragmentType::kLeftoverBar},
                         {{900, 100, 920, 174}, FragmentType::kBehindText},
                         {{400, 127, 404, 131}, FragmentType::kNone}};
  for (const Case& test : kCases) {
    Add(test.box);
    const SmartFragmentPointer leftover = builder_.working.back();
    LineAssignLeftovers(builder_);
    EXPECT_EQ(leftover->type, test.type);
  }
  EXPECT_EQ(MainCounts(), (Counts{20, 20}));
  EXPECT_EQ(builder_.working.size(), 3u);
}

// --- Specks ---

// What is as small as a full stop in small print is noise only where no text is, and skewed text is
// not on the same rows everywhere.
TEST(LineCleanNoiseAndMarks, FollowsSkewedText) {
  LineRecord line;
  const auto add = [&line](const FragmentBox& box, int32_t fall) {
    line.main.push_back(Solid({box.left, box.top + fall, box.right, box.bottom + fall}));
    line.main.back()->row_offset = 100 - fall;
  };
  for (int i = 0; i < 40; ++i) add({30 * i, 100, 30 * i + 20, 124}, i);
  add({1200, 122, 1202, 124}, 40);
  add({1210, 140, 1212, 142}, 40);
  LineComputeReferences(line);
  LineCleanNoiseAndMarks(line, LineBuildParamsFor(300, 300));
  EXPECT_EQ(line.main.size(), 41u);
  EXPECT_EQ(line.main.back()->box.left, 1200);
}

// --- Accents ---

// Two lines of tiny print have small fragments in two rows, too, but no letters between them.
TEST(LineSortSmall, ManyAccentsAndDotsBelowAreNoTwoLines) {
  for (const int letters : {6, 40}) {
    LineRecord line;
    line.claim = {90, 134};
    line.text = {100, 124};
    line.right_x = 1200;
    for (int i = 0; i < letters; ++i) line.main.push_back(Solid({30 * i, 106, 30 * i + 20, 124}));
    for (int i = 0; i < 15; ++i) {
      const int32_t left = 77 * i;
      line.secondary.push_back(Solid({left, 96, left + 6, 99}));
      line.secondary.push_back(Solid({left, 128, left + 2, 130}));
    }
    LineSortSmall(line, LineBuildParamsFor(300, 300));
    EXPECT_EQ(line.has_two_rows, letters == 6);
  }
}

// In worn print hardly anything is left of some dots.
TEST(LineCleanNoiseAndMarks, KeepsTheDotOfAnI) {
  LineRecord line;
  for (int i = 0; i < 40; ++i) line.main.push_back(Solid({30 * i, 100, 30 * i + 20, 124}));
  const FragmentBox kStem = {1200, 100, 1205, 124}, kDot = {1201, 87, 1203, 89};
  const FragmentBox kSpeck = {605, 87, 607, 89};  // above a wider letter
  for (const FragmentBox& box : {kStem, kDot, kSpeck}) line.main.push_back(Solid(box));
  LineComputeReferences(line);
  LineCleanNoiseAndMarks(line, LineBuildParamsFor(300, 300));
  EXPECT_EQ(line.main.size(), 42u);
  EXPECT_EQ(line.main.back()->box.left, kDot.left);
}

// --- Words ---

// The comma of "11,00" comes back. A quotation mark and an accent of the lower line stand as close
// behind letters of the upper one.
TEST(LineBuilderTakeCommasBack, LeavesTheLowerLineItsOwnMarks) {
  const LineBuildParams params = LineBuildParamsFor(300, 300);
  FragmentVector source;
  const RegionQuery query;
  ZoneLineList lines(2);
  LineBuilder builder(params, {}, 1, source, query, lines);
  const auto add = [](LineRecord& line, std::initializer_list<FragmentBox> boxes) {
    for (const FragmentBox& box : boxes) line.main.push_back(testkit::Solid(box));
  };
  add(lines.front(), {{100, 100, 122, 136},
                      {300, 100, 322, 136},
                      {700, 100, 714, 136},
                      {728, 100, 742, 136},
                      {764, 100, 787, 136},
                      {792, 100, 814, 136}});
  add(lines.back(), {{100, 140, 122, 176},
                     {126, 131, 133, 143},
                     {140, 140, 162, 176},
                     {326, 131, 333, 143},
                     {318, 146, 340, 176},
                     {753, 131, 760, 143}});
  LineBuilderTakeCommasBack(builder);
  ASSERT_EQ(lines.front().main.size(), 7u);
  EXPECT_EQ((*std::next(lines.front().main.begin(), 4))->box.left, 753);
  EXPECT_EQ(lines.back().main.size(), 5u);
}

TEST(LineWordMarks, FindsWordsAndStackedParts) {
  const LineBuildParams params = LineBuildParamsFor(300, 300);
  FragmentVector source;
  const RegionQuery query;
  ZoneLineList lines(2);  // the first one has lost all its fragments
  LineBuilder builder(params, {}, 1, source, query, lines);
  LineRecord& line = lines.back();
  line.text = {100, 130};
  const FragmentBox kText[] = {
      {100, 106, 120, 130}, {124, 106, 128, 130}, {124, 100, 128, 103},  // an i
      {132, 106, 152, 130}, {170, 106, 190, 130}, {194, 106, 214, 130},  // a word
      {217, 127, 220, 130}, {240, 106, 260, 130}};                       // and a full stop
  for (const FragmentBox& box : kText) line.main.push_back(Solid(box));
  LineWordMarks(builder);

  std::vector<int32_t> starts;
  for (const auto& start : line.word_starts) starts.push_back((*start)->box.left);
  EXPECT_EQ(starts, (std::vector<int32_t>{100, 170, 240}));
  EXPECT_EQ(line.gap_starts.size(), 3u);
  std::vector<FragmentClass> classes;
  for (const SmartFragmentPointer& fragment : line.main) classes.push_back(fragment->word_class);
  using enum FragmentClass;
  EXPECT_EQ(classes, (std::vector{kWordStart, kOrdinary, kStacked, kOrdinary, kWordStart, kOrdinary,
                                  kMark, kWordStart}));
}

}  // namespace
}  // namespace dorvane
