#include "pagescan/upside_down.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "pagescan/photographs.h"
#include "pagescan/print_size.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

std::vector<ShapeBox> LettersOf(Pix* picture) {
  if (pixGetDepth(picture) == 1) return LetterBoxes(ShapeBoxes(picture));
  const int32_t dark = 2 * PaperOf(picture).grey / 3;
  return LetterBoxes(ShapeBoxes(DarkerThan(picture, dark).get()));
}

// How much letters crowd on lines. A line takes two rows of pixels.
double Crowd(const std::vector<int32_t>& in_row) {
  double crowd = 1;
  for (size_t y = 1; y < in_row.size(); ++y) {
    const double in_line = in_row[y - 1] + in_row[y];
    crowd += in_line * in_line;
  }
  return crowd;
}

}  // namespace

// Nearly all letters stand on their line, but many are higher than others. A few columns of them
// tell it.
bool SeemsUpsideDown(Pix* picture) {
  constexpr size_t kFew = 20;
  constexpr double kClearly = 0.75;
  const int32_t width = pixGetWidth(picture), height = pixGetHeight(picture);
  const PixPointer strip = Clipped(picture, width / 4, 0, std::max(width / 8, 1), height);
  const std::vector<ShapeBox> letters = LettersOf(strip.get());
  std::vector<int32_t> heads(static_cast<size_t>(height) + 1), feet = heads;
  for (const ShapeBox& letter : letters) {
    ++heads[static_cast<size_t>(letter.top)];
    ++feet[static_cast<size_t>(letter.Bottom())];
  }
  return letters.size() >= kFew && Crowd(feet) < kClearly * Crowd(heads);
}

}  // namespace dorvane
