/*
 * Builds small pages from tokens, finishes their lines, has them written and compares the
 * PostScript taken from the text buffer. The tokens have to be ended and FinaliseLines called
 * before Write, which works on the current document. The last two tests call the emitters
 * directly. Taking the text also empties the buffer, so each comparison sees only what was printed
 * since the one before.
 */
#include "engine/output/ps_page_writer.h"

#include <gtest/gtest.h>

#include <numeric>
#include <string>
#include <vector>

#include "engine/document/page_document.h"
#include "engine/output/ps_emitters.h"
#include "engine/runtime/settings.h"
#include "testkit/page_text_taken.h"
#include "testkit/page_writer_fixture.h"
#include "testkit/told_page.h"

namespace dorvane {
namespace {

using testkit::TakePageText;
using testkit::ToldPage;
using Tell = void (*)(ToldPage&);

// Of the page's structure each is named here once; the rest is text.
constexpr std::string_view kBlackColour = "0.0 0.0 0.0 setrgbcolor\n";
constexpr std::string_view kRedColour = "1.0 0.0 0.0 setrgbcolor\n";

class PsPageWriterTest : public testkit::PageWriterFixture {
 protected:
  // The 3 is for pages without a number of their own and shows up in "%%Page: 3 3".
  static std::string Write() {
    PsPageWriter(3);
    return TakePageText();
  }

