/*
 * Tells small pages as events and compares the HTML that HtmlPageWriter makes of them with exact
 * text, with parts of it, or with the short form that CellsIn gives. ToldPage takes the zones,
 * lines, words, gaps and tokens; after End the lines are finalised, and then the tests put in by
 * hand what layout analysis would find, such as labels, paragraph ends, blocks and tables. The
 * page and the settings are shared state that the writer reads, so a change made between two
 * writes shows in the second, and the order of steps within a test matters. The series test also
 * reads back the index and the style sheet, which build on the pages written before them.
 */
#include "engine/output/html_page_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/page_document.h"
#include "engine/output/html_parts.h"
#include "engine/runtime/settings.h"
#include "testkit/character_set_writer.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;

// The helpers are static because they keep nothing themselves: what they change is the current
// document and the settings, which the writer reads as well.
class HtmlPageWriterTest : public testkit::PageWriterFixture {
 protected:
  // The writer returns nothing, so its text is taken right after the call. The default form flows
  // and belongs to a series without a second form, which suits tests that look at the body alone.
  static std::string Write(OutputFormat format = OutputFormat::kHtml109) {
    HtmlPageWriter(format);
    return TakePageText();
  }
  // The page between its head and its end.
  static std::string WriteBody(OutputFormat format = OutputFormat::kHtml109) {
    // The cut relies on the opening tag standing in the page exactly like this, with its colour
    // and line break. A change to that tag has to be made here too, or the comparisons of bodies
    // go wrong.
    const std::string page = Write(format), begin = "<BODY bgcolor=\"#FFFFFF\">\n";
    const size_t first = page.find(begin) + begin.size();
    return page.substr(first, page.find("</BODY>") - first);
  }
  // The text fills its paper.
  static void Finalise() {
    // With the right edge of the paper at 0 there is no empty paper beside the text, so short
    // lines may flow together. Tests that want white there set the edge to 2000 afterwards; set
    // earlier, it would be overwritten here.
    testkit::FinaliseLines();
    CurrentDocument().page.box.right = 0;
  }
  // ASSERT_EQ needs a function that returns void. On failure it leaves this helper, while the test
  // that called it goes on. Settings that aren't in the list keep their values.
  static void SetNames(PropertyRequests names) { ASSERT_EQ(SettingsSetList(names), 0); }
  // The result isn't checked for null, so the page must already have a zone with this id.
  static DocZone& Zone(int id) { return *DocZoneById(CurrentDocument().page, id); }
};

// Gives both cases of the alphabet a character row, the capitals with their class: for 'c', 99 -
// 97 + 65 is 67, which is 'C'. It returns void for the sake of ASSERT_TRUE. Whoever calls it frees
// the sets at the end.
void LoadAlphabet() {
  std::vector<testkit::CharacterRow> alphabet;
  for (int letter = 'a'; letter <= 'z'; ++letter) {
    alphabet.push_back({.code = letter});
    alphabet.push_back({.code = letter - 'a' + 'A', .char_class = kCapital});
  }
  ASSERT_TRUE(testkit::LoadCharacters(alphabet));
}

