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

// Much of the ink stands in strokes of 1 or 2 pixels. Dust is as thin, but weighs little beside
// letters.
bool HasThinStrokes(Pix* ink) {
  const PixPointer thick = Checked(pixOpenBrick(nullptr, ink, 3, 1));
  const int64_t pixels = CountPixels(ink);
  return 12 * (pixels - CountPixels(thick.get())) > pixels;
}

}  // namespace

bool ThickenFaintPrint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  constexpr int32_t kLeastHeight = 12;  // pixels; smaller letters have thin strokes anyway
  if (text_height < kLeastHeight || !IsBroken(shapes, text_height) || !HasThinStrokes(ink)) {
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
