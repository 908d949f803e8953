/*
 * Checks the builder by sending it tokens and reading the document that they leave behind.
 * ToldPage sends the tokens of ordinary pages, and single ones are put between them where a test
 * needs a poor or misplaced one. The fixture resets settings and status around each test, and at
 * the end releases the page and expects no records to remain in the pools. IsLocked tells whether
 * a fatal error was reported on the way.
 */
#include "engine/document/veld_builder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class VeldBuilder : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusInit();
  }
  void TearDown() override {
    // The page must be released before the count, or its own records would be counted. The
    // settings are reset as well, since the start of a page may write them.
    PageDocumentNewPage();
    EXPECT_EQ(PoolsLiveCount(kFormatAnalysisLifetime), 0);
    StatusInit();
    SettingsDefaults();
  }

  static bool IsLocked() { return StateHasAny(EngineState::kFatalError); }

  static const DocZone& Zone(int id) { return *DocZoneById(CurrentDocument().page, id); }
  static std::string TextOf(const DocLine& line) {
    std::string text;
    for (int32_t i = line.first_position; i <= line.last_position; ++i) {
      text += static_cast<char>(line.zone->characters[i].code);
    }
    return text;
  }
  static std::vector<std::string> LinesOf(int zone) {
    std::vector<std::string> lines;
    for (const DocLine& line : Zone(zone).lines) lines.push_back(TextOf(line));
    return lines;
  }
};

TEST_F(VeldBuilder, BuildsLinesOfWords) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  // A character takes 20 pixels here, so the first word runs from 120 to 180, the gap to 210 and
  // the second word to 310.
  page.Line(1, 140, 20).Word("Two").Gap(30).Word("words", 400).EndLine();
  page.Line(1, 190).Token('E').Token('U').Word("x").EndLine();
  page.End();

  // The gap adds no character, and 'E' adds one of code 2.
  EXPECT_EQ(LinesOf(1), (std::vector<std::string>{"Twowords", "\x02x"}));
  const DocLine& first = *Zone(1).lines.first;
  EXPECT_EQ(first.left, 120);
  EXPECT_EQ(first.right, 310);
  EXPECT_EQ(first.baseline, 140);
  EXPECT_EQ(first.first_word.confidence, 700);
  const WhiteMarkup& white = *first.whites.first;
  EXPECT_EQ(white.start, 180);
  EXPECT_EQ(white.end, 210);
  EXPECT_EQ(white.position, 3);
  EXPECT_EQ(white.word.confidence, 400);
  EXPECT_EQ(white.word.box, Rect({210, 116, 308, 140}));
  EXPECT_EQ(Zone(1).characters[3].box, Rect({210, 116, 227, 140}));
  // The underline ends with its line, and the page with an open one is over.
  const DocLine& second = *first.next;
  EXPECT_EQ(second.number, 1);
  // The first line holds positions 0 to 7, so the unrecognised character stands at 8. The
  // underline begins at 9, before the x, and the line's end closes it at 10.
  EXPECT_EQ(second.events.first->position, 9);
  EXPECT_EQ(second.events.last->position, 10);
  EXPECT_EQ(Zone(1).text_box, Rect({100, 100, 900, 500}));
  EXPECT_FALSE(IsLocked());
}

// No other zone's characters may count in a line, and no record that is gone may be written to.
TEST_F(VeldBuilder, DropsWhatHasNoLine) {
  ToldPage page;
  page.Zone(1, {0, 0, 900, 500}).Zone(2, {0, 500, 900, 900});
  // Selecting the zone that the line is in keeps the line, so both letters stand together.
  page.Line(1, 40).Word("a").Token('e', {1}).Word("b");
  // Selecting zone 2 leaves the line of zone 1, and what follows is dropped without a report.
  page.Token('e', {2}).Word("lost").Token('h', {10, 10, 1}).Token('c', {1}).Token('U').EndLine();
  // Zone 3 was not told, so no line is made for it.
  page.Line(3, 40).Word("lost").EndLine();
  page.Line(2, 540).Word("c").EndLine().EndLine();
  EXPECT_EQ(LinesOf(1), std::vector<std::string>{"ab"});
  EXPECT_EQ(LinesOf(2), std::vector<std::string>{"c"});
  EXPECT_EQ(Zone(1).characters.size(), 2u);
  EXPECT_FALSE(IsLocked()) << "the rest of the page counts";

  page.End();
  page.Word("lost");
  EXPECT_EQ(Zone(2).characters.size(), 1u);
  EXPECT_TRUE(IsLocked()) << "nobody sends words behind a page";
}

