/*
 * Checks the page writer by the exact operators it puts into the page text. Each test tells a
 * small page through ToldPage, changes the document where the telling can't express something, and
 * compares the stream's content or searches it. Places are mostly multiples of 353 tenths of a
 * millimetre, which make round numbers of 100 points. A few cases check only PdfFitPercent or
 * where words stand in relation to each other.
 */
#include "engine/output/pdf_page_writer.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/document/finalisation.h"
#include "engine/document/page_document.h"
#include "engine/output/pdf_line_writer.h"
#include "engine/runtime/settings.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;
using Tell = void (*)(ToldPage&);

// Write returns what lies between the stream's two keywords, so tests needn't know the objects
// around it, and an empty string if there is no stream.
class PdfPageWriterTest : public testkit::PageWriterFixture {
 protected:
  // The content of the stream.
  static std::string Write() {
    PdfPageWriter();
    const std::string text = TakePageText();
    constexpr std::string_view kStart = "stream\n", kEnd = "endstream\n";
    const size_t begin = text.find(kStart), end = text.find(kEnd);
    return begin == text.npos ? ""
                              : text.substr(begin + kStart.size(), end - begin - kStart.size());
  }

  // The zone reaches from 100 to 500 points both ways, and its baseline of 706 is 200 points from
  // the top. On a page 849.86 points high that gives 649.86.
  static void TellZone(Tell tell) {
    ToldPage page;
    page.Zone(1, {353, 353, 1765, 1765});
    tell(page.Line(1, 706));
    page.EndLine().End();
  }
};

// The line stands at 649.86 points. Characters are 5.7 points apart on the page, and 6 in the font.
TEST_F(PdfPageWriterTest, WordsStandAtTheirPlaces) {
  // The scaling follows from the widths: two characters take 40 tenths of a millimetre, or 11.33
  // points, and 12 in the font, which makes 94.42 %. The first gap is 313 so that the second word
  // starts at 353 + 40 + 313 = 706, or 200 points.
  const struct {
    const char* what;
    Tell tell;
    const char* expected;
  } cases[] = {
      {"each word by itself", [](ToldPage& line) { line.Word("ab").Gap(313).Word("cd"); },
       "1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab ) Tj\n100 Tz\n1 0 0 1 200 649.86 Tm\n94.42 Tz\n(cd) "
       "Tj\n100 Tz\n"},
      {"a divided word, brackets, accents, and what could not be read",
       [](ToldPage& line) { line.Word("(\xe9[[\x02").Token('H'); },
       "1 0 0 1 100 649.86 Tm\n78.69 Tz\n(\\(\\351\\[\\[~-) Tj\n100 Tz\n"},
      {"raised text",
       [](ToldPage& line) { line.Word("a").Token('S').Word("2").Token('S').Word("b"); },
       "1 0 0 1 100 649.86 Tm\n94.44 Tz\n(a) Tj\n5 Ts\n(2) Tj\n0 Ts\n(b) Tj\n100 Tz\n"},
      {"an underlined word",
       [](ToldPage& line) {
         // The second token comes before the gap, so the underline stops with the word at 211.33,
         // while the next word starts at 217.
         line.Word("ab").Gap(313).Token('U').Word("cd").Token('U').Gap(20).Word("e");
       },
       "1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab ) Tj\n100 Tz\n"
       "1 0 0 1 200 649.86 Tm\n94.42 Tz\n(cd ) Tj\n100 Tz\nET\n1 w\n200 647.86 m\n211.33 647.86 "
       "l\nS\nBT\n"
       "1 0 0 1 217 649.86 Tm\n94.5 Tz\n(e) Tj\n100 Tz\n"},
      {"an underlined word before a comma",
       [](ToldPage& line) { line.Token('U').Word("abcd").Token('U').Word(","); },
       "1 0 0 1 100 649.86 Tm\n94.43 Tz\n(abcd,) Tj\n100 Tz\nET\n1 w\n100 647.86 m\n122.66 647.86 "
       "l\nS\nBT\n"},
      {"an underline that goes on in a line to write on",
       [](ToldPage& line) { line.Token('U').Word("ab").Leader('_', 353).Token('U').Word("cd"); },
       "1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab ) Tj\n100 Tz\nET\n1 w\n100 647.86 m\n211.33 647.86 "
       "l\nS\nBT\n"
       "1 0 0 1 211.33 649.86 Tm\n94.42 Tz\n(cd) Tj\n100 Tz\n"},
  };
  // Writing before and after the analysis shows that the places don't depend on it, and writing
  // twice that the document isn't changed by it.
  for (const auto& [what, tell, expected] : cases) {
    TellZone(tell);
    const std::string page = std::string("BT\n0 Tr\n/F1 10 Tf\n") + expected + "ET\n";
    EXPECT_EQ(Write(), page) << what << ", before the analysis";
    FinalizePageDocument(Finalisation::kAnalysis);
    EXPECT_EQ(Write(), page) << what;
    EXPECT_EQ(Write(), page) << what << ", once more";
  }
}

