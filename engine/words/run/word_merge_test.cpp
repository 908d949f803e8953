#include "engine/words/run/word_merge.h"

#include <gtest/gtest.h>

#include <tuple>

#include "engine/classify/character_codes.h"
#include "engine/words/records/word_runs.h"
#include "testkit/made_word.h"
#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Puts the other word's record behind the word, in the word's line.
void PutBehind(testkit::MadeWord& word, testkit::MadeWord& other, int gap) {
  WordChunk& last = *word.line().last_word;
  WordChunk& added = *other;
  const int shift = last.box.right + gap - added.box.left;
  for (Letter* letter = added.letters; letter != nullptr; letter = letter->next) {
    letter->box.left += shift;
    letter->box.right += shift;
  }
  added.box.left += shift;
  added.box.right += shift;
  other.line().first_word = other.line().last_word = nullptr;
  added.line = &word.line();
  added.previous = &last;
  last.next = word.line().last_word = &added;
}

// A mark takes its neighbour with it even when that one must be read again. What follows is a word
// of its own.
TEST(WordMerge, AWordBehindUnreadInkKeepsItsLetters) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("x"), unread = testkit::MadeWord::Of("x"),
                    next = testkit::MadeWord::Of("qzq");
  PutBehind(word, unread, 4);
  PutBehind(word, next, 4);
  LetterFreeChain(unread->letters);
  unread->letters = nullptr;
  GapLimits limits = {.tight = 2, .join = 5, .attaches_right = true};
  MergeWithNext(*word, limits, kLaterRun);
  unread.get() = nullptr;
  EXPECT_EQ(word->letters, nullptr);
  EXPECT_EQ(word->next, next.get());
  EXPECT_EQ(next.Text(), "qzq");
}

// Together they would still have the form of a number. A 1 leaves white in front of wider digits.
TEST(WordMerge, NumbersEndAtSpaces) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    const char *left, *right;
    int gap, join;
    const char* read;
  } cases[] = {
      {"62", "805", 6, 20, "62805"}, {"62", "805", 14, 20, "62"}, {"B1", "2", 8, 5, "B12"},
      {"B1", "1", 10, 5, "B1"},      {"B2", "2", 10, 5, "B2"},    {"set,", "16", 8, 5, "set,"},
      {"14,", "16", 8, 5, "14,16"},  {"7", "11ums", 8, 5, "7"},   {"1", "1th", 8, 5, "11th"},
      {"(", "1954", 12, 5, "(1954"}, {"(x", "1954", 12, 5, "(x"}};
  for (const auto& [left, right, gap, join, read] : cases) {
    testkit::MadeWord word = testkit::MadeWord::Of(left), next = testkit::MadeWord::Of(right);
    PutBehind(word, next, gap);
    GapLimits limits = {.tight = 2, .join = join};
    MergeWithNext(*word, limits, kLaterRun);
    EXPECT_EQ(word.Text(), read) << left << ' ' << right << ' ' << gap;
    if (word->next == nullptr) next.get() = nullptr;
  }
}

// The whole line has told that there is a blank. A narrow one may be the white beside a 1.
TEST(WordMerge, BlanksBehindACommaStay) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    const char *left, *right;
    double blank;  // beyond the widest white within a word
    bool is_one;
  } cases[] = {{"91,", "189", 1, true}, {"91,", "189", 5, false}, {"67.", "1", 5, true}};
  for (const auto& [left, right, blank, is_one] : cases) {
    testkit::MadeWord word = testkit::MadeWord::Of(left), next = testkit::MadeWord::Of(right);
    if (next->letters->next == nullptr) next->box.right = next.letter(0).box.right -= 13;
    PutBehind(word, next, 6);
    word->blank_behind = blank;
    EXPECT_EQ(StandInOneNumber(*word, *next), is_one) << left << right << ' ' << blank;
  }
}

// Those of an old-style number may hang below the line, but not as far as pence are raised.
TEST(WordMerge, RaisedPenceAreNoPartOfTheNumberBefore) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  SetFiguresAreOldStyle(true);
  for (const auto& [pounds, pence, percent] :
       {std::tuple("7", "50", 50), {"7", "25", 50}, {"7", "1", 65}}) {
    testkit::MadeWord word = testkit::MadeWord::Of(pounds), next = testkit::MadeWord::Of(pence);
    PutBehind(word, next, 3);
    for (Letter* letter = next->letters; letter != nullptr; letter = letter->next) {
      letter->box.bottom = letter->box.top + letter->box.Height() * percent / 100 - 1;
    }
    EXPECT_EQ(StandInOneNumber(*word, *next), percent == 65) << pounds << ' ' << pence;
  }
  SetFiguresAreOldStyle(false);
}

