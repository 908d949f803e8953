#include "engine/words/cut/known_row.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <optional>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/classify/character_set.h"
#include "engine/classify/letter_candidates.h"
#include "engine/classify/lexicon_registry.h"
#include "engine/classify/lexicon_walk.h"
#include "engine/classify/worn_glyph.h"
#include "engine/words/cut/reseg_path_table.h"
#include "engine/words/verify/print_clarity.h"

namespace dorvane {
namespace {

// A piece as one of its readings. It costs what it's worth less than the least average, so that
// rows which are worth more cost less than nothing.
struct Step {
  ResegChunk* chunk;
  const Guess* reading;
  int64_t cost;
};
using Steps = EngineVector<Step>;

// Where a lexicon is when it has followed the word up to some cut.
struct Beginning {
  const Lexicon* lexicon;
  LexiconCursor cursor;
};

// Whether the letter reads so, as a capital or as a small one.
bool Reads(const Letter& letter, const Guess& other) {
  const char other_case = static_cast<char>(CharAltCode(other.FirstCode()));
  return LetterFindGuess(letter, other.Text()) != nullptr ||
         LetterFindGuess(letter, {&other_case, 1}) != nullptr;
}

// Takes a letter's readings away and gives them back, whatever it has got meanwhile.
class WithoutReadings {
 public:
  explicit WithoutReadings(Letter& letter)
      : letter_(letter), own_(std::exchange(letter.guesses, nullptr)) {}
  ~WithoutReadings() {
    LetterFreeGuesses(letter_);
    letter_.guesses = own_;
  }
  WithoutReadings(const WithoutReadings&) = delete;
  WithoutReadings& operator=(const WithoutReadings&) = delete;

 private:
  Letter& letter_;
  Guess* own_;
};

// What the pieces may be, too, though they look more like other letters. The thin strokes of an r
// or a t are soon worn away, and the classifiers don't offer what is far behind.
class FurtherReadings {
 public:
  FurtherReadings() {
    const CharacterSet* set = CurrentCharacterSet();
    if (set == nullptr) return;
    for (const char character : set->letters_by_frequency) {
      if (character == 0) continue;
      alphabet_.push_back(static_cast<uint8_t>(character));
      alphabet_.push_back(CharAltCode(static_cast<uint8_t>(character)));
    }
  }
  ~FurtherReadings() { LetterFreeGuesses(holder_); }
  FurtherReadings(const FurtherReadings&) = delete;
  FurtherReadings& operator=(const FurtherReadings&) = delete;

  // They live as long as this.
  const EngineVector<Guess*>& Of(const ResegChunk& chunk, const WordChunk& word) {
    if (known_.size() <= chunk.number) known_.resize(chunk.number + 1);
    std::optional<EngineVector<Guess*>>& known = known_[chunk.number];
    if (!known) known = Find(*chunk.letter, word);
    return *known;
  }

 private:
  EngineVector<Guess*> Find(Letter& letter, const WordChunk& word) {
    constexpr int kFair = 500, kLeastPercent = 45;
    EngineVector<Guess*> likely;
    if (!letter.HasInk() || letter.guesses->confidence >= kFair ||
        letter.HasFlags(kCutLeft | kCutRight)) {
      return likely;
    }
    Guess* others = nullptr;
    {
      const WithoutReadings without(letter);
      ChooseBlobCandidatesFor(letter, word, static_cast<int>(alphabet_.size()), alphabet_);
      others = std::exchange(letter.guesses, nullptr);
    }
    while (others != nullptr) {
      Guess* other = std::exchange(others, others->next);
      other->next = std::exchange(holder_.guesses, other);
      if (100 * other->confidence >= kLeastPercent * letter.guesses->confidence &&
          !Reads(letter, *other)) {
        likely.push_back(other);
      }
    }
    return likely;
  }

  EngineVector<int> alphabet_;
  Letter holder_;
  EngineVector<std::optional<EngineVector<Guess*>>> known_;  // by the chunk's number
};

bool HasOnlyLetters(const Guess& reading) {
  return std::ranges::all_of(reading.Text(), [](char character) {
    return CharClassTest(static_cast<uint8_t>(character), kLetterClass);
  });
}

// The letters of a word so far: "word", "Word" and "WORD" are usual, "KurtIs" and "WIVe" aren't.
enum class Case { kNone, kOneCapital, kCapitals, kSmall };

// False when the word becomes unusual.
bool AddToCase(int code, Case& letters) {
  if (CharIsOfBothCases(code)) return true;
  if (CharClassTest(code, kSmallLetter)) {
    if (letters == Case::kCapitals) return false;
    letters = Case::kSmall;
  } else if (CharClassTest(code, kCapital)) {
    if (letters == Case::kSmall) return false;
    letters = letters == Case::kNone ? Case::kOneCapital : Case::kCapitals;
  }
  return true;
}

class RowSearch {
 public:
  RowSearch(const ResegContext& context, const EngineVector<ResegChunk*>& best, int least_average,
            bool may_be_name)
      : context_(context),
        best_chunks_(best),
        least_average_(least_average),
        may_be_name_(may_be_name),
        beginnings_(context.cuts.size()),
        steps_(context.cuts.size()),
        rest_(context.cuts.size(), kNoWay) {}

