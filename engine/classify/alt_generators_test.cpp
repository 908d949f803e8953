/*
 * Checks which alternates a learnt reading brings and with what confidence. Alternates draws a
 * glyph, gives it one learnt reading of 700 with a class made up on the spot, runs the generators
 * above a floor of 300 and returns all readings, best first. The shape drawn, the blob count of
 * the class and the number of holes choose the branch.
 */
#include "engine/classify/alt_generators.h"

#include <gtest/gtest.h>

#include "engine/classify/template_store.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;
using Art = std::vector<std::string>;

class AltGenerators : public testing::Test {
 protected:
  void SetUp() override {
    // Each reading's code names its generator.
    ASSERT_TRUE(testkit::LoadCharacters({
        {.code = 'i', .slot = 1},
        {.code = 'l', .slot = 2},
        {.code = 'I'},
        {.code = '1', .char_class = kDigit},
        {.code = 'S', .slot = 3},
        {.code = 's', .slot = 3},
        {.code = '5', .char_class = kDigit},
        {.code = '\'', .slot = 4},
        {.code = ',', .slot = 5},
        {.code = 'c', .slot = 10},
        {.code = 'C'},
        {.code = 'e', .slot = 11},
        {.code = 'B', .role = kTemplateSpellings, .spellings = {{"8", kTemplateSpelling}}},
        {.code = '8', .char_class = kDigit},
        {.code = 'x', .slot = 200},
    }));
  }
  void TearDown() override { CharacterSetsFree(); }

  // What a learnt reading worth 700 brings, above a floor of 300.
  std::string Alternates(const Art& art, const char* text, int class_blobs = 1, int holes = 0) {
    DrawnLetter drawn(art);
    // Set by hand, so that a solid square can pass for a glyph with a hole.
    drawn.blobs.front().hole_count = static_cast<uint16_t>(holes);
    MpdClass learnt;
    learnt.blob_count = static_cast<uint16_t>(class_blobs);
    Guess* guess = GuessInsert(drawn.letter, text, nullptr, 700, kFromLearnt);
    guess->learnt_class = &learnt;
    guess->match_distance = 17;
    RunAltGenerators(drawn.letter, *guess, 700, 300);
    for (const Guess* alternate = drawn.letter.guesses; alternate; alternate = alternate->next) {
      // The letter has no readings from elsewhere, so each alternate must have taken over the
      // class.
      EXPECT_EQ(alternate->learnt_class, &learnt);
      EXPECT_EQ((alternate->marks & kFiveOfGenerator) != 0, alternate->Text() == "5");
    }
    return drawn.Readings();
  }
};

TEST_F(AltGenerators, BringWhatTheGlyphCouldBe) {
  // The stem is narrow, 2 wide and 6 high, and in one piece; the dotted one is as narrow but in
  // two; the square is not narrow.
  const Art stem(6, "##"), square(6, "######"), dotted = {"oo", "..", "##", "##", "##", "##"};
  // The 5 gets 700 - 60 = 640, the other case only the floor.
  EXPECT_EQ(Alternates(square, "S"), "S 700, 5 640, s 300");
  EXPECT_EQ(Alternates(stem, "l"), "l 700, I 640, 1 640");
  EXPECT_EQ(Alternates(dotted, "l"), "i 701, l 700") << "the class has no dot";
  EXPECT_EQ(Alternates(dotted, "l", 2), "l 700, I 640, 1 640");
  // The strokes come to 700 + 1 and pass the learnt reading.
  EXPECT_EQ(Alternates(stem, "i", 2), "l 701, I 701, 1 701, i 700") << "the dot is missing";
  // Too wide for a stroke, so nothing is added.
  EXPECT_EQ(Alternates(square, "i", 2), "i 700");
  EXPECT_EQ(Alternates(stem, "'"), "' 700, , 699");
  EXPECT_EQ(Alternates(stem, ","), ", 700, ' 699") << "the set has no low quote";
  EXPECT_EQ(Alternates(square, "c", 1, 1), "c 700, e 300");
  EXPECT_EQ(Alternates(square, "c", 1, 0), "c 700");
  EXPECT_EQ(Alternates(square, "e", 1, 0), "e 700, c 300, C 300");
  EXPECT_EQ(Alternates(square, "B"), "B 700, 8 640");
  EXPECT_EQ(Alternates(square, "x"), "x 700") << "a generator that does not exist";
}

// Without combs the holes cannot be counted, so the generator for c must add nothing instead of
// following a null pointer.
TEST_F(AltGenerators, BearLettersWithoutBlobs) {
  Letter letter;
  letter.box = {0, 0, 9, 9};
  Guess* guess = GuessInsert(letter, "e", nullptr, 700, kFromLearnt);
  RunAltGenerators(letter, *guess, 700, 300);
  EXPECT_EQ(letter.guesses->next, nullptr);
  LetterFreeContents(letter);
}

}  // namespace
}  // namespace dorvane
