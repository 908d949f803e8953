#include "engine/document/finalisation.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/document_lifetime.h"
#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/told_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class FinalisationTest : public testing::Test {
 protected:
  void SetUp() override { SettingsDefaults(); }
  void TearDown() override {
    PageDocumentNewPage();
    SettingsDefaults();
    StateClear(EngineState::kLoadingPageText);
  }
  static DocPage& Page() { return CurrentDocument().page; }
  static DocZone& Zone() { return *Page().zones.first; }
  static void Finalise() { FinalizePageDocument(Finalisation::kAnalysis); }

  // What is left of a line; "" when it was deleted.
  static std::string Text(const DocLine& line) {
    std::string text;
    if (line.IsDeleted()) return text;
    for (int32_t position = line.first_position; position <= line.last_position; ++position) {
      text += static_cast<char>(line.zone->characters[static_cast<size_t>(position)].code);
    }
    return text;
  }
};

// Characters are 8 quarters of a default character wide here, so a white of 60 is a wide one.
TEST_F(FinalisationTest, NoiseAtTheEdgesOfLinesGoes) {
  const testkit::WordReader reader;
  reader.SelectEnglish();  // knows letters and digits
  const struct {
    const char* what;
    void (*tell)(ToldPage& page);
    std::string expected;
    int left, right;  // in the zone
  } cases[] = {
      {"a dash far before the line",
       [](ToldPage& page) { page.Line(1, 390, 0).Word("-").Gap(80).Word("word").EndLine(); },
       "word", 100, 180},
      {"a dash within the text",
       [](ToldPage& page) { page.Line(1, 390, 100).Word("-").Gap(80).Word("word").EndLine(); },
       "-word", 100, 280},
      {"a dash that stands near",
       [](ToldPage& page) { page.Line(1, 390, 60).Word("-").Gap(20).Word("word").EndLine(); },
       "-word", 60, 180},
      {"a letter far before the line",
       [](ToldPage& page) { page.Line(1, 390, 0).Word("k").Gap(80).Word("word").EndLine(); },
       "kword", 0, 180},
      {"unless it is uncertain",
       [](ToldPage& page) {
         page.Line(1, 390, 0).Token('Q').Word("k").Gap(80).Word("word").EndLine();
       },
       "word", 100, 180},
      {"a stroke far behind the line",
       [](ToldPage& page) { page.Line(1, 390, 100).Word("word").Gap(220).Word("|").EndLine(); },
       "word", 100, 180},
      {"the number of page 1",
       [](ToldPage& page) {
         page.Line(1, 390, 100).Word("word").Gap(220).Word("1", 650).EndLine();
       },
       "word1", 100, 420},
      {"a stroke that looks little like it",
       [](ToldPage& page) {
         page.Line(1, 390, 100).Word("word").Gap(220).Word("1", 500).EndLine();
       },
       "word", 100, 180},
      {"white space at both ends",
       [](ToldPage& page) { page.Line(1, 390, 80).Gap().Word("word").Gap().EndLine(); }, "word",
       100, 180},
  };
  for (const auto& [what, tell, expected, left, right] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500});
    for (int i = 0; i < 5; ++i) page.Line(1, 140 + i * 50, 100).Word("abcdefghijkl").EndLine();
    tell(page);
    page.End();
    Finalise();
    const DocLine& line = *Zone().lines.last;
    EXPECT_EQ(Text(line), expected) << what;
    const int32_t zone_left = Zone().text_box.left - 100;
    EXPECT_EQ(line.left + zone_left, left) << what;
    EXPECT_EQ(line.right + zone_left, right) << what;
  }
}

// A line that was measured too high moves to where the others expect it.
TEST_F(FinalisationTest, BaselinesAreEvenedOut) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  for (const int baseline : {150, 200, 230, 300, 350, 400}) {
    page.Line(1, baseline).Word("abcdef").EndLine();
  }
  page.End();
  Finalise();
  std::vector<int> distances;
  for (const DocLine& line : Zone().lines) {
    if (line.previous != nullptr) distances.push_back(line.baseline - line.previous->baseline);
  }
  EXPECT_EQ(distances, (std::vector{50, 50, 50, 50, 50}));
}

