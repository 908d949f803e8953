/*
 * Checks tagged page text, to the byte or by its parts. A test tells a page through ToldPage, has
 * its lines finalised and in some cases changes the document by hand. VeldPageWriter then fills
 * the page-text buffer, which the helpers empty into a string. Settings are switched between
 * writes to show what a run adds or leaves out. The lines have to be finalised before the first
 * write, and the document remembers from one write to the next what has been written.
 */
#include "engine/output/veld_page_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/page_document.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/stream.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::ToldPage;

class VeldPageWriterTest : public testkit::PageWriterFixture {
 protected:
  // Turns on the [b;, [q; and [Y; records around the letters; tests that want less around the text
  // turn them off again.
  void SetUp() override {
    for (const Setting setting : {Setting::kCharacterConfidences, Setting::kWordBoxes,
                                  Setting::kCharacterBoxes, Setting::kBoxesInPixels}) {
      SettingSet(setting, 1);
    }
  }

  // Empties the buffer right after writing, so that the next call returns its own text alone.
  static std::string Write(const PageTextRequest& request = {}) {
    VeldPageWriter(request);
    return testkit::TakePageText();
  }

  // Only the text, without the records of the page.
  static std::string WriteText(const PageTextRequest& request = {}) {
    // Both marks have to be found: substr throws if there is no [e;. The end is sought with a bare
    // line feed, so with a kRecordSeparator of 2 nothing would match and the tail of the page
    // would stay on.
    const std::string text = Write(request);
    const size_t begin = text.find("[e;"), end = text.rfind("\n[g;");
    return text.substr(begin, end - begin);
  }

  static void Finalise() { testkit::FinaliseLines(); }
};

// What the host gets, to the byte.
TEST_F(VeldPageWriterTest, PageForTheHost) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  // A letter is 20 wide here: "a[" takes 100 to 140 and the gap 140 to 160, hence [h;140;20;2].
  page.Line(1, 140).Word("a[").Gap().Word("\x02", 0).EndLine();
  page.Line(1, 190).Word("b").EndLine();
  page.End();
  Finalise();
  // The bracket in the text comes out doubled, and the character 0x02 comes out as [E, without a
  // [q; since its confidence is 0. The second line stands 190 - 140 = 50 below the first, hence
  // [V;50;2]; the first line has nothing above it to measure from.
  EXPECT_EQ(Write({.page = 3}),
            "\n[a;\"VELD.12.0\";E;\"DVN12.6f\"]\n[d;\"\"]"
            "\n[p;3;P;0;S;0;0;254;254;0;0;2000;3000;1;1;2]"
            "\n[t;1;1;116;79;C;\"\";\"\";\"\";116;100;180;195;0;0;0;0;0]"
            "\n[f;0;\"<DEFAULT>\";R;s;2540;F;0;0;0;10;100]"
            "[e;1][O;1252;0]"
            "[s;1;100;0;0;140;p;0][c;0]"
            "[b;100;116;138;140;140;0][q;700][Y;100;116;117;140]a[q;700][Y;120;116;137;140][["
            "[h;140;20;2][b;160;116;178;140;140;0][Y;160;116;177;140][E"
            "[y;180;0;140;1;H]\n"
            "[V;50;2][s;1;100;0;1;190;p;0]"
            "[b;100;166;118;190;190;0][q;700][Y;100;166;117;190]b"
            "[y;180;60;190;0;H]\n"
            "\n[g;3810;0;0;2000;3000;R]\n");
}

// The text with its marks; gaps are blanks, and all other records are left out.
std::string Plain(const std::string& text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    // A semicolon behind the letter tells a record with fields from a bare mark such as [U, [E or
    // [H, which stays in the text.
    const bool is_record = text[i] == '[' && i + 2 < text.size() && text[i + 2] == ';';
    if (!is_record) {
      plain += text[i];
      continue;
    }
    if (text[i + 1] == 'h' || text[i + 1] == 'l') plain += ' ';
    // Goes to the closing bracket, which the step of the loop then passes. This counts on the
    // record being closed and on no field holding such a bracket.
    i = text.find(']', i);
  }
  return plain;
}