  static bool Has(const std::string& text, std::string_view part) {
    return text.find(part) != std::string::npos;
  }
};

TEST_F(PsPageWriterTest, WordsStandAtTheirPlaces) {
  // Places are told in tenths of a millimetre and come out in whole points: the left edge 353
  // becomes 100. Codes outside ASCII are expected in octal, so 0xE9 is \351, and brackets and
  // backslashes are escaped. The font is named again only when it changes.
  const struct {
    const char* what;
    Tell tell;
    const char* expected;
  } cases[] = {
      {"each word by itself", [](ToldPage& line) { line.Word("ab").Gap(313).Word("cd"); },
       "100 649 moveto\n10 /_Courier F\n(ab) show\n200 649 moveto\n(cd) show\n"},
      {"brackets and accents", [](ToldPage& line) { line.Word("(\xe9[[\\"); },
       "100 649 moveto\n10 /_Courier F\n(\\(\\351\\[\\[\\\\) show\n"},
      {"what could not be read", [](ToldPage& line) { line.Word("a\x02z"); },
       "100 649 moveto\n10 /_Courier F\n(a~z) show\n"},
      {"signs that no code page has", [](ToldPage& line) { line.Word("a\x10z"); },
       "100 649 moveto\n10 /_Courier F\n(a\\020z) show\n116 649 moveto\n"},
      {"a divided word", [](ToldPage& line) { line.Word("ab").Token('H'); },
       "100 649 moveto\n10 /_Courier F\n(ab-) show\n"},
      {"another font",
       [](ToldPage& line) {
         // Font 6 has to come out as Helvetica of 9 points and font 7 as bold italic Times of 14;
         // the 'c' tokens choose between them.
         line.Token('f', {6, std::string_view("H"), 'R', 's', 2000, 'V', 20, 20, 20, 9, 100});
         line.Token('f', {7, std::string_view("T"), 'T', 't', 2000, 'V', 20, 20, 20, 14, 100});
         line.Token('c', {6}).Word("ab").Gap(313).Token('c', {7}).Word("cd");
       },
       "100 649 moveto\n9 /_Helvetica F\n(ab) show\n"
       "200 649 moveto\n14 /_Times-BoldItalic F\n(cd) show\n"},
      {"fitted, but only what can be",
       [](ToldPage& line) {
         // Has to be set before Write, since PsLineWriter holds the choice in a constant member.
         // The first word is then given the x where it ends, 111, while the second keeps its plain
         // show.
         SettingSet(Setting::kPsFitText, 1);
         line.Word("ab").Gap(313).Word("\xa0").Gap(20);
       },
       "100 649 moveto\n10 /_Courier F\n(ab) 111 VintShow\n200 649 moveto\n(\\240) show\n205 649 "
       "moveto\n"},
  };
  for (const auto& [what, tell, expected] : cases) {
    ToldPage page;
    tell(page.Zone(1, {353, 353, 1765, 1765}).Line(1, 706));
    page.EndLine().End();
    testkit::FinaliseLines();
    const std::string text = Write();
    // The last red is that of the mark behind the line group, and the last black before it is set
    // when the zone body starts. What lies between is the text alone. The black that follows the
    // mark is left out because the second search begins at the red.
    const size_t end = text.rfind(kRedColour);
    const size_t begin = text.rfind(kBlackColour, end) + kBlackColour.size();
    EXPECT_EQ(text.substr(begin, end - begin), expected) << what;
  }
}

TEST_F(PsPageWriterTest, PagesOfADocumentAreOneProgram) {
  ToldPage page;
  // A vertical rule line around (1000, 1000): x becomes 283, the length 353 becomes 100 and the
  // thickness 35 becomes 9.
  page.Token('r', {1000, 1000, 'V', 353, 's', 35, 0, 1, 'R', 0});
  page.Zone(2, {353, 353, 1765, 1765}).Line(2, 706).Word("ab").EndLine().End();
  CurrentDocument().name = "a (b)";
  testkit::FinaliseLines();
  const std::string first = Write();
  EXPECT_TRUE(first.starts_with("%!PS-Adobe-3.0\n"));
  EXPECT_TRUE(first.ends_with("showpage\n"));
  EXPECT_TRUE(Has(first, "(a \\(b\\)) show\n"));
  EXPECT_TRUE(Has(first, ".88 .88 scale\n40 40 translate\n"));
  EXPECT_TRUE(Has(first, "9 setlinewidth\n283 516 moveto\n283 616 lineto\n")) << "a rule line";
  EXPECT_TRUE(Has(first, "(2-2T"));
  // The same document written again has its prolog behind it.
  EXPECT_TRUE(Write().starts_with("%%Page: 3 3\n"));
}

// The next page has the fonts of the document again.
TEST_F(PsPageWriterTest, PagesHaveTheirOwnLetters) {
  // The code page is set on the first zone, because EncodingOf asks that one for the whole page.
  const auto write = [](int code_page) {
    ToldPage page;
    page.Zone(1, {353, 353, 1765, 1765}).Line(1, 706).Word("\xB3").EndLine().End();
    CurrentDocument().page.zones.first->code_page = code_page;
    testkit::FinaliseLines();
    return Write();
  };
  // Only codes that differ from code page 1252 are listed. 140 and 141 differ and 142 does not, so
  // the first run stops after two names. The letter told, 0xB3, is 179 and follows 178 in its run.
  const std::string polish = write(1250);
  EXPECT_TRUE(Has(polish, "/pagestate save def\n/pageencoding [\n140/Sacute/Tcaron\n"));
  EXPECT_TRUE(Has(polish, "\n178/ogonek/lslash\n"));
  EXPECT_TRUE(Has(polish, "pageencoding /_Courier /_Courier RE\n"));
  EXPECT_TRUE(polish.ends_with("\npagestate restore\nshowpage\n"));
  EXPECT_FALSE(Has(write(1252), "pagestate"));
}

// Marks stand beside the text before them: without any there is no current point.
TEST_F(PsPageWriterTest, ZonesWithoutText) {
  ToldPage page;
  page.Zone(1, {353, 353, 1765, 1765}).End();
  testkit::FinaliseLines();
  // The flag asks for the end mark, whose "0 -4 rmoveto" would fail without a current point.
  CurrentDocument().page.zones.first->layout_flags |= kFlowsOn;
  EXPECT_FALSE(Has(Write(), "0 -4 rmoveto"));
}

// A page of 1000 is 283 points high, and 509 + 283 = 792 puts its top at the top of the sheet.
// Translation follows scaling and is in scaled units: at half size a page of 2000 also takes up
// 283 points, and the 509 below it are written as 1018. The last page is too large even at half
// size, so it is scaled to .44.
TEST_F(PsPageWriterTest, PagesFitOnTheSheet) {
  const struct {
    Rect page;
    double size_on_paper;
    const char* expected;
  } cases[] = {
      {{0, 0, 2100, 2970}, 1, ".89 .89 scale\n40 40 translate\n"},
      {{0, 0, 1000, 1000}, 1, "0 509 translate\n"},
      {{0, 0, 30'000, 3000}, 1, ".06 .06 scale\n40 40 translate\n"},
      {{0, 0, 2000, 2000}, 0.5, ".50 .50 scale\n0 1018 translate\n"},
      {{0, 0, 4200, 5940}, 0.5, ".44 .44 scale\n40 40 translate\n"},
  };
  for (const auto& [page, size_on_paper, expected] : cases) {
    PsPageScale(page, size_on_paper);
    EXPECT_EQ(TakePageText(), expected);
  }
}

TEST_F(PsPageWriterTest, PictureRowsAreInvertedInShortLines) {
  std::vector<uint8_t> rows(70);
  std::iota(rows.begin(), rows.end(), uint8_t{0});
  PsImageHexData(rows);
  const std::string text = TakePageText();
  EXPECT_TRUE(text.starts_with("fffefd"));
  EXPECT_EQ(text.find('\n'), 64u);
  // The 140 digits are split into 64, 62 and 14, each line with its own end. The last byte, 69, is
  // 0x45 and inverted 0xba.
  EXPECT_EQ(text.find('\n', 65), 64u + 1 + 62);
  EXPECT_EQ(text.size(), 140u + 3);
  EXPECT_TRUE(text.ends_with("bbba\n"));
}

}  // namespace
}  // namespace dorvane
