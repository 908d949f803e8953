/*
 * Builds words from given readings, sets by hand the flags, marks and classes that the passes of a
 * run would leave, and checks what the last steps make of them. WordPassDone is tested both for
 * its answer and for what it changes in the word: flags, suspect letters and fives read as s.
 * FeedWordEstimates is judged by the learnt mark on single letters. Most tests first complete the
 * word with FinishPasses and then spoil one thing, so that a refusal has one cause.
 */
#include "engine/words/run/word_completion.h"

#include <gtest/gtest.h>

#include "engine/words/measure/text_extent.h"
#include "engine/words/records/word_runs.h"
#include "engine/words/run/word_stages.h"
#include "engine/words/verify/word_verification.h"
#include "testkit/made_word.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::MadeWord;
using Readings = std::vector<std::string>;

class WordCompletion : public testing::Test {
 protected:
  void SetUp() override {
    SetRecognitionResolution(300, 300);
    reader_.SelectEnglish();
  }

  // Verified and through all passes.
  static void FinishPasses(MadeWord& word) {
    // Adds to the flags that the word has, so a test must make its own changes after this call.
    word->flags |= kAllDone;
    word->font_id = 2;
    if (word.line().estimate == nullptr) word.line().estimate = EstimateCreate();
  }

  // The first test clears these flags one by one from its own list, so a flag added here must be
  // added there too.
  static constexpr uint32_t kAllDone = kPassesDone | kWordVerified | kPunctuationDone |
                                       kFontPassDone | kLetterPassDone | kMatchedLexicon;
  testkit::WordReader reader_;
};

TEST_F(WordCompletion, AWordIsDoneWhenEveryPassIs) {
  MadeWord word = MadeWord::Of("house");
  FinishPasses(word);
  EXPECT_TRUE(WordPassDone(word.get(), kFirstRun));
  for (const uint32_t flag : {kPassesDone, kWordVerified, kPunctuationDone, kFontPassDone,
                              kLetterPassDone, kMatchedLexicon}) {
    // Assigned afresh, so the flag cleared in the round before is set again, along with whatever
    // WordPassDone changed.
    word->flags = kAllDone & ~flag;
    EXPECT_FALSE(WordPassDone(word.get(), kFirstRun)) << flag;
  }
  word->flags = kAllDone;
  // The line's pointer is null before the estimate is freed, so nothing can reach it afterwards.
  EstimateFree(std::exchange(word.line().estimate, nullptr));
  EXPECT_FALSE(WordPassDone(word.get(), kFirstRun)) << "nothing is known of the line";
}

TEST_F(WordCompletion, AWordWaitsForWhatComesNext) {
  // The "house" without flags is the control: it is done, so in the other two rows the added flag
  // alone holds the word back.
  const struct {
    const char* text;
    RunMode mode;
    uint32_t flags;
    bool is_done;
  } kCases[] = {
      {"hou-", kFirstRun, 0, false},  // the next line may end it
      {"hou-", kLaterRun, 0, false}, {"house", kLaterRun, kCommaRefused, false},
      {"house", kLaterRun, 0, true}, {"house", kLaterRun, kVerdictOpen, false},
  };
  for (const auto& [text, mode, flags, is_done] : kCases) {
    MadeWord word = MadeWord::Of(text);
    FinishPasses(word);
    word->flags |= flags;
    EXPECT_EQ(WordPassDone(word.get(), mode), is_done) << text << flags;
    if (flags != 0) {
      // A refused comma must cost the word its match and open the verdict. A verdict that was open
      // already leaves the match as it was.
      EXPECT_EQ(word->flags & (kMatchedLexicon | kVerdictOpen),
                flags == kCommaRefused ? kVerdictOpen : kMatchedLexicon | kVerdictOpen);
    }
  }
}

// Both parts of a hyphenated word have only one run left, however many they had.
TEST_F(WordCompletion, TheLastRunFinishesAWord) {
  // The outcome must be the same for both counts, since the state alone marks the last run.
  for (const uint8_t runs : {0, 9}) {
    MadeWord word({"q 300 z 290", "k 300 h 290", "x 200"});  // such a word would go on waiting
    word->flags |= kSkipRecognition;
    word->marks |= int{kBlobLetterSize} | kNearLargeBlobs;
    word->state = kLastRun;
    word->pass_count = runs;
    EXPECT_EQ(RunWordStages(word.get(), kLaterRun), WordRun::kFinished) << int{runs};
  }
}

