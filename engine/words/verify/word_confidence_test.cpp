/*
 * Rescores made words as lines and checks two rules for figures: how a number vouches for its
 * ones, and how faint ink limits a figure's confidence.
 */
#include "engine/words/verify/word_confidence.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/classify/letter.h"
#include "engine/classify/networks.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// What the first letter is worth in the end.
int ConfidenceOfFirst(const char* text, uint16_t marks) {
  testkit::MadeWord word = testkit::MadeWord::Of(text);
  Guess& first = *word->letters->guesses;
  first.marks |= marks;
  LineConfidenceRescore(word.line());
  return first.confidence;
}

TEST(WordConfidence, ANumberTellsItsOnes) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // Without a network the confidences would come back unchanged, and the marks would make no
  // difference.
  ASSERT_NE(NnConfidenceNet(false), nullptr);
  EXPECT_EQ(ConfidenceOfFirst("1974", kNamedByStroke), ConfidenceOfFirst("1974", 0));
  // The capital Q makes it a code, so the mark reaches the network and lowers the result.
  EXPECT_LT(ConfidenceOfFirst("1Q74", kNamedByStroke), ConfidenceOfFirst("1Q74", 0));
}

TEST(WordConfidence, AFigureThatItsInkHardlyShowsIsDoubtful) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  // 150 is just within the limit for hardly shown figures, so the result is held to 600 at most.
  for (const auto& [readings, is_sure] : {std::pair("0 600", true), {"0 150", false}}) {
    testkit::MadeWord word({"3 900", readings, "5 900"});
    LineConfidenceRescore(word.line());
    EXPECT_EQ(word.letter(1).guesses->confidence > 600, is_sure) << readings;
  }
}

}  // namespace
}  // namespace dorvane
