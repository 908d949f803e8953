/*
 * Tests the judging of worn glyphs, some drawn from installed fonts and then worn with a seed,
 * some typed in as rows of # and dots. The fixture loads a small character set and holds one
 * letter, to which tests give a glyph and guesses with chosen confidences before they check which
 * reading comes out. Many cases lie on one side or the other of a limit in the code under test, so
 * a change of such a limit may call for new numbers here.
 */
#include "engine/classify/worn_glyph.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/classify/character_set.h"
#include "testkit/character_set_writer.h"
#include "testkit/font.h"
#include "testkit/glyph_image.h"
#include "testkit/page_image.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// As a ribbon prints them that fills narrow openings.
ByteMap Typed(char32_t character, const char* family, uint64_t seed, double slant = 0) {
  constexpr testkit::Wear kHeavy = {.blur = 0.7, .spread = 0.8, .roughness = 0.15};
  testkit::Font font({.font = testkit::InstalledFont(family), .points = 11, .slant = slant}, 150);
  return testkit::GlyphFromImage(
      Worn(font.Draw(std::u32string(1, character), 3).ink, kHeavy, seed));
}

class WornGlyphs : public testing::Test {
 protected:
  void SetUp() override {
    // MayBeMixedUp and InkRefutes ask for the classes of characters, so each character that a test
    // inserts as a guess is loaded here with its class.
    std::vector<testkit::CharacterRow> rows;
    for (int code = '0'; code <= '9'; ++code) rows.push_back({.code = code, .char_class = kDigit});
    for (const int code : {'D', 'O', 'S'}) rows.push_back({.code = code, .char_class = kCapital});
    for (const int code : {'a', 'c', 'e', 'o', 'r', 't'}) {
      rows.push_back({.code = code, .char_class = kSmallLetter});
    }
    ASSERT_TRUE(testkit::LoadCharacters(rows));
  }
  void TearDown() override {
    // The networks and character sets are global, so they are freed after each test and nothing
    // carries over to the next.
    LetterFreeContents(letter_);
    WornGlyphNetsFree();
    CharacterSetsFree();
  }

  Letter letter_;
};

// Three families, ten seeds and ten digits make 300 glyphs, and the flat 3 adds ten more. Of these
// 310 at most 6 may be read wrong, as 310 / 50 is cut to 6.
TEST_F(WornGlyphs, DigitsAreToldApartInHeavyPrint) {
  constexpr char32_t kFlatThree = U'Ʒ';  // the 3 of many typewriters
  int wrong = 0, digits = 0;
  for (const char* family : {"Caladea", "Lato", "DejaVu Sans Mono"}) {
    for (uint64_t seed = 1; seed <= 10; ++seed) {
      for (char32_t digit = U'0'; digit <= U'9'; ++digit) {
        ++digits;
        // Adds 1 for each miss. An answer of kNoDigit is a miss, too.
        wrong += BestDigit(VoteForDigits(Typed(digit, family, seed))) != digit - U'0';
      }
    }
  }
  for (uint64_t seed = 1; seed <= 10; ++seed) {
    ++digits;
    wrong += BestDigit(VoteForDigits(Typed(kFlatThree, "DejaVu Sans Mono", seed))) != 3;
  }
  EXPECT_LE(wrong, digits / 50);
}

// It has a flat top with a serif, and ink has closed the opening between them.
TEST_F(WornGlyphs, TheThreeOfAnOldTypewriterIsNoFive) {
  const PageImage three = PageImage::FromText({
      "#########",
      "#########",
      "########.",
      "#######..",
      ".######..",
      ".#######.",
      ".########",
      ".....####",
      "###...###",
      "####..###",
      "#########",
      "########.",
      ".######..",
  });
  EXPECT_EQ(BestDigit(VoteForDigits(testkit::GlyphFromImage(three))), 3);
}

// They are narrow and have long tails.
TEST_F(WornGlyphs, FiguresThatHangBelowTheLineAreDigits) {
  // At 5 x 14 its proportions come to 182, against 354 for the 9 x 13 three of the test before.
  const PageImage three = PageImage::FromText({
      "####.",
      "#####",
      "...##",
      "...##",
      "...##",
      "..##.",
      ".##..",
      "####.",
      ".###.",
      "..##.",
      "..##.",
      "..##.",
      ".###.",
      "##...",
  });
  const PageImage five = PageImage::FromText({
      ".......#",
      "..#####.",
      ".##..##.",
      "###.....",
      ".###....",
      "..###...",
      "...##...",
      "...##...",
      "...##...",
      "..##....",
      "..##....",
      "##......",
  });
  EXPECT_EQ(BestDigit(VoteForDigits(testkit::GlyphFromImage(three))), 3);
  EXPECT_EQ(BestDigit(VoteForDigits(testkit::GlyphFromImage(five))), 5);
}

