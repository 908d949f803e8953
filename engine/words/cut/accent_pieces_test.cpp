/*
 * Checks that the pieces, height and slant of the ink decide between a letter and its accented
 * forms, and that lexicons decide where ink can't. Words are made from readings with confidences,
 * such as "o 800" for an o at 800, and where the shape of the ink matters a letter is drawn as
 * rows of characters. Each test first selects English through a WordReader, then runs one function
 * on a word or letter and compares the text that now reads first.
 */
#include "engine/words/cut/accent_pieces.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "testkit/letter_art.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(AccentPieces, TellTheFormsOfALetterApart) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // A second form must come within 250 of the first: \xF3 at 700 can replace \xF6 at 800, but at
  // 500 it can't, as 750 < 800. An e is no form of o, and i is left alone however many pieces it
  // has.
  const struct {
    const char* readings;
    int pieces;
    const char* text;
  } kCases[] = {
      {"o 800 \xF6 700", 1, "o"},       {"o 800 \xF6 700", 3, "\xF6"},
      {"\xF6 800 \xF3 700", 2, "\xF3"}, {"\xF3 800 o 700", 1, "o"},
      {"\xF6 800 \xF3 500", 2, "\xF6"},  // looked clear
      {"o 800 e 700", 2, "o"},          {"i 800 \xEC 700", 1, "i"},
  };
  for (const auto& [readings, pieces, text] : kCases) {
    testkit::MadeWord word({readings});
    // Made words have no drawn ink, so the number of pieces is set by hand.
    word.letter(0).piece_count = static_cast<uint16_t>(pieces);
    PreferFormOfItsPieces(*word, word.letter(0));
    EXPECT_EQ(word.Text(), text) << readings << ", " << pieces;
  }
}

TEST(AccentPieces, SmallLettersAreHigherWithAnAccent) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // At x height 30 the letter is no higher than an x, so one piece leaves no room for an accent.
  // The plain a is then inserted although no reading offered it.
  for (const int x_height : {20, 30}) {
    testkit::MadeWord word({"\xE2 800"});
    word.line().references = {.is_known = true,
                              .top = -10,
                              .baseline = testkit::MadeWord::kLetterHeight - 1,
                              .x_height = x_height};
    word.letter(0).piece_count = 1;
    PreferFormOfItsPieces(*word, word.letter(0));
    EXPECT_EQ(word.Text(), x_height == 30 ? "a" : "\xE2");
  }
}

// The line's letters are as high as its figures.
TEST(AccentPieces, CapitalsDontTellHowHighAnXIs) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // With top 0 the line is 30 rows high, just its x height, so that may really be the height of
  // capitals and the accent stays. With top -10 there are 40 rows, and the x height can be
  // believed.
  for (const int top : {0, -10}) {
    testkit::MadeWord word({"\xE9 800 e 790"});
    word.line().references = {.is_known = true, .top = top, .baseline = 29, .x_height = 30};
    word.letter(0).piece_count = 1;
    PreferFormOfItsPieces(*word, word.letter(0));
    EXPECT_EQ(word.Text(), top == 0 ? "\xE9" : "e");
  }
}

TEST(AccentPieces, AccentsThatTouchStandOut) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // At 22 the ink rises well above an x, which rules out the plain a even at 790. One row less
  // than the letter's height is within the tolerance of a sixteenth, so there the accent goes.
  for (const int x_height : {22, testkit::MadeWord::kLetterHeight - 1}) {
    testkit::MadeWord word({"\xE1 800 a 790"});
    word.line().references = {.is_known = true,
                              .top = -10,
                              .baseline = testkit::MadeWord::kLetterHeight - 1,
                              .x_height = x_height};
    word.letter(0).piece_count = 1;
    PreferFormOfItsPieces(*word, word.letter(0));
    EXPECT_EQ(word.Text(), x_height == 22 ? "\xE1" : "a");
  }
}

TEST(AccentPieces, AStemWithADotIsAnI) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::MadeWord word({"x 700"});
  // These fit the drawing: the stem fills rows 4 to 11, so it is 8 high and ends on the baseline.
  // The slack is 8 / 6 = 1 row, and the dot's 2 rows pass since 3 * 2 <= 8.
  word.line().references = {.is_known = true, .baseline = 11, .x_height = 8};
  const std::vector<std::string> kDotted = {"oo..", "oo..", "....", "....", "##..", ".#..",
                                            ".#..", ".#..", ".#..", ".#..", ".#..", "####"};
  std::vector<std::string> accented = kDotted;
  // Shifting the upper row makes the dot a slanting mark, which isn't round.
  accented[0] = "..oo";
  accented[1] = "oo..";
  const struct {
    const std::vector<std::string>& art;
    int confidence;  // as an L
    const char* text;
  } kCases[] = {{kDotted, 285, "i"}, {kDotted, 800, "L"}, {accented, 285, "L"}};
  // Below 400 a reading counts as bad, so L at 285 gives way to an i at 400, while L at 800 is
  // kept before the ink is looked at.
  for (const auto& [art, confidence, text] : kCases) {
    testkit::DrawnLetter letter(art);
    GuessInsert(letter.letter, "L", nullptr, confidence, kFromClassifier);
    ReadDottedStem(*word, letter.letter);
    EXPECT_EQ(letter.letter.Text(), text) << confidence;
  }
}

