/*
 * Parses page texts built with VeldText against a small host page and compares the resulting
 * letters by text, box, baseline, zone, confidence and flags. HostPageOf holds the page and the
 * letter container: Letters() empties the container, fills it and copies the letters out, and
 * Text() goes through Letters() before it reads the container as a string. Where dots or hyphens
 * are measured, the test first draws them into the page's image. Host settings and flags that a
 * test changes are put back before it ends. The last test feeds cut and altered texts, where
 * surviving the read matters more than the letters.
 */
#include "host/veld_letters.h"

#include <gtest/gtest.h>

#include <random>

#include "hostkit/host_page.h"
#include "hostkit/host_setup.h"
#include "testkit/page_image.h"
#include "testkit/read_page.h"
#include "testkit/temporary_folder.h"
#include "testkit/veld_text.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::VeldText;

// The two zones meet at y 250, so lines at 100 and 130 lie in zone 0 and a line at 400 lies in
// zone 1.
constexpr int32_t kWidth = 900, kHeight = 500;

// A page with two zones, one below the other.
class HostPageOf {
 public:
  // The scan gets the same resolution that Letters() passes to ParseVELD, so that measures in the
  // text and in the image agree. The zones added here take the indices 0 and 1; a test that adds
  // more counts on from 2.
  explicit HostPageOf(const PageImage& image = PageImage(kWidth, kHeight))
      : page_(testkit::ScanOf(image, VeldText::kResolution)) {
    page_.AddZone({0, 0, kWidth, kHeight / 2});
    page_.AddZone({0, kHeight / 2, kWidth, kHeight});
  }
  HostPage* operator->() { return &page_; }

  // ParseVELD adds to what the container holds, so it is emptied first; otherwise a second call on
  // the same page would return the letters of both. The result is a copy and stays valid when the
  // container is filled again.
  std::vector<LETTER> Letters(const std::string& text) {
    container = {};
    EXPECT_TRUE(ParseVELD(text, page_.Handle(), container, VeldText::kResolution));
    int32_t count = 0;
    const LETTER* letters = container.GetText(&count);
    return {letters, letters + count};
  }
  std::string Text(const VeldText& text) {
    Letters(text.Page());
    return TextOf(container);
  }

  // Open to the tests, which look up more than the plain text after Text() has filled it. It holds
  // only the letters of the latest call.
  CLetterCont container;

 private:
  HostPage page_;
};

VeldText Start() {
  VeldText text;
  text.Zone(0).Zone(1).Zone(0).Line(100);
  return text;
}

