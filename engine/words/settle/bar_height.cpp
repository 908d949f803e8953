#include "engine/words/settle/bar_height.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string_view>

#include "engine/classify/character_codes.h"
#include "engine/classify/letter.h"
#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"
#include "engine/runtime/reading_state.h"
#include "engine/words/page/look_alike_judge.h"

namespace dorvane {
namespace {

bool IsOneOf(const Letter& letter, std::string_view characters) {
  return letter.guesses != nullptr && letter.guesses->IsSingleChar() &&
         characters.find(letter.guesses->text[0]) != characters.npos;
}

// --- How high letters are ---

// Those of letters in one size.
struct Heights {
  double Mean() const { return count > 0 ? sum / count : 0; }
  double Spread() const {
    // Rounding can make the difference slightly negative when all are equally high, and the root
    // of that is not a number.
    return count > 0 ? std::sqrt(std::max(squares / count - Mean() * Mean(), 0.0)) : 0;
  }
  bool Contradict(const Heights& other) const {
    // More than a twentieth apart: a mean of 40 bears 42 but not 43.
    return count > 0 && other.count > 0 && 20 * std::abs(Mean() - other.Mean()) > Mean();
  }
  void Add(const Heights& other) {
    count += other.count;
    sum += other.sum;
    squares += other.squares;
  }

  // These three are enough for mean and spread, so lines can be added up without keeping their
  // values.
  int count = 0;
  double sum = 0, squares = 0;
};

// Of the line's letters that stand on the baseline and are flat at their tops. A few may be in
// another type.
Heights HeightsIn(const TextLineRec& line, std::string_view characters) {
  EngineVector<int32_t> values;
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (IsOneOf(*letter, characters)) values.push_back(letter->box.Height());
    }
  }
  Heights heights;
  if (values.empty()) return heights;
  const int32_t usual = Median(values);
  for (const double value : values) {
    // With a median of 40, heights from 36 to 44 count.
    if (10 * std::abs(value - usual) <= usual) heights.Add({1, value, value * value});
  }
  return heights;
}

struct TypeHeights {
  Heights capitals, small;
};
TypeHeights g_heights;  // of the last lines that were in the same size
const ReadingState g_heights_state(g_heights);

void NoteHeights(const TextLineRec& line) {
  const Heights capitals = HeightsIn(line, "ABDEFHKLMNPRTVWXYZ"), small = HeightsIn(line, "bdhk");
  if (capitals.Contradict(g_heights.capitals) || small.Contradict(g_heights.small)) {
    g_heights = {};
  }
  g_heights.capitals.Add(capitals);
  g_heights.small.Add(small);
}

// --- Which bar it is ---

bool IsBar(const Letter& letter) {
  return IsOneOf(letter, "Il") && IsPlainBar(letter);
}

// 0 when its height doesn't tell.
char BarOfHeight(int32_t height) {
  constexpr int kFewest = 2;
  const auto& [capitals, small] = g_heights;
  const double step = small.Mean() - capitals.Mean();
  // The kinds must differ by one row at least, and by twice what the heights scatter within them.
  if (capitals.count < kFewest || small.count < kFewest || step < 1 ||
      step < 2 * (capitals.Spread() + small.Spread())) {
    return 0;
  }
  const double above_capitals = height - capitals.Mean();
  return 3 * above_capitals <= step ? 'I' : 3 * above_capitals >= 2 * step ? 'l' : 0;
}

}  // namespace

void TellBarsByHeight(const TextLineRec& line) {
  NoteHeights(line);
  for (const WordChunk* word = line.first_word; word != nullptr; word = word->next) {
    for (const Letter* letter = word->letters; letter != nullptr; letter = letter->next) {
      if (!IsBar(*letter)) continue;
      const char bar = BarOfHeight(letter->box.Height());
      if (bar != 0) NoteBar(BoxOnPage(*word, letter->box), bar);
    }
  }
}

}  // namespace dorvane
