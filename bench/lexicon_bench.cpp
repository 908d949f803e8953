// Looking words up: a lexicon of 100,000 words against a hash table of them, and the walk over
// words with three readings a letter.
#include <benchmark/benchmark.h>

#include <deque>
#include <random>
#include <string>
#include <unordered_set>
#include <vector>

#include "engine/classify/lexicon_walk.h"
#include "testkit/lexicon_writer.h"

namespace dorvane {
namespace {

// Compares lookups in a loaded lexicon with lookups in a std::unordered_set built from the same
// words, and also times loading the lexicon and walking it with uncertain letters. The word list
// is made once from a fixed seed, and the lexicon is written from it once, so runs and benchmarks
// work on the same words. Set-up stays outside the timed loops.
const std::vector<std::string>& Words() {
  static const std::vector<std::string> words = [] {
    std::mt19937 random(1);
    std::vector<std::string> made(100000);
    for (std::string& word : made) {
      // Two to four syllables, each with a closing consonant one time in three, give words of 4 to
      // 12 letters. Duplicates are kept in the list; the hash table holds one of each.
      for (unsigned syllables = 2 + random() % 3; syllables > 0; --syllables) {
        word += "bcdfghklmnprstvw"[random() % 16];
        word += "aeiou"[random() % 5];
        if (random() % 3 == 0) word += "lnrst"[random() % 5];
      }
    }
    return made;
  }();
  return words;
}

const std::string& Record() {
  static const std::string record = testkit::SmallLexicon(Words());
  return record;
}

Lexicon Load() {
  testkit::DataStream stream(Record());
  return *LexiconLoad(stream);
}

void LexiconLoading(benchmark::State& state) {
  // Makes the words and the record before timing, or the first pass would pay for both.
  Record();
  for (auto _ : state) benchmark::DoNotOptimize(Load());
}
BENCHMARK(LexiconLoading)->Unit(benchmark::kMicrosecond);

void LexiconFinding(benchmark::State& state) {
  const Lexicon lexicon = Load();
  size_t i = 0;
  for (auto _ : state) benchmark::DoNotOptimize(LexiconFind(lexicon, Words()[i++ % 100000]));
}
BENCHMARK(LexiconFinding);

void HashTableFinding(benchmark::State& state) {
  const std::unordered_set<std::string> table(Words().begin(), Words().end());
  size_t i = 0;
  for (auto _ : state) benchmark::DoNotOptimize(table.contains(Words()[i++ % 100000]));
}
BENCHMARK(HashTableFinding);

// Letters whose best readings are wrong here and there, as those of a worn page.
struct UncertainWord {
  UncertainWord(const std::string& text, std::mt19937& random) {
    for (const char character : text) {
      Letter& letter = letters.emplace_back();
      if (letters.size() > 1) letters[letters.size() - 2].next = &letter;
      const size_t right = random() % 4 == 0 ? 1 : 0;
      // Runs from i = 2 down to 0 and puts each guess at the front, so the list ends up best
      // first, with confidences 900, 810 and 720. The true letter is first three times in four, or
      // else second.
      for (size_t i = 3; i-- > 0;) {
        Guess& guess = guesses.emplace_back();
        const char other = static_cast<char>('a' + random() % 26);
        GuessSetText(guess, std::string(1, i == right ? character : other));
        guess.confidence = static_cast<uint16_t>(900 - 90 * i);
        guess.marks = kLexiconMayTry;
        guess.next = letter.guesses;
        letter.guesses = &guess;
      }
    }
  }
  // Letters and guesses are linked by address. Appending to a deque leaves its elements in place;
  // a growing vector would move them and break the links.
  std::deque<Letter> letters;
  std::deque<Guess> guesses;
};

void LexiconWalking(benchmark::State& state) {
  const Lexicon lexicon = Load();
  std::mt19937 random(2);
  std::deque<UncertainWord> words;
  // The highest index is 999 * 97 = 96,903, within the 100,000 words.
  for (size_t i = 0; i < 1000; ++i) words.emplace_back(Words()[i * 97], random);
  Guess wildcard;
  const auto keep_cheapest = [](VerifyCandidate& reading, VerifyCandidate& kept) {
    if (reading.cost < kept.cost) kept = reading;
    return false;
  };
  const LexiconSearch search{lexicon, *LexiconCursorAtClass(lexicon, 0), keep_cheapest, wildcard};
  size_t i = 0;
  for (auto _ : state) {
    // Made anew on each pass, so that none starts from the cost an earlier one left.
    VerifyCandidate candidate;
    candidate.cost = 10000;
    benchmark::DoNotOptimize(LexiconWalkRun(words[i++ % 1000].letters[0], search, candidate));
  }
}
BENCHMARK(LexiconWalking);

}  // namespace
}  // namespace dorvane
