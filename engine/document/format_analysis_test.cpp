#include "engine/document/format_analysis.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/line_blocks.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using Row = std::vector<std::string_view>;

class FormatAnalysis : public testing::Test {
 protected:
  static constexpr int kPitch = testkit::ToldPage::kPitch, kLineHeight = 50, kRight = 1500;

  void SetUp() override {
    StatusInit();
    reader_.SelectEnglish();
    Start();
  }
  void TearDown() override {
    PageDocumentNewPage();
    EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
  }

  void Start() {
    page_ = {};
    baseline_ = 140;
    page_.Zone(1, {100, 100, kRight, 2900});
  }
  void Finish() {
    page_.End();
    for (DocFont& font : CurrentDocument().fonts) font.char_width = 2000;  // as they are told
    FinalizePageDocument(Finalisation::kAnalysis);
  }

  // Cells end at their stops when these are negative, and begin there otherwise.
  void TellRow(const Row& cells, const std::vector<int>& stops, char leader = '\0') {
    for (size_t i = 0; i < cells.size(); ++i) {
      const int width = static_cast<int>(cells[i].size()) * kPitch;
      const int start = stops[i] < 0 ? -stops[i] - width : stops[i];
      const int gap = 100 + start - page_.x();
      if (i == 0)
        page_.Line(1, baseline_, start);
      else if (leader != '\0')
        page_.Leader(leader, gap);
      else
        page_.Gap(gap);
      TellWords(cells[i]);
    }
    page_.EndLine();
    baseline_ += kLineHeight;
  }
  void TellWords(std::string_view text) {
    for (bool is_first = true; !text.empty(); is_first = false) {
      const size_t length = std::min(text.find(' '), text.size());
      if (!is_first) page_.Gap();
      page_.Word(text.substr(0, length));
      text.remove_prefix(std::min(length + 1, text.size()));
    }
  }
  void TellText(int lines) {
    constexpr std::string_view kLines[] = {
        "The surveyor had left the harbour before dawn and walked along the",
        "shore until the sun stood above the hills, where a small road turned",
        "inland between fields of barley and low stone walls; nobody met him"};
    for (int i = 0; i < lines; ++i) TellRow({kLines[i % 3]}, {0});
  }

  static DocZone& Zone() { return *CurrentDocument().page.zones.first; }
  static std::span<LineBlock* const> Blocks() {
    return Zone().blocks != nullptr ? std::span<LineBlock* const>(Zone().blocks->blocks)
                                    : std::span<LineBlock* const>();
  }
  static std::vector<TabKind> KindsOf(const LineBlock& block) {
    std::vector<TabKind> kinds;
    for (const BlockColumn& column : block.columns) kinds.push_back(column.kind);
    return kinds;
  }

  testkit::WordReader reader_;
  testkit::ToldPage page_;
  int baseline_ = 140;
};

TEST_F(FormatAnalysis, TablesHaveTheirColumns) {
  constexpr auto kLeft = TabKind::kLeft, kDecimal = TabKind::kDecimal;
  const struct {
    const char* what;
    std::vector<int> stops;
    char leader;
    std::vector<Row> rows;
    std::vector<TabKind> kinds;
  } cases[] = {
      {"a price list",
       {0, -900},
       '\0',
       {{"Nails", "2.50"},
        {"Long screws", "12.75"},
        {"Paint", "120.00"},
        {"Hinge", "3.10"},
        {"Brushes", "9.95"},
        {"Wire", "14.20"}},
       {kLeft, kDecimal}},
      {"a table of contents",
       {0, -1000},
       '.',
       {{"Preface", "1"},
        {"The harbour", "12"},
        {"Over the hills", "45"},
        {"Home", "101"},
        {"A map of the coast", "130"}},
       {kLeft, kDecimal}},
      {"names and towns",
       {0, 400, 800},
       '\0',
       {{"Anna Low", "Harwich", "tailor"},
        {"Peter Stonebridge", "Ely", "blacksmith"},
        {"Mary", "Newcastle", "cook"},
        {"John Barley", "York", "schoolmaster"},
        {"Ruth Hill", "Southampton", "vet"}},
       {kLeft, kLeft, kLeft}},
      {"an invoice",
       {-60, 200, -1000, -1300},
       '\0',
       {{"12", "Doors of oak", "85.00", "1020.00"},
        {"4", "Windows", "60.50", "242.00"},
        {"100", "Tiles", "1.20", "120.00"},
        {"1", "Delivery", "35.00", "35.00"},
        {"20", "Bags of sand", "2.25", "45.00"}},
       {kDecimal, kLeft, kDecimal, kDecimal}},
  };
  for (const auto& [what, stops, leader, rows, kinds] : cases) {
    Start();
    TellText(6);
    baseline_ += kLineHeight;
    for (const Row& row : rows) TellRow(row, stops, leader);
    baseline_ += kLineHeight;
    TellText(6);
    Finish();
    ASSERT_EQ(Blocks().size(), 1u) << what;
    const LineBlock& block = *Blocks()[0];
    EXPECT_EQ(block.first_line->number, 6) << what;
    EXPECT_EQ(block.last_line->number, 5 + static_cast<int>(rows.size())) << what;
    EXPECT_EQ(KindsOf(block), kinds) << what;
    EXPECT_TRUE(block.description->IsPermanent()) << what;
    EXPECT_EQ(LearntFormats().relations.first->tables.size(), 1u) << what;
    for (const DocLine& line : Zone().lines) {
      const bool is_in_table = line.number > 5 && line.number <= block.last_line->number;
      EXPECT_EQ(line.IsActive(), !is_in_table) << what << ", line " << line.number;
    }
  }
}

