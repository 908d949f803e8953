/*
 * Builds small pages in memory, has JudgeLookAlikes settle them and compares its changes with the
 * expected ones. Words get onto a page as printed ink with chosen first readings, as rated guesses
 * without ink, or as drawn lines that go through the reader. The noted words are shared state
 * outside the fixture: NotePageWord adds to them, the judge puts its changes in their settled
 * list, and ForgetAll starts a new page. So a page's words must be noted before it is judged.
 */
#include "engine/words/page/look_alike_judge.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/code_page_table.h"
#include "engine/classify/zone_language.h"
#include "engine/runtime/reading_state.h"
#include "engine/runtime/status.h"
#include "engine/words/page/look_alike_context.h"
#include "testkit/font.h"
#include "testkit/made_word.h"
#include "testkit/printed_letters.h"
#include "testkit/settled_text.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

// The fields below set how the next Read prints. A test changes them between words and puts them
// back itself where later words need the defaults; only a new test gets a new fixture.
class LookAlikeJudge : public testing::Test {
 protected:
  void SetUp() override { reader_.SelectEnglish(); }
  void TearDown() override { ReadingState::ForgetAll(); }

  // Puts a word on the page whose ink shows `printed` while its letters claim to be `readings`, so
  // that a test can make a misreading at will. Both are equally long, as each reading belongs to
  // the printed character at its place.
  void Read(std::string_view printed, std::string_view readings) {
    testkit::Font font({.font = testkit::InstalledFont(family_), .points = points_}, 300);
    MadeWord word = MadeWord::Of(readings);
    word.line().references.x_height = x_height_;
    word.line().spacing.is_typed = is_typed_;
    testkit::PrintLetters(word, printed, font, seed_, testkit::kCleanScan);
    // Only the boxes move, after the ink is made. Taking the same amount from top and bottom lifts
    // a letter and keeps its height.
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->box.top -= rise_;
      letter->box.bottom -= rise_;
    }
    NotePageWord(*word);
  }

  // Judges all words noted since the last ForgetAll and gives a line for each change, such as "l
  // is I": first the old reading, then the new one. An empty result means that the first readings
  // stand.
  std::string Settled(std::string_view allowed = {}) {
    SelectZoneLanguage(0, {});  // words without a zone are English here
    // JudgeLookAlikes has no parameter for the allowed characters, so they must be selected before
    // it runs.
    reader_.SelectEnglish(allowed);
    JudgeLookAlikes(NotedWords(), PageAlphabet(NotedWords()));
    return testkit::SettledText(NotedWords().settled);
  }

  testkit::WordReader reader_;
  const char* family_ = "Liberation Serif";
  bool is_typed_ = false;
  int seed_ = 0;
  // Isn't worked out from points_: it stays 27 when a test prints a word in 10 or 7 points, which
  // makes that word small within its line.
  int x_height_ = 27;
  int rise_ = 0;
  double points_ = 14;
};