// A function of two strings, so that EXPECT_PRED2 can call it and print both when the part isn't
// found.
bool Contains(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

// The opening tag of tables made from lines: no border and no space between cells. A table of cell
// zones has border 1 instead, and one that holds text columns has a spacing of 10, so the tag
// tells which kind was written.
constexpr char kSmallTable[] =
    "<TABLE border=\"0\" frame=\"border\" rules=\"all\" cellpadding=\"1\" cellspacing=\"0\">\n";

TEST_F(HtmlPageWriterTest, Text) {
  using Tell = void (*)(ToldPage&);
  // The lambdas capture nothing and so convert to plain function pointers; what a case needs it
  // takes from the page or the current document. In the first case a double quote stays as it is,
  // since it stands in text. In an attribute, as in the name of a picture, it becomes an entity.
  const struct {
    const char* what;
    Tell tell;
    std::string expected;
  } cases[] = {
      {"text never becomes markup",
       [](ToldPage& page) { page.Line(1, 140).Word("<b>&\x10\x02\"").EndLine(); },
       "<DIV CLASS=f0>\n&lt;b&gt;&amp;&#8800;~\" \n</DIV>\n"},
      {"underlines, also behind other events and in the last word",
       [](ToldPage& page) {
         // Token U switches underlining: on before b, off behind it, on between c and d, off
         // between e and f. It is still on where the first line ends, so the expected text closes
         // it behind d and opens it again before e.
         page.Line(1, 140).Word("a").Token('B').Gap().Token('U').Word("b").Token('U').Gap();
         page.Word("c").Token('U').Word("d").EndLine();
         page.Line(1, 180).Word("e").Token('U').Word("f").EndLine();
       },
       "<DIV CLASS=f0>\na <U>\nb </U>\nc<U>d</U>\n <U>\ne</U>f \n</DIV>\n"},
      {"a divided word",
       [](ToldPage& page) {
         // With token H at the end of the line, the two parts join without a blank or a hyphen
         // between them.
         page.Line(1, 140).Word("di").Token('H').EndLine();
         page.Line(1, 180).Word("vided").EndLine();
       },
       "<DIV CLASS=f0>\ndivided \n</DIV>\n"},
      {"distance",
       [](ToldPage& page) {
         // The height comes from the font that the loop tells before it calls this case. From a to
         // b there are 2 heights, which give one break; from b to c there are 7 - 2 = 5, which
         // give two, not one for each height.
         const int height = CurrentDocument().fonts[0].line_height;
         page.Line(1, 140).Word("a").EndLine();
         page.Line(1, 140 + 2 * height).Word("b").EndLine();
         page.Line(1, 140 + 7 * height).Word("c").EndLine();
       },
       "<DIV CLASS=f0>\na <BR>\nb <BR>\n<BR>\nc \n</DIV>\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    // Made anew in each round, so that no case sees the text of the one before.
    ToldPage page;
    page.Token('f', {1, std::string_view("Serif"), 'B', 't', 2000, 'V', 20, 14, 6, 12, 100});
    page.Zone(1, {100, 100, 900, 500});
    tell(page);
    page.End();
    Finalise();
    EXPECT_EQ(WriteBody(), expected) << what;
    // A second write must give the same text: the writer may not use up or change what it reads
    // from the document.
    EXPECT_EQ(WriteBody(), expected) << what << ", once more";
    // With this setting at 0 the words of the zone stay out of the body. It has to go back to 1,
    // because the setting outlives the page and the next round expects its text.
    SettingSet(Setting::kRepeatLines, 0);
    EXPECT_EQ(WriteBody().find('a'), std::string::npos) << what;
    SettingSet(Setting::kRepeatLines, 1);
  }
}

TEST_F(HtmlPageWriterTest, Fonts) {
  ToldPage page;
  page.Token('f', {1, std::string_view("Serif"), 'B', 't', 2000, 'V', 20, 14, 6, 12, 100});
  page.Zone(1, {100, 100, 900, 500});
  page.Line(1, 140).Word("a").Gap().Word("b").EndLine();
  page.Line(1, 180).Word("c").Gap().Token('U').Word("d").Gap().Word("e").Token('U').EndLine().End();
  Finalise();
  // Positions count the words of the zone from 0 and go on across lines: a, b, c, d, e are 0 to 4.
  // So font 1 begins at b and font 0 at e. Font 99 would begin at c, but the expected text has no
  // tag there: a font that the page doesn't have changes nothing. Underlining from d to e is
  // closed and opened again around the change, so that the tags nest.
  const struct { int32_t font, position; } changes[] = {{1, 1}, {99, 2}, {0, 4}};
  for (const auto& [font, position] : changes) {
    FontChange* const change = FontChangeNew();
    change->font = font;
    change->position = position;
    Zone(1).font_changes.Append(change);
  }
  const std::string expected =
      "<DIV CLASS=f0>\na <FONT CLASS=f1>\nb c <U>\nd </U>\n</FONT>\n"
      "<FONT CLASS=f0>\n<U>\ne</U>\n \n</FONT>\n</DIV>\n";
  EXPECT_EQ(WriteBody(), expected);
  // A paragraph may end while a changed font is in use. Its tag is closed with the paragraph, and
  // the next DIV takes that font as its class, f1 here, rather than starting again with f0.
  Zone(1).lines.first->flags |= kParagraphEnds;
  EXPECT_EQ(WriteBody(),
            "<DIV CLASS=f0>\na <FONT CLASS=f1>\nb</FONT>\n</DIV>\n<DIV CLASS=f1>\nc <U>\nd </U>\n"
            "<FONT CLASS=f0>\n<U>\ne</U>\n \n</FONT>\n</DIV>\n");

  // The end of a line would be a space.
  DocLine& initial = *Zone(1).lines.first;
  // With a lead box on the line, a is the initial of the word that goes on with b. The blank
  // between them has to go, and so has the line break behind the FONT tag.
  initial.has_lead_box = true;
  initial.lead_box.kind = 1;
  EXPECT_TRUE(WriteBody().starts_with("<DIV CLASS=f0>\na<FONT CLASS=f1>b</FONT>\n</DIV>\n"));
}

// Paragraphs, labels and blocks as format analysis finds them.
TEST_F(HtmlPageWriterTest, RowsOfSmallTables) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("1.").Gap(60).Word("ab").EndLine();
  page.Line(1, 180).Word("c").EndLine();
  page.Line(1, 220, 35).Word("d").Gap(300).Word("7").EndLine();
  page.Line(1, 260, 35).Word("e").Gap(300).Word("8").EndLine();
  page.Line(1, 300).Word("f").EndLine().End();
  Finalise();
  DocLine* const labelled = Zone(1).lines.first;
  // The white behind the first word parts the label from its text, which makes a table of one row
  // with two cells. The first is 28pt wide: two letters of 20 and the gap of 60 are 100 units, and
  // 353 units are 100pt.
  labelled->label_white = labelled->whites.first;
  labelled->flags |= kParagraphEnds;
  DocLine* const centred = labelled->next;
  centred->flags |= kLineCentred | kParagraphEnds;
  DocLine* const first = centred->next;
  // The block covers the lines of d and e. Its second column starts at 35 + 20 + 300 = 355, behind
  // the indent, one letter and the gap, and its kind gives the cells their right alignment.
  LineBlock block{.first_line = first, .last_line = first->next, .columns = {}};
  block.columns = {{.left = 35, .right = 53}, {.left = 355, .right = 373, .kind = TabKind::kRight}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;

  // The widths count from the left edge of the zone, not from the indent of 35. The first, 58pt,
  // is about 204 units, the middle between 53 and 355; the second takes the rest up to 373, which
  // is 48pt.
  const std::string columns =
      "<COLGROUP>\n<COL style=\"width: 58pt\">\n<COL style=\"width: 48pt\">\n</COLGROUP>\n";
  const auto row = [](const std::string& a, const std::string& b) {
    return "<TR>\n\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"middle\" "
           "style=\"width:58pt\">\n"
           "<DIV CLASS=f0>\n" +
           a +
           " </DIV>\n</TD>\n"
           "\n<TD COLSPAN=1 ROWSPAN=1 align=\"right\" valign=\"middle\" style=\"width:48pt\">\n"
           "<DIV CLASS=f0>\n" +
           b + " </DIV>\n</TD>\n</TR>\n";
  };
  // The blanks count. A line that ends a paragraph by its flag, as ab and c do, has none behind
  // its last word; d, e and f lack the flag and keep one.
  EXPECT_EQ(
      WriteBody(),
      std::string(kSmallTable) +
          "<COLGROUP>\n<COL style=\"width: 28pt\">\n<COL style=\"width: 11pt\">\n</COLGROUP>\n"
          "<TR>\n\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"top\" "
          "style=\"width:28pt\">\n<DIV CLASS=f0>\n1. </DIV>\n</TD>\n"
          "\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"middle\">\n"
          "<DIV CLASS=f0>\nab</DIV>\n</TD>\n</TR>\n</TABLE>\n"
          "<DIV CLASS=f0>\n<CENTER>\nc</CENTER>\n</DIV>\n" +
          kSmallTable + columns + row("d", "7") + row("e", "8") +
          "</TABLE>\n<DIV CLASS=f0>\nf \n</DIV>\n");
  // The block list is a local variable, but the document outlives it, so the pointer is taken out
  // before the test returns. The checks before it are EXPECT and not ASSERT, which would return
  // early and leave the pointer behind.
  Zone(1).blocks = nullptr;
}

TEST_F(HtmlPageWriterTest, TheParagraphOfALabelStandsBesideIt) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("1.").Gap(60).Word("di").Token('H').EndLine();
  page.Line(1, 180, 80).Word("vided").EndLine();
  page.Line(1, 220).Word("e").EndLine().End();
  Finalise();
  DocLine* const first = Zone(1).lines.first;
  // The label belongs to the first line, but its paragraph goes on until the flag on the second.
  // Both halves of the divided word therefore come together in the right cell, while e starts a
  // paragraph below the table.
  first->label_white = first->whites.first;
  first->next->flags |= kParagraphEnds;
  const std::string body = WriteBody();
  EXPECT_PRED2(Contains, body, "\n1. </DIV>\n</TD>\n");
  EXPECT_PRED2(Contains, body, "\ndivided</DIV>\n</TD>\n</TR>\n</TABLE>\n<DIV CLASS=f0>\ne ");
}

// As the speaker below a talk, or where a line ends though there is room.
TEST_F(HtmlPageWriterTest, WhatStandsBelowTheTextOfALabelStaysThere) {
  for (const bool is_paragraph : {true, false}) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 900});
    page.Line(1, 140).Word("1.").Gap(60).Word("ab").EndLine();
    page.Line(1, 180, 80).Word("cd").EndLine();
    // Its 26 letters show how far a line can reach. Measured by that, cd would have fitted behind
    // ab, so the line ended there on purpose and the break stays.
    page.Line(1, 220).Word("efghijklmnopqrstuvwxyz").EndLine().End();
    Finalise();
    DocLine* const first = Zone(1).lines.first;
    first->label_white = first->whites.first;
    // With the flag, ab and cd are two paragraphs, and both stay in the cell beside the label.
    // Without it they are one paragraph with a break inside.
    if (is_paragraph) first->flags |= kParagraphEnds;
    first->next->flags |= kParagraphEnds;
    const std::string body = WriteBody(), end = "</DIV>\n</TD>\n</TR>\n</TABLE>\n";
    const std::string between = is_paragraph ? "</DIV>\n<DIV CLASS=f0>\n" : " <BR>\n";
    EXPECT_PRED2(Contains, body, "ab" + between + "cd" + end);
    EXPECT_PRED2(Contains, body, kSmallTable) << "whose lines don't break anew";
  }
}

