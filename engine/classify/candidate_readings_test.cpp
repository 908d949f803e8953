/*
 * Checks how ApplyCandidates turns code words and confidences into the guesses of a letter,
 * against a small character set that is loaded before each test. Many checks go through Readings,
 * which draws a solid block, applies a list to it and returns the guesses as one line of text.
 * Tests that need flags, style, sources or a marked blob draw a letter of their own and call
 * ApplyCandidates directly. The set and the host languages are global, so each test ends by
 * clearing them.
 */
#include "engine/classify/candidate_readings.h"

#include <gtest/gtest.h>

#include "engine/classify/languages.h"
#include "engine/lines/recognition_resolution.h"
#include "testkit/character_set_writer.h"
#include "testkit/letter_art.h"

namespace dorvane {
namespace {

using testkit::DrawnLetter;

using Candidates = std::vector<std::pair<int, int>>;  // code word, confidence

// Keeps the order given and sorts nothing: one test passes 580 before 590 on purpose. A code word
// may carry template bits besides the character.
SignatureCandidateList List(const Candidates& candidates, int slant = 0) {
  SignatureCandidateList list;
  list.slant = static_cast<uint16_t>(slant);
  for (const auto& [code, confidence] : candidates) {
    SignatureCandidate& candidate = list.candidates.emplace_back();
    candidate.code_word = static_cast<uint16_t>(code);
    candidate.confidence = static_cast<uint16_t>(confidence);
  }
  return list;
}

class CandidateReadings : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    // The roles decide what is offered: c and C name each other, while of the three single strokes
    // just l has kOfferCodeString and so brings the others along. Codes 256 and 257 appear in
    // readings as their spellings.
    ASSERT_TRUE(testkit::LoadCharacters({
        {.code = 'a'},
        {.code = 'c', .role = kOfferAltCode, .alt_code = 'C'},
        {.code = 'C', .char_class = kCapital, .role = kOfferAltCode, .alt_code = 'c'},
        {.code = 'i', .weight = 2},
        {.code = 'l', .shape = kSingleStroke, .role = kOfferCodeString},
        {.code = 'I', .char_class = kCapital, .shape = kSingleStroke},
        {.code = '1', .char_class = kDigit, .shape = kSingleStroke},
        {.code = 'G', .char_class = kCapital},
        {.code = 'O',
         .char_class = kCapital,
         .role = kReadingSpellings,
         .spellings = {{"0", kReadingSpelling}}},
        {.code = '0', .char_class = kDigit},
        {.code = '(', .char_class = kOpeningMark},
        {.code = 191, .char_class = kOpeningMark},
        {.code = '.',
         .char_class = kPunctuation,
         .role = kOfferLostDescender,
         .spellings = {{",", kLostDescenderSpelling}}},
        {.code = ',', .char_class = kPunctuation},
        {.code = '~', .char_class = 0},
        {.code = 167, .char_class = kPunctuation},
        {.code = kLeftPieceCode, .char_class = 0},
        {.code = 256, .spellings = {{"fi", kReadingSpelling}}},
        {.code = 257, .spellings = {{"ll", kReadingSpelling}}},
    }));
  }
  void TearDown() override {
    SetHostLanguages(false, false);
    CharacterSetsFree();
  }

  static std::string Readings(const Candidates& candidates, const CandidateRules& rules = {},
                              int height = 20) {
    DrawnLetter drawn(std::vector<std::string>(static_cast<size_t>(height), "##########"));
    const int best = ApplyCandidates(drawn.letter, List(candidates), rules);
    // The returned value must be that of the first guess, or 0 without guesses. A section sign
    // under a host language breaks this rule, so its test doesn't come through here.
    EXPECT_EQ(best, drawn.letter.guesses != nullptr ? drawn.letter.guesses->confidence : 0);
    return drawn.Readings();
  }
};

TEST_F(CandidateReadings, OfferWhatTheCharactersBring) {
  EXPECT_EQ(Readings({{'a', 900}, {'c', 800}}), "a 900, c 800, C 798");
  // The strokes come in order of their codes, 1 (49) before I (73), which decides who gets 798 and
  // who 796.
  EXPECT_EQ(Readings({{'l', 800}}), "l 800, 1 798, I 796") << "2 less for each further one";
  EXPECT_EQ(Readings({{'i', 800}}), "i 750") << "it prints in two pieces";
  EXPECT_EQ(Readings({{256, 900}}), "fi 898");
  // C would get 299 - 2 = 297, just below the floor of 298, while c itself passes.
  EXPECT_EQ(Readings({{'a', 900}, {'c', 299}}, {.floor = 298}), "a 900, c 299");
  EXPECT_EQ(Readings({{'c', 1}}), "c 1") << "a value below 0 passes no floor";
  EXPECT_EQ(Readings({{'~', 900}}), "") << "of no use as a reading";
  EXPECT_EQ(Readings({{191, 900}}), "") << "inside a word";
  EXPECT_EQ(Readings({{191, 900}}, {.is_first_in_word = true}), "\xBF 900");
  EXPECT_EQ(Readings({{'(', 900}}), "( 900") << "as in \"word(s)\"";
  EXPECT_EQ(Readings({{'a', 900}, {'.', 800}}, {}, 4), ". 800") << "too low for a letter";
  const int wanted[] = {'I'};
  EXPECT_EQ(Readings({{'l', 800}, {'a', 700}}, {.wanted = wanted}), "1 798, I 796, l 794")
      << "but what a character brings is offered";
}

