#include "engine/words/measure/raised_print.h"

#include <gtest/gtest.h>

#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Its baseline and the height of its x are those of the names of goods.
TEST(RaisedPrint, OfAPriceIsToldBesideSmallPrint) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  testkit::MadeWord word = testkit::MadeWord::Of("$799");
  constexpr int kFoot = 100, kHanging = 120, kPence = 33;
  const int feet[] = {kFoot, kHanging, kPence, kPence};
  for (int i = 0; i < 4; ++i) word.letter(i).box.bottom = feet[i];
  word->box.bottom = kHanging;
  word.line().references = {.is_known = true, .baseline = kPence, .x_height = 25};
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(IsInRaisedPrint(*word, word.letter(i).box), feet[i] == kPence) << i;
  }
}

}  // namespace
}  // namespace dorvane