// Where most lines end though the next word would fit, they're those of a list. Beside a picture
// some lines of prose do, too.
TEST_F(HtmlPageWriterTest, EntriesOfAListKeepTheirLines) {
  LoadAlphabet();
  // This line sets the width that the others are measured by. In the list, b, c and d end though
  // the next word would fit, which is three of the four lines that have one below them. In the
  // prose that holds for b alone, since a full line follows c, and so even b gets no break.
  const std::string full(60, 'a');
  for (const bool is_list : {true, false}) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 900});
    int row = 100;
    for (const std::string& text :
         {full, std::string("b"), std::string("c"), is_list ? "d" : full, is_list ? "e" : full}) {
      page.Line(1, row += 40).Word(text).EndLine();
    }
    page.End();
    Finalise();
    const std::string body = WriteBody();
    EXPECT_EQ(Contains(body, "b <BR>\nc <BR>\nd <BR>\ne "), is_list) << body;
    EXPECT_EQ(Contains(body, "<BR>"), is_list) << body;
  }
  // The character sets are shared as well. Left loaded, they would change what the following tests
  // see.
  CharacterSetsFree();
}

// Beside them the paper is empty. The second line begins below the second word.
TEST_F(HtmlPageWriterTest, VersesKeepTheirLines) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  for (int row = 0; row < 4; ++row) {
    page.Line(1, 140 + 40 * row).Word("ab").Gap(10).Word("cdef").EndLine();
  }
  page.End();
  Finalise();
  DocLine* const first = Zone(1).lines.first;
  // The label is set to show that it gives way: with white beside the text, the expected page has
  // the four lines as verses and no table.
  first->label_white = first->whites.first;
  EXPECT_FALSE(Contains(WriteBody(), "<BR>"));
  // The one change between the two writes. The same lines flow while the paper ends at the text
  // and keep their breaks once it is empty up to 2000.
  CurrentDocument().page.box.right = 2000;
  EXPECT_EQ(WriteBody(),
            "<DIV CLASS=f0 style=\"white-space: nowrap\">\n"
            "ab cdef <BR>\nab cdef <BR>\nab cdef <BR>\nab cdef \n</DIV>\n");
  // The word has a place of its own at 100 for the zone, 40 for the two letters and 10 for the
  // gap: 150 units, which is about 42pt.
  EXPECT_PRED2(Contains, WriteBody(OutputFormat::kHtml108), "left: 42pt\">\ncdef</DIV>\n")
      << "and where everything has its place, what stands behind a label has its own";
}

