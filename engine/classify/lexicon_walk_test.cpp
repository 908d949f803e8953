/*
 * Runs the lexicon walk over hand-made letters and small lexicons built in memory, and compares
 * the reading it keeps with the expected one. A test calls Load, fills a Word and hands it to Run,
 * which gives back the text of the reading or "-" and leaves the details in candidate_. Run reads
 * the lexicon without checking for it, so Load has to come first. The judges are plain functions
 * without a context, which is why the number of judged readings is a global.
 */
#include "engine/classify/lexicon_walk.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <random>
#include <string>
#include <vector>

#include "engine/runtime/status.h"
#include "testkit/lexicon_writer.h"

namespace dorvane {
namespace {

// Letters with readings like "a900 b750", best first.
class Word {
 public:
  // Chains the guesses in the order given, which has to be best first, since the walk measures
  // cost against a letter's best guess. The letter before is linked to the new one as soon as that
  // exists.
  void Add(const std::vector<std::pair<std::string, int>>& readings) {
    Letter& letter = letters_.emplace_back();
    if (letters_.size() > 1) letters_[letters_.size() - 2].next = &letter;
    Guess** link = &letter.guesses;
    for (const auto& [text, confidence] : readings) {
      Guess& guess = guesses_.emplace_back();
      GuessSetText(guess, text);
      guess.confidence = static_cast<uint16_t>(confidence);
      // Without this mark the walk leaves a reading alone; clearing the marks is how a test below
      // makes a letter unreadable.
      guess.marks = kLexiconMayTry;
      *link = &guess;
      link = &guess.next;
    }
  }
  Letter& operator[](size_t i) { return letters_[i]; }

 private:
  // Deques, because letters and guesses point to each other: growth at the end leaves earlier
  // elements in place, where a vector would move them.
  std::deque<Letter> letters_;
  std::deque<Guess> guesses_;
};

// The depth is the index of the last letter, so it is included; at -1 the text is empty.
std::string TextOf(const VerifyCandidate& candidate) {
  std::string text;
  for (int i = 0; i <= candidate.depth; ++i) text += candidate.guesses[size_t(i)]->Text();
  return text;
}

// Only KeepCheapest counts here, and nothing resets it between runs, so a test sets it to 0 before
// the run that it measures.
int g_judged = 0;

bool KeepCheapest(VerifyCandidate& reading, VerifyCandidate& kept) {
  ++g_judged;
  // At equal cost the reading found first stays. The first one is kept only because Run starts
  // with a cost above that of any reading here.
  if (reading.cost < kept.cost) kept = reading;
  return false;
}
bool KeepFirst(VerifyCandidate& reading, VerifyCandidate& kept) {
  kept = reading;
  return true;
}
// As the words' own judge: the class of an added word is kept apart.
bool KeepAddedWord(VerifyCandidate& reading, VerifyCandidate& kept) {
  kept = reading;
  // Unsigned arithmetic turns a class of -4 into 4 and can't overflow. With word_class at 0, the
  // walk has to report a find by other means than that field.
  kept.negated_class = 0 - static_cast<uint32_t>(reading.word_class);
  kept.word_class = 0;
  return false;
}

class LexiconWalk : public testing::Test {
 protected:
  void SetUp() override { StatusSet(StatusWord::kLexiconsLoaded, 1); }
  void TearDown() override { StatusInit(); }

  void Load(const std::vector<std::string>& words) {
    const std::string record = testkit::SmallLexicon(words, true);
    testkit::DataStream stream(record);
    lexicon_ = LexiconLoad(stream);
    ASSERT_TRUE(lexicon_);
  }
  // What is found, or "-".
  std::string Run(Word& word, decltype(&KeepFirst) judge = KeepCheapest, bool is_strict = false) {
    candidate_ = {};
    // Must lie above every real cost: the walk drops readings dearer than the kept one, so a start
    // at 0 would leave only those that give up nothing.
    candidate_.cost = 10001;
    candidate_.length = 4;
    candidate_.user_classes = user_classes_;
    const LexiconSearch search{*lexicon_, *LexiconCursorAtClass(*lexicon_, 0), judge, wildcard_,
                               is_strict};
    return LexiconWalkRun(word[0], search, candidate_) ? TextOf(candidate_) : "-";
  }

