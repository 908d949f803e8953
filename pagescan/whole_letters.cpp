#include "pagescan/whole_letters.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <utility>

#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

struct LetterCount {
  int32_t MoreWhole() const { return whole - pieces; }

  int32_t whole = 0;   // and apart from others
  int32_t pieces = 0;  // of letters, with the few dots and hyphens that any text has
};

LetterCount CountLetters(const std::vector<ShapeBox>& shapes, int32_t text_height) {
  LetterCount count;
  for (const auto& [left, top, width, height] : shapes) {
    const bool is_high = 7 * height > 6 * text_height && height < 3 * text_height;
    count.whole += is_high && 10 * width <= 11 * height && 6 * width > height;
    count.pieces += 10 * height < 7 * text_height && 5 * height > text_height;
  }
  return count;
}

// Whether a dark ground became ink, and not only more of the letters: pale ones may grow by as
// much, but no stroke is so large.
bool TakesInGround(Pix* ink, Pix* former) {
  constexpr int32_t kGround = 32;  // cells
  const PixPointer added = Checked(pixSubtract(nullptr, ink, former));
  return HasInkAsLong(kGround, SolidCells(added.get()).get());
}

}  // namespace

bool HasBrokenLetters(const std::vector<ShapeBox>& shapes, const PrintSizes& print) {
  constexpr size_t kFewestShapes = 100;
  constexpr int32_t kMostWhole = 6;  // letters for each piece
  if (print.text == 0) return shapes.size() > kFewestShapes;
  // Small print looks like pieces of the large one beside it.
  if (3 * print.smallest < 2 * print.text) return false;
  const LetterCount letters = CountLetters(shapes, print.text);
  return letters.whole < kMostWhole * letters.pieces;
}

InkLimits LimitsOfWholeLetters(Pix* even) {
  constexpr std::array kLimits = {InkLimits(), InkLimits{177, 55}, InkLimits{185, 60},
                                  InkLimits{187, 65}};
  constexpr size_t kMeasured = 2;  // pieces would tell too small a height
  // Percent. Strokes stay as thin as they are for less; but on a worn page, where a little more ink
  // makes letters whole, the others lose thin strokes, too, and a few may touch.
  constexpr int32_t kClearlyMore = 102, kHardlyFewer = 94;
  constexpr int32_t kFewWhole = 3;     // letters for each piece
  constexpr int32_t kLargePrint = 24;  // pixels; has no strokes so thin
  std::array<std::vector<ShapeBox>, kLimits.size()> shapes;
  int32_t text_height = 0;
  size_t end = kLimits.size();
  const std::vector<PixPointer> inks = InksWithin(kLimits, even);
  for (size_t i = 0; i < kLimits.size(); ++i) {
    Pix* const ink = inks[i].get();
    if (i > 0 && TakesInGround(ink, inks[i - 1].get())) end = std::min(end, i);
    shapes[i] = ShapeBoxes(ink);
    if (i == kMeasured) text_height = MeasurePrint(shapes[i], ink).text;
  }
  std::array<LetterCount, kLimits.size()> letters;
  std::ranges::transform(shapes, letters.begin(), [=](const std::vector<ShapeBox>& of_limits) {
    return CountLetters(of_limits, text_height);
  });
  const bool is_worn = text_height < kLargePrint &&
                       letters[0].whole < kFewWhole * letters[0].pieces &&
                       letters[1].MoreWhole() > letters[0].MoreWhole();
  const int32_t needed = is_worn ? kHardlyFewer : kClearlyMore;
  size_t best = 0;
  for (size_t i = 1; i < end; ++i) {
    if (100 * letters[i].MoreWhole() > needed * letters[best].MoreWhole()) best = i;
  }
  return kLimits[best];
}

}  // namespace dorvane
