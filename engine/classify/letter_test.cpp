/*
 * Checks how a letter keeps its guesses, a list ordered by confidence, and how its ink is measured
 * from its blobs. The fixture loads a character set of a to z before each test, because a guess
 * outside the set is refused, and frees the letter's contents and the set afterwards. The tests
 * insert guesses, let the editing functions reorder or remove them, and compare the list as text.
 */
#include "engine/classify/letter.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

class LetterGuesses : public testing::Test {
 protected:
  void SetUp() override {
    std::vector<testkit::CharacterRow> rows;
    for (int code = 'a'; code <= 'z'; ++code) rows.push_back({.code = code});
    // The one character printed in parts here, which SeveralBlobsFavourCharactersPrintedInParts
    // relies on.
    rows['i' - 'a'].shape = kSeparateParts;
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }
  void TearDown() override {
    LetterFreeContents(letter_);
    CharacterSetsFree();
  }

  // Returns the guess that holds the text, or null where the text was refused. By default repeated
  // calls count as the same source.
  Guess* Insert(std::string_view text, int confidence, uint16_t sources = 1,
                StyleMarks style = {}) {
    return GuessInsert(letter_, text, &style, confidence, sources);
  }
  std::string Readings() const { return testkit::ReadingsOf(letter_); }

  Letter letter_;
};

TEST_F(LetterGuesses, StayInOrderAndGrowStronger) {
  Insert("a", 700);
  Insert("o", 600);
  // Equal confidences keep the order in which they came, so e stays behind o.
  Insert("e", 600);
  EXPECT_EQ(Readings(), "a 700, o 600, e 600");
  EXPECT_EQ(Insert("?", 900), nullptr) << "not in the character set";
  Insert("a", 500);
  EXPECT_EQ(letter_.guesses->confidence, 700) << "the same source can only raise it";
  Insert("a", 500, kFromNet);
  // A second source does raise it: 850 lies halfway from 700 to 1000.
  EXPECT_EQ(letter_.guesses->confidence, 850);
  letter_.guesses->confidence = 100;  // a pass left the list out of order
  Insert("x", 50);
  EXPECT_EQ(Readings(), "o 600, e 600, a 100, x 50");
}

TEST_F(LetterGuesses, ContradictingStylesStayApart) {
  Insert("a", 700, 1, {0, kMarkYes});
  Insert("a", 600, 1, {kMarkNo, kMarkNo});
  // This agrees with both guesses, as 0 contradicts nothing. It joins the first and fills in the
  // mark that was open there, while 650 can't raise its 700.
  Insert("a", 650, 1, {kMarkNo, 0});
  EXPECT_EQ(Readings(), "a 700, a 600");
  EXPECT_EQ(letter_.guesses->style, (StyleMarks{kMarkNo, kMarkYes}));
}

TEST_F(LetterGuesses, SeveralBlobsFavourCharactersPrintedInParts) {
  Blob dot, stem;
  LetterAddComb(letter_, &stem);
  LetterAddComb(letter_, &dot);
  Insert("l", 800);
  Insert("i", 800);
  // With two blobs the i gains half of what it lacks to 1000, and the l gains nothing.
  EXPECT_EQ(Readings(), "i 900, l 800");
}

TEST_F(LetterGuesses, PassesEditTheList) {
  for (const char* text : {"a", "b", "c", "d"}) Insert(text, 500);
  Guess* cursor = nullptr;
  LetterNextGuess(letter_, cursor);
  LetterRemoveGuess(letter_, cursor);
  // The first guess has none before it, so the cursor returns to its starting state and the next
  // step yields the new first one.
  EXPECT_EQ(cursor, nullptr);
  EXPECT_EQ(LetterNextGuess(letter_, cursor)->Text(), "b");

  Guess* d = LetterFindGuess(letter_, "d");
  LetterDetachGuess(letter_, d);
  Insert("d", 400);
  // Merging a detached guess with its twin in the list leaves one entry with the higher
  // confidence, 500 rather than 400.
  EXPECT_EQ(LetterMergeGuess(letter_, d)->confidence, 500);
  EXPECT_EQ(Readings(), "b 500, c 500, d 500");

  LetterMakeFirstGuess(letter_, LetterFindGuess(letter_, "c"), kFromHost);
  EXPECT_EQ(Readings(), "c 1000, b 500, d 500");
  // The preferred guess takes the first place with 1000, and the one it overtakes falls to 800.
  EXPECT_EQ(LetterPreferGuess(letter_, LetterFindGuess(letter_, "d"), letter_.guesses, 0), 1000);
  EXPECT_EQ(Readings(), "d 1000, c 800, b 500");
  // Without a guess to prefer, one is made from the character.
  EXPECT_EQ(LetterPreferGuess(letter_, nullptr, letter_.guesses, 'x'), 1000);
  EXPECT_EQ(Readings(), "x 1000, d 800, c 800, b 500");
}

TEST_F(LetterGuesses, InkIsMeasuredInsideTheBox) {
  Blob blob;
  blob.box = {10, 20, 19, 21};
  blob.spans = {{20, 10, 13}, {21, 12, 19}};
  letter_.box = {10, 20, 15, 25};
  LetterAddComb(letter_, &blob);
  // Columns 0 to 3 and 2 to 5: mean 2.5, to the pixel's centre 3.0.
  EXPECT_EQ(LetterInkColumnMean(letter_), 30);
  EXPECT_EQ(letter_.ink_count, 8);
  ByteMap map;
  ByteMapFromRuns(letter_, map);
  EXPECT_EQ(std::count(map.pixels.begin(), map.pixels.end(), 1), 8);
  // No ink lies in this box, so the mean must not divide by a count of 0, and the comb is dropped
  // below.
  letter_.box = {100, 100, 110, 110};
  EXPECT_EQ(LetterInkColumnMean(letter_), 0);
  LetterDropOutsideCombs(letter_);
  EXPECT_EQ(letter_.combs, nullptr);
}

}  // namespace
}  // namespace dorvane