// They stand closer together than the pounds before them.
TEST(WordMerge, RaisedPenceDontPartThePounds) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("2"), next = testkit::MadeWord::Of("295");
  for (const int i : {1, 2}) {
    Rect& box = next.letter(i).box;
    box = {12 * i + 10, 0, 12 * i + 19, box.Height() / 2};
  }
  next->box.right = next.letter(2).box.right;
  PutBehind(word, next, 6);
  EXPECT_EQ(StandInOneNumber(*word, *next), true);
}

// In many types, an l is higher than figures, and looks like a 1 otherwise.
TEST(WordMerge, AStrokeThatRisesOrStandsFartherThanTheNextFigureIsAUnit) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  const struct {
    const char* read;
    int width, gap, rise;
    double blank;
    bool is_one;
  } cases[] = {{"1", 20, 5, 0, 1, true},
               {"1", 20, 5, 6, 1, false},
               {"l", 4, 8, 0, 1, true},
               {"l", 4, 13, 0, 5, false}};
  for (const auto& [read, width, gap, rise, blank, is_one] : cases) {
    testkit::MadeWord word = testkit::MadeWord::Of("4,7"), next = testkit::MadeWord::Of(read);
    Rect& box = next.letter(0).box;
    box.top -= rise;
    next->box.right = box.right = box.left + width - 1;
    PutBehind(word, next, gap);
    word->blank_behind = blank;
    EXPECT_EQ(StandInOneNumber(*word, *next), is_one) << read << ' ' << gap << ' ' << rise;
  }
}

// Its letters may also be figures.
TEST(WordMerge, AKnownWordIsNoPartOfANumber) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  for (const bool is_known : {false, true}) {
    testkit::MadeWord word({"s 890 5 880", "o 890 0 880"}), next = testkit::MadeWord::Of("81");
    if (is_known) word->verification_class = kOrdinaryWord;
    PutBehind(word, next, 7);
    GapLimits limits = {.tight = 2, .join = 8};
    MergeWithNext(*word, limits, kLaterRun);
    EXPECT_EQ(word.Text(), is_known ? "so" : "5081");
    if (word->next == nullptr) next.get() = nullptr;
  }
}

// Its widest blanks tell nothing, and what begins the next number may read as an l so far.
TEST(WordMerge, ColumnsOfATableStayApart) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("34");
  testkit::MadeWord next({"l 910 1 900", "6 900", "/ 800", "0 900", "2 900"});
  PutBehind(word, next, 40);
  GapLimits limits = {.tight = 60, .join = 160};
  MergeWithNext(*word, limits, kLaterRun);
  EXPECT_EQ(word.Text(), "34");
  if (word->next == nullptr) next.get() = nullptr;
}

// "(pl. )": hardly nearer to its word than to the next.
TEST(WordMerge, ABracketBelongsToTheWordWithTheOneThatItCloses) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  for (const char* before : {"(pl.", "pl."}) {
    testkit::MadeWord word = testkit::MadeWord::Of(before), bracket = testkit::MadeWord::Of(")"),
                      next = testkit::MadeWord::Of("cat");
    PutBehind(word, bracket, 8);
    PutBehind(word, next, 10);
    EXPECT_EQ(GapLimitsOf(*bracket).attaches_left, before[0] == '(');
  }
}

TEST(WordMerge, SlashesStandInWideGaps) {
  testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  reader.SelectEnglish();
  for (const char* behind : {"/qz", "qz"}) {
    testkit::MadeWord word = testkit::MadeWord::Of("xzq"), next = testkit::MadeWord::Of(behind);
    PutBehind(word, next, 5);
    GapLimits limits = {.tight = 4, .join = 8};
    MergeWithNext(*word, limits, kLaterRun);
    EXPECT_EQ(word.Text(), behind[0] == '/' ? "xzq/qz" : "xzq");
    if (word->next == nullptr) next.get() = nullptr;
  }
}

TEST(WordMerge, SpacedCharactersAreWordsUnlessTheyMakeOneTogether) {
  testkit::WordReader reader;
  const std::string apart =
      "1 2 3 4 5\nA B C D\n7 C 9 K\nRow 1 A\n10 11 12 13\np q r\n1.10 or 11\n";
  const testkit::TextStyle style = {.font = testkit::InstalledFont("Liberation Sans")};
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(apart, style)), apart);
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText("N O T I C E\n", style)), "NOTICE\n");
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText("See the\nC O N T E N T S\n", style)),
            "See the\nCONTENTS\n");
}

}  // namespace
}  // namespace dorvane