TEST_F(WornGlyphs, AZeroWithARisingBarIsNoEight) {
  // White lies above and below the bar in columns 6 to 11, where its middles are 11, 11, 10, 9, 8
  // and 7. The halves have the medians 11 and 8, so 5 * 3 > 2 * 6 and 10 * 3 >= 19, and
  // HasRisingBar holds. Rows 6 to 12 have ink at both edges, so the sides are straight. If the
  // network says 8, VoteForDigits makes it a 0.
  const PageImage zero = PageImage::FromText({
      "......#######.....", "...#############..", "..###############.", ".######.....######",
      "######......######", "######.....#######", "######....########", "######...#########",
      "######..##########",  // the white on the left reaches down
      "##################", "##########..######", "#########...######", "########....######",
      "#######.....######", "######......######", "######.....######.", ".###############..",
      "..#############...", ".....#######......",
  });
  EXPECT_EQ(BestDigit(VoteForDigits(testkit::GlyphFromImage(zero))), 0);
}

TEST_F(WornGlyphs, DigitsReplaceWeakReadingsAlone) {
  // A reading above 700 isn't touched, so the 5 at 800 stays although a 3 is printed. The $ has to
  // leave the 5 alone, too, since the glyph doesn't surely show another digit. The cases with
  // kMarkYes slant the glyph: italics don't keep a digit from being settled.
  const struct {
    char32_t printed;
    char reading;
    int confidence;
    std::string text;
    uint8_t italic = 0;
  } cases[] = {{U'3', '5', 300, "3"},          {U'5', '5', 300, "5"},
               {U'3', '5', 800, "5"},          {U'$', '5', 300, "5"},
               {U'7', '1', 300, "7"},          {U'7', '1', 300, "7", kMarkYes},
               {U'1', '7', 300, "1", kMarkYes}};
  for (const auto& [printed, reading, confidence, text, italic] : cases) {
    LetterFreeGuesses(letter_);
    letter_.glyph = Typed(printed, "Lato", 1, italic == kMarkYes ? 0.25 : 0);
    GuessInsertCode(letter_, reading, confidence, kFromClassifier);
    // Only 10 behind, so the corrected digit must still come before the S.
    GuessInsertCode(letter_, 'S', confidence - 10, kFromClassifier);
    letter_.guesses->style.italic = italic;
    SettleWornDigit(letter_);
    EXPECT_EQ(letter_.Text(), text);
    // The digit that takes over has the confidence of the one before it.
    EXPECT_EQ(letter_.guesses->confidence, confidence);
  }
}

// Slanted, the foot of a 1 makes it a 2, and balls and hairlines make a 3 an 8.
TEST_F(WornGlyphs, ItalicFiguresAreToldApart) {
  // The wear is light here, so unlike in heavy print not one miss is allowed.
  constexpr std::pair<const char*, std::u32string_view> kCases[] = {
      {"Caladea", U"12"}, {"Liberation Serif", U"12"}, {"CMU Serif", U"38"}};
  for (const auto& [family, figures] : kCases) {
    for (const char32_t printed : figures) {
      testkit::Font font({.font = testkit::InstalledFont(family, "Italic"), .points = 14}, 300);
      const ByteMap glyph = testkit::GlyphFromImage(
          Worn(font.Draw(std::u32string(1, printed), 3).ink, {.spread = 0.2}, 1));
      EXPECT_EQ(BestDigit(VoteForDigits(glyph)), printed - U'0') << family;
    }
  }
}

TEST_F(WornGlyphs, ADigitThatTheTemplatesOfferedAsWellIsTold) {
  // At 400 the 7 is more than 250 behind the 1 at 705, so it isn't looked at. The 4 is near
  // enough, but the glyph doesn't show it. A D against a 0 is told only upright, while two figures
  // are told in italics as well. O and 0 share an output, so neither can win over the other.
  const struct {
    char32_t printed;
    char read, other;
    int other_confidence;
    bool is_told;
    uint8_t italic = kMarkNo;
  } cases[] = {{U'7', '1', '7', 684, true},  {U'7', '7', '1', 684, false},
               {U'7', '1', '7', 400, false}, {U'7', '1', '4', 684, false},
               {U'5', '6', '5', 684, true},  {U'7', '1', '7', 684, true, kMarkYes},
               {U'D', '0', 'D', 684, true},  {U'D', '0', 'D', 684, false, kMarkYes},
               {U'O', '0', 'O', 684, false}};
  for (const auto& [printed, read, other, other_confidence, is_told, italic] : cases) {
    LetterFreeGuesses(letter_);
    letter_.glyph = Typed(printed, "DejaVu Sans Mono", 1);
    GuessInsertCode(letter_, read, 705, kFromClassifier);
    GuessInsertCode(letter_, other, other_confidence, kFromClassifier);
    letter_.guesses->style.italic = italic;
    const Guess* shown = FigureOrCapitalShownInstead(letter_);
    EXPECT_EQ(shown != nullptr, is_told) << read << other << other_confidence;
    if (shown != nullptr) {
      EXPECT_EQ(shown->text[0], other);
    }
  }
}

