/*
 * Keeps the boxes shaped like single letters and takes the median of the levelled bottoms of those
 * near a bar.
 */
#include "engine/lines/letter_feet.h"

#include <cstdlib>

#include "engine/runtime/median.h"

namespace dorvane {

void LetterFeet::Add(const FragmentBox& box) {
  constexpr int32_t kWidest = 2;  // heights; words that have run together are wider
  if (box.Height() >= least_height_ && box.Width() <= kWidest * box.Height()) {
    letters_.push_back(box);
  }
}

std::optional<int32_t> LetterFeet::LevelRowBeside(const FragmentBox& bar) const {
  constexpr size_t kFewest = 3;
  const int32_t row = LevelBottom(bar);
  EngineVector<int32_t> bottoms;
  for (const FragmentBox& letter : letters_) {
    const int32_t bottom = LevelBottom(letter);
    // Letters count up to `reach_` columns beyond either end of the bar. With a least height of
    // 10, bottoms may lie 5 rows off its own.
    if (letter.right >= bar.left - reach_ && letter.left <= bar.right + reach_ &&
        2 * std::abs(bottom - row) <= least_height_) {
      bottoms.push_back(bottom);
    }
  }
  if (bottoms.size() < kFewest) return std::nullopt;
  return Median(bottoms);
}

}  // namespace dorvane