TEST(VeldLettersTest, TextOfAPage) {
  struct Case {
    const char* what;
    VeldText text;
    std::string expected;
  };
  // The initials show the fifth number of the 'u' record at work. With 1, the gap behind "O" is
  // swallowed and "Our" is one word; with 0, the gap behind "A" stays. A 'b' record before "ur"
  // also ends the joining, or else the gap before "ideas" would be lost. The line of zone 77 is
  // ignored, and its "a" goes into the zone that was current.
  const Case cases[] = {
      {"words and lines",
       Start().Word("Two").Space().Word("words").EndLine().Line(130).Word("more").EndLine(),
       "Two words\nmore\n"},
      {"several spaces", Start().Word("a").Space(3).Word("b").EndLine(), "a   b\n"},
      {"words that touch",
       Start().Word("a").Record('h', {20, 0, 1}).Record('Y', {18, 90, 30, 100}).Raw("b"), "a b\n"},
      {"a large initial that begins the next word, and one that is a word",
       Start()
           .Record('u', {90, 10, 18, 100, 1, 2})
           .Word("O")
           .Space()
           .Word("ur")
           .Space()
           .Word("ideas")
           .EndLine()
           .Line(130)
           .Record('u', {120, 10, 18, 130, 0, 2})
           .Word("A")
           .Space()
           .Word("bird")
           .EndLine(),
       "Our ideas\nA bird\n"},
      {"an initial with no gap of its own behind it",
       Start()
           .Record('u', {90, 10, 18, 100, 1, 2})
           .Word("O")
           .Record('b', {20, 90, 40, 100, 100, 0})
           .Word("ur")
           .Space()
           .Word("ideas")
           .EndLine(),
       "Our ideas\n"},
      {"no space at a line's begin", Start().Record('h', {0, 0, 1}).Word("a").EndLine(), "a\n"},
      {"a bracket", Start().Word("[a]").EndLine(), "[a]\n"},
      {"an unrecognised character", Start().Word("a").Record('Y', {20, 90, 28, 100}).Raw("[Eb"),
       "a\uFFFD\n"},
      {"characters without a box", Start().Raw("x\t[V12;3]").Word("a").Raw("[Y;0;0;0;0]y"), "a\n"},
      {"a dash alone and behind a word",
       Start().Word("well-").EndLine().Line(130).Word("known").Space().Word("-").EndLine(),
       "well-\nknown -\n"},
      {"zones by their order",
       VeldText()
           .Zone(1)
           .Line(400)
           .Word("below")
           .EndLine()
           .Zone(0)
           .Line(100)
           .Word("above")
           .EndLine(),
       "above\nbelow\n"},
      {"a table with its cells",
       VeldText()
           .Zone(0, 'T')
           .Zone(2, 'c')
           .Line(130)
           .Word("b")
           .EndLine()
           .Zone(1, 'c')
           .Line(100)
           .Word("a")
           .EndLine()
           .Zone(0)
           .Line(80)
           .Word("head")
           .EndLine(),
       "head\na\nb\n"},
      {"a line of an unknown zone",
       Start().Record('s', {77, 0, 10, 1, 50, 'p', 0}).Word("a").EndLine(), "a\n"},
      {"nothing", VeldText(), ""},
  };
  for (const Case& example : cases) {
    EXPECT_EQ(HostPageOf().Text(example.text), example.expected) << example.what;
  }
}

// One letter with a record for each property. The 'f' record already makes font 5 current, and 'c'
// looks it up again by its id.
TEST(VeldLettersTest, RecordsOfALetter) {
  VeldText text = Start();
  text.Record('f', {5, "Times", 'T', 't', 1500, 'V', 30, 0, 0, 12, 100})
      .Record('c', {5})
      .Record('w', {500})
      .Record('b', {10, 80, 40, 104, 104, 0})
      .Record('q', {445})
      .Record('Y', {20, 90, 31, 101})
      .Raw("n");
  HostPageOf page;
  const std::vector<LETTER> letters = page.Letters(text.Page());
  ASSERT_EQ(letters.size(), 1u);
  const LETTER& letter = letters[0];
  EXPECT_EQ(letter.x, 20);
  EXPECT_EQ(letter.y, 90);
  // The engine's boxes include their last pixel: 20 to 31 is 12 wide, and 90 to 101 is 12 high.
  EXPECT_EQ(letter.width, 12);
  EXPECT_EQ(letter.height, 12);
  EXPECT_EQ(letter.font_height, 30);
  // The host's baseline is the row below the engine's: 104 in the 'b' record becomes 105.
  EXPECT_EQ(letter.baseline, 105);
  EXPECT_EQ(letter.zone, 0);
  EXPECT_EQ(letter.code, u'n');
  // From the 'q' record: (810 - 445) * 100 / 730 = 50.
  EXPECT_EQ(letter.confidence, 50);
  // Pitch 'V' gives 0x40, serifs 't' give 0x20, and weight 'T' gives both 8 and 2.
  EXPECT_EQ(letter.style, 0x40 | 0x20 | 8 | 2);
  EXPECT_EQ(letter.flags, kLetterPageEnd);
  EXPECT_EQ(letter.dictionary, kLetterNoDictionary);
}

