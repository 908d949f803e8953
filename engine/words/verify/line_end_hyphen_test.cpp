/*
 * Checks pairs of words across a line's end: whether they count as cut, and what joining them does
 * to the hyphen and to the verdicts. Each case links two made lines, asks IsCutByLineEnd for both
 * halves, joins them, then compares text, lexicon flag and signature.
 */
#include "engine/words/verify/line_end_hyphen.h"

#include <gtest/gtest.h>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/verify/hyphen_join.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;

// The last word of a line and the first one of the next.
TEST(LineEndHyphen, HalvesThatAreOneWordGetItsVerdict) {
  const testkit::WordReader reader;
  reader.SelectEnglish();
  SetRecognitionResolution(300, 300);
  // The two flags are independent. A long dash isn't in the hyphen class, so is_cut is false, yet
  // joining accepts it when it is read first. "recog-" with "zqxjk" is the reverse: it looks cut,
  // but no word comes of it and the plain hyphen must be back.
  const struct {
    const char* upper;
    const char* lower;
    const char* upper_text;
    bool is_cut;
    bool is_one;
  } cases[] = {
      {"recog-", "nition", "recog\xAD", true, true},
      {"recog\x97", "nition", "recog\xAD", false, true},  // a hyphen as long as a dash
      {"recog-", "zqxjk", "recog-", true, false},
      {"recog", "nition", "recog", false, false},
      {"-", "nition", "-", true, false},  // a dash alone
  };
  for (const auto& c : cases) {
    MadeWord upper = MadeWord::Of(c.upper), lower = MadeWord::Of(c.lower);
    // Both links are needed, as each half finds the other through its own line.
    upper.line().next = &lower.line();
    lower.line().previous = &upper.line();
    EXPECT_EQ(IsCutByLineEnd(*upper), c.is_cut) << c.upper;
    EXPECT_EQ(IsCutByLineEnd(*lower), c.is_cut) << c.upper;
    HyphenJoinLines(*lower, kFirstRun);
    EXPECT_EQ(upper.Text(), c.upper_text);
    for (const WordChunk* half : {upper.get(), lower.get()}) {
      EXPECT_EQ((half->flags & kMatchedLexicon) != 0, c.is_one) << c.upper << ' ' << c.lower;
    }
    EXPECT_EQ(upper->verification_signature, lower->verification_signature);
    // Both words end with this pass, so neither line may still point to the other.
    upper.line().next = lower.line().previous = nullptr;
  }
}

}  // namespace
}  // namespace dorvane