TEST_F(VeldPageWriterTest, UnderliningIsBalancedAndStaysWithTheText) {
  using Tell = void (*)(ToldPage&);
  const struct {
    const char* what;
    Tell tell;
    std::string expected;
  } cases[] = {
      {"a word between others",
       [](ToldPage& page) {
         page.Line(1, 140).Word("ab").Gap().Token('U').Word("cd").Token('U').Gap().Word("ef");
         page.EndLine();
       },
       "ab [Ucd[U ef\n"},
      {"gaps are left out",
       [](ToldPage& page) {
         // One pair of tokens around both words gives the same text as a pair for each word in the
         // next case, because the underline is closed before a gap and opened again behind it.
         page.Line(1, 140).Token('U').Word("ab").Gap().Word("cd").Token('U').EndLine();
       },
       "[Uab[U [Ucd[U\n"},
      {"two words that are underlined by themselves",
       [](ToldPage& page) {
         page.Line(1, 140).Token('U').Word("ab").Token('U').Gap().Token('U').Word("cd").Token('U');
         page.EndLine();
       },
       "[Uab[U [Ucd[U\n"},
      {"over the end of a line",
       [](ToldPage& page) {
         // The underline is still open when the first line ends, so it is closed there and opened
         // again on the next line.
         page.Line(1, 140).Token('U').Word("ab").EndLine();
         page.Line(1, 190).Word("cd").Token('U').EndLine();
       },
       "[Uab[U\n[Ucd[U\n"},
      {"underscores need none",
       [](ToldPage& page) { page.Line(1, 140).Token('U').Word("_a_b").Token('U').EndLine(); },
       "_[Ua[U_[Ub[U\n"},
      {"a part of a word",
       [](ToldPage& page) {
         page.Line(1, 140).Word("ab").Token('U').Word("cd").Token('U').Word("ef").EndLine();
       },
       "ab[Ucd[Uef\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 500});
    tell(page);
    page.End();
    Finalise();
    EXPECT_EQ(Plain(WriteText()), expected) << what;
    // The first run has marked the lines as written and has moved the underline state along;
    // neither may show in the second.
    EXPECT_EQ(Plain(WriteText()), expected) << what << ", once more";
  }
}

// Outside of the underline, the host would take the rule below the gap for a blank to fill in.
TEST_F(VeldPageWriterTest, AnUnderlineGoesOnBehindALabel) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Token('U').Word("1.").Leader('_', 40).Word("ab").Token('U').EndLine();
  page.End();
  Finalise();
  DocLine& line = *DocZoneById(CurrentDocument().page, 1)->lines.first;
  // Makes the leader the gap behind the label "1.". At an ordinary gap the underline would be
  // closed and opened again, as in "gaps are left out" above; here a single pair spans the line.
  line.label_white = line.whites.first;
  EXPECT_EQ(Plain(WriteText()), "[U1. ab[U\n");
}

TEST_F(VeldPageWriterTest, WhatIsToldOfWordsAndCharacters) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("a", 600).Gap().Word("b", 0).Gap().Word("c", 1000).EndLine();
  page.End();
  Finalise();
  // Leaves the [Y; records out, so that the confidences and word boxes are easier to compare.
  SettingSet(Setting::kCharacterBoxes, 0);
  const std::string start = "[e;1][O;1252;0][s;1;100;0;0;140;p;0][c;0]";
  const std::string end = "[h;160;20;3]c[y;200;0;140;0;H]\n";
  const std::string first =
      "[b;100;116;118;140;140;0][q;600]a[h;120;20;2][b;140;116;158;140;140;0]";
  // The confidence decides what stands before a word: a, at 600, gets a box and [q;600]; b, at 0,
  // gets a box and comes out as [E; c, at 1000, gets neither box nor [q;.
  EXPECT_EQ(WriteText(), start + first + "[E" + end) << "a word without any confidence";
  SettingSet(Setting::kWordConfidences, 1);
  SettingSet(Setting::kWordBoxes, 0);
  SettingSet(Setting::kLowestConfidence, 100);
  // With these settings a [w; stands before every word, also at 0 and at 1000, and b comes out as
  // its letter. [q; still stands before a alone.
  EXPECT_EQ(WriteText(), start + "[w;600][q;600]a[h;120;20;2][w;0]b[h;160;20;3][w;1000]c" +
                             "[y;200;0;140;0;H]\n");
}

