#include "hostkit/faint_print.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>

namespace dorvane {
namespace {

// Whole letters have few pieces beside them: dots and marks.
bool IsBroken(const std::vector<ShapeBox>& shapes, int32_t text_height) {
  int64_t letters = 0, pieces = 0;
  for (const ShapeBox& shape : shapes) {
    if (10 * shape.height >= 9 * text_height) ++letters;
    if (10 * std::max(shape.width, shape.height) < 6 * text_height) ++pieces;
  }
  return 100 * pieces > 65 * letters;
}

int64_t CountRuns(Pix* ink) {
  const PixPointer starts = Checked(pixCopy(nullptr, ink));
  pixRasterop(starts.get(), 1, 0, pixGetWidth(ink), pixGetHeight(ink), PIX_NOT(PIX_SRC) & PIX_DST,
              ink, 0, 0);
  l_int32 count = 0;
  pixCountPixels(starts.get(), &count, nullptr);
  return count;
}

// A quarter of the runs in its rows have no more than 2 pixels.
bool HasThinStrokes(Pix* ink) {
  constexpr int32_t kThick = 3;
  const PixPointer thick = Checked(pixOpenBrick(nullptr, ink, kThick, 1));
  return 4 * CountRuns(thick.get()) <= 3 * CountRuns(ink);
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