TEST(AccentPieces, TwoDotsSideBySideAreADiaeresis) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const std::vector<std::string> kBody = {"......", ".####.", "##..##", "##..##",
                                          "##..##", "##..##", "##..##", ".####."};
  // The second dot of the steps starts 2 rows lower, more than the 2 / 4 + 1 = 1 allowed between
  // dots of one accent.
  std::vector<std::string> dots = {"oo..xx", "oo..xx"},
                           steps = {"oo....", "oo....", "..xx..", "..xx.."};
  dots.insert(dots.end(), kBody.begin(), kBody.end());
  steps.insert(steps.end(), kBody.begin(), kBody.end());
  const std::pair<const std::vector<std::string>&, const char*> kCases[] = {{dots, "\xD6"},
                                                                            {steps, "O"}};
  for (const auto& [art, text] : kCases) {
    testkit::MadeWord word({"O 640 6 580"});
    testkit::DrawnLetter letter(art);
    // The drawn letter has no reading but O, so the \xD6 must come from the two dots themselves.
    GuessInsert(letter.letter, "O", nullptr, 640, kFromClassifier);
    PreferFormOfItsPieces(*word, letter.letter);
    EXPECT_EQ(letter.letter.Text(), text);
  }
}

TEST(AccentPieces, AcutesAndGravesLeanToDifferentSides) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const std::vector<std::string> kBody = {"......", ".####.", "##..##", "######",
                                          "##....", "##....", ".####."};
  // The first accent's outer rows differ by 2.5 columns and its inner ones by 1. Their mean, 1.75,
  // over 4 rows gives a lean of about 0.44, above 0.15, so it's an acute. The second mirrors it,
  // and the upright third has lean 0 and keeps its reading.
  const struct {
    std::vector<std::string> accent;
    const char *readings, *text;
  } kCases[] = {{{"...oo.", "..oo..", ".oo...", ".o...."}, "\xE8 600 \xE9 500", "\xE9"},
                {{".oo...", "..oo..", "...oo.", "....o."}, "\xE9 600", "\xE8"},
                {{"..oo..", "..oo..", "..oo..", "..oo.."}, "\xE8 600 \xE9 500", "\xE8"}};
  for (const auto& [accent, readings, text] : kCases) {
    std::vector<std::string> art = accent;
    art.insert(art.end(), kBody.begin(), kBody.end());
    testkit::DrawnLetter ink(art);
    testkit::MadeWord word({readings});
    Letter& letter = word.letter(0);
    letter.box = ink.letter.box;
    letter.combs = ink.letter.combs;
    TellAcutesFromGraves(*word);
    // The combs are only lent by the drawn letter, so the word gives them up before it is
    // destroyed.
    letter.combs = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

TEST(AccentPieces, SpecksAreNoAccentsInEnglish) {
  testkit::WordReader reader;
  reader.SelectEnglish();
  // An accent goes only if the lexicons refuse the word with it and accept it without. The leading
  // quote is skipped and the comma ends the word, so just "hand" is looked up.
  const struct {
    std::vector<std::string> letters;
    const char* text;
  } kCases[] = {
      {{"f 800", "\xF4 700 \xF3 600", "r 800"}, "for"},
      {{"\" 800", "h 800", "\xE1 700", "n 800", "d 800", ", 800"}, "\"hand,"},
      {{"c 800", "a 800", "f 800", "\xE9 700"}, "caf\xE9"},
      {{"S 800", "v 800", "\xF6 800", "r 800"}, "Sv\xF6r"},  // known neither way
  };
  for (const auto& [letters, text] : kCases) {
    testkit::MadeWord word(letters);
    DropStrangeAccents(*word);
    EXPECT_EQ(word.Text(), text);
  }
  // The literal is split because the a after \xE7 would be read as one more hex digit.
  testkit::MadeWord cedilla = testkit::MadeWord::Of(
      "Cura\xE7"
      "ao");  // which is one piece
  cedilla.letter(4).piece_count = 1;
  DropStrangeAccents(*cedilla);
  EXPECT_EQ(cedilla.Text(),
            "Cura\xE7"
            "ao");
}

TEST(AccentPieces, InkAboveALetterIsASpeckAmongKnownWords) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  for (const auto& [flags, text] :
       {std::pair(uint32_t{kMatchedLexicon}, "the"), {uint32_t{0}, "th\xE8"}}) {
    testkit::MadeWord before = testkit::MadeWord::Of("near"),
                      word = testkit::MadeWord::Of("th\xE8");
    // Two pieces are what \xE8 needs, so the ink alone would protect the accent; only a known
    // neighbour lets it be dropped.
    word.letter(2).piece_count = 2;
    before->flags |= flags;
    word->previous = before.get();
    DropStrangeAccents(*word);
    // The two words have separate owners, so the link lasts only for the call.
    word->previous = nullptr;
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