TEST_F(WordCompletion, DoubtfulLettersAreMarked) {
  // The values lie on both sides of a bound: behind 800, a second reading of 599 leaves the letter
  // clear and 600 makes it doubtful. A reading without a rival is doubtful at 599 but not at 600,
  // and a letter without readings is doubtful.
  const struct {
    const char* readings;
    RunMode mode;
    bool is_doubtful;
  } kCases[] = {
      {"a 800 o 599", kFirstRun, false},
      {"a 800 o 600", kFirstRun, true},
      {"a 599", kFirstRun, true},
      {"a 600", kFirstRun, false},
      {"", kFirstRun, true},
      {"~ 900", kFirstRun, false},
      {"~ 900", kFinalRun, true},  // too large for noise
  };
  for (const auto& [readings, mode, is_doubtful] : kCases) {
    MadeWord word({"b 900", readings, "t 900"});
    // The answer is ignored: letters must be marked even in a word whose passes aren't finished.
    WordPassDone(word.get(), mode);
    EXPECT_EQ(word.letter(1).HasFlags(kSuspect), is_doubtful) << readings;
  }
}

// The reading that a look-alike of a known s has brought in is no proof, unless the letter itself
// looks like a five.
TEST_F(WordCompletion, FivesFromTemplatesAreTakenBack) {
  MadeWord word({"5 900 s 800", "o 900"});
  FinishPasses(word);
  word.letter(0).guesses->marks |= kFiveOfGenerator;
  word.letter(0).guesses->sources = kFromLearnt;
  EXPECT_FALSE(WordPassDone(word.get(), kLaterRun));
  EXPECT_EQ(word.Text(), "so");
  EXPECT_TRUE(word.letter(0).HasFlags(kSkipTemplates));
  // Without these two flags the word counts as unfinished, though FinishPasses had set them.
  EXPECT_EQ(word->flags & (kPassesDone | kMatchedLexicon), 0);

  // This five has the same mark, but its source is left as made and a digit stands before it, so
  // it stays.
  MadeWord number({"3 900", "5 900 s 800"});
  FinishPasses(number);
  number.letter(1).guesses->marks |= kFiveOfGenerator;
  WordPassDone(number.get(), kLaterRun);
  EXPECT_EQ(number.Text(), "35");
}

TEST_F(WordCompletion, WordsTeachOnce) {
  const struct {
    const char* text;
    uint32_t flags;
    int32_t word_class;
    bool teaches;
  } kCases[] = {
      {"I", kFirstRun, 0, true},         {"Il1", kFirstRun, 0, false},
      {"Ill.", kFirstRun, 0, false},     {"Ilk", kFirstRun, 0, true},
      {"on", kTeachesNothing, 0, false}, {"on", kFirstRun, 0x200000, false},
  };
  for (const auto& [text, flags, word_class, teaches] : kCases) {
    MadeWord word = MadeWord::Of(text);
    word->flags = flags;
    word->verification_class = word_class;
    // This feed comes first because the other may set the mark, which would then fail the check in
    // between.
    FeedWordEstimates(*word, WordFeed::kEstimateOnly);
    EXPECT_FALSE(word.letter(0).guesses->marks & kGuessLearnt);
    FeedWordEstimates(*word, WordFeed::kLexicon);
    EXPECT_EQ((word.letter(0).guesses->marks & kGuessLearnt) != 0, teaches) << text;
  }
}

// Otherwise one wrong word would turn all letters of the page that look the same.
TEST_F(WordCompletion, LettersReadAgainstTheirLookTeachNothing) {
  for (const auto& [readings, teaches] :
       {std::pair("n 900 u 600", false), std::pair("n 900 u 750", true)}) {
    MadeWord word({"h 900", "o 900", readings, "s 900", "e 900"});
    VerifyWord(word.get(), kLaterRun);
    // The u must have won over the better reading n, or the checks below would show nothing.
    ASSERT_EQ(word.Text(), "house");
    FeedWordEstimates(*word, WordFeed::kLexicon);
    // The o teaches in both rounds, so the refusal concerns the one letter and not its word.
    EXPECT_TRUE(word.letter(1).guesses->marks & kGuessLearnt);
    EXPECT_EQ((word.letter(2).guesses->marks & kGuessLearnt) != 0, teaches) << readings;
  }
}

TEST_F(WordCompletion, CharactersOfATextShareTheirExtent) {
  // The lowest bottom and the highest top win: in "gab" the g gives the descender and the b the
  // capital line.
  const struct {
    const char* text;
    int bottom, top;
  } kCases[] = {
      {"", kBottomAboveBaseline, kTopNotAboveXLine}, {"a", kBottomAtBaseline, kTopAtXLine},
      {"ab", kBottomAtBaseline, kTopAtCapitalLine},  {"gab", kBottomAtDescender, kTopAtCapitalLine},
      {"ag", kBottomAtDescender, kTopAtXLine},
  };
  for (const auto& [text, bottom, top] : kCases) {
    // The function named High gives the bottom and the one named Low the top.
    EXPECT_EQ(StringAttrClassHigh(text), bottom) << text;
    EXPECT_EQ(StringAttrClassLow(text), top) << text;
  }
}

}  // namespace
}  // namespace dorvane
