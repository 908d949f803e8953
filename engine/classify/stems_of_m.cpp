#include "engine/classify/stems_of_m.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

// How much farther the second stem is from the first one than from the third, between the serifs
// and the arches; 0 where no three stems are seen.
double StemRatio(const ByteMap& glyph) {
  constexpr size_t kStems = 3;
  const int top = glyph.height * 35 / 100, bottom = glyph.height * 80 / 100;
  int rows = 0;
  int64_t first_gap = 0, second_gap = 0;
  for (int y = top; y < bottom; ++y) {
    const uint8_t* const pixels = glyph.Row(y);
    std::array<int, kStems> middles = {};  // doubled
    size_t stems = 0;
    for (int x = 0; x < glyph.width; ++x) {
      if (pixels[x] == 0) continue;
      const int left = x;
      while (x + 1 < glyph.width && pixels[x + 1] != 0) ++x;
      if (stems < kStems) middles[stems] = left + x;
      ++stems;
    }
    if (stems != kStems) continue;
    ++rows;
    first_gap += middles[1] - middles[0];
    second_gap += middles[2] - middles[1];
  }
  const bool is_clear = 3 * rows >= 2 * (bottom - top) && second_gap > 0;
  return is_clear ? static_cast<double>(first_gap) / static_cast<double>(second_gap) : 0;
}

}  // namespace

void TellMFromRn(Letter& letter) {
  constexpr double kEven = 1.08, kUneven = 1.17;
  constexpr int kBehind = 150;
  const bool reads_m = letter.Text() == "m";
  if (!reads_m && letter.Text() != "rn") return;
  ByteMap scratch;
  const double ratio = StemRatio(LetterGlyph(letter, scratch));
  const bool is_m = ratio <= kEven, is_italic = letter.guesses->style.italic == kMarkYes;
  if (ratio == 0 || (!is_m && (ratio < kUneven || is_italic))) return;
  if (is_m != reads_m) LetterReadAs(letter, is_m ? "m" : "rn", kFromClassifier);
  Guess* const other = LetterFindGuess(letter, is_m ? "rn" : "m");
  if (other == nullptr) return;
  const int most = std::max(letter.guesses->confidence - kBehind, 0);
  other->confidence = static_cast<uint16_t>(std::min<int>(other->confidence, most));
  LetterSortGuesses(letter);
}

}  // namespace dorvane