TEST(VeldLettersTest, ConfidenceAndZoneOfLetters) {
  VeldText text;
  text.Zone(0).Line(100).Raw("[q;810]").Word("a").Raw("[q;80]").Word("b").Raw("[q;-5]").Word("c");
  text.Record('Y', {60, 90, 67, 100}).Raw("[E").EndLine();
  text.Line(400).Word("d").EndLine();  // joined with the first zone by the engine
  HostPageOf page;
  const std::vector<LETTER> letters = page.Letters(text.Page());
  ASSERT_EQ(letters.size(), 5u);
  // The scale runs from 810 for 0 to 80 for 100, and -5 would give 111 but is held at 100. The
  // unrecognised character gets 255. The last letter has no 'q' record of its own and shows the
  // default of 50, not the value of an earlier letter.
  const int confidences[] = {0, 100, 100, 255, 50};
  for (size_t i = 0; i < letters.size(); ++i) {
    EXPECT_EQ(letters[i].confidence, confidences[i]);
    EXPECT_EQ(letters[i].zone, i == 4 ? 1 : 0);
  }
}

// Zones 2 and 3 share the side at x 300, and both lie over zone 0. The zone that the text names
// has to win for all letters of the word, whichever zone a single box touches.
TEST(VeldLettersTest, AWordAcrossTheSideOfItsZoneBelongsToIt) {
  HostPageOf page;
  page->AddZone({300, 0, 600, 100});
  page->AddZone({0, 0, 300, 100});
  VeldText text;
  text.Zone(2).Line(50, 295).Word("abcd").EndLine();
  for (const LETTER& letter : page.Letters(text.Page())) EXPECT_EQ(letter.zone, 2);
}

// The letter's code is the plain form, and the character as printed is kept as its alternative.
// The é has no plain form and so no alternative.
TEST(VeldLettersTest, PlainFormsKeepThePrintedOne) {
  HostPageOf page;
  const VeldText text = Start().Word("\x93\x96\x92\xBE\xE9\x11");
  EXPECT_EQ(page.Text(text), "\"-'¾é≤\n");
  // This reads the container that Text() has just filled, so it has to come before the next call
  // of Text().
  const std::vector<ReadLetter> letters = LettersOf(page.container, *page.operator->());
  const std::vector<std::string> printed = {"“", "–", "’", "¾"};
  for (size_t i = 0; i < printed.size(); ++i) {
    EXPECT_EQ(letters[i].alternatives, std::vector{printed[i]});
  }
  EXPECT_TRUE(letters[4].alternatives.empty());

  SetHostSetting("sts_quoteInDvn", 1);
  // The setting keeps the curved quotes but not the dash, which still becomes a hyphen.
  EXPECT_EQ(page.Text(text), "“-’¾é≤\n");
  SetHostSetting("sts_quoteInDvn", 0);
  page->EnableLanguage(HostLanguage::kVietnamese);
  // With Vietnamese enabled the same kind of bytes are read by another table: 0x1A is ệ, 0xD0 is
  // Đ, and 0x1F has no character. The blank inside the string makes no space, because the parser
  // skips blanks and takes gaps from records.
  EXPECT_EQ(page.Text(Start().Word("Vi\x1At \xD0\x1F")), "ViệtĐ\uFFFD\n");
}

TEST(VeldLettersTest, BaselineFollowsACurvedLine) {
  VeldText text = Start();
  for (int i = 0; i < 6; ++i) {
    // Each box ends one pixel lower than the one before, from 100 to 105. The second and third
    // letters still keep 101, the fourth takes its own bottom, 104, and 'p' keeps that value
    // although its box ends lower.
    text.Record('Y', {10 + 10 * i, 80 + i, 17 + 10 * i, 100 + i}).Raw(i == 4 ? "p" : "n");
  }
  HostPageOf page;
  std::vector<int> baselines;
  for (const LETTER& letter : page.Letters(text.Page())) baselines.push_back(letter.baseline);
  // The first letter has the line's own baseline, and the descender of 'p' doesn't count.
  EXPECT_EQ(baselines, (std::vector{101, 101, 101, 104, 104, 106}));
}

