#include "engine/words/measure/band_check.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

RefBand BandAt(int value, int play, int count) {
  return {.value = value,
          .lower_limit = value - play,
          .upper_limit = value + play,
          .tolerance = 4,
          .count = count};
}

// A mean line and a baseline that are 20 rows apart.
ReferenceBands BandsOfLine() {
  ReferenceBands bands;
  bands.x = BandAt(10, 1, 1);
  bands.base = BandAt(30, 1, 1);
  return bands;
}

// Between a mean line and a baseline that are 20 rows apart.
TEST(BandCheck, MarksAreKnownByTheirPlace) {
  ReferenceBands bands;
  bands.x.value = 10;
  bands.base.value = 30;
  bands.x.count = bands.base.count = 1;
  const struct {
    const char* mark;
    int32_t top, bottom;
    bool is_there;
  } kCases[] = {
      {"-", 19, 21, true},   //
      {"-", 10, 12, false},  //
      {"~", 17, 23, true},   // as high as a hyphen in many fonts
      {"~", 24, 30, false},  //
      {"=", 10, 22, true},   // as high as a small letter in many fonts
      {"=", 10, 30, false},  // a worn s
      {"=", 24, 34, false},  // below the middle
      {"'", 4, 14, true},    //
      {"'", 9, 16, false},   // the end of a serif
      {",", 9, 16, false},   //
  };
  for (const auto& [mark, top, bottom, is_there] : kCases) {
    testkit::MadeWord word({"- 900"});
    GuessSetText(*word.letter(0).guesses, mark);
    word.letter(0).box.top = top;
    word.letter(0).box.bottom = bottom;
    LetterPositionCheck(*word, bands, word.letter(0));
    EXPECT_EQ(word.Text(), is_there ? mark : "") << mark << ' ' << top << '-' << bottom;
  }
}

// "1711": the ends of a serif at the head and of one at the foot look like the dots of a colon.
TEST(BandCheck, SerifsAreNoColon) {
  const ReferenceBands bands = BandsOfLine();
  for (const auto& [size, is_there] : {std::pair(3, false), {5, true}}) {
    testkit::MadeWord word({": 700"});
    Letter& letter = word.letter(0);
    letter.box = {0, 10, size - 1, 30};
    letter.flags |= kCutRight;
    letter.glyph = ByteMap(size, letter.box.Height());
    for (int y = 0; y < size; ++y) {
      std::fill_n(letter.glyph.Row(y), size, uint8_t{1});
      std::fill_n(letter.glyph.Row(letter.glyph.height - 1 - y), size, uint8_t{1});
    }
    LetterPositionCheck(*word, bands, letter);
    EXPECT_EQ(word.Text(), is_there ? ":" : "") << size;
  }
}

// A sign of program text may stand at any height, and a semicolon be of larger type than its word.
TEST(BandCheck, ClearSignsStandAnywhere) {
  constexpr int kFloor = kLastBandFloor + 10;
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const ReferenceBands bands = BandsOfLine();
  const struct {
    const char* reading;
    int32_t top, bottom;
    bool is_there;
  } kCases[] = {
      {"~ 700", 0, 6, true},  {"^ 700", 14, 22, true}, {"* 700", 14, 26, true},
      {"; 700", 2, 36, true}, {"; 500", 2, 20, false}, {"- 700", 0, 3, false},
  };
  for (const auto& [reading, top, bottom, is_there] : kCases) {
    testkit::MadeWord word({reading});
    Letter& letter = word.letter(0);
    letter.box.top = top;
    letter.box.bottom = bottom;
    letter.piece_count = 2;
    LetterBandCheck(*word, letter, kFloor, bands, false, false);
    EXPECT_EQ(letter.guesses != nullptr, is_there) << reading;
  }
}

// As in many italics.
TEST(BandCheck, ThePoundOfAnAmountMayHangBelowTheLine) {
  constexpr int kFloor = kLastBandFloor + 10;
  const testkit::WordReader reader;
  reader.SelectEnglish();
  const ReferenceBands bands = BandsOfLine();
  for (const auto& [next, is_there] : {std::pair("4 900", true), {"x 900", false}}) {
    testkit::MadeWord word({"\xA3 200", next});
    Letter& pound = word.letter(0);
    pound.box.top = 2;
    pound.box.bottom = 42;
    LetterBandCheck(*word, pound, kFloor, bands, false, false);
    EXPECT_EQ(pound.guesses != nullptr, is_there) << next;
  }
}