TEST_F(LookAlikeJudge, CharactersAreWhatTheyLookLike) {
  // An empty `settled` guards a right reading against being changed. The lines come in the order
  // of the judge's changes, not of the places: "IMGII0l" has its last character settled first. One
  // character can change twice, too: the stroke in "2/18" becomes an l and then a 1.
  const struct {
    const char *printed, *read, *settled;
  } kCases[] = {
      {"1.", "1.", ""},
      {"II", "11", "1 is I\n1 is I\n"},
      {"III", "Ill", "l is I\nl is I\n"},
      {"Ill", "Ill", ""},
      {"15", "15", ""},
      {"Ilford", "llford", "l is I\n"},
      {"ICI", "IC1", "1 is I\n"},
      {"sha1sums", "shalsums", "l is 1\n"},
      {"sha1sums", "sha1sums", ""},
      {"isInteger", "islnteger", "l is I\n"},
      {"H1N1", "H1N1", ""},
      {"O", "0", "0 is O\n"},
      {"0", "O", "O is 0\n"},
      {"0", "0", ""},
      {"805th", "805th", ""},
      {"100b", "IOOb", "O is 0\nO is 0\nI is 1\n"},
      {"H2O", "H20", "0 is O\n"},
      {"0x1F", "0xIF", "I is 1\n"},
      {"IMG1101", "IMGII0l", "l is 1\nI is 1\nI is 1\n"},
      {"asn1", "asnl", "l is 1\n"},
      {"(1),", "(1),", ""},
      {"1.", "I.", "I is 1\n"},
      {"XIII.", "XIIl.", "l is I\n"},
      {"XVIII", "XVI1I", "1 is I\n"},
      {"X11", "X11", ""},
      {"100l", "1001", "1 is l\n"},
      {"lo0", "lo0", ""},
      {"7.00", "7.oo", "o is 0\no is 0\n"},
      {"ltree", "1tree", "1 is l\n"},
      {"a|b", "aIb", "I is |\n"},
      {"mild", "mi|d", "| is l\n"},
      {"07/02/22", "07102122", "1 is /\n1 is /\n"},
      {"2118", "2/18", "/ is l\nl is 1\n"},
      {"teller", "te]]er", "] is l\n] is l\n"},
      {"[l]", "[l]", ""},
  };
  for (const auto& [printed, read, settled] : kCases) {
    // These give each page its proof: "It" and "In" show a capital I, "all" and "will" an l,
    // "2011" and "1871" a 1, and "580,850" the figures that B, S and O are confused with.
    for (const char* word : {"Bolts", "Oslo", "Street", "580,850", "1985", "2001", "It", "In",
                             "Its", "all", "will", "lot", "2011", "6194", "1871"}) {
      Read(word, word);
    }
    Read(printed, read);
    EXPECT_EQ(Settled(), settled) << printed;
    // TearDown comes only once, after the loop. Without this, the words of one case would be proof
    // for the next, and its changes would be listed again.
    ReadingState::ForgetAll();
  }
}

TEST_F(LookAlikeJudge, FiguresAndCapitalsLookLikeThoseOfNumbersAndWords) {
  // "B12." and "812." are each expected from the other's reading. Their neighbours are the same,
  // so only the ink can tell them apart.
  const struct {
    const char *printed, *read, *settled;
  } kCases[] = {
      {"B12.", "812.", "8 is B\n"}, {"812.", "B12.", "B is 8\n"}, {"812.", "812.", ""},
      {"B", "8", "8 is B\n"},       {"S,", "8,", "8 is S\n"},     {"5S", "SS", "S is 5\n"},
      {"805th", "805th", ""},
  };
  for (const auto& [printed, read, settled] : kCases) {
    for (const char* word : {"Bolts", "Oslo", "Street", "580,850"}) Read(word, word);
    Read(printed, read);
    EXPECT_EQ(Settled(), settled) << printed;
    ReadingState::ForgetAll();
  }
}

// It's printed as a capital I of smaller type, and small capitals are, too.
TEST_F(LookAlikeJudge, AnOldStyleOneIsAsLowAsAnX) {
  for (const auto& [before, settled] : {std::pair("rail", "I is 1\n"), {"PART", ""}}) {
    for (const char* word : {"hold", "back", "It", "Its", before}) Read(word, word);
    // Makes the capital about as low as an x: capitals are 38 high at 14 points (see the last
    // test), and 38 * 10 / 14 is about 27, the x-height. The ink is the same in both rounds, so
    // the word before it must decide.
    points_ = 10;
    Read("I", "I");
    EXPECT_EQ(Settled(), settled) << before;
    ReadingState::ForgetAll();
    points_ = 14;
  }
}