  ReadRow Run(const ZoneLexicons& zone, IpFunctionRef<void(int)> read_from) {
    for (const Lexicon* lexicon : zone.lexicons) {
      const std::optional<LexiconCursor> start = LexiconCursorAtClass(*lexicon, 0);
      if (start) beginnings_[0].push_back({lexicon, *start});
    }
    for (int cut = 0; cut < context_.LastCut(); ++cut) {
      if (!IsReached(cut)) continue;
      read_from(cut);
      GoOnFrom(cut);
      if (beginnings_left_ < 0) return {};
    }
    if (!IsReached(context_.LastCut())) return {};
    rest_.back() = 0;
    for (int cut = context_.LastCut() - 1; cut >= 0; --cut) {
      if (IsReached(cut)) AddSteps(cut);
    }
    for (const auto& [lexicon, start] : beginnings_[0]) Walk(*lexicon, start, 0, 0, Case::kNone);
    ReadRow row;
    for (auto step = best_.rbegin(); step != best_.rend(); ++step) {
      row.chunks.push_back((*step)->chunk);
      row.readings.emplace_back((*step)->reading->Text());
    }
    return row;
  }

 private:
  static constexpr int64_t kNoWay = std::numeric_limits<int64_t>::max() / 4;

  // Lexicons pass over marks, so those that the word has stay what they are.
  bool MayStandInWord(const Guess& reading, const ResegChunk& chunk) const {
    if (HasOnlyLetters(reading)) {
      return !IsSurelyOther(*chunk.letter, reading.confidence) &&
             !LacksItsAccent(reading, *chunk.letter);
    }
    return &reading == chunk.letter->guesses && !CharClassTest(reading.FirstCode(), kDigit) &&
           std::ranges::find(best_chunks_, &chunk) != best_chunks_.end();
  }

  // What the chunk is worth if it reads so. A stroke that may be anything is worth no more as an i.
  ChunkValue ValueAs(Guess& reading, const ResegChunk& chunk) const {
    if (ReadsSingleStroke(chunk.letter)) {
      ChunkValue value = ValueOf(context_, chunk, WordKind::kKnown);
      value.value = value.value * reading.confidence / LetterTopConfidence(chunk.letter);
      return value;
    }
    Guess* const first = std::exchange(chunk.letter->guesses, &reading);
    const ChunkValue value = ValueOf(context_, chunk, WordKind::kKnown);
    chunk.letter->guesses = first;
    return value;
  }

  bool IsReached(int cut) const { return !beginnings_[static_cast<size_t>(cut)].empty(); }

  // What the chunk may read as in a word.
  EngineVector<Guess*> ReadingsOf(const ResegChunk& chunk) {
    if (LetterTopConfidence(chunk.letter) == 0) return {};
    EngineVector<Guess*> readings = further_readings_.Of(chunk, context_.word);
    for (Guess* own = chunk.letter->guesses; own != nullptr; own = own->next) {
      readings.push_back(own);
    }
    std::erase_if(readings, [&](const Guess* guess) { return !MayStandInWord(*guess, chunk); });
    return readings;
  }

  void GoOnFrom(int cut) {
    for (const ResegChunk* chunk : context_.Cut(cut).starting) {
      if (chunk == nullptr) continue;
      EngineVector<Beginning>& longer = beginnings_[static_cast<size_t>(chunk->last_cut)];
      for (const Guess* reading : ReadingsOf(*chunk)) {
        for (Beginning next : beginnings_[static_cast<size_t>(cut)]) {
          if (--beginnings_left_ < 0) return;
          if (!LexiconStepGuess(*next.lexicon, *reading, next.cursor)) continue;
          const auto is_same = [&next](const Beginning& other) {
            return other.lexicon == next.lexicon && other.cursor.address == next.cursor.address;
          };
          if (std::ranges::none_of(longer, is_same)) longer.push_back(next);
        }
      }
    }
  }