// Beside old figures, lines are uncertain: "1907" has a 1 as low as an x. Nobody reads it again
// after the final run.
TEST(BandCheck, TheFinalRunLeavesNoLetterUnread) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  ReferenceBands bands = BandsOfLine();
  bands.cap = BandAt(0, 1, 1);
  const struct {
    const char* readings;
    int32_t top;
    int floor;
    const char* text;
  } kCases[] = {{"I 700 l 690", 12, kLastBandFloor, "I"},
                {"I 700 l 690", 12, kLastBandFloor + 10, "~"},
                {"I 700 1 690", 12, kLastBandFloor + 10, "1"},  // by itself
                {"I 700 ' 690", 25, kLastBandFloor, "'"},
                {"I 700 - 0", 12, kLastBandFloor, "I"}};  // no hyphen stands there
  for (const auto& [readings, top, floor, text] : kCases) {
    testkit::MadeWord word({readings});
    word.letter(0).box.top = top;
    word.letter(0).box.bottom = 30;
    Guess& last = *word.letter(0).guesses->next;
    if (last.confidence == 0) GuessSetText(last, {});
    LetterBandCheck(*word, word.letter(0), floor, bands, false, false);
    EXPECT_EQ(word.Text(), text) << readings;
  }
}

TEST(BandCheck, OnlyTheEOfTeXStandsLower) {
  constexpr int kFloor = 90;
  const testkit::WordReader reader;
  reader.SelectEnglish();
  ReferenceBands bands;
  bands.cap = BandAt(10, 2, 3);
  bands.x = BandAt(20, 2, 1);
  bands.base = BandAt(40, 2, 3);
  const struct {
    const char* letter;
    int32_t top, bottom;
    bool is_there;
  } kCases[] = {{"E 900", 10, 40, true},
                {"E 900", 17, 47, true},
                {"E 900", 10, 47, false},  // too high for one
                {"E 900", 25, 55, false},
                {"F 900", 17, 47, false}};
  for (const auto& [letter, top, bottom, is_there] : kCases) {
    testkit::MadeWord word({letter});
    word.letter(0).box.top = top;
    word.letter(0).box.bottom = bottom;
    LetterBandCheck(*word, word.letter(0), kFloor, bands, false, false);
    EXPECT_EQ(LetterTopConfidence(&word.letter(0)) == 900, is_there)
        << letter << ' ' << top << '-' << bottom;
  }
}

TEST(BandCheck, CapitalsMayRiseWithTheirAccents) {
  constexpr int kFloor = 90;
  const testkit::WordReader reader;
  reader.SelectEnglish();
  ReferenceBands bands = BandsOfLine();
  bands.cap = BandAt(2, 1, 1);
  testkit::MadeWord word({"\xDC 900 u 700", "\xDC 900 u 700"});
  for (int i = 0; i < 2; ++i) word.letter(i).box.top = -5, word.letter(i).box.bottom = 30;
  LetterPositionCheck(*word, bands, word.letter(0));
  EXPECT_EQ(word.letter(0).guesses->confidence, 900);
  LetterBandCheck(*word, word.letter(1), kFloor, bands, false, false);
  EXPECT_EQ(word.letter(1).guesses->confidence, 900);
}

TEST(BandCheck, AStemIsNoComma) {
  ReferenceBands bands;
  bands.x.value = 10;
  bands.base.value = 30;
  bands.x.count = bands.base.count = 1;
  for (const auto& [top, text] : {std::pair(11, "c"), std::pair(26, ",")}) {
    testkit::MadeWord word({", 700 c 300"});
    word.letter(0).box.top = top;
    LetterPositionCheck(*word, bands, word.letter(0));
    EXPECT_EQ(word.Text(), text);
  }
}

}  // namespace
}  // namespace dorvane