TEST_F(VeldPageWriterTest, LeadersAndSoftHyphens) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("ab").Leader('.', 200).Word("7").EndLine();
  page.Line(1, 190).Word("cd").Token('H').EndLine();
  page.End();
  Finalise();
  for (const Setting setting :
       {Setting::kCharacterConfidences, Setting::kWordBoxes, Setting::kCharacterBoxes}) {
    SettingSet(setting, 0);
  }
  // "ab" ends at 100 + 40 = 140, where the leader of 200 begins, so "7" takes 340 to 360. The
  // second line ends at 140 and leaves 360 - 140 = 220 free, the second number of its [y; record.
  // The hyphen at its end becomes the mark [H.
  EXPECT_EQ(WriteText(),
            "[e;1][O;1252;0][s;1;100;0;0;140;p;0][c;0]ab[l;\".\";140;200]7[y;360;0;140;1;H]\n"
            "[V;50;2][s;1;100;0;1;190;p;0]cd[H[y;360;220;190;0;H]\n");
  // For reading, the leader turns into dots in the text itself, and the line ends with [N;H],
  // which holds no places.
  const std::string for_reading = Write({.format = OutputFormat::kVeldLayout});
  EXPECT_NE(for_reading.find("[c;0]ab.......7[N;H]\n"), std::string::npos) << for_reading;
}

TEST_F(VeldPageWriterTest, HeaderAndPageAreWrittenOnceAndLinesAsAsked) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word("a").EndLine().End();
  Finalise();
  const auto has = [](const std::string& text, const char* part) {
    return text.find(part) != std::string::npos;
  };
  // VeldSeparatorWrite has no case for 3, so it falls to the default, a carriage return and a line
  // feed.
  SettingSet(Setting::kRecordSeparator, 3);
  const std::string first = Write();
  EXPECT_TRUE(has(first, "\r\n[a;") && has(first, "\r\n[p;") && has(first, "]a["));
  const std::string second = Write();
  // The document remembers that its header and page record are out, while zones and lines come
  // again.
  EXPECT_FALSE(has(second, "[a;") || has(second, "[p;"));
  EXPECT_TRUE(has(second, "[t;") && has(second, "]a["));
  // From here on a line that carries kLineWritten is passed over: the zone's [t; record still
  // comes, but not its letter.
  SettingSet(Setting::kRepeatLines, 0);
  SettingSet(Setting::kRecordSeparator, 2);
  const std::string third = Write();
  EXPECT_TRUE(has(third, "\r[t;") && !has(third, "\n") && !has(third, "]a["));
}

// Zones in the order of their kinds, or as the caller lists them.
TEST_F(VeldPageWriterTest, ZonesAndTheirOrder) {
  ToldPage page;
  for (int zone = 1; zone <= 4; ++zone) {
    const int top = zone * 200;
    page.Zone(zone, {100, top, 900, top + 100});
    // One letter from the string for each zone: zone 1 gets "a", zone 3 gets "c".
    page.Line(zone, top + 40).Word({"abcd" + zone - 1, 1}).EndLine();
  }
  page.End();
  DocPage& told = CurrentDocument().page;
  DocZoneById(told, 1)->kind = DocZoneKind::kFooterLeft;
  DocZoneById(told, 3)->kind = DocZoneKind::kHeaderRight;
  Finalise();
  // The header goes first and the footer last; the two zones between them keep the order of the
  // page.
  EXPECT_EQ(Plain(WriteText()), "c\nb\nd\na\n");
  // The number behind a zone's id in its [t; record is its place in this list, counted from 0.
  // Zone 7, which the page doesn't have, and zone 2, listed with a 2, bring no text but still take
  // up places 1 and 2, so zone 1 gets 3.
  const OutputZone zones[] = {{4, 1}, {7, 1}, {2, 2}, {1, 1}};
  const std::string listed = Write({.zones = zones});
  EXPECT_NE(listed.find("\n[t;4;0;"), std::string::npos);
  EXPECT_NE(listed.find("\n[t;1;3;"), std::string::npos);
  // The text is taken to the very end here, so the separator before the [g; record and the one
  // behind it add two line ends.
  EXPECT_EQ(Plain(listed.substr(listed.find("[e;"))), "d\na\n\n\n");
}