TEST_F(FinalisationTest, SkewMovesWhatRecognitionHasNotFollowed) {
  const struct {
    int skew, at_1000, at_2000;
  } cases[] = {{100, 10, 20}, {-100, -9, -19}, {kNoSkew, 0, 0}, {0, 0, 0}};
  for (const auto& [skew, at_1000, at_2000] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word("abc").EndLine();
    page.Token('x', {7, 1, 0, 300, 950, 400, 1050, std::string_view()});
    page.Token('r', {500, 2000, 'H', 300, 's', 2, 0, 1, 'R', 0});
    page.End(skew);
    for (int round = 0; round < 2; ++round) {
      Finalise();
      EXPECT_EQ(Page().extra_zones.first->box, (Rect{300 + at_1000, 950, 400 + at_1000, 1050}));
      EXPECT_EQ(Page().rule_lines.first->centre_x, 500 + at_2000);
      EXPECT_EQ(Zone().text_box.left, 100);
      EXPECT_EQ(Zone().lines.first->baseline, 24) << "lines move into their zone once";
    }
  }
}

TEST_F(FinalisationTest, EmptyZonesOfLoadedPagesGo) {
  const auto tell = [] {
    ToldPage page;
    for (int zone = 1; zone <= 4; ++zone) {
      page.Zone(zone, {100, zone * 200, 900, zone * 200 + 100}, zone == 3 ? 'T' : 'C');
    }
    page.Line(2, 440).Word("abc").EndLine();
    page.Line(4, 840).EndLine();
    page.End();
    Finalise();
    std::vector<int> zones;
    for (const DocZone& zone : Page().zones) zones.push_back(zone.id);
    return zones;
  };
  EXPECT_EQ(tell(), (std::vector{1, 2, 3, 4})) << "a recognised page";
  StateSet(EngineState::kLoadingPageText);
  EXPECT_EQ(tell(), (std::vector{2, 3}));
  SettingSet(Setting::kFormFields, 1);
  EXPECT_EQ(tell(), (std::vector{1, 2, 3, 4}));
}

TEST_F(FinalisationTest, FontsOfLines) {
  constexpr std::string_view kFace = "Times";
  ToldPage page;
  page.Token('f', {2, kFace, 'R', 'q', 2000, 'V', 0, 0, 0, 10, 100});
  page.Token('f', {3, kFace, 'B', 'q', 2000, 'V', 0, 0, 0, 12, 100});
  page.Token('f', {4, kFace, 'T', 'q', 2000, 'V', 0, 0, 0, 8, 100});
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Token('c', {2}).Word("abcde").Gap().Token('c', {3}).Word("fgh").EndLine();
  page.Line(1, 190).Token('U').Word("ij").Gap().Token('c', {4}).Word("klmn").Token('U').EndLine();
  page.Line(1, 240).Token('U').Word("op").Token('U').Word("q").Token('c', {9}).EndLine();
  page.Line(1, 290).Word("\x95").Gap().Token('c', {2}).Word("rst").EndLine();
  page.End();
  Finalise();
  const struct {
    int main_font, largest_font;
    uint32_t flags;
    bool has_single_font;
  } expected[] = {
      {2, 3, 0, false},
      {4, 3, kLineBold | kLineUnderlined, false},
      {4, 4, kLineBold | kLineItalic, false},
      {2, 2, 0, true},
  };
  const DocLine* line = Zone().lines.first;
  for (const auto& [main_font, largest_font, flags, has_single_font] : expected) {
    EXPECT_EQ(line->main_font, main_font) << line->number;
    EXPECT_EQ(line->largest_font, largest_font) << line->number;
    EXPECT_EQ(line->flags & (kLineBold | kLineItalic | kLineUnderlined), flags) << line->number;
    EXPECT_EQ(line->has_single_font, has_single_font) << line->number;
    line = line->next;
  }
  EXPECT_EQ(Zone().font, 2);
  for (const FontChange& change : Zone().font_changes) {
    EXPECT_GE(change.position, change.line->first_position);
    EXPECT_LE(change.position, change.line->last_position);
    EXPECT_NE(DocFontGet(change.font), nullptr);
  }
}

TEST_F(FinalisationTest, EndsEarlyWithoutText) {
  PageDocumentNewPage();
  Finalise();
  EXPECT_EQ(Page().flags, 0u);
  ToldPage().End();
  Finalise();
  EXPECT_TRUE(Page().ends_with_paragraph);
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word("a").EndLine().End();
  StateSet(EngineState::kOutputCloseRequested);
  Finalise();
  StateClear(EngineState::kOutputCloseRequested);
  EXPECT_FALSE(Page().are_lines_relative);
}

}  // namespace
}  // namespace dorvane
