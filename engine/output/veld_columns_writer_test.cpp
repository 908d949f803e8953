/*
 * Checks the format in two ways: one small page is compared byte for byte, and others are written,
 * loaded, and written again, which must give the same text. Write finalises the page before it
 * writes, and Load puts a new page in place of the current one, so a later Write shows only what
 * the text itself has preserved. Loading also gives fresh lines, without the flag that would keep
 * them from being written again.
 */
#include "engine/output/veld_columns_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "engine/document/document_lifetime.h"
#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/document/veld_text_reader.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/random_page.h"
#include "testkit/rich_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class VeldColumnsWriterTest : public testkit::PageWriterFixture {
 protected:
  // On for each test here, so that the text also carries what is known of single characters.
  void SetUp() override {
    for (const Setting setting :
         {Setting::kCharacterConfidences, Setting::kCharacterBoxes, Setting::kBoxesInPixels}) {
      SettingSet(setting, 1);
    }
  }

  static std::string Write(const PageTextRequest& request = {}) {
    FinalizePageDocument(Finalisation::kOutput);
    VeldPageWriter3(request);
    return testkit::TakePageText();
  }

  static void Load(std::string_view text) {
    PageDocumentNewPage();
    VeldTextReaderReset();
    StateSet(EngineState::kLoadingPageText);
    bool is_complete = false;
    // The reader takes one byte at a time and reports the end of the page once; bytes may still
    // follow, so the result is gathered and not overwritten.
    for (const char byte : text) is_complete |= VeldTextRead(static_cast<uint8_t>(byte));
    StateClear(EngineState::kLoadingPageText);
    EXPECT_TRUE(is_complete);
    EXPECT_EQ(StatusGet(StatusWord::kFatalStep), 0);
  }
};

TEST_F(VeldColumnsWriterTest, PageToTheByte) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Token('G', {-2, 1, 1, 0, -1, -1, -1, -1, -1, 0, 1, 90, 910});
  // A bracket opens a record, so one in the text is doubled, and the unrecognised character comes
  // out as a record of its own. The expected text below has both.
  page.Line(1, 140).Word("a[").Gap().Word("\x02", 0).EndLine();
  page.Line(1, 190).Token('u', {1, 2, 3, 4, 1, -2}).Token('U').Word("b");
  page.Token('b', {121, 180, 219, 188, 190, 0}).Leader('.', 100).Word("c").Token('U');
  page.Token('b', {241, 180, 299, 188, 190, 1}).Leader('_', 60).Word("d").EndLine();
  page.End();
  // The places follow from what was told: the first leader begins at 120 behind "b" and is 100
  // wide, so "c" stands at 220. The first line ends at 180, which is 140 short of the edge at 320;
  // the second reaches it and has 0.
  EXPECT_EQ(Write({.page = 3}),
            "\n[a;\"VELD.12.0\";L;\"DVN12.6f\"]\n[d;\"\"]"
            "\n[p;3;P;0;S;0;0;254;254;0;0;2000;3000;1;1;2]"
            "\n[t;1;1;116;79;C;\"\";\"\";\"\";116;100;320;195;0;0;0;0;0]"
            "\n[f;0;\"<DEFAULT>\";R;s;2540;F;0;0;0;10;100]"
            "[e;1]\n[O;1252;0][G;-2;1;1;0;-1;-1;-1;-1;-1;0;1;90;910]"
            "\n[s;1;100;0;0;140][w;700][c;0][b;100;116;138;140;140;0]"
            "[q;700][Y;100;116;117;140]a[q;700][Y;120;116;137;140][["
            "[h;140;20;2][w;0][b;160;116;178;140;140;0][Y;160;116;177;140][E[y;320;140;140]"
            "\n[s;1;100;0;1;190][u;1;2;3;4;1;-2][w;700][b;100;166;118;190;190;0]"
            "[U[q;700][Y;100;166;117;190]b"
            "[b;121;180;219;188;190;0][l;\".\";120;100;4]"
            "[w;700][b;220;166;238;190;190;0][q;700][Y;220;166;237;190]c"
            "[b;241;180;299;188;190;1][l;\"_\";240;60;5]"
            "[w;700][b;300;166;318;190;190;0][U[q;700][Y;300;166;317;190]d[y;320;0;190]"
            "\n[g;3810;0;0;2000;3000]\n");
  // Finalising again does not take the written flag back, so the second text has no line records.
  EXPECT_EQ(Write().find("\n[s;"), std::string::npos) << "each line once";
}

TEST_F(VeldColumnsWriterTest, LoadsAsItWasWritten) {
  testkit::TellRichPage();
  const std::string text = Write({.page = 2});
  Load(text);
  // Quotes, semicolon, and brackets all have a meaning in the records, so this name shows that
  // they survive as text.
  EXPECT_EQ(CurrentDocument().name, "A \"name\"; [1]");
  EXPECT_EQ(Write({.page = 2}), text);
}

TEST_F(VeldColumnsWriterTest, AnyPageLoadsAsItWasWritten) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (unsigned seed = 0; seed < 100; ++seed) {
    const testkit::RandomPage page(seed);
    // What the first loading makes of a random page is not compared. Only from then on must the
    // text stay the same, as a loaded page has to be written just as it was read.
    Load(Write());
    const std::string text = Write();
    Load(text);
    // Compared as a truth value, so that a failure names the page and does not print two whole
    // texts.
    ASSERT_TRUE(Write() == text) << "page " << seed;
  }
}

// The zones that are asked for. Whoever loads them finds each with its own languages.
TEST_F(VeldColumnsWriterTest, ListedZones) {
  testkit::TellRichPage();
  // Zone 4 is put before zone 1 to show that the list sets the order. Zone 9 is selected in
  // another way than as text, and is found among the extra zones with its place in the list, 2.
  const OutputZone zones[] = {{4, 1}, {1, 1}, {9, 2}};
  const std::string text = Write({.zones = zones});
  Load(text);
  const DocPage& page = CurrentDocument().page;
  EXPECT_EQ(DocZoneById(page, 4)->order, 0);
  EXPECT_EQ(DocZoneById(page, 4)->code_page, 1250);
  EXPECT_EQ(DocZoneById(page, 4)->characters.size(), 26u);
  // Not in the list: zone 3 comes along as a cell of a table that is.
  EXPECT_EQ(DocZoneById(page, 3)->code_page, 1252);
  EXPECT_EQ(DocZoneById(page, 3)->table->ColumnCount(), 2);
  EXPECT_EQ(page.extra_zones.first->order, 2);
}

}  // namespace
}  // namespace dorvane