// Old-style zeros look like an o, and lexicons know such words.
TEST_F(LookAlikeJudge, ShillingsAndPenceAreNumbers) {
  for (const auto& [before, settled] : {std::pair("2s.", "o is 0\n"), {"is", ""}}) {
    // "5,386" proves figures but has no zero, so the page shows no other form of it that would
    // speak against a round, low one.
    for (const char* word : {"Bolts", "oxen", "going", "of", "5,386"}) Read(word, word);
    Read(before, before);
    Read("od", "od");
    EXPECT_EQ(Settled(), settled) << before;
    ReadingState::ForgetAll();
  }
}

// Small, raised pence say nothing of how high the 1 before them is.
TEST_F(LookAlikeJudge, TheOneOfAPriceIsNoBar) {
  family_ = "Roboto";
  for (const char* pence : {"72", "63", "85"}) {
    Read("$1", "$1");
    // The pence are printed in half the size of the "$1" and then lifted, and both settings go
    // back before the next price.
    points_ = 7;
    rise_ = 18;
    Read(pence, pence);
    points_ = 14;
    rise_ = 0;
  }
  EXPECT_EQ(Settled(), "");
}

TEST_F(LookAlikeJudge, LitresDontProveFigures) {
  for (const char* word : {"Bolts", "Street", "all", "will", "lot", "12.90", "10", "17"}) {
    Read(word, word);
  }
  // All three are read as plain numbers, though they end in the ink of an l. The page has just as
  // many true ones, in "12.90", "10" and "17", so if these counted as proof, both forms would seem
  // to be a 1.
  for (const auto& [printed, read] : {std::pair{"5l", "51"}, {"20l", "201"}, {"3l,", "31,"}}) {
    Read(printed, read);
  }
  EXPECT_EQ(Settled(), "1 is l\n1 is l\n1 is l\n");
}

// "MS" may be "M5" itself.
TEST_F(LookAlikeJudge, ShortWordsProveNoTwins) {
  // The S has the ink of a 5, and the next word shows that very shape as a figure. Still the
  // reading stands, since there is too little on this page to go by.
  Read("M5", "MS");
  Read("5", "5");
  EXPECT_EQ(Settled(), "");
}

// "]" is no bracket there, but the only stroke that the zone has.
TEST_F(LookAlikeJudge, NothingBecomesWhatItsZoneCantHave) {
  // The ink is that of a 1, but only "]" is allowed, so the better likeness mustn't win.
  Read("1", "]");
  EXPECT_EQ(Settled("]"), "");
}

// As they are joined later.
TEST(LookAlikeContext, TwoSingleQuotesAreADoubleOne) {
  // Both left sides are six characters long: the pair of quotes has one space less before it. So
  // only the quotes could make the prices differ.
  EXPECT_EQ(PricesOfContext("    \x91\x91", "1Il", " dream"),
            PricesOfContext("     \"", "1Il", " dream"));
}