  std::optional<Lexicon> lexicon_;
  VerifyCandidate candidate_;
  uint32_t user_classes_ = 0;
  // A member, not a local of Run, as candidate_.guesses may still point to it when a test looks at
  // the result. The walk also writes its confidence.
  Guess wildcard_ = [] {
    Guess guess;
    GuessSetText(guess, "\x01");
    return guess;
  }();
};

// Against trying every combination of readings.
TEST_F(LexiconWalk, FindsTheCheapestReading) {
  // The fixed seed and the plain remainder give the same words with every standard library; the
  // results of its distributions may differ.
  std::mt19937 random(3);
  const auto pick = [&random](int count) { return static_cast<int>(random() % unsigned(count)); };
  const auto text = [&pick](int length) {
    std::string letters;
    while (length-- > 0) letters += static_cast<char>('a' + pick(4));
    return letters;
  };
  int found = 0;
  for (int run = 0; run < 300; ++run) {
    std::vector<std::string> words;
    for (int i = 0; i < 40; ++i) words.push_back(text(2 + pick(5)));
    Load(words);
    Word word;
    // Every combination so far with its cost. Four letters with up to three readings each make at
    // most 81.
    std::vector<std::pair<std::string, int>> paths = {{"", 0}};
    for (int i = 0; i < 4; ++i) {
      std::vector<std::pair<std::string, int>> readings;
      int confidence = 1000;
      // One to three readings, each at most 199 below the one before, so they stay best first. One
      // in six has two letters, as pick(6) / 5 is 1 only for 5; the braces fix the order of the
      // two random calls.
      for (int n = 1 + pick(3); n > 0; --n)
        readings.push_back({text(1 + pick(6) / 5), confidence -= pick(200)});
      word.Add(readings);
      std::vector<std::pair<std::string, int>> longer;
      for (const auto& [path, cost] : paths) {
        for (const auto& [reading, value] : readings) {
          // The cost as the walk counts it: after a best reading of 950, one of 800 adds 150.
          longer.push_back({path + reading, cost + readings[0].second - value});
        }
      }
      paths = std::move(longer);
    }
    int best = 10001;
    for (const auto& [path, cost] : paths) {
      const bool is_word = std::find(words.begin(), words.end(), path) != words.end();
      if (is_word) best = std::min(best, cost);
    }
    const std::string reading = Run(word);
    ASSERT_EQ(reading != "-", best < 10001);
    if (reading == "-") continue;
    ++found;
    // Several words may share the lowest cost, so the cost is compared and the text need only be a
    // word of the list.
    ASSERT_EQ(static_cast<int>(candidate_.cost), best);
    ASSERT_NE(std::find(words.begin(), words.end(), reading), words.end());
  }
  // Keeps the test from passing when hardly any run has a word to find.
  EXPECT_GT(found, 30);
}

TEST_F(LexiconWalk, PassesOverWhatIsNoLetterOfTheWord) {
  Load({"cat"});
  Word word;
  word.Add({{"\x01", 900}});
  word.Add({{"c", 900}});
  word.Add({{"a\xADt", 900}});
  word.Add({{"x", 800}, {"t", 700}});  // the reading before covers it
  word.Add({{"*", 500}});
  word[2].guesses->sources = kFromVerification;
  word[4].guesses->marks |= kRaisedReading;
  // The literal is split after \x01 because the escape would otherwise swallow the hex digits c
  // and a.
  EXPECT_EQ(Run(word),
            "\x01"
            "ca\xADt\x01*");
  EXPECT_EQ(candidate_.guesses[3], &wildcard_);
  // The wildcard takes over the best confidence of the letter it stands for, so that letter costs
  // nothing.
  EXPECT_EQ(wildcard_.confidence, 800);
  word[4].guesses->marks = 0;
  EXPECT_EQ(Run(word), "-") << "a reading that is not marked for the walk";
}

TEST_F(LexiconWalk, EndsEarly) {
  Load({"aaaa", "abbb", "bbbb"});
  Word word;
  // Each b gives up 210, so "aaaa" costs 0 and "bbbb" 840. The strict walk at the end refuses that
  // gap of 210 in a single letter.
  for (int i = 0; i < 4; ++i) word.Add({{"a", 900}, {"b", 690}});
  EXPECT_EQ(Run(word, KeepFirst), "aaaa");
  g_judged = 0;
  EXPECT_EQ(Run(word), "aaaa");
  EXPECT_EQ(g_judged, 1) << "the others cost more from their second letter on";

  Load({"bbbb"});
  EXPECT_EQ(Run(word), "bbbb");
  EXPECT_EQ(Run(word, KeepCheapest, true), "-") << "too far behind the first guess";
}

TEST_F(LexiconWalk, WithoutLexiconsOnlyTheZonesOwnUserWordsCount) {
  Load({"aaaa"});
  ASSERT_EQ(LexiconInsertWord(*lexicon_, "bbbb", 4), 0);
  StatusSet(StatusWord::kLexiconsLoaded, 0);
  Word word;
  // Equal confidences keep cost out of it: whether a word is found depends on its origin and class
  // alone. The added word has class 4, which 6 contains as a bit and 2 doesn't.
  for (int i = 0; i < 4; ++i) word.Add({{"a", 900}, {"b", 900}});
  user_classes_ = 2;
  EXPECT_EQ(Run(word), "-");
  user_classes_ = 6;
  EXPECT_EQ(Run(word), "bbbb");
}

TEST_F(LexiconWalk, FindsAddedWordsBehindTheFirstReading) {
  Load({"aaaa"});
  ASSERT_EQ(LexiconInsertWord(*lexicon_, "la", 1), 0);
  Word word;
  // "Ia" is no word, so the walk has to come back for the l, which costs 60, and accept a word
  // that the loaded list lacks.
  word.Add({{"I", 900}, {"l", 840}});
  word.Add({{"a", 900}});
  user_classes_ = 1;
  EXPECT_EQ(Run(word, KeepAddedWord), "la");
}

}  // namespace
}  // namespace dorvane