// A page with a rule line and a zone of white text on black.
TEST_F(PdfPageWriterTest, LooksOfAPage) {
  // The underline tells the visible looks apart: only kAsPrinted draws it, two points below the
  // baseline.
  constexpr auto kTell = [](ToldPage& line) { line.Token('U').Word("ab").Token('U'); };
  // The value 0 stands for any setting that the enumeration doesn't name, which gives plainly
  // visible text. The hidden look drops the rule and the black box but keeps the change to white.
  const struct {
    PdfPageLook look;
    const char* expected;
  } cases[] = {
      {PdfPageLook::kAsPrinted,
       "9.92 w\n50 749.86 m\n150 749.86 l\nS\nBT\n0 Tr\n"
       "ET\n100 749.86 m\n100 349.86 l\n500 349.86 l\n500 749.86 l\n100 749.86 l\nb\nBT\n1 g\n"
       "/F1 10 Tf\n1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab) Tj\n100 Tz\n"
       "ET\n1 w\n100 647.86 m\n111.33 647.86 l\nS\nBT\n0 g\nET\n"},
      {static_cast<PdfPageLook>(0),
       "9.92 w\n50 749.86 m\n150 749.86 l\nS\nBT\n0 Tr\n"
       "ET\n100 749.86 m\n100 349.86 l\n500 349.86 l\n500 749.86 l\n100 749.86 l\nb\nBT\n1 g\n"
       "/F1 10 Tf\n1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab) Tj\n100 Tz\n"
       "0 g\nET\n"},
      {PdfPageLook::kHidden,
       "BT\n0 Tr\n3 Tr\n1 g\n/F1 10 Tf\n1 0 0 1 100 649.86 Tm\n94.42 Tz\n(ab) Tj\n100 Tz\n0 g\n3 "
       "Tr\nET\n"},
      {PdfPageLook::kEmpty, ""},
  };
  for (const auto& [look, expected] : cases) {
    // Must come before Write, since the look is read from the settings on each call.
    SettingSet(Setting::kPdfPageLook, static_cast<int32_t>(look));
    TellZone(kTell);
    // Set by hand after the page was told, when the zone exists.
    CurrentDocument().page.zones.first->is_marked = true;
    DocRuleLine& rule = *DocRuleLineNew(CurrentDocument().page);
    rule.centre_x = rule.centre_y = rule.length = 353;
    // Comes out as 9.92 points: (35 * 10000 + 176) / 353 = 992.
    rule.thickness = 35;
    EXPECT_EQ(Write(), expected) << static_cast<int>(look);
  }
}

// Underlines are written with their text. A form has other rules, too.
TEST_F(PdfPageWriterTest, RulesBesideTextAreDrawn) {
  // Puts a rule 1 mm below the baseline, starting where the text does at 100. The word is 80 wide,
  // so the length alone decides whether enough of the rule is covered.
  const auto write = [this](int length) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 900}).Line(1, 340).Word("abcd").EndLine().End();
    DocRuleLine& rule = *DocRuleLineNew(CurrentDocument().page);
    rule.is_in_text_zone = rule.is_horizontal = true;
    rule.centre_x = 100 + length / 2;
    rule.centre_y = 350;
    rule.length = length;
    rule.thickness = 3;
    return Write();
  };
  // The word has no underline of its own, so a stroke in the output can only come from the rule.
  EXPECT_EQ(write(80).find("S\n"), std::string::npos);
  EXPECT_NE(write(600).find("S\n"), std::string::npos);
}

// The line's own baseline, as the last token tells it, may be far off.
TEST_F(PdfPageWriterTest, LevelLinesStandWhereTheirWordsDo) {
  // The line is ended by a token of its own instead of EndLine, to give it a baseline other than
  // that of its words.
  const auto write = [this](int told_baseline) {
    ToldPage page;
    page.Zone(1, {100, 100, 900, 900}).Line(1, 340).Word("ab").Gap().Word("cd");
    page.Token('y', {900, 900 - page.x(), told_baseline}).End();
    return Write();
  };
  // Without this check, two empty results would pass as equal.
  EXPECT_NE(write(340).find("(ab"), std::string::npos);
  EXPECT_EQ(write(420), write(340));
}

// In the row of a table, beside one with more lines.
TEST_F(PdfPageWriterTest, CellsStandWhereTheirWordsDo) {
  ToldPage page;
  page.Zone(1, {100, 100, 900, 900}).Line(1, 340).Word("ab").Gap(200).Word("cd").Gap().Word("ef");
  page.EndLine().End();
  // The words behind the gaps hang on the white markups: the first holds "cd" and the next "ef".
  // Both are moved from 340 down to 370, while "ab" stays.
  WhiteMarkup* const white = CurrentDocument().page.zones.first->lines.first->whites.first;
  white->tab_flags = kWideWhite;
  white->word.baseline = white->next->word.baseline = 370;
  const std::string text = Write();
  // Finds the word, goes back to the last Tm before it and reads the number in front of that,
  // which is the height.
  const auto height_of = [&text](const char* word) {
    const size_t end = text.rfind(" Tm", text.find(word));
    return std::stod(text.substr(text.rfind(' ', end - 1)));
  };
  // The 30 tenths of a millimetre are 8.5 points. As PDF counts upwards, the word that stands
  // higher has the greater number.
  EXPECT_NEAR(height_of("(ab"), height_of("(cd") + 8.5, 0.1) << text;
  EXPECT_EQ(height_of("(cd"), height_of("(ef")) << text;
}

TEST_F(PdfPageWriterTest, TextIsFittedIntoItsWidth) {
  // Whole percents and points, multiplied by 100 below. The cases take in an equal width,
  // stretching and shrinking, and widths of zero or less, which must come back as 100 even where
  // the natural width is 0 as well.
  const struct {
    int32_t width, natural, expected;
  } cases[] = {{60, 60, 100}, {75, 60, 120}, {48, 60, 80},
               {-5, 60, 100}, {-5, 0, 100},  {0, 0, 100}};
  for (const auto& [width, natural, expected] : cases) {
    EXPECT_EQ(PdfFitPercent(width * kPdfPoint, natural * kPdfPoint), expected * 100) << width;
  }
}

}  // namespace
}  // namespace dorvane