// Without ink, only their neighbours and the classifiers tell.
TEST_F(LookAlikeJudge, NeighboursTellWhatIsUsual) {
  // Each string is one letter: its guesses with their ratings, best first. The strokes differ by 2
  // or 4 only, so the classifiers hardly favour any of them, and `stroke` and `one` differ in
  // which guess leads.
  const std::string stroke = "l 706 1 704 I 702", one = "1 706 l 704 I 702";
  const std::string zero = "O 800 0 796";
  // Some cases go further than breaking a near tie: the zeros of "0.00" win although O leads by
  // 200, and the o in "1906" becomes a zero that isn't among its guesses at all.
  const struct {
    std::vector<std::string> letters;
    const char* text;
  } kCases[] = {
      {{stroke, zero, ": 900", zero, "2 900"}, "10:02"},
      {{"O 832 0 830", one}, "01"},
      {{stroke, stroke}, "II"},
      {{"V 900", "5 800", zero}, "V50"},
      {{"6 900", "o 800 0 500", "o 800 0 500", "o 800 0 500"}, "6000"},
      {{"B 624 8 413", one, "2 900"}, "B12"},
      {{"B 900", "5 832 S 703"}, "B5"},
      {{"U 900", "0 832 O 832"}, "UO"},
      {{"C 900", zero, "2 900"}, "CO2"},
      {{"0 895 O 895", "S 832"}, "OS"},
      {{"0 895 O 895", "p 900", "e 900", "n 900"}, "Open"},
      {{"W 900", "S 900", stroke}, "WSI"},
      {{stroke, "P 900", "v 900", "4 900"}, "IPv4"},
      {{stroke, "n 900", "c 900", ". 900"}, "Inc."},
      {{"g 900", "e 900", "t 900", stroke, "t 900", "e 900", "m 900"}, "getItem"},
      {{"M 900", "c 900", stroke, "n 900", "t 900", "y 900", "r 900", "e 900"}, "McIntyre"},
      {{"F 900", "B 900", "I 706 1 700"}, "FBI"},
      {{"I 702 l 700", "a 900", "k 900", "e 900"}, "lake"},
      {{"d 900", "' 900", "O 895 0 894", "r 900", "c 900", "a 900"}, "d'Orca"},
      {{stroke, "o 900", "t 900"}, "lot"},
      {{stroke, "' 900", "u 900"}, "l'u"},
      {{"I 810 l 808", ". 900", "f 900", "@ 900", "a 900"}, "l.f@a"},
      {{"- 900", one}, "-1"},
      {{"s 900", "e 900", "a 900", one, ": 900", "n 900"}, "seal:n"},
      {{"s 900", "q 900", stroke, "_ 900", "n 900"}, "sql_n"},
      {{"a 900", ". 900", "I 706 l 704", "u 900", "x 900"}, "a.lux"},
      {{"1 900", "9 900", "o 900", "6 900"}, "1906"},
      {{stroke, "s 900", "t 900"}, "1st"},
      {{"I 706 l 702", "i 900", "b 900", "3 900", "2 900"}, "lib32"},
      {{"A 900", one, "0 900 O 895"}, "A10"},
      {{"O 900 0 700", ". 900", "O 900 0 700", "O 900 0 700"}, "0.00"},
      {{"K 900", "5 900", "6 900", one, "O 900 0 880", "O 900 0 880"}, "K56100"},
      {{"0 868 O 867", "2 900"}, "02"},
      {{zero, "p 900", "t 900"}, "0pt"},
      {{"x 900", "z 900", "( 900", "l 706 1 700", ") 900"}, "xz(1)"},
      {{"# 900", "l 706 1 700"}, "#1"},
      {{"s 900", "p 900", "e 900", "c 900", "l 706 1 700"}, "spec1"},
      {{"u 900", "t 900", "i 900", "l 706 I 700", "s 900"}, "utils"},
      {{"C 900", "o 900", "r 900", "e 900", one}, "Corel"},  // though lexicons know "core"
      {{"P 900", one, "e 900", "x 900"}, "Plex"},
  };
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      letter->piece_count = 1;
    }
    NotePageWord(*word);
    // Starts with the first readings, since the settled list holds only changes. These are then
    // written over it in order, so that the last one counts where a character changes twice.
    std::string judged = word.Text();
    JudgeLookAlikes(NotedWords(), PageAlphabet(NotedWords()));
    for (const SettledCharacter& settled : NotedWords().settled) {
      // A settled character has a box but no index, so its letter is found by the box. This needs
      // the page to hold this word alone, with a different box for each letter.
      size_t place = 0;
      while (word.letter(static_cast<int>(place)).box != settled.box) ++place;
      judged[place] = settled.meant;
    }
    EXPECT_EQ(judged, text);
    ReadingState::ForgetAll();
  }
}