TEST_F(VeldBuilder, SurvivesPoorTokens) {
  const std::string all_tags = "lcefrhadpgtxsyibYXwvqRukjonGODmVNPCAEZBHQSU?";
  // These are no arguments, one, negative ones, the largest numbers, as many as kMaxArgs, and
  // large counts with few arguments. In the last case 900,000 passes VeldToken::Number uncut, so a
  // table gets that count for its columns and rows with a single pair of bounds.
  for (const std::vector<VeldArg>& args :
       {std::vector<VeldArg>{}, std::vector<VeldArg>{1}, std::vector<VeldArg>{-1, -1, -1, -1},
        std::vector<VeldArg>(20, VeldArg(INT32_MAX)), std::vector<VeldArg>(2000, VeldArg(3)),
        std::vector<VeldArg>{1, 2, 3, 4, 5, 900'000, 900'000, 8, 9, 10}}) {
    for (const char tag : all_tags) {
      ToldPage page;
      page.Zone(1, {0, 0, 900, 500}).Line(1, 40).Word("a");
      // The poor token stands in the middle of a line and more text follows, so that damage to the
      // current line or zone would show. Nothing is compared: all tokens must get through, and the
      // pools must be empty at the end.
      VeldTokenWrite({tag, args});
      page.Word("b").EndLine().End();
    }
  }
}