  void AddSteps(int cut) {
    Steps& steps = steps_[static_cast<size_t>(cut)];
    for (ResegChunk* chunk : context_.Cut(cut).starting) {
      if (chunk == nullptr) continue;
      int64_t least_cost = kNoWay;
      for (Guess* reading : ReadingsOf(*chunk)) {
        const ChunkValue worth = ValueAs(*reading, *chunk);
        if (worth.value == 0) continue;
        const int64_t cost = least_average_ * worth.weight - worth.value;
        steps.push_back({chunk, reading, cost});
        least_cost = std::min(least_cost, cost);
      }
      int64_t& rest = rest_[static_cast<size_t>(cut)];
      rest = std::min(rest, least_cost + rest_[static_cast<size_t>(chunk->last_cut)]);
    }
    std::ranges::sort(steps, {}, &Step::cost);
  }

  // Goes on from a cut with what the row has cost so far.
  void Walk(const Lexicon& lexicon, LexiconCursor cursor, int cut, int64_t cost, Case letters) {
    if (cut == context_.LastCut()) {
      constexpr auto kProven = static_cast<int32_t>(~kUnprovenWord);
      if ((LexiconCursorAccept(lexicon, cursor) & kProven) == 0 || !ProvesWord()) return;
      if (may_be_name_ && IsRefuted()) return;
      least_cost_ = cost;
      best_ = row_;
      return;
    }
    for (const Step& step : steps_[static_cast<size_t>(cut)]) {
      const int next_cut = step.chunk->last_cut;
      const int64_t next_cost = cost + step.cost;
      if (next_cost + rest_[static_cast<size_t>(next_cut)] >= least_cost_) continue;
      Case letters_with_it = letters;
      if (!AddToCase(step.reading->FirstCode(), letters_with_it)) continue;
      LexiconCursor next = cursor;
      if (--patience_ < 0) return;
      if (!LexiconStepGuess(lexicon, *step.reading, next)) continue;
      row_.push_back(&step);
      Walk(lexicon, next, next_cut, next_cost, letters_with_it);
      row_.pop_back();
    }
  }

  // Numbers look like "II" and "XII", and nearly any short word is another one if its letters may
  // be others.
  bool ProvesWord() const {
    constexpr int kShortWord = 4, kFewestNoStrokes = 2;
    int letters = 0, strokes = 0;
    bool has_further = false;
    for (const Step* step : row_) {
      letters += HasOnlyLetters(*step->reading);
      strokes += CharShapeTest(step->reading->FirstCode(), kSingleStroke);
      has_further |= (step->reading->marks & kRestrictedReading) != 0;
    }
    return letters - strokes >= kFewestNoStrokes && (letters > kShortWord || !has_further);
  }

  // "Barner" is no "Garner", nor "Illes" "files".
  bool IsRefuted() const {
    return std::ranges::any_of(row_, [this](const Step* step) {
      const Letter& letter = *step->chunk->letter;
      return InkRefutes(*step->reading, letter, context_.XHeight()) ||
             LacksDotOrBar(step->reading->Text(), letter, context_.XHeight()) ||
             JoinsClearLetters(*step);
    });
  }

  // Takes several letters of the best row for one, though each of them reads much better.
  bool JoinsClearLetters(const Step& step) const {
    constexpr int kMuchBetter = 150;
    int joined = 0;
    for (const ResegChunk* chunk : best_chunks_) {
      if (chunk->first_cut < step.chunk->first_cut || chunk->last_cut > step.chunk->last_cut) {
        continue;
      }
      if (LetterTopConfidence(chunk->letter) < step.reading->confidence + kMuchBetter) return false;
      ++joined;
    }
    return joined > 1;
  }

  const ResegContext& context_;
  const EngineVector<ResegChunk*>& best_chunks_;
  const int least_average_;
  const bool may_be_name_;
  FurtherReadings further_readings_;
  EngineVector<EngineVector<Beginning>> beginnings_;  // of known words, up to each cut
  EngineVector<Steps> steps_;                         // from each cut
  EngineVector<int64_t> rest_;  // what the way from each cut to the end costs at least
  EngineVector<const Step*> row_, best_;
  int64_t least_cost_ = 1;
  int patience_ = 100'000;         // few words need a hundredth of it
  int beginnings_left_ = 500'000;  // pieces of a photograph may begin half of all words
};

}  // namespace

ReadRow FindKnownRow(const ResegContext& context, const EngineVector<ResegChunk*>& best,
                     int least_average, bool may_be_name, IpFunctionRef<void(int)> read_from) {
  const ZoneLexicons* zone = CurrentZoneLexicons();
  if (zone == nullptr) return {};
  return RowSearch(context, best, least_average, may_be_name).Run(*zone, read_from);
}

}  // namespace dorvane