// Though the box of its zone reaches over all columns.
TEST_F(HtmlPageWriterTest, ProseInANarrowColumnFlows) {
  ToldPage page;
  for (int zone = 1; zone <= 2; ++zone) {
    page.Zone(zone, {100, 100, 900, 900});
    for (int row = 0; row < 3; ++row) {
      // Both zones have the same box, but the lines of the first reach from 0 to 40 + 10 + 80 =
      // 130 and those of the second start at 150. The white beside the first is thus taken by
      // text, as in a page with columns.
      page.Line(zone, 140 + 40 * row, zone == 1 ? 0 : 150)
          .Word("ab")
          .Gap(10)
          .Word("cdef")
          .EndLine();
    }
  }
  page.End();
  Finalise();
  // As wide as the paper on which verses keep their lines. Together with the wide text boxes
  // below, it leaves the place of the other lines as the sign that the column is narrow.
  CurrentDocument().page.box.right = 2000;
  for (const int zone : {1, 2}) Zone(zone).text_box.right = 2000;
  const std::string body = WriteBody();
  EXPECT_PRED2(Contains, body, "<DIV CLASS=f0>\nab cdef ab cdef ab cdef") << body;
}

// Only where most lines stand closer is an empty one between those that are so far apart.
TEST_F(HtmlPageWriterTest, DoubleSpacedProseFlows) {
  ToldPage page;
  page.Token('f', {1, std::string_view("Serif"), 'B', 't', 2000, 'V', 20, 14, 6, 12, 100});
  page.Zone(1, {100, 100, 900, 900});
  const int height = CurrentDocument().fonts[0].line_height;
  for (int row = 0; row < 4; ++row) {
    // The lines are 2 heights apart, a distance that gives a break in the case of the Text test
    // where another one is wider. Here it is the usual distance and gives none. The lines are
    // equally long, so none ends early either.
    page.Line(1, 140 + 2 * row * height).Word(std::string(60, 'a')).EndLine();
  }
  page.End();
  Finalise();
  EXPECT_FALSE(Contains(WriteBody(), "<BR>"));
}

// Their rows end in white, but say nothing of the text below.
TEST_F(HtmlPageWriterTest, ProseBelowATableFlows) {
  const std::string full(30, 'a');
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  for (int row = 0; row < 4; ++row) {
    page.Line(1, 140 + 40 * row).Word("b").Gap(100).Word("7").EndLine();
  }
  page.Line(1, 300).Word(full).EndLine();
  page.Line(1, 340).Word("end").EndLine().End();
  Finalise();
  DocLine* const first = Zone(1).lines.first;
  // The block takes in the four rows, which reach to 140 while the full line reaches to 600.
  // Counted with the prose they would outnumber it and make the whole look like a list.
  LineBlock block{.first_line = first, .last_line = first->next->next->next, .columns = {}};
  block.columns = {{.left = 0, .right = 20}, {.left = 120, .right = 140}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;
  EXPECT_PRED2(Contains, body, "<DIV CLASS=f0>\n" + full + " end") << body;
}

// Blocks without cells of their own are none of its tables.
TEST_F(HtmlPageWriterTest, ListingsKeepTheirWhite) {
  constexpr int kPlace = ToldPage::kPitch;
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("repeat").Gap().Word("always").EndLine();
  page.Line(1, 180, 4 * kPlace).Word("harbour").Gap().Word("=").Gap().Word("open").EndLine();
  // A gap of three places becomes two fixed blanks and a plain one, and the indent of four places
  // becomes four fixed ones, so that what was aligned stays so.
  page.Line(1, 220, 4 * kPlace).Word("lanterns").Gap(3 * kPlace).Word("on").EndLine();
  // This line is 80 below the last one, where the others are 40 apart. It therefore gets a second
  // break, which shows as an empty line.
  page.Line(1, 300).Word("finish").EndLine().End();
  Finalise();
  DocLine* const line = Zone(1).lines.first->next;
  LineBlock block{.first_line = line, .last_line = line, .columns = {}};
  // These columns fit no gap of the line: harbour reaches from 80 to 80 + 7 * 20 = 220, but the
  // first column ends at 200. No cells come of them, and the line stays part of the listing.
  block.columns = {{.left = 80, .right = 200}, {.left = 260, .right = 300}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  EXPECT_EQ(WriteBody(),
            "<DIV CLASS=f0 style=\"white-space: nowrap\">\nrepeat always <BR>\n"
            "&nbsp;&nbsp;&nbsp;&nbsp;harbour = open <BR>\n"
            "&nbsp;&nbsp;&nbsp;&nbsp;lanterns&nbsp;&nbsp; on <BR>\n<BR>\nfinish \n</DIV>\n");
  Zone(1).blocks = nullptr;
}

// The tables with their rows, and how each cell is aligned (left, centre, right) with its text.
std::string CellsIn(std::string_view body) {
  std::string cells;
  for (size_t at = body.find('<'); at != body.npos; at = body.find('<', at + 1)) {
    const std::string_view tag = body.substr(at, body.find('>', at) - at);
    if (tag.starts_with("<TABLE")) cells += '|';
    // Compared as a whole, so this counts rows without attributes. Rows of cell zones have a
    // height in their tag and would not be counted.
    if (tag == "<TR") cells += '/';
    // The 7 is the length of the text searched for. It occurs in valign as well, but align stands
    // first in the tag and is the one found.
    if (tag.starts_with("<TD")) cells += tag[tag.find("align=\"") + 7];
    if (tag.starts_with("<DIV")) cells += body.substr(body.find('\n', at) + 1, 1);
  }
  return cells;
}

// Each row is a block of its own. One has an empty cell, which its block knows nothing of.
TEST_F(HtmlPageWriterTest, RowsOfOneTableShareTheirColumns) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  // The figures of the three rows end at the same place: 400 + 60, 420 + 40 and 440 + 20 are 460.
  // Their column is therefore expected on the right, though the blocks call it centred.
  page.Line(1, 140).Word("ab").Gap(160).Word("cd").Gap(160).Word("100").EndLine();
  page.Line(1, 180).Word("e").Gap(400).Word("20").EndLine();
  page.Line(1, 220).Word("f").Gap(180).Word("gh").Gap(200).Word("3").EndLine().End();
  Finalise();
  LineBlock rows[3];
  LineBlockList blocks;
  DocLine* line = Zone(1).lines.first;
  for (LineBlock& row : rows) {
    row.first_line = row.last_line = line;
    row.columns = {{.left = line->left, .right = line->whites.first->start}};
    for (const WhiteMarkup& white : line->whites) {
      // A column reaches from the end of one white to the start of the next. Behind the last white
      // there is none, so the end of the line takes its place.
      const int32_t right = white.next != nullptr ? white.next->start : line->right;
      row.columns.push_back({.left = white.end, .right = right, .kind = TabKind::kCentre});
    }
    blocks.blocks.push_back(&row);
    line = line->next;
  }
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;

  EXPECT_EQ(CellsIn(body), "|/laccr1/lelr2/lfcgr3") << body;
}

// The upper one has a wide cell where the lower one has two, and no column of a block tells of any.
TEST_F(HtmlPageWriterTest, RowsWithOtherColumnsAreAnotherTable) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  // The long word covers 200 to 440, while the figures below start at 220 and 340. One cell can't
  // stand in both columns without spanning them, so the rows below begin a second table.
  page.Line(1, 140).Word("ab").Gap(60).Word("cd").Gap(60).Word("efghijklmnop").EndLine();
  page.Line(1, 180).Word("g").Gap(200).Word("1").Gap(100).Word("2").EndLine();
  page.Line(1, 220).Word("h").Gap(200).Word("3").Gap(100).Word("4").EndLine().End();
  Finalise();
  DocLine* const first = Zone(1).lines.first;
  LineBlock block{.first_line = first, .last_line = first->next->next, .columns = {}};
  block.columns = {{.left = first->left, .right = first->whites.first->start}};
  for (DocLine* line = first; line != nullptr; line = line->next) {
    // The block names just its first column; the flag marks the whites as wide, so that the other
    // cells can be found from the lines.
    for (WhiteMarkup& white : line->whites) white.tab_flags = kWideWhite;
  }
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;
  EXPECT_EQ(CellsIn(body), "|/lalcle|/lgl1l2/lhl3l4") << body;
}

