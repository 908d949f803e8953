/*
 * Splits zone 2 of a small told page at many places and checks the text, fonts, order and position
 * of both parts. Tell builds the page anew before the splits, since a split changes the shared
 * document that Page returns. TextOf then writes each part as one string, so that a lost
 * character, white run or underline shows up as a difference from the expected text. The cases run
 * with lines placed on the page and with lines placed relative to their zone, and a last test
 * splits between two runs of the analysis.
 */
#include "engine/document/zone_split.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/finalisation.h"
#include "engine/document/zone_metrics.h"
#include "engine/runtime/settings.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

// The lines of a zone, with their white runs as blanks, leaders as they are, and underlined text in
// brackets.
std::string TextOf(const DocZone& zone) {
  std::string text;
  for (const DocLine& line : zone.lines) {
    EXPECT_EQ(line.zone, &zone);
    const WhiteMarkup* white = line.whites.first;
    const LineAttrEvent* event = line.events.first;
    bool is_underlined = false;
    // White runs and events can stand behind the last character, so the loop goes one place
    // further and leaves before it reads a character there.
    for (int32_t position = line.first_position; position <= line.last_position + 1; ++position) {
      // Whites come before events of the same place, which gives "D [e" and not "D[ e". A white
      // whose position was not moved along with its line is never met and holds up those after it,
      // so their blanks are missing from the text.
      for (; white != nullptr && white->position == position; white = white->next) {
        EXPECT_EQ(white->line, &line);
        text += white->HasLeader() ? static_cast<char>(white->leader) : ' ';
      }
      for (; event != nullptr && event->position == position; event = event->next) {
        // Each event switches the underline, so a part that got only one of a pair shows a bracket
        // without its partner.
        is_underlined = !is_underlined;
        text += is_underlined ? '[' : ']';
      }
      if (position > line.last_position) break;
      text += static_cast<char>(zone.characters[static_cast<size_t>(position)].code);
    }
    text += '/';
  }
  return text;
}

// Small letters are told in font 0, capitals in font 3.
void ExpectFontsKept(const DocZone& zone) {
  for (size_t i = 0; i < zone.characters.size(); ++i) {
    const uint8_t code = zone.characters[i].code;
    EXPECT_EQ(FontAtPosition(zone, static_cast<int32_t>(i)), code < 'a' ? 3 : 0) << code;
  }
}

class ZoneSplitTest : public testing::Test {
 protected:
  void SetUp() override { SettingsDefaults(); }
  void TearDown() override { PageDocumentNewPage(); }

  // Letters stand at 100, 140 and 180, and in the last line at 140 alone.
  static void Tell() {
    ToldPage page;
    page.Zone(2, {100, 100, 400, 300}).Zone(3, {100, 500, 400, 600});
    page.Token('f', {3, std::string_view("Times"), 'R', 'q', 2000, 'V', 0, 0, 0, 12, 100});
    // Font 3 begins at B and holds through C and D, so D starts its line without a font change of
    // that line. Once D opens a new zone, it needs one of its own.
    page.Line(2, 140).Word("a").Gap().Token('c', {3}).Word("B").Gap().Word("C").EndLine();
    page.Line(2, 190).Word("D").Gap().Token('c', {0}).Token('U').Word("e").Gap().Word("f");
    page.Token('U').EndLine();
    page.Line(2, 240, 40).Word("g").Leader('.', 20).Token('c', {3}).Word("H").EndLine();
    page.Line(3, 540).Word("z").EndLine();
    page.End();
    DocZoneMetricsFromLines(CurrentDocument().page, true);
  }
  static DocPage& Page() { return CurrentDocument().page; }
};

constexpr char kWhole[] = "a B C/D [e f]/g.H/";