// Old-style zeros are as low and round as an о: "много", but "50".
TEST_F(LookAlikeJudge, RussianWordsHoldNoZeros) {
  SelectZoneLanguage(0, {});  // which would select its code page later
  // The code page is kept and put back at the end, because the status outlives this test and
  // others expect their own.
  const int32_t code_page = StatusGet(StatusWord::kCodePage);
  StatusSet(StatusWord::kCodePage, kCyrillicCodePage);
  // The zero leads by 4 in both words. Only the one after Russian letters is expected to change;
  // the one after the 5 stays, and so gives no line.
  const std::string zero = "0 900 \xEE 896";
  MadeWord word({"\xEC 900", "\xED 900", "\xEE 900", "\xE3 900", zero}), number({"5 900", zero});
  NotePageWord(*word);
  NotePageWord(*number);
  JudgeLookAlikes(NotedWords(), PageAlphabet(NotedWords()));
  EXPECT_EQ(testkit::SettledText(NotedWords().settled), "0 is \xEE\n");
  StatusSet(StatusWord::kCodePage, code_page);
}

// An O that reads as a zero doesn't count among these. The page's other O is of another
// type.
TEST_F(LookAlikeJudge, WhereZerosHaveADotAPlainRingIsAnO) {
  const struct {
    const char *printed, *read, *settled;
  } kCases[] = {
      {"GOODMAYES", "G00DMAYES", "0 is O\n0 is O\n"},
      {"0", "O", "O is 0\n"},
      {"300", "300", ""},
  };
  for (const auto& [printed, read, settled] : kCases) {
    // Must be set in each round, as the last one ended with the other font.
    family_ = "Roboto";
    Read("TOTAL", "TOTAL");
    family_ = "Liberation Mono";
    // Each number has a zero, which proves the dotted form. No word in this font proves an O, so
    // the missing dot itself has to tell.
    for (const char* word : {"3.00", "0.87", "0.95", "3.50", "0.75", "6.00", "2.00"}) {
      Read(word, word);
    }
    Read(printed, read);
    EXPECT_EQ(Settled(), settled) << printed;
    ReadingState::ForgetAll();
  }
}

// Its l has a foot and a flag, as the 1 of the text around it.
TEST_F(LookAlikeJudge, TypewritersAreComparedWithThemselves) {
  family_ = "CMU Serif";
  for (const char* word : {"all", "will", "lot", "tell", "580,850", "2011", "6194", "1871"}) {
    Read(word, word);
  }
  family_ = "CMU Typewriter Text";
  // Marks the lines of the words that follow as typed. Taken together with the text above, their l
  // would look like the 1 of "2011" and "1871"; "labelitem" shows what an l is in this type.
  is_typed_ = true;
  Read("labelitem", "labelitem");
  Read("vfilter", "vfi1ter");
  Read("mylist", "my1ist");
  EXPECT_EQ(Settled(), "1 is l\n1 is l\n");
}