TEST_F(HtmlPageWriterTest, LinesBesideARowAreInItsTable) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140, 100).Word("bc").EndLine();
  page.Line(1, 150).Word("a").Gap(300).Word("1").EndLine();
  page.Line(1, 160, 100).Word("de").EndLine();
  page.Line(1, 200).Word("f").EndLine().End();
  Finalise();
  DocLine* const row = Zone(1).lines.first->next;
  LineBlock block{.first_line = row, .last_line = row, .columns = {}};
  block.columns = {{.left = row->left, .right = row->whites.first->start},
                   {.left = row->whites.first->end, .right = row->right}};
  row->whites.first->tab_flags = kWideWhite;
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;
  EXPECT_EQ(CellsIn(body), "|/lalbdl1f") << body;
}

// Their lines are closer than rows are. A total stands below other cells, too.
TEST_F(HtmlPageWriterTest, CellsOfTwoLinesAreInOneRow) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("a").Gap(100).Word("bcd").Gap(300).Word("e").EndLine();
  page.Line(1, 180, 118).Word("fg").Gap(318).Word("h").EndLine();
  page.Line(1, 260).Word("i").Gap(100).Word("jkl").Gap(300).Word("1").EndLine();
  page.Line(1, 300, 118).Word("mn").EndLine();
  page.Line(1, 380).Word("o").Gap(100).Word("pqr").Gap(300).Word("2").EndLine();
  // Has nothing in the first column, so its row begins with an empty cell instead of moving the
  // others to the left.
  page.Line(1, 460, 118).Word("st").Gap(318).Word("3").EndLine().End();
  Finalise();
  LineBlock block{
      .first_line = Zone(1).lines.first, .last_line = Zone(1).lines.last, .columns = {}};
  for (DocLine* line = Zone(1).lines.first; line != nullptr; line = line->next) {
    for (WhiteMarkup& white : line->whites) white.tab_flags = kWideWhite;
  }
  block.columns = {{.left = 0, .right = 18}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;
  EXPECT_EQ(CellsIn(body), "|/lalbfleh/liljml1/lolpl2/llsl3") << body;
}

// A block may have its columns from the gaps of other lines.
TEST_F(HtmlPageWriterTest, ABlankPartsNoCells) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("ab").Gap(6).Word("cd").Gap(100).Word("1").EndLine().End();
  Finalise();
  DocLine* const line = Zone(1).lines.first;
  LineBlock block{.first_line = line, .last_line = line, .columns = {}};
  // The columns claim three cells, but ab and cd are just 6 apart, less than the 20 of a letter.
  // They stay one cell, and the gap of 100 parts the other.
  for (const int32_t left : {line->left, line->whites.first->end, line->whites.last->end}) {
    block.columns.push_back({.left = left, .right = left + 18, .kind = TabKind::kCentre});
  }
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  const std::string body = WriteBody();
  Zone(1).blocks = nullptr;
  EXPECT_EQ(CellsIn(body), "|/cac1") << body;
}

// A word and its left edge, counted from the left edge of the zone.
struct PlacedWord {
  int left = 0;
  const char* text = nullptr;
};
using PlacedRow = std::vector<PlacedWord>;

