/*
 * Numbers are built here from bare letter boxes with one guess per letter, passed to
 * NoteFigureStyle, and then judged by what CharExtentTest and FigureStep answer. What has been
 * noted outlives the fixture's objects, so TearDown forgets it and frees the character set;
 * otherwise one test's numbers would count in the next.
 */
#include "engine/classify/figure_style.h"

#include <gtest/gtest.h>

#include <string_view>
#include <vector>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter.h"
#include "engine/runtime/reading_state.h"
#include "testkit/character_set_writer.h"

namespace dorvane {
namespace {

class FigureStyle : public testing::Test {
 protected:
  void SetUp() override {
    // The digits are loaded as lining ones, so a 3 that hangs below the baseline can come from the
    // selected style alone.
    constexpr uint32_t kTall = kTopAtCapitalLine | kBottomAtBaseline;
    std::vector<testkit::CharacterRow> rows = {
        {.code = 'b', .extent = kTall},
        {.code = ',', .char_class = kPunctuation, .extent = kBottomAtBaseline}};
    for (int code = '0'; code <= '9'; ++code) {
      rows.push_back({.code = code, .char_class = kDigit, .extent = kTall});
    }
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }
  void TearDown() override {
    ReadingState::ForgetAll();
    CharacterSetsFree();
  }

  static void NoteLining(std::string_view number) { Note(number, 0); }

  // Each digit with its ascender or descender.
  static void NoteOldStyle(std::string_view number) { Note(number, kHeight / 3); }

  static bool ThreeHangs() { return CharExtentTest('3', kBottomAtDescender); }

  // Of "24", whose 4 is so high.
  static void NoteSteps(int32_t height) {
    std::vector<Letter> letters(2);
    letters[0].box = {0, 0, 15, kHeight - 1};
    // The boxes' middles lie at 7.5 and 25.5, so the step is 18 pixels, or 0.6 of the height of
    // the 2.
    letters[1].box = {20, 0, 31, height - 1};
    letters[0].next = &letters[1];
    GuessInsertCode(letters[0], '2', 700, kFromClassifier);
    GuessInsertCode(letters[1], '4', 700, kFromClassifier);
    WordChunk word;
    word.letters = &letters[0];
    NoteFigureStyle(word);
    word.letters = nullptr;
    for (Letter& letter : letters) LetterFreeContents(letter);
  }

  static constexpr int32_t kHeight = 30;

 private:
  static void Note(std::string_view number, int32_t step) {
    std::vector<Letter> letters(number.size());
    for (size_t i = 0; i < number.size(); ++i) {
      // With a step of 10, a digit with an ascender gets rows -10 to 29 and one with a descender 0
      // to 39. With a step of 0 the boxes are the same, whatever the extent.
      const int extent = OldStyleExtent(number[i]);
      letters[i].box = {0, (extent & kTopAtCapitalLine) != 0 ? -step : 0, 20,
                        kHeight - 1 + ((extent & kBottomAtDescender) != 0 ? step : 0)};
      GuessInsertCode(letters[i], number[i], 700, kFromClassifier);
      if (i > 0) letters[i - 1].next = &letters[i];
    }
    WordChunk word;
    word.letters = &letters[0];
    NoteFigureStyle(word);
    // The vector owns the letters, so the word lets go of them before it is destroyed.
    word.letters = nullptr;
    for (Letter& letter : letters) LetterFreeContents(letter);
  }
};

TEST_F(FigureStyle, IsThatOfMostNumbers) {
  NoteLining("38");
  NoteOldStyle("2022");
  EXPECT_FALSE(ThreeHangs()) << "they stand level in either style";
  NoteOldStyle("1834");
  EXPECT_TRUE(ThreeHangs());
  EXPECT_TRUE(CharExtentTest('0', kTopAtXLine));
  EXPECT_TRUE(CharExtentTest('8', kTopAtCapitalLine));
  EXPECT_FALSE(CharExtentTest('b', kTopAtXLine)) << "letters stay where they are";
  NoteLining("1834,567");
  EXPECT_FALSE(ThreeHangs());
  // The style is already lining by now. Without this number the last check would hold even if
  // nothing were forgotten.
  NoteOldStyle("1834567890");
  ReadingState::ForgetAll();
  EXPECT_FALSE(ThreeHangs());
}

// Bold type may have other figures than the text.
TEST_F(FigureStyle, ANumberShowsItsOwn) {
  NoteOldStyle("1834567890");
  // A 7 would hang in old style, so this number speaks for itself, against the ten digits before
  // it.
  NoteLining("27");
  EXPECT_FALSE(ThreeHangs());
  NoteLining("22");
  EXPECT_TRUE(ThreeHangs()) << "it doesn't tell";
}

TEST_F(FigureStyle, RaisedPenceSayNothingOfTheRoomThatFiguresTake) {
  const double usual = FigureStep('2', '4');
  // The order matters, as noted steps add up: the half-high pence must leave the step as it was
  // before the full-sized figures change it.
  for (const int32_t pence : {kHeight / 2, kHeight}) {
    for (int i = 0; i < 5; ++i) NoteSteps(pence);
    EXPECT_EQ(FigureStep('2', '4') != usual, pence == kHeight) << pence;
  }
}

}  // namespace
}  // namespace dorvane
