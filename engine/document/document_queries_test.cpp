/*
 * Checks the measuring and walking functions on small documents with numbers that can be worked
 * out by hand. The fixture puts settings, status and document back to a known state, and the tests
 * then either set fields of a font directly or tell a page through testkit::ToldPage. Once the
 * page has ended, they reach into its first zone, change flags, fonts or baselines there, and ask
 * the functions again. Told text has 20 tenths of a millimetre per character and the default font
 * about 25, which explains most of the expected values.
 */
#include "engine/document/document_queries.h"

#include <gtest/gtest.h>

#include <string_view>

#include "engine/document/document_lifetime.h"
#include "engine/document/page_document.h"
#include "engine/document/word_patterns.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

class DocumentQueries : public testing::Test {
 protected:
  void SetUp() override {
    SettingsDefaults();
    StatusInit();
    PageDocumentNewPage();
  }
  void TearDown() override { PageDocumentNewPage(); }

  static DocFont& Font(int number) { return CurrentDocument().fonts[number]; }
  // Follows the first zone without a check, so a test must have told a page with a zone before it
  // calls this.
  static DocZone& Zone() { return *CurrentDocument().page.zones.first; }
};

// 254 tenths of a millimetre are an inch, which holds 10 characters of the default font, so 40
// quarters, and 20 characters of font 2 at 1270 micrometres, so 80. Rounding shows in 60 * 2 / 41
// = 2.9, which gives 3. CharsInWidth differs from the others: for font 3, which has no width, it
// answers 0 and doesn't fall back on the default font.
TEST_F(DocumentQueries, UnitsOfAFont) {
  Font(2).char_width = 1270;
  Font(2).point_size = 10;
  EXPECT_EQ(ToQuarterChars(254, 0), 40);
  EXPECT_EQ(ToQuarterChars(254, 2), 80);
  EXPECT_EQ(ToQuarterChars(254, 3), 40) << "as wide as the default font";
  EXPECT_EQ(ToHalfChars(254, 0), 20);
  EXPECT_EQ(ToQuarterUnits(10, 0), 4);
  EXPECT_EQ(ToHalfUnits(10, 0), 1);
  EXPECT_EQ(ToHalfUnits(60, 41), 3);
  EXPECT_EQ(QuarterUnitsScale(-1, 5), -2) << "rounded down";
  EXPECT_EQ(QuarterCharsToTenthMm(4, 0), 25);
  EXPECT_EQ(CharsInWidth(0, 5, true, 0), 1);
  EXPECT_EQ(CharsInWidth(0, 5, false, 0), 0);
  EXPECT_EQ(CharsInWidth(0, 254, false, 0), 10);
  EXPECT_EQ(CharsInWidth(0, 254, false, 3), 0);
  EXPECT_EQ(DocFontCoreHeight(2), 24);
  EXPECT_EQ(DocFontEdgeHeight(2), 5);
}

TEST_F(DocumentQueries, InterpolatesBetweenTwoValues) {
  // The ends may come in either order: from 10 down to 0, the value 2 lies eight tenths of the way
  // and gives 80. Values beyond an end are held at 0 or 100, and equal ends give 0, not a division
  // by zero.
  const struct {
    int x, a, b, expected;
  } cases[] = {{5, 0, 10, 50},   {5, 10, 0, 50}, {12, 10, 0, 0}, {12, 0, 10, 100},
               {-1, 10, 0, 100}, {2, 10, 0, 80}, {3, 3, 3, 0}};
  for (const auto& c : cases) EXPECT_EQ(LinearInterpolate(c.x, c.a, c.b, 100), c.expected) << c.x;
}

TEST_F(DocumentQueries, WalksLeaveOutLines) {
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 900, 500});
  for (int i = 0; i < 5; ++i) page.Line(1, 40 + 40 * i).Word("a").EndLine();
  page.End();
  DocLine* lines[5];
  int count = 0;
  // Fills the array without a bound, so the page above must have exactly as many lines as the
  // array has places.
  for (DocLine& line : Zone().lines) lines[count++] = &line;
  lines[0]->first_position = -1;
  lines[2]->flags |= kLineInactive;
  lines[4]->flags |= kLineInactive;
  EXPECT_EQ(DocLineFirst(Zone()), lines[1]);
  EXPECT_EQ(DocLineNext(*lines[1]), lines[2]);
  EXPECT_EQ(DocLineNextActive(*lines[1]), lines[3]);
  EXPECT_EQ(DocLineNextActive(*lines[3]), nullptr);
  EXPECT_EQ(DocLineLast(Zone()), lines[4]);
  EXPECT_EQ(DocLineLastActive(Zone()), lines[3]);
  EXPECT_EQ(DocLinePrev(*lines[1]), nullptr);
  EXPECT_EQ(DocLinePrevActive(*lines[3]), lines[1]);
  EXPECT_TRUE(LineEvenlySpaced(*lines[2]));
  lines[3]->baseline += 20;
  EXPECT_FALSE(LineEvenlySpaced(*lines[2]));
  EXPECT_TRUE(LineEvenlySpaced(*lines[4])) << "nothing to compare with";

  lines[1]->main_font = lines[3]->main_font = 3;
  lines[2]->main_font = 5;
  EXPECT_EQ(ZoneDominantFont(Zone()), 3);
}