// As `CellsIn` tells them, of rows 40 apart; an empty one leaves a gap.
std::string CellsOfRows(const std::vector<PlacedRow>& rows) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  int baseline = 100;
  for (const PlacedRow& row : rows) {
    // Counts for an empty row too, which adds no line and so leaves 80 between its neighbours.
    baseline += 40;
    int right = 0;
    for (const PlacedWord& word : row) {
      // A right edge of 0 means that the row has no word yet, so the first word opens the line.
      // For the others the gap is what lies between: with a at 0 and bc at 200 it is 200 - 20 =
      // 180. The words must come in order from left to right.
      if (right == 0) {
        page.Line(1, baseline, word.left);
      } else {
        page.Gap(word.left - right);
      }
      page.Word(word.text);
      right = word.left + ToldPage::kPitch * static_cast<int>(std::string_view(word.text).size());
    }
    if (!row.empty()) page.EndLine();
  }
  page.End();
  testkit::FinaliseLines();
  DocZone& zone = *DocZoneById(CurrentDocument().page, 1);
  LineBlock block{.first_line = zone.lines.first, .last_line = zone.lines.last, .columns = {{}}};
  for (DocLine* line = zone.lines.first; line != nullptr; line = line->next) {
    for (WhiteMarkup& white : line->whites) white.tab_flags = kWideWhite;
  }
  LineBlockList blocks;
  blocks.blocks = {&block};
  zone.blocks = &blocks;
  HtmlPageWriter(OutputFormat::kHtml109);
  const std::string html = TakePageText();
  zone.blocks = nullptr;
  return CellsIn(html);
}

// Each heading stands beside its figures. Where two rows have text in two places, those are
// columns.
TEST_F(HtmlPageWriterTest, HeadingsBelongToTheColumnsBesideThem) {
  // The digits are loaded with their class, so that 1 and 2 count as figures and not as words.
  ASSERT_TRUE(testkit::LoadCharacters(
      {{.code = '1', .char_class = kDigit}, {.code = '2', .char_class = kDigit}}));
  const PlacedRow headings = {{0, "a"}, {200, "bc"}, {400, "de"}};
  // bc ends at 240 and its figures start at 300, yet they share a column. The last row ends with
  // its 1, as nothing is written for a column behind the last text. In the second check the 2
  // stands at 400 and not below the 1 at 300, so an empty cell comes before it.
  EXPECT_EQ(CellsOfRows({headings, {{0, "f"}, {300, "1"}, {500, "2"}}, {{0, "g"}, {300, "1"}}}),
            "|/larbrd/lfr1r2/lgr1");
  EXPECT_EQ(CellsOfRows({{{0, "f"}, {300, "1"}}, {{0, "g"}, {400, "2"}}}), "|/lfl1/lgll2")
      << "as money in and money out";
  CharacterSetsFree();
}

// Its first column is as wide as both of the other table.
TEST_F(HtmlPageWriterTest, HeadingsStandInTheTableBelowThem) {
  // fghijk covers 0 to 120 and so both places of the upper table, a at 0 and b at 80. The empty
  // row parts the tables, and the headings go with the row below, whose places at 300 and 500 they
  // share.
  const PlacedRow above = {{0, "a"}, {80, "b"}}, headings = {{0, "c"}, {300, "d"}, {500, "e"}},
                  below = {{0, "fghijk"}, {300, "1"}, {500, "2"}};
  EXPECT_EQ(CellsOfRows({above, above, {}, headings, below}), "|/lalb/lalb|/lcldle/lfl1l2");
}

// As a total below prices, whether it has the columns of a block or not.
TEST_F(HtmlPageWriterTest, RowsStartWhereTheyArePrinted) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("Prices").EndLine();
  // The line of Prices starts at 0 and sets the left edge of the text. From there the row is 353
  // units in, which gives a padding of 100pt; its second cell starts at 353 + 40 + 60 = 453, so
  // the first is 128pt wide with the padding.
  page.Line(1, 180, 353).Word("ab").Gap(60).Word("cd").EndLine().End();
  Finalise();
  DocLine* const total = Zone(1).lines.first->next;
  total->label_white = total->whites.first;
  const std::string cell = "style=\"width:128pt; padding-left:100pt\">\n<DIV CLASS=f0>\nab </DIV>";
  EXPECT_PRED2(Contains, WriteBody(), cell);

  LineBlock block{.first_line = total, .last_line = total, .columns = {}};
  block.columns = {{.left = 353, .right = 391}, {.left = 453, .right = 471}};
  LineBlockList blocks;
  blocks.blocks = {&block};
  Zone(1).blocks = &blocks;
  EXPECT_PRED2(Contains, WriteBody(), cell);
  Zone(1).blocks = nullptr;
}