// Two words in columns, between two paragraphs.
TEST_F(VeldPageWriterTest, LinesWithColumns) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("ab").EndLine();
  page.Line(1, 190).Word("cd").Gap(160).Word("7.5").EndLine();
  page.Line(1, 240).Word("e").Gap(180).Word("\x02").EndLine();
  page.Line(1, 290).Word("fg").EndLine();
  page.End();
  Finalise();
  DocZone& zone = *CurrentDocument().page.zones.first;
  TpdRecord description;
  LineBlock block;
  block.description = &description;
  // The block takes the second and the third of the four lines.
  block.first_line = zone.lines.first->next;
  block.last_line = block.first_line->next;
  for (DocLine* line : {block.first_line, block.last_line}) {
    // Inactive lines are passed over when the zone is written paragraph by paragraph; without the
    // flag these two would come as paragraphs as well as in the block.
    line->flags |= kLineInactive;
    line->whites.first->tab_flags = kWideWhite;
  }
  // Places count from the left edge of the text at 100: "7.5" begins at 100 + 40 + 160 = 300,
  // which is 200 here.
  block.columns = {{.left = 0, .right = 60}, {.left = 200, .right = 270}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  zone.blocks = &blocks;
  for (const Setting setting :
       {Setting::kCharacterConfidences, Setting::kWordBoxes, Setting::kCharacterBoxes}) {
    SettingSet(setting, 0);
  }
  // Lines of the block have t where the paragraphs have p, and their gaps carry two more fields.
  // Each of them ends with H, as do the paragraphs.
  EXPECT_EQ(WriteText(),
            "[e;1][O;1252;0][s;1;100;0;0;140;p;0][c;0]ab[y;360;220;140;1;H]\n"
            "[V;50;2][s;1;100;0;1;190;t;0;0;1]cd[h;140;160;3;6;1]7.5[y;360;0;190;1;H]\n"
            "[s;1;100;0;2;240;t;0;0;1]e[h;120;180;5;7;1][E[y;360;40;240;1;H]\n"
            "[s;1;100;0;3;290;p;0]fg[y;360;220;290;0;H]\n");
  // In reading order only the last line of the block ends with H; the one before it ends with S.
  const std::string text = Write({.format = OutputFormat::kVeldLayout});
  EXPECT_NE(text.find("[F;0]cd [z;2;\"\";3;3]7.5[N;S]\ne [z;2;\"\";0;1][E[N;H]\n[P;-2]fg"),
            std::string::npos)
      << text;
  // The blocks are locals of this test, while the zone belongs to the document, so the pointer has
  // to go before they do.
  zone.blocks = nullptr;
}

// The cells of a table stand in its grid, also when another kind of zone is written before them.
TEST_F(VeldPageWriterTest, TablesAndMarkedText) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 200}, 'T');
  // The fields follow the order of the grid record: the table's id, its box, two columns and one
  // row, and further on the columns 100 to 500 and 500 to 900 and the row 100 to 200.
  page.Token('j', {1, 100, 100, 900, 200, 2, 1, 0, 100, 500, 500, 900, 100, 200});
  for (int cell = 2; cell <= 3; ++cell) {
    page.Zone(cell, {cell * 400 - 700, 100, cell * 400 - 300, 200}).Token('n', {1});
    page.Line(cell, 140).Word(cell == 2 ? "a" : "b").EndLine();
  }
  page.Zone(4, {100, 300, 900, 400}).Line(4, 340).Word("c").EndLine();
  page.End();
  DocPage& told = CurrentDocument().page;
  for (int cell = 2; cell <= 3; ++cell) {
    DocZone& zone = *DocZoneById(told, cell);
    // Zone 2 goes into the first column and zone 3 into the second.
    zone.first_row = zone.last_row = 0;
    zone.first_column = zone.last_column = cell - 2;
  }
  // As a caption, zone 2 is written apart from zone 3, although both are cells of one table.
  DocZoneById(told, 2)->kind = DocZoneKind::kCaption;
  DocZoneById(told, 4)->is_marked = true;
  Finalise();
  const std::string text = Write();
  EXPECT_NE(text.find("[t;1;1;100;100;T;"), std::string::npos) << text;
  EXPECT_NE(text.find("[t;2;2;116;29;c;"), std::string::npos) << text;
  // The table closes between the two cells, so its grid has to come twice: before b, and again
  // before a.
  const size_t first_grid = text.find("[j;"), second_grid = text.find("[j;", first_grid + 1);
  EXPECT_TRUE(first_grid < text.find("]b[") && text.find("]b[") < second_grid &&
              second_grid < text.find("]a["))
      << text;
  EXPECT_NE(text.find("[R;1][s;4;"), std::string::npos) << text;
  // The marking ends before the line end, and the last line then gives 0 as the right edge of its
  // zone.
  EXPECT_NE(text.find("]c[R;0][y;0;"), std::string::npos) << text;
}

}  // namespace
}  // namespace dorvane