TEST_F(ZoneSplitTest, TextIsPartedAndKeepsItsFonts) {
  constexpr auto kAtX = ZoneSplitMode::kAtX, kAtY = ZoneSplitMode::kAtY;
  // A line stays when its baseline is at or above the y: 189 moves the line at 190, and 190 keeps
  // it. At x 130 the last line moves whole, as it begins at 140. At x 170 the white run or leader
  // at the cut is in neither part, and the underline is closed after e and opened again before f.
  // 139, 240, 100 and 300 would leave one side empty, so there is no split.
  const struct {
    ZoneSplitMode mode;
    int32_t position;
    std::string kept, moved;
  } cases[] = {
      {kAtY, 140, "a B C/", "D [e f]/g.H/"},
      {kAtY, 189, "a B C/", "D [e f]/g.H/"},
      {kAtY, 190, "a B C/D [e f]/", "g.H/"},
      {kAtX, 130, "a/D/", "B C/[e f]/g.H/"},
      {kAtX, 170, "a B/D [e]/g/", "C/[f]/H/"},
      {kAtY, 139, kWhole, ""},
      {kAtY, 240, kWhole, ""},
      {kAtX, 100, kWhole, ""},
      {kAtX, 300, kWhole, ""},
  };
  // The position is a place on the page in both rounds, even when the lines hold distances from
  // their zone.
  for (const bool is_relative : {false, true}) {
    for (const auto& [mode, position, kept, moved] : cases) {
      SCOPED_TRACE(testing::Message() << static_cast<int>(mode) << " at " << position);
      Tell();
      if (is_relative) DocZonesRelativeLines(Page());
      // Zone 1 is the first that is free.
      EXPECT_EQ(DocZoneSplitById(2, mode, position), moved.empty() ? -1 : 1);
      const DocZone& zone = *Page().zones.first;
      EXPECT_EQ(TextOf(zone), kept);
      ExpectFontsKept(zone);
      // The new zone must stand right behind the one it came from, not at the end of the page.
      EXPECT_EQ(Page().zones.last->id, 3);
      if (moved.empty()) {
        EXPECT_EQ(zone.next->id, 3);
        EXPECT_EQ(zone.state & kZoneSplit, 0u);
        continue;
      }
      const DocZone& added = *zone.next;
      EXPECT_EQ(added.id, 1);
      EXPECT_EQ(TextOf(added), moved);
      ExpectFontsKept(added);
      // The bit is left over only when both parts carry it.
      EXPECT_EQ(zone.state & added.state & kZoneSplit, uint32_t{kZoneSplit});
    }
  }
  // The last case split nothing, so the page still holds zones 2 and 3 alone.
  EXPECT_EQ(DocZoneSplitById(7, kAtY, 140), -1);
}

TEST_F(ZoneSplitTest, LinesStayWhereTheyStandOnThePage) {
  for (const bool is_relative : {false, true}) {
    Tell();
    if (is_relative) DocZonesRelativeLines(Page());
    const int32_t added_id = DocZoneSplitById(2, ZoneSplitMode::kAtX, 170);
    const DocZone& right = *DocZoneById(Page(), added_id);
    // This cuts the left part once more, so the first split must have left it a complete zone.
    // Only g, at 140 and 240, lies below 200.
    const int32_t lower_id = DocZoneSplitById(2, ZoneSplitMode::kAtY, 200);
    const DocZone& lower = *DocZoneById(Page(), lower_id);
    const auto expect_at = [&](const DocZone& zone, int32_t x, int32_t y) {
      const DocLine& line = *zone.lines.first;
      EXPECT_EQ(line.left + (is_relative ? zone.line_left : 0), x);
      EXPECT_EQ(line.baseline + (is_relative ? zone.text_box.top : 0), y);
      // The told box reached from 100 to 400; after a split each part's box fits its own text.
      EXPECT_EQ(zone.box, zone.text_box);
      EXPECT_EQ(zone.box.left, x);
      EXPECT_LT(zone.box.top, y);
      EXPECT_GT(zone.box.bottom, y);
    };
    expect_at(*Page().zones.first, 100, 140);
    expect_at(lower, 140, 240);
    expect_at(right, 180, 140);
    EXPECT_LT(Page().zones.first->box.right, right.box.left);
    EXPECT_LT(Page().zones.first->box.bottom, lower.lines.first->baseline + lower.box.top);
  }
}

// A split after the analysis leaves nothing of it that names lines of the other part.
TEST_F(ZoneSplitTest, PartsCanBeAnalysedAgain) {
  Tell();
  FinalizePageDocument(Finalisation::kAnalysis);
  // Without a split the text at the end would come out the same, so the test must stop here if
  // there is none.
  ASSERT_NE(DocZoneSplitById(2, ZoneSplitMode::kAtY, 190), -1);
  FinalizePageDocument(Finalisation::kAnalysis);
  std::string text;
  for (const DocZone& zone : Page().zones) {
    EXPECT_TRUE(zone.groups != nullptr || zone.blocks != nullptr) << zone.id;
    text += TextOf(zone);
  }
  EXPECT_EQ(text, std::string(kWhole) + "z/");
}

}  // namespace
}  // namespace dorvane
