#include "engine/classify/figure_style.h"

#include <gtest/gtest.h>

#include "engine/classify/character_codes.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

constexpr int kThird = testkit::MadeWord::kLetterHeight / 3;

void NoteLining(std::string_view digits) {
  testkit::MadeWord word = testkit::MadeWord::Of(digits);
  NoteFigureStyle(*word);
}

// Each digit with its ascender or descender.
void NoteOldStyle(std::string_view digits) {
  testkit::MadeWord word = testkit::MadeWord::Of(digits);
  for (Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
    const int extent = OldStyleExtent(letter->guesses->FirstCode());
    if ((extent & kTopAtCapitalLine) != 0) letter->box.top -= kThird;
    if ((extent & kBottomAtDescender) != 0) letter->box.bottom += kThird;
  }
  NoteFigureStyle(*word);
}

TEST(FigureStyle, IsThatOfMostNumbers) {
  const testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const auto three_hangs = [] { return CharExtentTest('3', kBottomAtDescender); };
  NoteLining("38");
  NoteOldStyle("2022");
  EXPECT_FALSE(three_hangs()) << "they stand level in either style";
  NoteOldStyle("1834");
  EXPECT_TRUE(three_hangs());
  EXPECT_TRUE(CharExtentTest('0', kTopAtXLine));
  EXPECT_TRUE(CharExtentTest('8', kTopAtCapitalLine));
  EXPECT_FALSE(CharExtentTest('b', kTopAtXLine)) << "letters stay where they are";
  NoteLining("1834,567");
  EXPECT_FALSE(three_hangs());
  NoteOldStyle("1834567890");
  FigureStyleReset();
  EXPECT_FALSE(three_hangs());
}

}  // namespace
}  // namespace dorvane
