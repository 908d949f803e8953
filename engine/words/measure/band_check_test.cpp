#include "engine/words/measure/band_check.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"

namespace dorvane {
namespace {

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
