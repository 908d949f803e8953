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

std::vector<ShapeBox> LettersInStrip(Pix* picture, int32_t left, int32_t width) {
  const PixPointer strip = Clipped(picture, left, 0, std::max(width, 1), pixGetHeight(picture));
  if (pixGetDepth(picture) == 1) return LetterBoxes(ShapeBoxes(strip.get()));
  const int32_t dark = 2 * PaperOf(strip.get()).grey / 3;
  return LetterBoxes(ShapeBoxes(DarkerThan(strip.get(), dark).get()));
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

// Nearly all letters stand on their line, but many are higher than others. A few of them are enough
// to tell most pages that lie upright.
bool SeemsUpsideDown(Pix* picture) {
  const auto hang = [picture](int32_t left, int32_t width, size_t fewest, double clearly) {
    const std::vector<ShapeBox> letters = LettersInStrip(picture, left, width);
    if (letters.size() < fewest) return false;
    std::vector<int32_t> heads(static_cast<size_t>(pixGetHeight(picture)) + 1), feet = heads;
    for (const ShapeBox& letter : letters) {
      ++heads[static_cast<size_t>(letter.top)];
      ++feet[static_cast<size_t>(letter.Bottom())];
    }
    return Crowd(feet) < clearly * Crowd(heads);
  };
  const int32_t width = pixGetWidth(picture);
  return hang(width / 4, width / 8, 20, 0.85) && hang(width / 4, width / 2, 80, 0.78);
}

}  // namespace dorvane