TEST_F(HtmlPageWriterTest, Tables) {
  ToldPage page;
  for (const int zone : {1, 2, 3, 4}) {
    page.Zone(zone, {100 * zone, 100, 100 * zone + 90, 200}, 'c');
    if (zone != 2) page.Line(zone, 140).Word("a").EndLine();
  }
  page.Zone(5, {100, 500, 900, 900}).Line(5, 540).Word("b").EndLine().End();
  Finalise();
  DocTable* const table = DocTableNew(CurrentDocument().page);
  table->box = {100, 100, 806, 806};
  table->columns = {0, 353, 706};
  table->rows = {0, 353, 706};
  // First and last column, then first and last row. Three edges make two columns and two rows, so
  // places outside are drawn in: columns 0 to 7 become a span of 2, rows 1 to 9 one row, and
  // column -2 becomes column 0. The second zone has no text, and its cell gets a fixed blank.
  const int places[][4] = {{0, 0, 0, 0}, {1, 1, 0, 0}, {0, 7, 1, 9}, {-2, -2, 1, 1}};
  for (int i = 0; i < 4; ++i) {
    DocZone& cell = Zone(i + 1);
    cell.table = table;
    cell.layout_flags |= kTableCell;
    cell.first_column = places[i][0];
    cell.last_column = places[i][1];
    cell.first_row = places[i][2];
    cell.last_row = places[i][3];
  }
  // The expected cell is on the right and at the bottom for these two values. The other cells keep
  // what they had, left and top.
  Zone(3).alignment = 3;
  Zone(3).vertical_alignment = 1;
  EXPECT_EQ(
      WriteBody(),
      "<TABLE border=\"1\" frame=\"border\" rules=\"all\" cellpadding=\"1\" cellspacing=\"0\" "
      "style=\"width:200pt\">\n"
      "<COLGROUP>\n<COL style=\"width: 100pt\">\n<COL style=\"width: 100pt\">\n</COLGROUP>\n"
      "<TR style=\"height: 100pt\">\n"
      "\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"top\" style=\"width:100pt\">\n"
      "<DIV CLASS=f0 style=\"font-size: 8pt\">\na \n</DIV>\n</TD>\n"
      "\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"top\" style=\"width:100pt\">\n"
      "&nbsp;</TD>\n</TR>\n"
      "<TR style=\"height: 100pt\">\n"
      "\n<TD COLSPAN=2 ROWSPAN=1 align=\"right\" valign=\"bottom\" style=\"width:200pt\">\n"
      "<DIV CLASS=f0 style=\"font-size: 8pt\">\na \n</DIV>\n</TD>\n"
      "\n<TD COLSPAN=1 ROWSPAN=1 align=\"left\" valign=\"top\" style=\"width:100pt\">\n"
      "<DIV CLASS=f0 style=\"font-size: 8pt\">\na \n</DIV>\n</TD>\n</TR>\n</TABLE>\n"
      "<DIV CLASS=f0>\nb \n</DIV>\n");
}

// As below a heading that was parted from its text.
TEST_F(HtmlPageWriterTest, AZoneWithoutAColumnStandsBelowTheOthers) {
  ToldPage page;
  for (const int zone : {1, 2}) {
    page.Zone(zone, {100, 100 * zone, 900, 100 * zone + 90});
    page.Line(zone, 100 * zone + 40).Word("a").EndLine();
  }
  page.End();
  Finalise();
  // The first zone alone gets a column. The second is left as it was and must still be written, as
  // a paragraph behind the table.
  Zone(1).column_index = 0;
  Zone(1).layout_flags |= kGroupStart;
  EXPECT_TRUE(WriteBody().ends_with("</TABLE>\n<DIV CLASS=f0>\na \n</DIV>\n"));
}

TEST_F(HtmlPageWriterTest, ColumnsAndPictures) {
  ToldPage page;
  for (const int zone : {1, 2, 3}) {
    page.Zone(zone, {100 * zone, 100, 100 * zone + 90, 200});
    page.Line(zone, 140).Word(std::string(1, static_cast<char>('`' + zone))).EndLine();
  }
  page.End();
  Finalise();
  // Gives columns 0, 1 and 1, so b and c stand below each other in the second one. The zone that
  // starts the group also holds the edges of its columns: 353 units make 100pt, 706 make 200pt.
  for (const int zone : {1, 2, 3}) Zone(zone).column_index = zone / 2;
  Zone(1).layout_flags |= kGroupStart;
  Zone(1).columns = {{0, 353}, {353, 1059}};
  DocExtraZone* const picture = DocExtraZoneNew(CurrentDocument().page);
  // Puts the picture between b and c, together with the order of the third zone below. In the
  // flowing forms its box has no say in that.
  picture->order = 2;
  // Has characters that would end the attribute or open a tag, so the name must be written with
  // entities; the ending .jpg comes from the writer.
  picture->name = "p\"<1>";
  picture->box = {353, 706, 1059, 1059};
  Zone(3).order = 3;
  DocExtraZoneNew(CurrentDocument().page)->order = 2;  // nobody makes a file for it

  const std::string image = "<IMG SRC=\"/p&quot;&lt;1&gt;.jpg\">\n";
  EXPECT_EQ(
      WriteBody(),
      "<TABLE border=\"0\" frame=\"border\" rules=\"all\" cellpadding=\"1\" cellspacing=\"10\">\n"
      "<COLGROUP>\n<COL style=\"width: 100pt\">\n<COL style=\"width: 200pt\">\n</COLGROUP>\n"
      "<TR>\n\n<TD align=\"left\" valign=\"top\" style=\"width:100pt\">\n"
      "<DIV CLASS=f0>\na \n</DIV>\n</TD>\n"
      "\n<TD align=\"left\" valign=\"top\" style=\"width:200pt\">\n"
      "<DIV CLASS=f0>\nb \n\n" +
          image +
          "</DIV>\n<DIV CLASS=f0>\nc \n"
          "</DIV>\n</TD>\n</TR>\n</TABLE>\n");
  // The same paragraphs and picture in the same order, but without the table around them.
  EXPECT_EQ(WriteBody(OutputFormat::kHtml110),
            "<DIV CLASS=f0>\na \n</DIV>\n<DIV CLASS=f0>\nb \n\n" + image +
                "</DIV>\n<DIV CLASS=f0>\nc \n</DIV>\n");
  // Comes after the checks of the flowing forms. In the fixed form the lines of b and c must keep
  // the same top and differ in their left edge.
  Zone(3).lines.first->left = 0;  // as beside an obstacle
  const std::string fixed = WriteBody(OutputFormat::kHtml108);
  EXPECT_NE(fixed.find("top:228pt; left:100pt; width:200pt; height:100pt\" SRC="),
            std::string::npos);
  for (const char* line : {"left: 56pt\">\nb</DIV>", "left: 84pt\">\nc</DIV>"}) {
    const std::string place = "<DIV CLASS=f0 STYLE=\"position:absolute; top: 56pt; ";
    EXPECT_NE(fixed.find(place + line), std::string::npos) << line;
  }
}

