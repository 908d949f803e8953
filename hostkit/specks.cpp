/*
 * Wipes shapes no larger than a tenth of the text height from the ink and paints them as paper in
 * the even picture. Fields around small letters are marked first, and a dot whose top left pixel
 * lies in one stays.
 */
#include "hostkit/specks.h"

#include <leptonica/allheaders.h>

#include "hostkit/even_light.h"

namespace dorvane {
namespace {

// Where letters stand that are far smaller than most, and what belongs to them.
PixPointer SmallPrint(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink) {
  PixPointer places = Checked(pixCreateTemplate(ink));
  for (const auto& [left, top, width, height] : shapes) {
    // At a text height of 40, heights from 5 to 26 mark a field if they reach kSmallestLetter: 3 *
    // 26 is below 80, 3 * 27 isn't.
    const bool is_letter = height >= kSmallestLetter && 10 * height > text_height;
    if (!is_letter || 3 * height >= 2 * text_height) continue;
    const int32_t reach = height / 2;
    pixRasterop(places.get(), left - reach, top - reach, width + 2 * reach, height + 2 * reach,
                PIX_SET, nullptr, 0, 0);
  }
  return places;
}

}  // namespace

void RemoveSpecks(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even) {
  const int32_t largest = text_height / 10;
  if (largest == 0) return;
  const PixPointer small_print = SmallPrint(shapes, text_height, ink);
  for (const auto& [left, top, width, height] : shapes) {
    if (width > largest || height > largest) continue;
    l_uint32 is_dot = 0;
    pixGetPixel(small_print.get(), left, top, &is_dot);
    if (is_dot != 0) continue;
    pixRasterop(ink, left, top, width, height, PIX_CLR, nullptr, 0, 0);
    for (int32_t y = top; y < top + height; ++y) {
      for (int32_t x = left; x < left + width; ++x) pixSetPixel(even, x, y, kPaper);
    }
  }
}

}  // namespace dorvane
