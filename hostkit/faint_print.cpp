#include "hostkit/faint_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>

#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

// Whole letters have few pieces beside them: dots and marks. Where there is a picture made of dots,
// pieces tell nothing.
bool IsBroken(const std::vector<ShapeBox>& shapes, int32_t text_height) {
  constexpr int32_t kSpeck = 2;  // pixels; clean print has some, too
  if (OutsidePictures(shapes).size() < shapes.size()) return false;
  int64_t letters = 0, pieces = 0;
  for (const ShapeBox& shape : shapes) {
    const int32_t size = std::max(shape.width, shape.height);
    if (10 * shape.height >= 9 * text_height) ++letters;
    if (size > kSpeck && 10 * size < 6 * text_height) ++pieces;
  }
  return 10 * pieces > 4 * letters;
}

int64_t CountRuns(Pix* ink) {
  const PixPointer starts = Checked(pixCopy(nullptr, ink));
  pixRasterop(starts.get(), 1, 0, pixGetWidth(ink), pixGetHeight(ink), PIX_NOT(PIX_SRC) & PIX_DST,
              ink, 0, 0);
  return CountPixels(starts.get());
}

// What is left of them is a pixel wide in many rows. Dust is as small as the pieces, but thicker.
bool HasHairlines(Pix* ink) {
  const PixPointer thick = Checked(pixOpenBrick(nullptr, ink, 2, 1));
  const int64_t runs = CountRuns(ink);
  return 18 * (runs - CountRuns(thick.get())) > runs;
}

}  // namespace

bool ThickenFaintPrint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  constexpr int32_t kLeastHeight = 12;  // pixels; smaller letters have thin strokes anyway
  if (text_height < kLeastHeight || !IsBroken(shapes, text_height) || !HasHairlines(ink)) {
    return false;
  }
  const PixPointer thin = Checked(pixCopy(nullptr, ink));
  for (const auto& [x, y] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
    pixRasterop(ink, x, y, pixGetWidth(ink), pixGetHeight(ink), PIX_SRC | PIX_DST, thin.get(), 0,
                0);
  }
  return true;
}

}  // namespace dorvane
