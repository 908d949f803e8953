#include "pagescan/chart_bars.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <set>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/ink.h"
#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kCell = 4;      // pixels to each side; the strokes of text hardly fill any
constexpr int32_t kLong = 8;      // cells; bars that are shorter hide nothing
constexpr int32_t kThinnest = 3;  // cells, of a bar
constexpr int32_t kLevel = 64;    // cells for one by which a line slopes

// How many cells of a row are solid, one beside the other, from this one on.
int32_t LengthFrom(Pix* cells, int32_t x, int32_t y) {
  const l_uint32* row = PixRow(cells, y);
  int32_t end = x;
  while (end < pixGetWidth(cells) && GET_DATA_BIT(row, end)) ++end;
  return end - x;
}

// Where the solid cells end that begin at the left of a shape, or a cell beside it.
int32_t EndOfRow(Pix* cells, const ShapeBox& shape, int32_t y) {
  const int32_t first = LengthFrom(cells, shape.left, y) > 0 ? shape.left : shape.left + 1;
  return first + LengthFrom(cells, first, y);
}

// Letters have strokes that don't begin at the line that they stand on, and so has the ground of
// light ones. At the edge of a bar that lies a little askew, a few rows look the same.
bool HasBows(Pix* cells, const ShapeBox& shape) {
  const int32_t fewest_rows = 2 + shape.width / kLevel;
  int32_t rows = 0;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    int32_t x = EndOfRow(cells, shape, y);
    while (x < shape.Right() && LengthFrom(cells, x, y) == 0) ++x;
    rows = x < shape.Right() ? rows + 1 : 0;
    if (rows == fewest_rows) return true;
  }
  return false;
}

// Solid rectangles that begin at the left side of their shape, in cells. Bars of one group touch
// each other, and only their lengths part them.
std::vector<ShapeBox> SolidBoxes(Pix* cells) {
  std::vector<ShapeBox> boxes;
  for (const ShapeBox& shape : ShapeBoxes(cells)) {
    const auto& [left, top, width, height] = shape;
    if (width < kLong || height < kThinnest || HasBows(cells, shape)) continue;
    for (int32_t y = top, next = top; y < top + height; y = next) {
      const int32_t end = EndOfRow(cells, shape, y);  // which may be ragged, or slope
      while (next < top + height && std::abs(EndOfRow(cells, shape, next) - end) <= 1) ++next;
      if (end - left >= kLong && next - y >= kThinnest) {
        boxes.push_back({left, y, end - left, next - y});
      }
    }
  }
  return boxes;
}

// Bars begin at one line and are equally thick, but of different lengths. The strokes of letters in
// a headline have few lengths.
bool IsBar(const ShapeBox& box, const std::vector<ShapeBox>& boxes) {
  constexpr int32_t kFewestLengths = 4;
  constexpr int32_t kApart = 2;  // cells; worn strokes of one length differ by less
  std::set<int32_t> lengths;
  for (const ShapeBox& other : boxes) {
    const int32_t askew = std::abs(other.top - box.top) / kLevel;
    if (std::abs(other.left - box.left) > 1 + askew) continue;
    if (std::abs(other.height - box.height) > 1 + box.height / 8) continue;
    lengths.insert(other.width);
  }
  int32_t count = 0, longest = 0;
  for (const int32_t length : lengths) {
    if (length < longest + kApart) continue;
    longest = length;
    ++count;
  }
  return count >= kFewestLengths;
}

std::vector<ShapeBox> BarsToRight(Pix* cells) {
  if (!HasInkAsLong(kLong, cells)) return {};  // as on most pages
  const std::vector<ShapeBox> boxes = SolidBoxes(cells);
  std::vector<ShapeBox> bars;
  std::ranges::copy_if(boxes, std::back_inserter(bars),
                       [&](const ShapeBox& box) { return IsBar(box, boxes); });
  return bars;
}

// Whether the shape is a solid band, maybe a little askew, and far longer than any letter's stroke.
// Light print would leave gaps in its rows.
bool IsBand(Pix* cells, const ShapeBox& shape) {
  constexpr int32_t kShareOfPage = 4;
  const auto& [left, top, width, height] = shape;
  if (kShareOfPage * width < pixGetWidth(cells) || width < 2 * height) return false;
  int32_t solid = 0;
  for (int32_t y = top; y < shape.Bottom(); ++y) {
    int32_t first = left, end = shape.Right();
    while (first < end && LengthFrom(cells, first, y) == 0) ++first;
    while (first < end && LengthFrom(cells, end - 1, y) == 0) --end;
    if (LengthFrom(cells, first, y) < end - first) return false;
    solid += end - first;
  }
  return 3 * solid > 2 * width * height;
}