TEST_F(WornGlyphs, TwoOnesShowNoOtherFigure) {
  // The figure that isn't a 1 stands on the left in 21 and 51 and on the right in 17, so each half
  // has to be looked at.
  constexpr std::pair<std::u32string_view, bool> kCases[] = {
      {U"11", true}, {U"21", false}, {U"17", false}, {U"51", false}};
  for (const char* family : {"Liberation Serif", "DejaVu Sans"}) {
    testkit::Font font({.font = testkit::InstalledFont(family), .points = 11}, 150);
    for (const auto& [printed, may_be] : kCases) {
      const testkit::GreyImage ink = font.Draw(printed, 3).ink;
      letter_.glyph = testkit::GlyphFromImage(Worn(ink, testkit::kSmeared, 1));
      EXPECT_EQ(MayBeTwoOnes(letter_), may_be) << family << printed[0] - U'0' << printed[1] - U'0';
    }
  }
}

// Their openings are too narrow for the few cells of a learnt glyph.
TEST_F(WornGlyphs, LearntDigitsGiveWayToOfferedLetters) {
  // A learnt 8 gives way even if the classifier saw it as well, whereas SettleWornLetter keeps
  // what both agree on. An 8 that wasn't learnt stays, and so does one that the glyph really
  // shows.
  const struct {
    char32_t printed;
    uint16_t sources;  // of the 8
    std::string text;
  } cases[] = {{U'S', kFromLearnt, "S"},
               {U'S', kFromLearnt | kFromClassifier, "S"},
               {U'S', kFromClassifier, "8"},
               {U'8', kFromLearnt, "8"}};
  for (const auto& [printed, sources, text] : cases) {
    LetterFreeGuesses(letter_);
    letter_.glyph = Typed(printed, "DejaVu Serif", 1);
    // The lead of 300 is less than the 600 that would settle it, so the network is asked. When it
    // sees an S, that gets 800 and the 8 falls to 640.
    GuessInsertCode(letter_, '8', 800, sources);
    GuessInsertCode(letter_, 'S', 500, kFromClassifier);
    SettleLearntDigit(letter_);
    EXPECT_EQ(letter_.Text(), text);
  }
}

TEST_F(WornGlyphs, LettersAreWeighedWhereTemplatesAreInDoubt) {
  // The s isn't among the candidates, so it must come in through the votes. An o at 600 is read
  // well enough to stay, although an e is printed. A '~' has no output in the letter network, so
  // that list isn't weighed at all.
  const struct {
    char32_t printed;
    int code, confidence;  // the best candidate of the templates
    int best;              // in the end
  } cases[] = {
      {U's', 'a', 300, 's'}, {U'e', 'o', 300, 'e'}, {U'e', 'o', 600, 'o'}, {U'e', '~', 300, '~'}};
  for (const auto& [printed, code, confidence, best] : cases) {
    SignatureCandidateList list;
    // The second candidate is an x, 20 behind the first, which must not win through the mixing.
    for (const int weaker : {0, 20}) {
      SignatureCandidate& candidate = list.candidates.emplace_back();
      candidate.code_word = static_cast<uint16_t>(weaker == 0 ? code : 'x');
      candidate.confidence = static_cast<uint16_t>(confidence - weaker);
    }
    letter_.glyph = Typed(printed, "DejaVu Serif", 1);
    WeighWornLetter(list, letter_);
    EXPECT_EQ(list.candidates.front().Code(), best);
    // The scaling cuts fractions off, so the best may end one lower than it began.
    EXPECT_NEAR(list.candidates.front().confidence, confidence, 1);
  }
}

TEST_F(WornGlyphs, InkRefutesWhatItShowsNothingOf) {
  // At 300 the o is below the limit of 400, so an offered reading stands. The e and c appear
  // twice: a c from the classifier is let through by the pair "ec" in MayBeWorn, while one from
  // kFromConfusables alone goes on to the votes and is refuted.
  const struct {
    char32_t printed;
    int first, other;
    bool is_refuted;
    int confidence = 600;
    uint16_t sources = kFromClassifier;  // of the other
  } cases[] = {{U'o', 'o', 'a', true},
               {U'a', 'o', 'a', false},
               {U'o', 'o', 'a', false, 300},                   // too worn to tell
               {U'r', 'r', 't', false},                        // its bar may have gone
               {U'e', 'e', 'c', false},                        // it may have gained one
               {U'e', 'e', 'c', true, 600, kFromConfusables},  // which no template saw
               {U'S', 'S', '5', false}};                       // a number has other ways to tell
  for (const auto& [printed, first, other, is_refuted, confidence, sources] : cases) {
    LetterFreeGuesses(letter_);
    letter_.glyph = Typed(printed, "DejaVu Serif", 1);
    GuessInsertCode(letter_, first, confidence, kFromClassifier);
    // 200 behind, so that guesses->next is the other reading.
    GuessInsertCode(letter_, other, confidence - 200, sources);
    // The x-height matters only for an l against an i, which isn't among the cases, so 0 will do.
    EXPECT_EQ(InkRefutes(*letter_.guesses->next, letter_, 0), is_refuted) << char(first);
  }
}

}  // namespace
}  // namespace dorvane