// The text stands in five positions: a, b, two rejects and c. "ab" ends at 40 and the next piece
// begins at 100, so a span to 101 touches two pieces and one from 40 to 100 touches none. The gap
// of 60 makes two characters of 25, the gap of 10 counts as one. With no next line, the fit width
// adds a single character.
TEST_F(DocumentQueries, MeasuresTheWhitesOfALine) {
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 900, 500});
  page.Line(1, 40).Word("ab").Gap(60).Word("\x02").Token('E').Gap(10).Word("c").EndLine();
  page.End();
  const DocLine& line = *DocLineFirst(Zone());
  EXPECT_EQ(LineWhiteChars(line, 0, 4), 3) << "two and, though it is narrow, one";
  EXPECT_EQ(LineWhiteChars(line, 2, 3), 0);
  EXPECT_EQ(LineRejectCount(line, 0, 4), 2);
  EXPECT_EQ(LineTextRunsIn(line, 0, 101), 2);
  EXPECT_EQ(LineTextRunsIn(line, 40, 100), 0) << "only the white";
  EXPECT_EQ(LineFitWidth(line), line.right + 25);
}

// The words lie at 0 to 40, 200 to 240 and 340 to 380, one in each column. "cd" therefore has
// positions 2 and 3.
TEST_F(DocumentQueries, ColumnsOfABlock) {
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 900, 500});
  page.Line(1, 40).Word("ab").Gap(160).Word("cd").Gap(100).Word("ef").EndLine().End();
  DocLine& line = *DocLineFirst(Zone());
  // BlockColumnAtWhite goes by these flags; the last check clears them on one white run and gets
  // no column.
  for (WhiteMarkup& white : line.whites) white.tab_flags = kWideWhite;
  const BlockColumn names = {.left = 0, .right = 150};
  const BlockColumn values = {.left = 200, .right = 250, .kind = TabKind::kRight};
  const BlockColumn notes = {.left = 340, .right = 500};
  const ColumnSpan span = LineColumnSpan(values, line);
  EXPECT_EQ(span.first_position, 2);
  EXPECT_EQ(span.last_position, 3);
  EXPECT_EQ(span.start, 200);
  EXPECT_EQ(span.end, 240);
  EXPECT_TRUE(LineColumnSpan({.left = 500, .right = 600}, line).IsEmpty());

  LineBlock block;
  block.columns = {names, values, notes};
  EXPECT_EQ(BlockColumnAtWhite(nullptr, line, block), 0);
  EXPECT_EQ(BlockColumnAtWhite(line.whites.first, line, block), 1);
  EXPECT_EQ(BlockColumnAtWhite(line.whites.last, line, block), 2);
  line.whites.last->tab_flags = 0;
  EXPECT_EQ(BlockColumnAtWhite(line.whites.last, line, block), -1) << "no tab leads there";
}

// The fonts run 0, 2, 0, 3. Without the change to 2, the one back to 0 changes nothing and goes
// too, so the change to 3 is answered and becomes the line's first. Taking that out as well must
// leave both of the line's pointers null.
TEST_F(DocumentQueries, FontChangesGoTogetherWithWhatTheyMadeNecessary) {
  testkit::ToldPage page;
  page.Zone(1, {0, 0, 900, 500});
  page.Line(1, 40).Word("a").Token('c', {2}).Word("b").Token('c', {0}).Word("c");
  page.Token('c', {3}).Word("d").EndLine().End();
  const DocLine& line = *DocLineFirst(Zone());
  FontChange* next = FontChangeRemove(Zone(), line.first_font_change);
  EXPECT_EQ(next->font, 3);
  EXPECT_EQ(line.first_font_change, next);
  EXPECT_EQ(FontChangeRemove(Zone(), next), nullptr);
  EXPECT_EQ(line.first_font_change, nullptr);
  EXPECT_EQ(line.last_font_change, nullptr);
}

// Case doesn't matter but the slash does: "n/a" stands for no value and "NA" doesn't.
TEST_F(DocumentQueries, KnowsWordsForNothing) {
  const auto is_null = [](std::string_view text) {
    EngineVector<DocChar> characters;
    for (const char c : text) characters.push_back({kNoConfidence, static_cast<uint8_t>(c), {}});
    return IsNullValueWord(characters);
  };
  for (const char* text : {"N/A", "n/a", "--", "-0-", "None"}) EXPECT_TRUE(is_null(text)) << text;
  for (const char* text : {"NA", "12", "nothing"}) EXPECT_FALSE(is_null(text)) << text;
}

}  // namespace
}  // namespace dorvane
