#include "engine/words/verify/word_verification.h"

#include <gtest/gtest.h>

#include <tuple>

#include "engine/classify/character_codes.h"
#include "engine/classify/lexicon.h"
#include "engine/runtime/status.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/made_word.h"
#include "testkit/wear.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;
using Readings = std::vector<std::string>;

// With the English lexicon.
class WordVerification : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  testkit::WordReader reader_;
};

constexpr uint32_t kVerdicts = kMatchedLexicon | kFitsPattern | kVerdictOpen;

TEST_F(WordVerification, TheReadingThatTheLexiconKnowsWins) {
  const struct {
    Readings letters;
    RunMode mode;
    const char* text;
    uint32_t verdict;
  } kCases[] = {
      {{"h 900", "o 800", "u 700", "s 700", "e 600"}, kFirstRun, "house", kMatchedLexicon},
      {{"h 900", "0 800 o 780", "u 700", "5 700 s 500", "c 600 e 590"},
       kFirstRun,
       "house",
       kMatchedLexicon},
      {{"h 900", "rn 800", "q 700"}, kFirstRun, "hrnq", 0},
      // A word that differs in most of its letters proves nothing.
      {{"h 900", "x 500 o 200", "n 500 u 240", "8 500 s 220", "c 600 e 590"},
       kLaterRun,
       "hxn8c",
       0},
      // Nor does one that has another letter in place of a sure one, or a bad one in a short word.
      {{"l 813", "a 786", "b 916 h 557", "o 689", "r 907", "e 846"}, kLaterRun, "labore", 0},
      {{"R 874", "G 663 O 384", "B 916"}, kFirstRun, "RGB", 0},
      // Nor one with another letter in place of a clear one in what may be a name.
      {{"G 738 C 536", "o 622", "m 702", "e 473", "r 622"}, kFirstRun, "Gomer", 0},
      {{"c 738 g 536", "a 622", "m 702", "e 473", "s 622"}, kFirstRun, "games", kMatchedLexicon},
      // Figures before capitals end a postcode, if they are readable.
      {{"5 836 S 698", "E 874", "X 842"}, kFirstRun, "5EX", 0},
      {{"5 336 S 298", "E 874", "X 842"}, kFirstRun, "SEX", kMatchedLexicon},
      // Small letters among capitals prove even less: "Africa".
      {{"A 961", "T 473 f 144", "F 578 r 233", "I 916", "C 895", "A 960"}, kFinalRun, "ATFICA", 0},
      // What may be an O is no D: "TODD".
      {{"T 874", "0 911 O 906", "D 937", "0 925 O 922 D 578"}, kFinalRun, "T0D0", 0},
      // Strokes without a dot are no "cilium".
      {{"c 958", "i 900", "I 726 l 724", "I 726 l 724", "u 895", "m 680"}, kFinalRun, "ciIIum", 0},
      {{"m 800 rn 700", "o 700", "d 900 cl 600", "e 900", "rn 800 m 500"},
       kFirstRun,
       "modern",
       kMatchedLexicon},
      {{"( 900", "y 800", "e 800", "s 800", ") 800", ". 800"},
       kFirstRun,
       "(yes).",
       kMatchedLexicon},
      // Any letter may stand before a dash, even in place of a clear bracket.
      {{"[ 760 I 513", "- 900", "l 900", "e 900", "f 900", "t 900"}, kFinalRun, "[-left", 0},
      {{"[ 620 I 613", "- 900", "l 900", "e 900", "f 900", "t 900"},
       kFinalRun,
       "I-left",
       kMatchedLexicon},
      // Abbreviations have a full stop.
      {{"n 551 o 460", ". 900"}, kFinalRun, "n.", kMatchedLexicon},
      {{"o 700", "r 700", "i 700", "g 700", ", 750 . 740"}, kLaterRun, "orig.", kMatchedLexicon},
      // A T is no stroke, a capital I may be any.
      {{"A 900", "T 895 I 557", "M 900"}, kFirstRun, "ATM", 0},
      {{"A 900", "1 895 I 557", "M 900"}, kFirstRun, "AIM", kMatchedLexicon},
      {{"T 680 I 578", "- 900", "s 900", "h 900", "i 900", "r 900", "t 900"},
       kFirstRun,
       "T-shirt",
       0},
      {{"@ 350 O 110"}, kFinalRun, "@", 0},
      // A first letter that may be its own capital waits until the line is known.
      {{"O 800 o 798 0 797", "f 900"}, kFirstRun, "Of", kVerdictOpen},
      {{"0 800 o 798", "f 900"}, kLaterRun, "of", kMatchedLexicon},
      // Groups of thousands need no lexicon, and no other order of marks passes for them.
      {{"1 900", "' 900", "2 900", "3 900", "4 900", ". 900", "5 900"},
       kFinalRun,
       "1'234.5",
       kFitsPattern},
      {{"1 900", "' 900", "2 900", "3 900", ". 900", "5 900"}, kFinalRun, "1'23.5", 0},
      // Any number fits a pattern, which proves nothing against a capital that looks like one.
      {{"B 624 8 413", "1 900", "2 900"}, kFinalRun, "B12", 0},
      {{"B 624 8 413", "1 900", "2 900", ". 900"}, kFinalRun, "B12.", 0},
      {{"G 599 6 515", "8 764", ") 448"}, kFinalRun, "G8)", 0},
      {{"2 726", "0 182", "M 564 8 161"}, kFinalRun, "20M", 0},
      {{"S 624 $ 600", "1 900", "2 900", ". 900"},
       kFinalRun,
       "$12.",
       kMatchedLexicon | kFitsPattern},
      {{"B 624 8 600", "1 900", "2 900"}, kFinalRun, "812", kMatchedLexicon | kFitsPattern},
      // A unit stands behind its number, though some short word has letters like both.
      {{"8 832 a 703 A 700", "T 900 t 890"}, kFinalRun, "8T", 0},
      // Nor does a letter behind a dash prove anything against a clear figure.
      {{"a 900", "t 900", "- 900", "6 798 b 694 A 516"}, kFinalRun, "at-6", 0},
      {{"a 900", "t 900", "\x96 900 - 841", "6 895 A 596"}, kFinalRun, "at\x96\x36", 0},
      // A page number's "S." is as good as a list's "5."
      {{"S 789 5 642", ". 828"}, kFinalRun, "S.", 0},
      // "join(dir" has no at sign, though a bracket and the letter it touches look a little like
      // one.
      {{"i 900", "n 900", "@ 700", "i 900", "r 900", ". 900", "d 900", "e 900"},
       kFinalRun,
       "in@ir.de",
       kMatchedLexicon},
      {{"i 900", "n 900", "@ 156", "i 900", "r 900", ". 900", "d 900", "e 900"},
       kFinalRun,
       "in@ir.de",
       0},
  };
  for (const auto& [letters, mode, text, verdict] : kCases) {
    MadeWord word(letters);
    VerifyWord(word.get(), mode);
    EXPECT_EQ(word.Text(), text);
    EXPECT_EQ(word->flags & kVerdicts, verdict) << text;
    EXPECT_TRUE(word->flags & kWordVerified);
  }
}

