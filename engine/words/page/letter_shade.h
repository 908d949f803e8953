// The ink of a letter or a figure in grey, so that those of a page can be compared with each other.
#ifndef DORVANE_ENGINE_WORDS_PAGE_LETTER_SHADE_H_
#define DORVANE_ENGINE_WORDS_PAGE_LETTER_SHADE_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <limits>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/letter.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// It lies in the middle of a grid.
struct LetterShade {
  static constexpr int kColumns = 16, kRows = 18;

  // Of a letter, in cells of so many pixels.
  LetterShade(const Letter& letter, float cell_size);
  LetterShade(const Rect& box, float cell_size);  // of the current page

  // Of a figure. All are as high, as lines of nothing but figures hardly tell their x-height. What
  // wear adds on one side must not move the others, so it's the middle of the ink that counts.
  explicit LetterShade(const ByteMap& glyph);

  // Where it's `enough` or more, any such number.
  int DifferenceFrom(const LetterShade& other, int enough) const {
    constexpr size_t kAtOnce = 3 * kColumns;
    // Letters differ most in the middle.
    constexpr std::array<size_t, 6> kBands = {2, 3, 1, 4, 0, 5};
    static_assert(kBands.size() * kAtOnce == kRows * kColumns);
    int sum = 0;
    for (const size_t band : kBands) {
      const uint8_t* const own = cells.data() + band * kAtOnce;
      const uint8_t* const others = other.cells.data() + band * kAtOnce;
      for (size_t i = 0; i < kAtOnce; ++i) {
        const int difference = own[i] - others[i];
        sum += difference * difference;
      }
      if (sum >= enough) break;
    }
    return sum;
  }

  // As a part of the ink of both: 0 for the same, and 1 where they share none.
  float PartUnlike(const LetterShade& other) const {
    const auto ink = static_cast<float>(weight + other.weight + 1);
    return static_cast<float>(DifferenceFrom(other, std::numeric_limits<int>::max())) / ink;
  }

  std::array<uint8_t, kColumns * kRows> cells{};
  int weight = 0;  // how much it differs from white paper
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_LETTER_SHADE_H_
