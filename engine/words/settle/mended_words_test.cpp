/*
 * Checks what passes over a single word, such as VyConfusionPass and WordDigitRunPass, make of
 * misread letters. A word is either made from lists of readings or drawn and cut by SegmentWord,
 * so that its guesses come from ink. One pass then changes it in place, and its text is compared.
 * Many cases expect no change, since mending too eagerly would spoil names, codes and
 * abbreviations. The resolution, the language and what ReadingState remembers live outside the
 * words, so the fixture sets them anew before each test.
 */
#include "engine/words/settle/mended_words.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/runtime/reading_state.h"
#include "engine/words/cut/word_recognition.h"
#include "engine/words/settle/digit_runs.h"
#include "testkit/drawn_line.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawnLine;
using testkit::MadeWord;
using Readings = std::vector<std::string>;

class MendedWords : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
    ReadingState::ForgetAll();
  }

  // As worn print reads: well, but not as a drawn word does.
  static void ReadWorn(WordChunk& word) {
    constexpr int kWear = 150;
    // The loops below need the guesses that this cut yields, so the word has to be cut first.
    SegmentWord(word, kFirstRun);
    for (Letter* letter = word.letters; letter != nullptr; letter = letter->next) {
      for (Guess* guess = letter->guesses; guess != nullptr; guess = guess->next) {
        // Every guess loses the same 150, so their order stays, except that low ones may meet at
        // 0: 940 and 120 become 790 and 0.
        GuessSetConfidence(*guess, std::max(guess->confidence - kWear, 0), 0);
      }
    }
  }

  // Beyond the choice of English, only the test that reads whole lines uses it.
  testkit::WordReader reader_;
};