// Though its first row seems to be aligned otherwise than those below it.
TEST_F(FormatAnalysis, ATableKeepsAllItsRows) {
  const std::vector<Row> rows = {{"cow", "under", "byre"},
                                 {"cow", "beside", "it"},
                                 {"donkey", "at", "pond"},
                                 {"horse", "under", "field"},
                                 {"pig", "at", "pond"}};
  for (const Row& row : rows) TellRow(row, {0, 400, 700});
  Finish();
  int lines = 0;
  for (const LineBlock* block : Blocks()) lines += LineCount(*block);
  EXPECT_EQ(lines, 5);
}

TEST_F(FormatAnalysis, ATableIsKnownOnTheNextPage) {
  const std::vector<Row> rows = {{"Nails", "2.50"}, {"Long screws", "12.75"}, {"Paint", "120.00"},
                                 {"Hinge", "3.10"}, {"Brushes", "9.95"},      {"Wire", "14.20"}};
  for (int number = 1; number <= 2; ++number) {
    PageDocumentClear();
    page_.Token('p', {number, 'P', 1, 'S', 0, 0, page_.kResolution, page_.kResolution});
    baseline_ = 140;
    page_.Zone(1, {100, 100, kRight, 2900});
    for (const Row& row : rows) TellRow(row, {0, -900});
    Finish();
    ASSERT_EQ(Blocks().size(), 1u);
    const FormatLists& learnt = LearntFormats();
    EXPECT_EQ(learnt.tables.first, learnt.tables.last);
    EXPECT_EQ(learnt.tables.first->usage_count, number);
    EXPECT_EQ(learnt.relations.first, learnt.relations.last);
    EXPECT_EQ(Blocks()[0]->description, learnt.tables.first);
  }
}

TEST_F(FormatAnalysis, WhiteRunsTellOfTabs) {
  const struct {
    std::string_view before, after;
    int gap;
    uint16_t flags;
  } cases[] = {
      {"barley", "walls", 20, 0},
      {"barley", "walls", 40, kWideWhite},
      {"barley", "walls", 120, kWideWhite | kVeryWideWhite},
      {"barley", "12.50", 30, kNumberFollows | kNullValueFollows},
      {"barley,", "12.50", 30, kNumberFollows},
      {"12.50", "walls", 30, kNumberPrecedes | kNullValuePrecedes},
      {"12,", "walls", 30, 0},
      {"barley", "N/A", 30, kNullValueFollows},
      {"barley", "12.50", 10, 0},  // too narrow
  };
  for (const auto& [before, after, gap, flags] : cases) {
    Start();
    TellText(1);
    page_.Line(1, baseline_).Word("stone").Gap().Word(before).Gap(gap).Word(after).Gap();
    page_.Word("tide").EndLine();
    Finish();
    const WhiteMarkup& white = *Zone().lines.last->whites.first->next;
    EXPECT_EQ(white.tab_flags, flags) << before << " " << gap << " " << after;
  }
}

// A rule stands where it is on the page, the line in its zone.
TEST_F(FormatAnalysis, ARuleBetweenWordsPartsColumns) {
  for (const bool is_crossed : {true, false}) {
    Start();
    const int x = is_crossed ? 100 + 5 * kPitch + 50 : 50;
    page_.Token('r', {x, 130, 'V', 200, 's', 3, 0, 1, 'R', 0});
    page_.Line(1, baseline_).Word("stone").Gap(100).Word("walls").EndLine();
    Finish();
    const WhiteMarkup& white = *Zone().lines.first->whites.first;
    EXPECT_EQ((white.tab_flags & kRuleCrosses) != 0, is_crossed);
  }
}

TEST_F(FormatAnalysis, TextHasNoColumns) {
  TellText(12);
  Finish();
  EXPECT_TRUE(Blocks().empty());
  ASSERT_NE(Zone().groups, nullptr);
  EXPECT_EQ(Zone().dominant_left, nullptr) << "only while the zone is analysed";
}

// Tables far apart from each other, more than a zone can hold.
TEST_F(FormatAnalysis, AFullListLosesNoLine) {
  for (int i = 0; i < 70; ++i) {
    TellRow({"12.50", "Total", "99.75"}, {(i % 2) * 200, 400 + (i % 3) * 100, -1200});
    baseline_ += 200;
  }
  Finish();
  EXPECT_LE(Blocks().size(), LineBlockList::kMaxBlocks);
  EXPECT_TRUE(LineBlocksHoldInactiveLines(Zone()));
}

TEST_F(FormatAnalysis, HeadingsAndVersesAreCentred) {
  constexpr int kWidth = 68 * kPitch;
  TellText(6);
  baseline_ += 2 * kLineHeight;
  const auto centred = [&](std::string_view text) {
    TellRow({text}, {(kWidth - static_cast<int>(text.size()) * kPitch) / 2});
  };
  centred("OF THE HARBOUR AND THE ROAD");
  baseline_ += 2 * kLineHeight;
  TellText(6);
  Finish();
  std::vector<int> found;
  for (const LineGroup* group = Zone().groups; group != nullptr; group = group->next) {
    if (group->members->paragraph->kind == ParagraphKind::kCentred) {
      found.push_back(group->first_line->number);
    }
  }
  EXPECT_EQ(found, std::vector<int>{6});
}

// There is no character before the leader.
TEST_F(FormatAnalysis, LinesMayBeginWithALeader) {
  page_.Line(1, baseline_).Leader('.', 300).Word("12").EndLine();
  baseline_ += kLineHeight;
  page_.Line(1, baseline_).Leader('_', 600).EndLine();
  baseline_ += kLineHeight;
  TellText(3);
  Finish();
  EXPECT_TRUE(LineBlocksHoldInactiveLines(Zone()));
}

}  // namespace
}  // namespace dorvane