// Upright ones. Their feet are on the left once the page is turned.
std::vector<ShapeBox> UprightBars(Pix* cells) {
  const PixPointer turned = Checked(pixRotateOrth(cells, 1));
  std::vector<ShapeBox> bars = BarsToRight(turned.get());
  for (ShapeBox& bar : bars) {
    bar = {bar.top, pixGetHeight(cells) - bar.left - bar.width, bar.height, bar.width};
  }
  return bars;
}

// Between lines of text.
std::vector<ShapeBox> Bands(Pix* cells) {
  std::vector<ShapeBox> bands = ShapeBoxes(cells);
  std::erase_if(bands, [=](const ShapeBox& shape) { return !IsBand(cells, shape); });
  return bands;
}

// The solid pixels of these boxes, up to their very edges.
PixPointer PixelsOf(const std::vector<ShapeBox>& boxes, Pix* solid) {
  PixPointer pixels = Checked(pixCreateTemplate(solid));
  for (const auto& [left, top, width, height] : boxes) {
    pixRasterop(pixels.get(), kCell * (left - 1), kCell * (top - 1), kCell * (width + 2),
                kCell * (height + 2), PIX_SET, nullptr, 0, 0);
  }
  pixAnd(pixels.get(), pixels.get(), solid);
  return pixels;
}

// Takes these pixels away, with the blurred ones around them that are no ink.
void Remove(Pix* pixels, Pix* ink, Pix* picture) {
  constexpr int32_t kEdges = 4;  // pixels, at both sides
  const PixPointer all = Dilated(pixels, kEdges + 1, kEdges + 1);
  pixSetMasked(picture, all.get(), pixGetDepth(picture) == 1 ? 0 : kPaper);
  pixSubtract(ink, ink, all.get());
}

// The lines of the grid run across upright bars, which leave pieces of them: those would be read as
// dashes, or as the letter I. They touch a bar, or lie between two.
void RemoveGrid(const std::vector<ShapeBox>& bars, bool are_upright, Pix* pixels, Pix* ink,
                Pix* picture) {
  constexpr int32_t kWidestGap = 3;  // times as wide as a bar
  constexpr int32_t kTouching = 8;   // pixels, at both sides
  int32_t gap = 0;
  for (const ShapeBox& bar : bars) {
    gap = std::max(gap, kWidestGap * kCell * std::min(bar.width, bar.height));
  }
  // Enlarged, pale ones may become ink.
  const PixPointer pale =
      pixGetDepth(picture) == 1 ? Checked(pixClone(ink)) : DarkerThan(picture, kPalestInk);
  const auto along = [=](auto change, Pix* from, int32_t length) {
    return change(from, are_upright ? length : 1, are_upright ? 1 : length);
  };
  const PixPointer joined = along(Dilated, pixels, gap + kTouching);
  const PixPointer places = along(Eroded, joined.get(), gap);
  pixAnd(places.get(), places.get(), pale.get());
  std::vector<ShapeBox> pieces = ShapeBoxes(InkAround(places.get(), pale.get()).get());
  std::erase_if(pieces, [=](const ShapeBox& piece) {
    const int32_t thickness = are_upright ? piece.height : piece.width;
    const int32_t length = are_upright ? piece.width : piece.height;
    return thickness >= kCell * kThinnest || length < 2 * thickness;
  });
  const PixPointer found = Checked(pixCreateTemplate(ink));
  for (const auto& [left, top, width, height] : pieces) {
    pixRasterop(found.get(), left, top, width, height, PIX_SET, nullptr, 0, 0);
  }
  Remove(found.get(), ink, picture);
}

void RemoveBars(const std::vector<ShapeBox>& bars, bool are_upright, Pix* solid, Pix* ink,
                Pix* picture) {
  if (bars.empty()) return;
  // Up to their very edges, but not to the labels beside them.
  const PixPointer pixels = InkAround(PixelsOf(bars, solid).get(), solid);
  Remove(pixels.get(), ink, picture);
  RemoveGrid(bars, are_upright, pixels.get(), ink, picture);
}

}  // namespace

void RemoveChartBars(Pix* ink, Pix* picture) {
  if (std::min(pixGetWidth(ink), pixGetHeight(ink)) < kCell * kLong) return;
  const PixPointer cells = SolidCells(ink);
  const std::vector<ShapeBox> bands = Bands(cells.get()), bars = BarsToRight(cells.get()),
                              upright = UprightBars(cells.get());
  if (bands.empty() && bars.empty() && upright.empty()) return;
  const PixPointer solid = Opened(ink, 2 * kCell, 2 * kCell);
  Remove(PixelsOf(bands, solid.get()).get(), ink, picture);
  RemoveBars(bars, false, solid.get(), ink, picture);
  RemoveBars(upright, true, solid.get(), ink, picture);
}

}  // namespace dorvane