TEST_F(VeldBuilder, TextOutlivesOddNumbers) {
  ToldPage page;
  // Number cuts the point size to 1,000,000, and DefineFont then cuts it to 5000.
  page.Token('f', {1, std::string_view("T"), 'R', 's', 254, 'V', 0, 0, 0, INT32_MAX, 100});
  page.Zone(1, {0, 0, 900, 500}).Token('G', {-2, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  page.Line(1, 40).Token('c', {1}).Word("a").EndLine().End();
  EXPECT_EQ(Zone(1).kind, DocZoneKind::kText) << "writers know no other";
  FinalizePageDocument(Finalisation::kAnalysis);
  EXPECT_EQ(Zone(1).lines.first->CharCount(), 1);
}

TEST_F(VeldBuilder, LeadersOfOneGapMergeWhenTheyAreNear) {
  const struct {
    int second_start, second_end;
    int leader_start, leader_end;
  } cases[] = {
      {210, 260, 100, 260},  // a gap of 6 percent
      {250, 300, 100, 200},  // 25 percent: the longer one stays
      {300, 420, 300, 420},
  };
  for (const auto& c : cases) {
    ToldPage page;
    page.Zone(1, {0, 0, 900, 500}).Line(1, 40).Word("ab");
    // The first leader runs from 100 to 200. No character comes before the second one, so both
    // fall into the same white run.
    page.Token('l', {std::string_view("."), 100, 100, 1});
    page.Token('l', {std::string_view("_-"), c.second_start, c.second_end - c.second_start, 2});
    page.Word("c").EndLine().End();
    const WhiteMarkup& white = *Zone(1).lines.first->whites.first;
    EXPECT_EQ(white.leader_start, c.leader_start) << c.second_end;
    EXPECT_EQ(white.leader_end, c.leader_end) << c.second_end;
    EXPECT_EQ(white.leader, c.leader_start == 100 ? '.' : '_');
    // The run reaches to the end of the second leader even where the first one is kept.
    EXPECT_EQ(white.end, c.second_end);
    EXPECT_EQ(white.next, nullptr);
  }
}

TEST_F(VeldBuilder, TakesTheSecondBoxOfALineForItsFirstLeader) {
  ToldPage page;
  page.Zone(1, {0, 0, 900, 500}).Line(1, 40).Word("ab");
  // The last argument says that this is no leader's box. But the first word has its box already
  // and no white run has come, so the box is kept for the leader that follows.
  page.Token('b', {50, 10, 90, 20, 20, 0}).Leader('.', 50).Word("c").EndLine().End();
  const DocLine& line = *Zone(1).lines.first;
  EXPECT_EQ(line.first_word.box, Rect({0, 16, 38, 40}));
  EXPECT_EQ(line.whites.first->leader_box, Rect({50, 10, 90, 20}));
}

TEST_F(VeldBuilder, FontsAreDefinedAndChange) {
  const auto define = [](ToldPage& page, int font, int width, char pitch, int points) {
    page.Token('f', {font, std::string_view("TE"), 'B', 'q', width, pitch, 30, 0, 20, points, 150});
  };
  ToldPage page;
  // The text uses fonts that are defined only further down, as it refers to them by number.
  page.Zone(1, {0, 0, 900, 500}).Line(1, 40).Token('c', {2}).Word("a").Token('c', {3}).Word("b");
  page.Token('c', {3}).Word("c").EndLine().Line(1, 90).Token('c', {2}).Word("d").EndLine();
  define(page, 2, 2540, 'F', 10);
  define(page, 3, 20'000, 'V', 13);
  define(page, 4, -2, 'V', 12);
  page.End();

  const DocZone& zone = Zone(1);
  EXPECT_EQ(zone.font, 2);
  std::vector<int> fonts;
  for (int i = 0; i < 4; ++i) fonts.push_back(FontAtPosition(zone, i));
  EXPECT_EQ(fonts, (std::vector<int>{2, 3, 3, 2}));
  // Font 2 comes before any character and the second 3 changes nothing, so the line has a single
  // change.
  EXPECT_EQ(zone.lines.first->first_font_change, zone.lines.first->last_font_change);
  EXPECT_EQ(zone.lines.last->start_font, 2);

  const auto& table = CurrentDocument().fonts;
  EXPECT_EQ(table[2].pitch, 10);
  EXPECT_EQ(table[2].line_height, 41);
  EXPECT_EQ(table[2].heights[0], 3000);
  EXPECT_EQ(table[2].heights[1], kDocUnset);
  EXPECT_EQ(table[3].char_width, 16'000);
  EXPECT_EQ(table[3].pitch, DocFont::kProportional);
  EXPECT_EQ(table[3].line_height, 59);
  EXPECT_EQ(table[4].char_width, 2540);
  // For 12 points, 304,800 + 50,800 + 3600 = 359,200, and a 7200th of that is 49.
  EXPECT_EQ(table[4].line_height, 49);
  EXPECT_FALSE(IsLocked());
  // The number is refused before highest_font is raised, so the highest stays 4.
  page.Token('f', {1001, std::string_view("T"), 'B', 'q', 2540, 'F'});
  EXPECT_TRUE(IsLocked());
  EXPECT_EQ(CurrentDocument().highest_font, 4);
}

TEST_F(VeldBuilder, TableCellsFindTheirTable) {
  ToldPage page;
  const auto cell = [&page](int id, int table) {
    page.Zone(id, {0, 0, 90, 50});
    // Eleven arguments leave no room for bounds, so the column count is 2 but the list of columns
    // is empty.
    page.Token('G', {table, 1, 2, 0, -1, 0, 0, 0, 0, 0, int32_t{kTableCell}});
  };
  cell(1, 7);
  cell(2, 8);
  // The table comes after its cells, so the link is made when the page ends. Behind the first
  // eight arguments stand three pairs: two go to the columns, and one is left for the rows in
  // spite of the 500.
  page.Token('j', {7, 0, 0, 200, 100, 2, 500, 0, 0, 90, 100, 200, 0, 100});
  page.End();
  const DocTable& table = *Zone(1).table;
  EXPECT_EQ(table.columns, (EngineVector<int32_t>{0, 100, 200}));
  EXPECT_EQ(table.rows, (EngineVector<int32_t>{0, 100}));
  EXPECT_EQ(Zone(2).table, nullptr);
  EXPECT_FALSE(Zone(2).HasLayoutFlags(kTableCell)) << "an ordinary zone without its table";
  EXPECT_EQ(Zone(1).column_count, 2);
  EXPECT_TRUE(Zone(1).columns.empty()) << "they stand in the group's first zone";
}

TEST_F(VeldBuilder, EachPageStartsAfresh) {
  ToldPage page;
  page.Zone(1, {0, 0, 900, 500}).Line(1, 40).Word("a");
  CurrentDocument().page.are_lines_relative = true;
  // This page starts while another is still open, so its zones and the flag set above must go.
  page.Token('p', {2, 'L', 1, 'F', 90, 0, 300, 300});
  const DocPage& started = CurrentDocument().page;
  EXPECT_FALSE(started.are_lines_relative);
  EXPECT_TRUE(started.zones.IsEmpty());
  EXPECT_EQ(started.orientation, 'L');
  EXPECT_EQ(started.sheet_code, 2);
  // The skew comes with the end of a page, so it is not known yet.
  EXPECT_EQ(started.skew, kNoSkew);
  EXPECT_EQ(VeldTokenWrite({'Z', {}}), VeldResult::kPageDropped);
  EXPECT_FALSE(PageDocumentHasPage());
}

}  // namespace
}  // namespace dorvane