// Dots of 4 x 4 pixels that stand on the baseline.
PageImage DottedPage(int baseline, int first, int count) {
  PageImage image(kWidth, kHeight);
  for (int i = 0; i < count; ++i) {
    const int x = first + 12 * i;
    // Fill includes the last row and column, so 3 is added for a side of 4. With a step of 12,
    // dots that begin at 60 stand at 60, 72, 84, 96 and 108.
    image.Fill({x, baseline - 3, x + 3, baseline});
  }
  return image;
}

TEST(VeldLettersTest, LeadersBecomeTheDotsInTheImage) {
  HostPageOf page(DottedPage(100, 60, 5));
  VeldText text = Start().Word("Page");
  text.Record('l', {".", text.x(), 80, 8}).Record('Y', {130, 89, 137, 100}).Raw("7").EndLine();
  EXPECT_EQ(page.Text(text), "Page ..... 7\n");
  const std::vector<LETTER> letters = page.Letters(text.Page());
  // Index 4 is the space behind "Page" and 5 the first dot, so this is the second dot, at 60 + 12
  // = 72. Its top is 100 - 3 = 97. The record speaks of 8 characters, yet five letters come out,
  // because the image has five dots.
  const LETTER& dot = letters[6];
  EXPECT_EQ(dot.x, 72);
  EXPECT_EQ(dot.y, 97);
  EXPECT_EQ(dot.width, 4);
  EXPECT_EQ(dot.height, 4);
  EXPECT_EQ(dot.baseline, 101);
  EXPECT_EQ(dot.confidence, 20);

  // A leader that isn't in the image must not take the line's end with it.
  const VeldText faded =
      Start().Word("a").Record('l', {".", 300, 80, 8}).EndLine().Line(130).Word("b").EndLine();
  EXPECT_EQ(HostPageOf().Text(faded), "a\nb\n");
  // Underlined gaps are gaps.
  EXPECT_EQ(page.Text(Start()
                          .Word("a")
                          .Raw("[U")
                          .Record('l', {"_", 20, 50, 5})
                          .Raw("[U")
                          .Record('Y', {80, 90, 90, 100})
                          .Raw("b")),
            "a     b\n");
}

TEST(VeldLettersTest, HyphensOfBrokenWordsComeBack) {
  PageImage image(kWidth, kHeight);
  // The stroke covers columns 52 to 57 and rows 93 to 94, which is the box of 6 by 2 expected
  // below.
  image.Fill({52, 93, 57, 94});
  const VeldText text = Start().Word("exam").Raw("[H").EndLine().Line(130).Word("ple").EndLine();
  HostPageOf page(image);
  EXPECT_EQ(page.Text(text), "exam-\nple\n");
  const LETTER measured = page.Letters(text.Page())[4];
  EXPECT_EQ(measured.x, 52);
  EXPECT_EQ(measured.y, 93);
  EXPECT_EQ(measured.width, 6);
  EXPECT_EQ(measured.height, 2);
  EXPECT_EQ(measured.flags, kLetterLineEnd);  // the word goes on

  // With the flag at 0 the stroke in the image isn't used: the hyphen is placed at 48 instead of
  // the drawn 52.
  SetHostFlag("dvn_exact_hyphen_box", "0");
  const LETTER guessed = page.Letters(text.Page())[4];
  ClearHostFlag("dvn_exact_hyphen_box");
  EXPECT_EQ(guessed.x, 48);
  EXPECT_EQ(guessed.width, 10);  // a column of the font
}

TEST(VeldLettersTest, NeedsAPageWithItsImage) {
  CLetterCont letters;
  EXPECT_FALSE(ParseVELD(Start().Word("a").Page(), nullptr, letters, 300));
}

