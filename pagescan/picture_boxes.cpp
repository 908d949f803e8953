#include "pagescan/picture_boxes.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/print_size.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// Those that are thick somewhere, unlike letters, frames and rules.
std::vector<PixPart> LargeDarkShapes(Pix* ink) {
  constexpr int32_t kSmallest = 150;        // pixels to each side
  constexpr int32_t kCell = 4, kThick = 6;  // pixels, and cells
  if (std::min(pixGetWidth(ink), pixGetHeight(ink)) < kSmallest) return {};
  PixPointer thick = SolidCells(ink);
  if (!HasInkAsLong(kThick, thick.get())) return {};  // as on most pages
  thick = Opened(thick.get(), kThick, kThick);
  l_int32 is_empty = 0;
  pixZero(thick.get(), &is_empty);
  if (is_empty) return {};
  const PixPointer places = Checked(pixExpandReplicate(thick.get(), kCell));
  const PixPointer seeds = Checked(pixCreateTemplate(ink));
  pixRasterop(seeds.get(), 0, 0, pixGetWidth(ink), pixGetHeight(ink), PIX_SRC, places.get(), 0, 0);
  return ConnectedShapes(InkAround(seeds.get(), ink).get(), 8, kSmallest, kSmallest);
}

// Whether most of the letters stand in rows of so many or more. What the grain of a picture has of
// them is smaller.
bool ArePrint(std::vector<ShapeBox> letters, int64_t fewest_in_row = 6) {
  for (const int32_t lowest : {kSmallestLetter, 2 * kSmallestLetter}) {
    std::erase_if(letters, [lowest](const ShapeBox& letter) { return letter.height < lowest; });
    if (letters.size() > kMostLetters) continue;
    if (2 * CountInRows(letters, fewest_in_row) > std::ssize(letters)) return true;
  }
  return false;
}

// Those of gaps in a dark shape. The cells of a table, whose rules hang together with its dark
// head, may outnumber them, but fill the rectangles around them.
std::vector<ShapeBox> LightLetters(const std::vector<PixPart>& gaps) {
  std::vector<ShapeBox> letters;
  for (const PixPart& gap : gaps) {
    const ShapeBox box = BoxOf(gap);
    if (4 * CountPixels(gap.mask.get()) < 3 * box.width * box.height) letters.push_back(box);
  }
  return LetterBoxes(letters);
}

// The dark shape with those of its gaps that show more of the picture. Null if none holds print.
PixPointer PictureAround(const PixPart& dark, Pix* ink) {
  constexpr int64_t kShortWord = 4;  // letters, as the head of a table has them far apart
  const std::vector<PixPart> gaps =
      ConnectedShapes(Checked(pixInvert(nullptr, dark.mask.get())).get(), 4);
  if (ArePrint(LightLetters(gaps), kShortWord)) return nullptr;
  PixPointer picture = Checked(pixCopy(nullptr, dark.mask.get()));
  bool has_print = false;
  for (const auto& [gap, left, top] : gaps) {
    const PixPart on_page = {Checked(pixClone(gap.get())), dark.left + left, dark.top + top};
    const std::vector<ShapeBox> shapes = ShapeBoxes(Within(on_page, ink).get());
    const std::vector<ShapeBox> letters = LetterBoxes(shapes);
    has_print |= ArePrint(letters);
    const bool may_have_words = 2 * letters.size() > shapes.size() ||
                                letters.size() > kMostLetters || CountInRows(letters) > 0;
    if (may_have_words) continue;
    pixRasterop(picture.get(), left, top, pixGetWidth(gap.get()), pixGetHeight(gap.get()),
                PIX_SRC | PIX_DST, gap.get(), 0, 0);
  }
  return has_print ? std::move(picture) : nullptr;
}

}  // namespace

bool RemovePicturesAroundPrint(Pix* ink, Pix* picture) {
  constexpr int32_t kEdge = 4;  // pixels that a lens blurs
  bool has_changed = false;
  for (const PixPart& dark : LargeDarkShapes(ink)) {
    PixPointer all = PictureAround(dark, ink);
    if (!all) continue;
    has_changed = true;
    const auto& [mask, left, top] = Grown({std::move(all), dark.left, dark.top}, kEdge);
    pixRasterop(ink, left, top, pixGetWidth(mask.get()), pixGetHeight(mask.get()),
                PIX_NOT(PIX_SRC) & PIX_DST, mask.get(), 0, 0);
    if (pixGetDepth(picture) > 1) pixPaintThroughMask(picture, mask.get(), left, top, kPaper);
  }
  return has_changed;
}

}  // namespace dorvane
