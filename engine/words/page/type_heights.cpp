/*
 * Learns from a page's words how tall capitals and small letters with ascenders are at each
 * x-height, apart for typed and other words. The constructor fills these tables, and the methods
 * only read them. They correct an x-height that was really measured on capitals, and tell from a
 * character's height whether it's low or rather a small letter than a capital. With too little to
 * go by, they return the word's own x-height, false or 0.
 */
#include "engine/words/page/type_heights.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <span>
#include <string_view>

namespace dorvane {

// Rounding can take the difference just below 0 where all heights are equal. The count must not be
// 0.
float TypeHeights::Heights::Variance() const {
  return std::max(squares / count - Mean() * Mean(), 0.0f);
}

// Letters that stand on the baseline and are flat at their tops. Lines of one size differ by a
// pixel.
TypeHeights::TypeHeights(const EngineVector<PageWord>& words) {
  constexpr std::string_view kCapitals = "ABDEFHKLMNPRTVWXYZ", kSmall = "bdhk";
  for (const PageWord& word : words) {
    EngineVector<Type>& types = types_[word.is_typed];
    const auto size = static_cast<size_t>(std::max(word.x_height, 1));
    for (size_t place = 0; place < word.text.size(); ++place) {
      const bool is_capital = kCapitals.find(word.text[place]) != kCapitals.npos;
      if (!is_capital && kSmall.find(word.text[place]) == kSmall.npos) continue;
      // Room for the size above, too: an x-height of 20 counts for 19, 20 and 21, so 22 entries
      // are needed. Sizes start at 1, so that the one below exists.
      types.resize(std::max(types.size(), size + 2));
      for (Type& near : std::span(types).subspan(size - 1, 3)) {
        (is_capital ? near.capitals : near.small)
            .Add(static_cast<float>(word.characters[place].box.Height()));
      }
    }
  }
}

// Where capitals hardly rise above the measured x-height, it was their own height. If they are 28
// high at a measured 28, a smaller size with capitals of 27 to 29 is looked for, such as 20, and
// the one with the most capitals wins.
int32_t TypeHeights::XHeightOf(const PageWord& word) const {
  constexpr float kLeastRise = 1.15f, kSame = 1;
  const EngineVector<Type>& types = types_[word.is_typed];
  const auto measured = static_cast<size_t>(std::max(word.x_height, 1));
  const auto has_small = [&types](size_t size) {
    return types[size].capitals.Mean() > kLeastRise * static_cast<float>(size);
  };
  if (measured >= types.size() || types[measured].capitals.count == 0 || has_small(measured)) {
    return word.x_height;
  }
  size_t best = measured;
  float most = 0;
  for (size_t size = 1; size < measured; ++size) {
    const Heights& capitals = types[size].capitals;
    // The count comes first, so that no mean is asked of a size without capitals.
    if (capitals.count <= most || !has_small(size)) continue;
    if (std::abs(capitals.Mean() - types[measured].capitals.Mean()) > kSame) continue;
    most = capitals.count;
    best = size;
  }
  return static_cast<int32_t>(best);
}

bool TypeHeights::IsLow(int32_t height, const PageWord& word) const {
  constexpr float kFewest = 2, kMostOfX = 1.2f, kMostOfB = 0.8f;
  const EngineVector<Type>& types = types_[word.is_typed];
  const auto size = static_cast<size_t>(std::max(word.x_height, 1));
  if (size >= types.size() || types[size].small.count < kFewest) return false;
  const auto own = static_cast<float>(height);
  // With an x-height of 20 and a mean of 28 for small letters, the bounds are 24 and 22.4: 22 is
  // low, 23 isn't.
  return own < kMostOfX * static_cast<float>(size) && own < kMostOfB * types[size].small.Mean();
}

float TypeHeights::LeadOfSmall(int32_t height, const PageWord& word) const {
  constexpr float kFewest = 2, kUnsure = 0.5f, kMost = 3;
  const EngineVector<Type>& types = types_[word.is_typed];
  const auto size = static_cast<size_t>(std::max(word.x_height, 1));
  if (size >= types.size()) return 0;
  const auto& [capitals, small] = types[size];
  if (capitals.count < kFewest || small.count < kFewest) return 0;
  const float from_capitals = static_cast<float>(height) - capitals.Mean();
  const float from_small = static_cast<float>(height) - small.Mean();
  const float variance = kUnsure + capitals.Variance() + small.Variance();
  // Above 0 if the height is nearer to the small letters. With steady means of 26 and 28, a height
  // of 27 gives 0, and 28 gives 4, cut to 3. kUnsure keeps the divisor above 0 where heights don't
  // vary.
  return std::clamp((from_capitals * from_capitals - from_small * from_small) / (2 * variance),
                    -kMost, kMost);
}

}  // namespace dorvane