TEST(VeldLettersTest, WarningsNameWhatWasLeftOut) {
  const testkit::TemporaryFolder folder;
  // The flag names the file for the warnings. The message looked for below is the one that
  // ParseVeldTextChar writes, so a change of its wording has to be made in both places.
  SetHostFlag("dvn_debug_logfile", folder.Path("warnings"));
  HostPageOf().Text(Start().Raw("x"));
  ClearHostFlag("dvn_debug_logfile");
  std::ifstream file(folder.Path("warnings"));
  const std::string warnings((std::istreambuf_iterator<char>(file)), {});
  EXPECT_NE(warnings.find("No cbox for char [x]"), std::string::npos) << warnings;
}

// Every kind of record that the engine writes.
VeldText EveryRecord() {
  // Besides the tags this covers awkward forms: doubled quotes within a string, line breaks
  // between records, tags without arguments, and a text that stops right behind a tag.
  VeldText text = Start();
  text.Raw("[x;9;3;1;0;0;10;10;\"fig \"\"1\"\"\";0;0;10;10][r;100;100;H;50;s;2;0;1;R;0]")
      .Raw("\r\n[k;T;1;1;0;0;0;0;10;90]\r\n[M[e;1][O;1252;1;2][R;1][u;1;2;3;4;1;-2][v;3][c;0]")
      .Raw("[w;900][b;10;80;50;100;100;0][q;700][U")
      .Word("Page[1]")
      .Raw("[U[i;\"note\"][B[S[Q")
      .Record('l', {"..", text.x(), 60, 5})
      .Raw("[Y;160;90;170;100][E[H[J")
      .EndLine()
      .Raw("[R;0][M[X;2][j;1;0;0;99;99;1;1;1;0;99;0;99][n;1;1;1;1;1;0;2;0][o;0;1100][A[V12;3][z");
  return text;
}

TEST(VeldLettersTest, AnyTextCanBeRead) {
  HostPageOf page(DottedPage(100, 85, 5));
  // Of all these records only a few leave letters: the word, the five dots of the leader, the mark
  // for [E and the hyphen for [H.
  EXPECT_EQ(page.Text(EveryRecord()), "Page[1] ..... \uFFFD-\n");

  const std::string whole = EveryRecord().Page();
  // The whole text sets the limit: a text that is cut short, even in the middle of a record, must
  // not yield more letters.
  size_t most = page.Letters(whole).size();
  for (size_t length = 0; length < whole.size(); ++length) {
    // A block of its own, so that the sanitizer sees a read past its end.
    const std::vector<char> cut(whole.begin(), whole.begin() + static_cast<ptrdiff_t>(length));
    CLetterCont letters;
    EXPECT_TRUE(ParseVELD({cut.data(), cut.size()}, page->Handle(), letters, 254));
    int32_t count = 0;
    letters.GetText(&count);
    EXPECT_LE(static_cast<size_t>(count), most) << length;
  }

  // A fixed seed, so that a failing round comes again in the next run.
  std::mt19937 random(7);
  // The limits of int32_t, a number beyond them, and an argument with nothing in it.
  const std::string numbers[] = {"-1",          "0",           "99999", "2147483647",
                                 "-2147483648", "99999999999", ""};
  // Setting the variable to any value, even an empty one, asks for the long run.
  const int rounds = std::getenv("DORVANE_LONG") != nullptr ? 100000 : 2000;
  for (int round = 0; round < rounds; ++round) {
    std::string changed = whole;
    for (int change = 0; change < 3; ++change) {
      // The search starts at a random place and takes the next argument; behind the last ';' there
      // is none, and the change is dropped. The three changes build on each other.
      const size_t at = changed.find(';', random() % changed.size());
      if (at == std::string::npos) continue;
      const size_t end = changed.find_first_of(";]", at + 1);
      // Replaces what stands between this ';' and the next ';' or ']'. If neither follows, the
      // number is put in and nothing is taken out.
      changed.replace(at + 1, end == std::string::npos ? 0 : end - at - 1,
                      numbers[random() % std::size(numbers)]);
    }
    CLetterCont letters;
    // No expectation on the result: the round passes if the call comes back.
    ParseVELD(changed, page->Handle(), letters, 254);
  }
}

}  // namespace
}  // namespace dorvane