// Between the paragraphs of a zone, and only there.
TEST_F(HtmlPageWriterTest, PicturesAmongLines) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900});
  page.Line(1, 140).Word("a").EndLine().Line(1, 800).Word("b").EndLine().End();
  Finalise();
  DocLine* const line = Zone(1).lines.first;
  line->flags |= kParagraphEnds;
  DocExtraZone* const picture = DocExtraZoneNew(CurrentDocument().page);
  picture->name = "p";
  // Ties the picture to the line it stands before. The line above ends its paragraph, so there is
  // a place between two paragraphs for it.
  picture->next_line = line->next;
  const std::string body = WriteBody();
  const size_t image = body.find("<IMG SRC=\"/p.jpg\">");
  EXPECT_LT(body.find("\na"), image);
  // Also fails if no picture was written: the position is then npos, the greatest value, and can't
  // be less than another.
  EXPECT_LT(image, body.find("\nb"));
  EXPECT_EQ(body.find("<IMG", image + 1), std::string::npos);
}

// Both forms of two pages, with their index and style sheet.
TEST_F(HtmlPageWriterTest, Series) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 500}).Line(1, 140).Word("a<b").Gap().Word("c").EndLine().End();
  Finalise();
  // The first page lies in a folder of its own, so its links lead into pages/ and the later page
  // goes back with ./1.htm. The title goes into the head as HTML, just as it stands here.
  SetNames({{Setting::kHtmlPageFolder, "pages"},
            {Setting::kHtmlFirstPageFolder, "."},
            {Setting::kHtmlPageFile, "1.htm"},
            {Setting::kHtmlNextPageFile, "2.htm"},
            {Setting::kHtmlFixedPageFile, "1f.htm"},
            {Setting::kHtmlPageTitle, "A & B"},
            {Setting::kHtmlIndexFile, "index.htm"},
            {Setting::kHtmlStyleSheet, "fonts.css"}});
  const std::string first = Write(OutputFormat::kHtml);
  for (const char* const text :
       {"HREF=\"pages/fonts.css\">\n<TITLE>A & B</TITLE>", "HREF=\"pages/1f.htm\" ></A>",
        "<IMG SRC=\"pages/but-blank.gif\"></TD>", "<b>1</b>", "<A HREF=\"pages/2.htm\">"}) {
    EXPECT_NE(first.find(text), std::string::npos) << text;
  }
  EXPECT_NE(Write(OutputFormat::kHtml108).find("window.location=\"./1.htm\"\n"), std::string::npos);

  // Names what differs for the second page; folders, index and style sheet remain from the first
  // call. With an index title set, the index shows that in place of the first words of the page,
  // and takes its tags as they are.
  SetNames({{Setting::kHtmlPageFile, "2.htm"},
            {Setting::kHtmlNextPageFile, ""},
            {Setting::kHtmlFixedPageFile, "2f.htm"},
            {Setting::kHtmlIndexTitle, "<i>Two</i>"}});
  EXPECT_NE(Write(OutputFormat::kHtml).find("<A HREF=\"./1.htm\"><IMG SRC=\"pages/but-prev.gif\""),
            std::string::npos);
  EXPECT_NE(Write(OutputFormat::kHtml108)
                .find("<TABLE BORDER=0 CELLSPACING=0 CELLPADDING=0 WIDTH=100 "
                      "style=\"position:absolute; left:0pt; top:3pt\">\n"),
            std::string::npos);

  // Lets a function write into memory and reads the bytes back through the same stream until it
  // gives a negative value. The byte is an int so that this end differs from a byte of 255. What
  // is written has to fit into the 10,000 bytes.
  const auto written = [](void (*write)(EngineStream&)) {
    std::vector<uint8_t> room(10'000);
    MemStream stream(room);
    write(stream);
    std::string text;
    for (int byte; (byte = stream.GetByte()) >= 0;) text += static_cast<char>(byte);
    return text;
  };
  // Lists the pages in the order in which they were written above, each once though both of its
  // forms were. The first has no title of its own and shows its text, with its bracket as an
  // entity.
  EXPECT_EQ(written(HtmlIndexPageWrite),
            "<html>\n<head>\n"
            "<META HTTP-EQUIV=\"Content-Type\" CONTENT=\"text/html; charset=windows-1252\">\n"
            "<body bgcolor=\"#FFFFFF\">\n<table border=\"0\">\n"
            "<tr>\n<td><a href=\"./1.htm\"><b>1</b></a></td>\n<td>a&lt;b c...</td>\n</tr>\n"
            "<tr>\n<td><a href=\"pages/2.htm\"><b>2</b></a></td>\n<td><i>Two</i>...</td>\n</tr>\n"
            "</table>\n</body>\n</html>\n");

  // The index in the font list is the number in the class, so font 3 gives the rule f3 that a DIV
  // or FONT of that class refers to.
  DocFont& font = CurrentDocument().fonts[3];
  font = {.pitch = DocFont::kProportional,
          .style = DocFontStyle::kBoldItalic,
          .is_defined = true,
          .point_size = 12};
  const std::string sheet = written(HtmlStyleSheetWrite);
  // Compares up to the end of the sheet, so f3 must also be the last rule. The 12 points of the
  // font are expected as 11pt.
  EXPECT_EQ(sheet.substr(sheet.find(".f3")),
            ".f3\n{\n    font-family: \"Times New Roman\",\"Times Roman\",\"Times\",serif;\n"
            "    font-size: 11pt;\n    font-style: italic;\n    font-weight: bold;\n}\n");
}

}  // namespace
}  // namespace dorvane