TEST_F(WordVerification, TheInkBearsTheWordOut) {
  testkit::Font font({.font = testkit::InstalledFont("Liberation Serif"), .points = 11}, 300);
  for (const auto& [printed, text] : {std::pair(U"o", "Hohn"), {U"a", "Hahn"}}) {
    MadeWord word({"H 900", "o 680 a 480", "h 900", "n 900"});
    word.letter(1).glyph =
        testkit::GlyphFromImage(Worn(font.Draw(printed, 3).ink, testkit::kCleanScan, 1));
    VerifyWord(word.get(), kFirstRun);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(WordVerification, AStemWithoutADotIsNoIInAName) {
  constexpr int kXHeight = 20, kDotEnd = 6;
  for (const auto& [first, is_dotted, text] : {std::tuple("O 900", false, "Osler"),
                                               {"0 900 O 899", false, "0sler"},
                                               {"O 900", true, "Osier"}}) {
    Blob ink;
    MadeWord word({first, "s 900", "l 400 i 399", "e 900", "r 900"});
    Letter& stem = word.letter(2);
    for (int row = stem.box.top; row <= stem.box.bottom; ++row) {
      if (is_dotted && row == kDotEnd) continue;
      ink.spans.push_back({row, stem.box.left + 8, stem.box.left + 11});
      BoxUnion(ink.box, {stem.box.left + 8, row, stem.box.left + 11, row});
    }
    LetterAddComb(stem, &ink);
    word->line->references.x_height = kXHeight;
    VerifyWord(word.get(), kFinalRun);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(WordVerification, ClearCapitalsStay) {
  const std::pair<std::vector<std::string>, std::string> kCases[] = {
      {{"T 341 A 1", "l 600", "l 600", "y 900"}, "Tlly"},
      {{"T 341 A 300", "l 600", "l 600", "y 900"}, "Ally"}};
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    VerifyWord(word.get(), kFinalRun);
    EXPECT_EQ(word.Text(), text);
  }
}

// An i whose dot has run into its stem looks like a capital.
TEST_F(WordVerification, ACapitalBetweenSmallLettersIsNone) {
  MadeWord word({"h 900", "O 800", "u 700", "s 500", "e 600"});
  VerifyWord(word.get(), kFinalRun);
  EXPECT_EQ(word.Text(), "house");

  MadeWord name({"C 900", "o 800", "n 700", "T 900", "e 900", "x 600", "t 600"});
  VerifyWord(name.get(), kFinalRun);
  EXPECT_EQ(name.Text(), "ConText") << "no t looks like a T";

  MadeWord worn({"C 900", "o 800", "n 700", "T 500", "e 900", "x 600", "t 600"});
  VerifyWord(worn.get(), kFinalRun);
  EXPECT_EQ(worn.Text(), "ConText");
}

// One whose figures seem to lean differently is no other number.
TEST_F(WordVerification, ANumberKeepsItsFigures) {
  MadeWord number({"3 666", "6 515 8 388", "5 473"});
  for (const int place : {0, 2}) number.letter(place).guesses->style.italic = kMarkNo;
  number.letter(1).guesses->style.italic = kMarkYes;
  VerifyWord(number.get(), kFinalRun);
  EXPECT_EQ(number.Text(), "365");
}

TEST_F(WordVerification, ATrialLeavesTheWordAlone) {
  MadeWord word({"h 900", "0 800 o 780", "u 700", "5 700 s 500", "e 600"});
  const WordVerdict verdict = VerifyWordScore(*word, kFirstRun);
  EXPECT_EQ(verdict.flags & kVerdicts, kMatchedLexicon);
  EXPECT_TRUE(verdict.word_class & kOrdinaryWord);
  EXPECT_NE(verdict.signature, 0);
  EXPECT_EQ(word.Text(), "h0u5e");
  EXPECT_EQ(word->flags, 0);
  EXPECT_EQ(word->verification_class, 0);
}

TEST_F(WordVerification, WithoutLexiconsEveryWordPasses) {
  StatusSet(StatusWord::kLexiconsLoaded, 0);
  MadeWord word = MadeWord::Of("zqxj");
  EXPECT_EQ(VerifyWordScore(*word, kFirstRun).flags, 0);
  VerifyWord(word.get(), kFirstRun);
  EXPECT_EQ(word.Text(), "zqxj");
  EXPECT_EQ(word->verification_class, 1);
  StatusSet(StatusWord::kLexiconsLoaded, 1);
}

TEST_F(WordVerification, WordsThatTheWalkCannotTake) {
  MadeWord unread({"a 900", "", "b 900"});
  VerifyWord(unread.get(), kFirstRun);
  EXPECT_EQ(unread->verification_flags, kNotReadable);
  MadeWord long_word = MadeWord::Of(std::string(70, 'a'));
  VerifyWord(long_word.get(), kFirstRun);
  EXPECT_EQ(long_word->flags & kVerdicts, 0);
  MadeWord empty(Readings{});
  VerifyWord(empty.get(), kFinalRun);
  EXPECT_EQ(empty->verification_flags, kReadByLetters | kNotReadable);
}

// A hyphen between two names is tried, and never stays.
TEST_F(WordVerification, TheLetterBetweenTwoNamesGoesAgain) {
  MadeWord word = MadeWord::Of("SmithJones");
  VerifyWord(word.get(), kFinalRun);
  EXPECT_EQ(WordLetterCount(*word), 10);
  EXPECT_EQ(word.Text(), "SmithJones");
}

TEST_F(WordVerification, ALeaderReadsAsLeader) {
  MadeWord leader(Readings{"- 900 _ 850 . 700"});
  leader->marks |= kLeaderWord;
  VerifyWord(leader.get(), kFirstRun);
  EXPECT_EQ(leader->flags, kWordVerified | kMatchedLexicon);
  EXPECT_TRUE(CharClassTest(leader.letter(0).guesses->FirstCode(), kLeader)) << leader.Text();
  MadeWord other(Readings{"x 900 y 850"});
  other->marks |= kLeaderWord;
  VerifyWord(other.get(), kFirstRun);
  EXPECT_EQ(other.Text(), "x") << "no reading is a leader";
}

TEST_F(WordVerification, AClearPairOfBracketsIsNoLetters) {
  MadeWord pair(Readings{"h 900", "[ 880 o 300", "u 700", "] 920 s 330", "e 600"});
  VerifyWord(pair.get(), kLaterRun);
  EXPECT_EQ(pair.Text(), "h[u]e");
  MadeWord single(Readings{"h 900", "[ 880 o 300", "u 700", "s 700", "e 600"});
  VerifyWord(single.get(), kLaterRun);
  EXPECT_EQ(single.Text(), "house");
}

// "Salem. Oregon 97301", also when no lexicon knows the first word.
TEST_F(WordVerification, APlaceEndsWithAComma) {
  for (const char* text : {"house.", "zqxj."}) {
    MadeWord place = MadeWord::Of(text), region = MadeWord::Of("Oregon"),
             code = MadeWord::Of("97301");
    place->next = &*region;
    region->next = &*code;
    VerifyWord(place.get(), kLaterRun);
    EXPECT_EQ(place.Text(), text) << "nothing is known of the next word";
    region->flags = code->flags = kMatchedLexicon;
    region->verification_class = kRegionName;
    code->verification_class = kPostcode;
    VerifyWord(place.get(), kLaterRun);
    EXPECT_EQ(place.Text(), std::string(text, 5 - (text[0] == 'z')) + ",");
    place->next = region->next = nullptr;
  }
}

// The next word only decides between readings that the mark has, or what a bad one is.
TEST_F(WordVerification, AFullStopBeforeASmallLetterMayBeAComma) {
  const struct {
    Readings letters;
    const char* text;
  } kCases[] = {
      {{"h 900", "o 800", "u 700", "s 700", "e 600", ". 800 , 500"}, "house,"},
      {{"h 900", "o 800", "u 700", "s 700", "e 600", ". 800"}, "house."},
      {{"h 900", "o 800", "u 700", "s 700", "e 600", ". 480"}, "house,"},
      {{"h 900", "o 800", "u 700", "s 700", "e 600", ". 800", ". 800 , 500"}, "house.."},
  };
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters), next = MadeWord::Of("and");
    word->next = &*next;
    next->flags = kMatchedLexicon;
    next->verification_class = kOrdinaryWord;
    VerifyWord(word.get(), kLaterRun);
    EXPECT_EQ(word.Text(), text);
    word->next = nullptr;
  }
}

}  // namespace
}  // namespace dorvane