TEST_F(LookAlikeJudge, ReadsLinesAsTheyArePrinted) {
  // Here the first readings are the reader's own. The same text is drawn in several fonts, since
  // how far the look-alikes differ depends on the font, and it must come back unchanged.
  const struct {
    const char* text;
    std::vector<const char*> fonts;
  } kCases[] = {
      // No lexicon knows these names.
      {"Hadi Kahn had Zack, Ilan Iyer and Iulia", {"DejaVu Sans", "Lato", "Liberation Sans"}},
      {"A03 B07 F05 CO2 SO2 FLO-2\n1011 Hill Road, Apt. 0B",
       {"Liberation Sans", "Lato", "DejaVu Serif"}},
      {"It is in Chapter 3 (I) and there.", {"Liberation Serif"}},
      {"There are 0 errors. It has 10 of 3580.", {"Liberation Serif", "Lato"}},
      {"X11 and XII, 1980", {"Liberation Serif"}},
      // Some bars are hardly taller than capitals.
      {"Home | News | Imprint", {"Liberation Sans", "Roboto", "Carlito", "Liberation Serif"}},
      {"On 12/11/1911 he ran at 11 km/h to /data/tar", {"Liberation Sans", "Caladea"}},
      {"It runs in O(log n) time. O Lord!", {"Carlito", "Liberation Sans"}},
      {"P41J0R9", {"Caladea", "DejaVu Sans", "Lato"}},  // a code proves nothing
      {"Monday | Tuesday | Friday\n1 | 11 | 111\nBill | All | Will",
       {"Liberation Sans", "Carlito"}},
      {"Type I / Type II\nModel I / 2024\nCategory II / III", {"Liberation Sans", "Carlito"}},
      {"set arrow {to|rto} <size> | <length>", {"CMU Typewriter Text", "DejaVu Sans Mono"}},
      // All zeros have a dot within.
      {"200.00 300.00\n4,000.00 500.00\n600.00 OD", {"DejaVu Sans Mono"}},
      {"5I8P8\n1I6334K", {"Liberation Serif", "Roboto"}},
      {"Sent on 10 October 2011 to Ilford:\nI6O4F2F\nAJ7QOI1\n86IR0I",
       {"Carlito", "Liberation Sans", "Liberation Mono", "Roboto"}},
  };
  for (const auto& [text, fonts] : kCases) {
    for (const char* family : fonts) {
      const testkit::TextStyle style = {.font = testkit::InstalledFont(family), .points = 12};
      EXPECT_EQ(reader_.ReadTrueLines(testkit::DrawText(text, style)), std::string(text) + '\n')
          << family;
    }
  }
}

TEST_F(LookAlikeJudge, AMarkThatBecameAFigureIsAPartOfItsNumber) {
  Read("15", "!5");
  // At first only the 5 is a figure. Once the mark before it is read as a 1, the run of figures
  // has to grow to the left and begin at 0, instead of a second run arising beside it.
  NotedWords().ReadAs(NotedWords().words[0], 0, '1', "figures");
  ASSERT_EQ(NotedWords().words[0].runs.size(), 1U);
  EXPECT_EQ(NotedWords().words[0].runs[0].begin, 0U);
  EXPECT_EQ(Settled(), "! is 1\n");
}

// Then each has its part of the box, as in the page's text.
TEST_F(LookAlikeJudge, TouchingStrokesOfAThreeAreTwo) {
  // The second letter is one box that was read as two characters. A change is expected for each of
  // them, and as the page has no other word, their neighbours must tell.
  MadeWord word({"I 958", "ll 645", ". 900"});
  NotePageWord(*word);
  EXPECT_EQ(Settled(), "l is I\nl is I\n");
}

// The text has the boxes of the page, while a skewed line is read as if it ran level.
TEST_F(LookAlikeJudge, FindsCharactersOnTheSkewedPage) {
  MadeWord word = MadeWord::Of("1O5");
  // So steep a slope makes the box on the page differ clearly from the level one, which the word
  // itself keeps.
  word.line().references.level.slope = 1;
  NotePageWord(*word);
  JudgeLookAlikes(NotedWords(), PageAlphabet(NotedWords()));
  const EngineVector<SettledCharacter>& settled = NotedWords().settled;
  ASSERT_EQ(settled.size(), 1U);
  // The O between the figures is the one that changes, hence letter 1.
  EXPECT_EQ(settled[0].box, BoxOnPage(*word, word.letter(1).box));
}

// A line without small letters takes its capitals for such, which mustn't make its characters
// strange.
TEST_F(LookAlikeJudge, CapitalsAloneAreComparedWithOtherLines) {
  for (const char* word : {"HEAD", "2030", "4060", "Olive", "Orange", "Order", "Some", "hold"}) {
    Read(word, word);
  }
  // Set after the loop, so it holds for the last line only. Measured by this x-height, its O would
  // seem just 27 / 38, or about 0.7, as high as the equally large ones in "Olive" and "Order", and
  // would match neither them nor the zeros of "2030".
  x_height_ = 38;
  Read("YO13", "Y013");
  EXPECT_EQ(Settled(), "0 is O\n");
}

}  // namespace
}  // namespace dorvane
