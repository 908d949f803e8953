/*
 * Finds the middle of a character's stem, then averages in each of eight bands, from top to
 * bottom, how far the outermost ink lies to its left and right. Dividing by the height makes large
 * and small print comparable.
 */
#include "engine/words/page/stroke_profile.h"

#include <algorithm>

#include "engine/classify/letter_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {

StrokeProfile StrokeProfileOf(const Letter& letter, const Rect& box) {
  const EngineVector<InkExtent> rows = LetterRowExtents(letter, box);
  EngineVector<int> middles;
  // Only the middle third, as flags and feet would pull the stem aside: rows 8 to 15 of 24. Each
  // sum is twice a middle, which keeps half pixels in whole numbers.
  for (size_t row = rows.size() / 3; row < rows.size() * 2 / 3; ++row) {
    if (rows[row].HasInk()) middles.push_back(rows[row].first + rows[row].last);
  }
  const float middle =
      middles.empty() ? static_cast<float>(box.MiddleX()) : static_cast<float>(Median(middles)) / 2;
  const auto height = static_cast<float>(rows.size());
  StrokeProfile profile{};
  std::array<float, kProfileBands> counts{};
  for (size_t row = 0; row < rows.size(); ++row) {
    if (!rows[row].HasInk()) continue;
    const size_t band = row * kProfileBands / rows.size();
    profile[2 * band] += (middle - static_cast<float>(rows[row].first)) / height;
    profile[2 * band + 1] += (static_cast<float>(rows[row].last) - middle) / height;
    ++counts[band];
  }
  for (size_t i = 0; i < 2 * kProfileBands; ++i) {
    // A band without ink stays 0 instead of being divided by 0.
    profile[i] /= std::max(counts[i / 2], 1.0f);
  }
  return profile;
}

}  // namespace dorvane