TEST_F(CandidateReadings, LettersThatTouchMayBeOnes) {
  EXPECT_EQ(Readings({{257, 800}}), "ll 798, 11 747");
}

TEST_F(CandidateReadings, AZeroIsNoReadingOfAWideG) {
  for (const int height : {12, 13}) {
    // The block is 10 wide. At 12 rows it counts as wide and the 0 that O brings is left out; at
    // 13 rows it stays.
    EXPECT_EQ(Readings({{'G', 900}, {'O', 800}}, {}, height),
              height == 12 ? "G 900, O 800" : "G 900, O 800, 0 798");
  }
}

TEST_F(CandidateReadings, SlantTellsItalicsUnlessTheTemplateDoes) {
  struct Case {
    int code_word;
    int slant;
    int italic;
    int confidence = 900;
  };
  // Slant 24 is italic and 23 is not, but a template's own bit outweighs either. A full stop gets
  // no mark even at 40, and at confidence 300 the italic bit of the 0 no longer counts.
  const Case cases[] = {{'a', 24, kMarkYes},
                        {'a', 23, kMarkNo},
                        {'a' | kUprightTemplate, 40, kMarkNo},
                        {'a' | kItalicTemplate, 0, kMarkYes},
                        {'.', 40, 0},
                        {'0' | kItalicTemplate, 40, kMarkYes},
                        {'0' | kItalicTemplate, 40, 0, 300}};
  for (const Case& test : cases) {
    DrawnLetter drawn(std::vector<std::string>(20, "#####"));
    ApplyCandidates(drawn.letter, List({{test.code_word, test.confidence}}, test.slant), {});
    EXPECT_EQ(drawn.letter.guesses->style.italic, test.italic) << test.code_word;
  }
}

TEST_F(CandidateReadings, AHalfOfACharacterAsksForTheOther) {
  DrawnLetter drawn(std::vector<std::string>(20, "#####"));
  // A piece at 600 sets kJoinsNext, gives no reading itself and keeps out the weaker G at 599.
  ApplyCandidates(drawn.letter, List({{'a', 700}, {kLeftPieceCode, 600}, {'G', 599}}), {});
  EXPECT_EQ(drawn.Readings(), "a 700");
  EXPECT_EQ(drawn.letter.flags, kJoinsNext);
  DrawnLetter other(std::vector<std::string>(20, "#####"));
  ApplyCandidates(other.letter, List({{'a', 700}, {kRightPieceCode, 580}, {'G', 590}}), {});
  EXPECT_EQ(other.Readings(), "a 700, G 590");
  EXPECT_EQ(other.letter.flags, 0u) << "too weak";
}

TEST_F(CandidateReadings, ALineThatWasRemovedMayHaveTakenADescender) {
  DrawnLetter drawn(std::vector<std::string>(5, "#####"));
  // Must be set before the call: the mark on the blob lets the full stop bring its comma, here at
  // the full 1000 and not 2 less.
  drawn.blobs.front().flags |= kBlobSplitPiece;
  ApplyCandidates(drawn.letter, List({{'.', 1000}}), {});
  EXPECT_EQ(drawn.Readings(), ". 1000, , 1000");
}

TEST_F(CandidateReadings, ASectionSignStaysAsItIs) {
  EXPECT_EQ(Readings({{167, 900}, {'c', 800}}), "\xA7 900, c 800, C 798");
  SetHostLanguages(true, false);
  DrawnLetter drawn(std::vector<std::string>(20, "#####"));
  // The result is 0 although guesses are there. The c brings no C now, and the guesses carry no
  // source.
  EXPECT_EQ(ApplyCandidates(drawn.letter, List({{167, 900}, {'c', 800}}), {}), 0);
  EXPECT_EQ(drawn.Readings(), "\xA7 900, c 800");
  EXPECT_EQ(drawn.letter.guesses->sources, 0);
}

}  // namespace
}  // namespace dorvane
