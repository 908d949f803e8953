#include "pagescan/creases.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

PixPointer Thickened(Pix* ink, int32_t by) {
  return Checked(pixDilateBrick(nullptr, ink, 2 * by + 1, 2 * by + 1));
}

// The shapes with long lines that run to an edge of the sheet, as few rules do. They take along the
// letters that they cross. Null when there are none.
PixPointer LinesToEdges(const std::vector<ShapeBox>& shapes, Pix* ink) {
  constexpr int32_t kLong = 5;      // a part of the sheet; panels may interrupt a crease
  constexpr int32_t kNear = 4;      // pixels
  constexpr int32_t kLetters = 10;  // a picture of a few words isn't much higher than these
  const int32_t least_length = kLetters * UsualHeight(shapes);
  const int32_t sheet_width = pixGetWidth(ink), sheet_height = pixGetHeight(ink);
  PixPointer seeds;
  for (const auto& [left, top, width, height] : shapes) {
    if (kLong * width < sheet_width && kLong * height < sheet_height) continue;
    if (std::max(width, height) < least_length) continue;
    const int32_t right = sheet_width - left - width, bottom = sheet_height - top - height;
    if (std::min({left, top, right, bottom}) > kNear) continue;
    if (!seeds) seeds = Checked(pixCreateTemplate(ink));
    pixRasterop(seeds.get(), left, top, width, 1, PIX_SRC, ink, left, top);
  }
  return seeds ? InkAround(seeds.get(), ink) : nullptr;
}

}  // namespace

bool RemoveCreases(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* even) {
  constexpr float kCore = 0.2f, kHalf = 0.5f;  // of the pixels; those at edges are paler
  constexpr int32_t kPaler = 35;               // greys
  constexpr int32_t kLeast = 5;                // a part of the lines with all letters they cross
  constexpr int32_t kThick = 12;               // pixels; panels may reach the edge, too
  const PixPointer lines = LinesToEdges(shapes, ink);
  if (!lines) return false;
  const PixPointer print = Checked(pixSubtract(nullptr, ink, lines.get()));
  const auto without_print = [&](Pix* places, int32_t end_of_print) {
    const PixPointer dark = DarkerThan(even, end_of_print);
    return Checked(pixSubtract(nullptr, places, Thickened(dark.get(), 1).get()));
  };
  const PixPointer pale = without_print(lines.get(), GreyOfInk(even, print.get(), kCore) + kPaler);
  if (kLeast * CountPixels(pale.get()) < CountPixels(lines.get())) return false;
  const PixPointer thick = Checked(pixOpenBrick(nullptr, pale.get(), kThick, kThick));
  if (2 * CountPixels(thick.get()) > CountPixels(pale.get())) return false;

  const int32_t middle =
      (GreyOfInk(even, print.get(), kCore) + GreyOfInk(even, pale.get(), kHalf)) / 2;
  const PixPointer creases = without_print(Thickened(lines.get(), 2).get(), middle);
  pixSetMasked(even, creases.get(), kPaper);
  return true;
}

}  // namespace dorvane