// The O between a 1 and a 7 gives way to the 0 that is 10 behind it, and the 0 in "c0de" to an o.
// The 5 of "5KG" stays although letters follow it.
TEST_F(MendedWords, RunsAgreeOnOneKind) {
  const struct {
    // One string for each letter, with its readings and their confidences, the leading one first.
    // A reading may have two characters, as in "00 650". An empty string makes a letter without
    // readings, which shows as "~" in the text.
    Readings letters;
    const char* text;
  } kCases[] = {
      {{"1 900", "O 700 0 690", "7 900"}, "107"},
      {{"A 900", "8 700 B 690", "C 900"}, "ABC"},
      {{"c 900", "0 700 o 690", "d 900", "e 900"}, "code"},
      {{"y 620 Y 618", "0 705 O 703 o 701", "u 789 U 787"}, "you"},
      {{"5 810 S 700", "K 900", "G 900"}, "5KG"},
      {{"S 893 5 557", "5 832 S 703"}, "S5"},
      {{"x 900", "5 900", "y 900"}, "x5y"},                // no other reading
      {{"N 900", "o 900"}, "No"},                          // a capital may start a word
      {{"5 900", "O 700 00 650", "O 700 0 600"}, "5000"},  // several zeros printed touching
      {{"M 900", "o 900 O 800 0 790", "c 900 O 500 0 490", "o 900 O 800 0 790"}, "Moco"},
      {{"i 900", "t 900", "' 900", "5 700 s 600"}, "it's"},  // nothing but letters fits
      {{"E 900", "' 900", "0 700 O 690", "0 700 O 690", "0 700 O 690"}, "E'000"},  // a worn pound
      {{"1 900", "O 700 0 690", ""}, "1O~"},
  };
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    WordDigitRunPass(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// The confidence network takes readings that only neighbours speak for as hardly sure.
TEST_F(MendedWords, ReadingsAsSureAsTheFirstNeedNoNeighbours) {
  // Both doubtful letters become zeros, so the text alone can't tell them apart. The first 0 has
  // 900, as much as the figures before it, and must not be marked as verified; the second has 720,
  // which is 220 behind its O, and must be.
  MadeWord word({"1 900", "2 900", "O 940 0 900", "O 940 0 720"});
  WordDigitRunPass(*word);
  const Letter* near = word->letters->next->next;
  EXPECT_EQ(word.Text(), "1200");
  EXPECT_FALSE(near->guesses->sources & kFromVerification);
  EXPECT_TRUE(near->next->guesses->sources & kFromVerification);
}

// Only a 1 can be joined with the figures beside it.
TEST_F(MendedWords, NoWordIsAnLAlone) {
  // The l leads by 10 in each case, so what stands beside it decides: nothing or a full stop gives
  // a 1, an apostrophe or a letter keeps the l.
  const std::pair<Readings, const char*> kCases[] = {{{"l 900 1 890"}, "1"},
                                                     {{"l 900 1 890", ". 900"}, "1."},
                                                     {{"l 900 1 890", "' 900"}, "l'"},
                                                     {{"l 900 1 890", "o 900"}, "lo"}};
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    ReadLoneStroke(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// Only the first "rn" of "rnodern" becomes an m, although "modem" is a word, too. "barn" stays, as
// "bam" is none.
TEST_F(MendedWords, LettersThatStandCloserThanOthersMayBeOne) {
  const struct {
    Readings letters;
    // The gap that is usual on the line, against which the gaps in the word are judged. With 1,
    // the c and l of "incl." don't stand closer than others, so they aren't taken for a d.
    int usual_gap;
    const char* text;
  } kCases[] = {
      {{"r 900", "n 900", "o 900", "d 900", "e 900", "r 900", "n 900"}, 20, "modern"},
      {{"c 900", "o 900", "r 900", "n 900", "r 900", "n 900", "o 900", "n 900"}, 20, "common"},
      {{"in 700", "o 900", "n 900", "t 900", "h 900"}, 20, "month"},  // one letter reads as both
      {{"f 900", "r 900", "a 900", "rr 700 rn 690", "e 900"}, 20, "frame"},
      {{"b 900", "a 900", "r 900", "n 900"}, 20, "barn"},
      {{"i 900", "n 900", "c 900", "l 900", ". 900"}, 1, "incl."},
  };
  for (const auto& [letters, usual_gap, text] : kCases) {
    MadeWord word(letters);
    // The pass gets nothing but the word, so the line it belongs to must have its spacing before
    // the call.
    word.line().spacing.letter_gap = usual_gap;
    VyConfusionPass(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(MendedWords, AWholeVIsNoY) {
  // "Prey" is a word as well, so a v drawn whole must outweigh the lexicon. This one goes through
  // the reader from the drawn text to the finished lines, line break included.
  const std::string text = "Next and Prev\n";
  EXPECT_EQ(reader_.ReadTrueLines(testkit::DrawText(text, {.points = 11})), text);
}

TEST_F(MendedWords, AnotherReadingThatTheLexiconKnowsWins) {
  MadeWord yes({"v 900", "e 900", "s 900"});
  VyConfusionPass(*yes);
  EXPECT_EQ(yes.Text(), "yes");
  EXPECT_TRUE(yes->flags & kMatchedLexicon);
  // One more letter and the word is known as it stands, so its v isn't questioned.
  MadeWord vest({"v 900", "e 900", "s 900", "t 900"});
  VyConfusionPass(*vest);
  EXPECT_EQ(vest.Text(), "vest");
}

TEST_F(MendedWords, AClearLetterMayHaveItsHairlineAtTheWrongEnd) {
  // The first three have one wrong letter each: an e for a c, or an n for a u. The others must
  // come back unchanged, even "ease", which an e read as a c would turn into another word, "case".
  const std::pair<std::string, std::string> kWords[] = {{"poliey", "policy"},
                                                        {"gronps", "groups"},
                                                        {"direetory", "directory"},
                                                        {"abc.)", "abc.)"},
                                                        {"ease", "ease"},
                                                        {"png-width", "png-width"},
                                                        {"png\x97width", "png\x97width"}};
  for (const auto& [read, text] : kWords) {
    MadeWord word = MadeWord::Of(read);
    VyConfusionPass(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// French has an "ont".
TEST_F(MendedWords, ShortWordsAreMendedOnlyAmongKnownOnes) {
  for (const auto& [before_flags, text] :
       {std::pair(uint32_t{kMatchedLexicon}, "out"), {uint32_t{0}, "ont"}}) {
    MadeWord before = MadeWord::Of("way"), word = MadeWord::Of("ont");
    before->flags |= before_flags;
    // The flag of the word before is all that differs between the two runs: behind a known word
    // "ont" becomes "out", otherwise it stays.
    word->previous = before.get();
    VyConfusionPass(*word);
    // The link is only borrowed from the other made word, so it's cut before either of them is
    // destroyed.
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(MendedWords, WhatReadsClearlyHasLostNothing) {
  // Another word close by isn't reason enough: the n of "fcntl" has just 570, yet the whole stays.
  const std::pair<Readings, const char*> kCases[] = {
      {{"R 1000", "a 1000", "u 1000", "c 1000", "h 1000"}, "Rauch"},  // "Ranch"
      {{"f 930", "c 780", "n 570", "t 780", "l 990"}, "fcntl"},       // "fend"
      {{"l 1000 1 940", "1 950 l 950", "0 930 O 930", "n 720"}, "l10n"},
      {{"I 720 l 720", "J 870", ". 900"}, "IJ."},
      {{"I 720 l 720", "l 870", "a 790", "n 920", ", 900"}, "Ilan,"}};
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    VyConfusionPass(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

TEST_F(MendedWords, ALetterThatNobodyCouldReadIsFoundByItsWord) {
  DrawnLine line(testkit::DrawText("kitchen"));
  WordChunk& word = *line.word(0);
  SegmentWord(word, kFirstRun);
  // Four steps from the k lead to the h, provided that each character was cut as one letter. It
  // stays in the word without a guess, so only the letters around it can tell what it is. Freed
  // before the cut, there would be nothing to lose.
  LetterFreeGuesses(*word.letters->next->next->next->next);
  VyConfusionPass(word);
  EXPECT_EQ(DrawnLine::TextOf(word), "kitchen");
}

// A name stays as it was read, and what looks like no other letter.
TEST_F(MendedWords, AClearLetterIsTheOneLikeItThatMakesAWord) {
  // The "a" in front keeps the tested word from being the first, where a capital would say nothing
  // about a name. "tbink" stays although an h would give "think"; the opposite change, from h to
  // b, is expected of "hecause" below.
  const std::pair<const char*, const char*> kCases[] = {{"a capitatist", "capitalist"},
                                                        {"a Capitatist", "Capitatist"},
                                                        {"a capitamist", "capitamist"},
                                                        {"a tbink", "tbink"}};
  for (const auto& [drawn, text] : kCases) {
    DrawnLine line(testkit::DrawText(drawn));
    // The second word if there is one, as in all of these cases.
    WordChunk& word = *(line.word(0)->next != nullptr ? line.word(0)->next : line.word(0));
    ReadWorn(word);
    VyConfusionPass(word);
    EXPECT_EQ(DrawnLine::TextOf(word), text);
  }
}

TEST_F(MendedWords, AWeakLetterIsReadWhereOnlyOneMakesAWord) {
  // The q of "exceqt" is replaced at 200 but kept at 500. In "consunptiou" the n with 250 becomes
  // an m and the u with 200 an n, while the c with 200 fits and stays. Where several words fit, as
  // for "sqy" (shy, sky, spy), none is chosen. Capitals and the marks around a word are kept.
  const std::pair<Readings, const char*> kCases[] = {
      {{"e 650", "x 600", "c 500", "q 200", "p 760", "t 600"}, "except"},
      {{"E 650", "X 600", "C 500", "Q 200", "P 760", "T 600"}, "EXCEPT"},
      {{"( 900", "e 650", "x 600", "c 500", "q 200", "p 760", "t 600", ", 900"}, "(except,"},
      {{"e 650", "x 600", "c 500", "q 500", "p 760", "t 600"}, "excqpt"},  // it's fairly clear
      {{"q 200", "i 600", "g 600", "h 600", "t 600"}, "qight"},            // light, might, night
      {{"s 600", "q 200", "y 600"}, "sqy"},
      {{"T 600", "e 600", "n 600", "n 600", "e 600", "o 170", "s 270", "e 600", "e 600"},
       "Tennessee"},
      {{"c 200", "o 700", "n 700", "s 330", "u 790", "n 250", "p 570", "t 650", "i 670", "o 580",
        "u 200"},
       "consumption"},
      // The end of a postcode's first half, whose 1 is no worn letter of a name.
      {{"H 850", "U 860", "1 690 G 400", "o 700"}, "HU1o"},
  };
  for (const auto& [letters, text] : kCases) {
    MadeWord word(letters);
    VyConfusionPass(*word);
    EXPECT_EQ(word.Text(), text);
  }
}

// Without its bar an e is a c and an f an l, without its foot a b an h, and without its tail a y a
// v.
TEST_F(MendedWords, LostLinesAreRestoredWhereTheyMakeAWord) {
  // A word may need several repairs at once: "rcmcmhcr" gets three bars and a foot. "thc" stays,
  // though one bar would make it "the"; it stands here without a known word before it.
  const std::pair<const char*, const char*> kCases[] = {
      {"somcthing", "something"}, {"hecause", "because"}, {"hugelv", "hugely"},
      {"schuchter", "schuchter"}, {"thc", "thc"},         {"schoolbook", "schoolbook"},
      {"rcmcmhcr", "remember"},   {"belore", "before"},
  };
  for (const auto& [drawn, text] : kCases) {
    DrawnLine line(testkit::DrawText(drawn));
    WordChunk& word = *line.word(0);
    ReadWorn(word);
    VyConfusionPass(word);
    EXPECT_EQ(DrawnLine::TextOf(word), text);
  }
}

}  // namespace
}  // namespace dorvane
