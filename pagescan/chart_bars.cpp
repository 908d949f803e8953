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

constexpr int32_t kCell = 4;  // pixels to each side; the strokes of text hardly fill any
constexpr int32_t kLong = 8;  // cells; bars that are shorter hide nothing

// How many cells of a row are solid, one beside the other, from this one on.
int32_t LengthFrom(Pix* cells, int32_t x, int32_t y) {
  const l_uint32* row = PixRow(cells, y);
  int32_t end = x;
  while (end < pixGetWidth(cells) && GET_DATA_BIT(row, end)) ++end;
  return end - x;
}

// Whether a row has solid cells apart from those that begin at its left, or a cell beside it.
bool HasCellsApart(Pix* cells, const ShapeBox& shape, int32_t y) {
  int32_t x = shape.left;
  if (LengthFrom(cells, x, y) == 0) ++x;
  x += LengthFrom(cells, x, y);
  while (x < shape.Right() && LengthFrom(cells, x, y) == 0) ++x;
  return x < shape.Right();
}

// Letters have strokes that don't begin at the line that they stand on. At the edge of a bar that
// lies a little askew, a single row looks the same.
bool HasBows(Pix* cells, const ShapeBox& shape) {
  constexpr int32_t kFewestRows = 2;
  int32_t rows = 0;
  for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
    rows = HasCellsApart(cells, shape, y) ? rows + 1 : 0;
    if (rows == kFewestRows) return true;
  }
  return false;
}

// Solid rectangles that begin at the left side of their shape, in cells. Bars of one group touch
// each other, and only their lengths part them.
std::vector<ShapeBox> SolidBoxes(Pix* cells) {
  constexpr int32_t kThinnest = 3;
  std::vector<ShapeBox> boxes;
  for (const ShapeBox& shape : ShapeBoxes(cells)) {
    const auto& [left, top, width, height] = shape;
    if (width < kLong || height < kThinnest || HasBows(cells, shape)) continue;
    for (int32_t y = top, end = top; y < top + height; y = end) {
      const int32_t length = LengthFrom(cells, left, y);
      while (end < top + height && LengthFrom(cells, left, end) == length) ++end;
      if (length >= kLong && end - y >= kThinnest) boxes.push_back({left, y, length, end - y});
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
    if (std::abs(other.left - box.left) > 1 || std::abs(other.height - box.height) > 1) continue;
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

// Bars across and upright ones, and bands between lines of text.
std::vector<ShapeBox> FindBars(Pix* cells) {
  std::vector<ShapeBox> bars = BarsToRight(cells);
  std::ranges::copy_if(ShapeBoxes(cells), std::back_inserter(bars),
                       [&](const ShapeBox& shape) { return IsBand(cells, shape); });
  const PixPointer turned = Checked(pixRotateOrth(cells, 1));  // their feet are on the left now
  for (const auto& [left, top, width, height] : BarsToRight(turned.get())) {
    bars.push_back({top, pixGetHeight(cells) - left - width, height, width});
  }
  return bars;
}

// Takes these pixels away, with so many blurred ones around them that are no ink.
void Remove(Pix* pixels, int32_t edge, Pix* ink, Pix* picture) {
  const PixPointer all = Dilated(pixels, 2 * edge + 1, 2 * edge + 1);
  pixSetMasked(picture, all.get(), pixGetDepth(picture) == 1 ? 0 : kPaper);
  pixSubtract(ink, ink, all.get());
}

// Pieces of lines that bars interrupt, as they would be read as dashes or as the letter I. Signs
// and letters of labels have none beside them that are in line. All pieces touch these places.
enum class Lines { kAcross, kUpright };
void RemovePiecesOf(Lines lines, Pix* places, Pix* ink, Pix* picture) {
  constexpr int32_t kThickest = 4;  // pixels
  constexpr ptrdiff_t kFewest = 3;
  // Enlarged, pale ones may become ink.
  const PixPointer pale =
      pixGetDepth(picture) == 1 ? Checked(pixClone(ink)) : DarkerThan(picture, kPalestInk);
  const PixPointer seeds = Checked(pixAnd(nullptr, places, pale.get()));
  std::vector<ShapeBox> pieces = ShapeBoxes(InkAround(seeds.get(), pale.get()).get());
  const bool are_across = lines == Lines::kAcross;
  std::erase_if(pieces, [=](const ShapeBox& piece) {
    const int32_t thickness = are_across ? piece.height : piece.width;
    const int32_t length = are_across ? piece.width : piece.height;
    return thickness > kThickest || length < 2 * thickness;
  });
  const PixPointer found = Checked(pixCreateTemplate(ink));
  for (const ShapeBox& piece : pieces) {
    const auto is_in_line = [&](const ShapeBox& other) {
      return std::abs(are_across ? other.top - piece.top : other.left - piece.left) <= 1;
    };
    if (std::ranges::count_if(pieces, is_in_line) < kFewest) continue;
    pixRasterop(found.get(), piece.left, piece.top, piece.width, piece.height, PIX_SET, nullptr, 0,
                0);
  }
  Remove(found.get(), 1, ink, picture);
}

}  // namespace

void RemoveChartBars(Pix* ink, Pix* picture) {
  if (std::min(pixGetWidth(ink), pixGetHeight(ink)) < kCell * kLong) return;
  const PixPointer cells = SolidCells(ink);
  const std::vector<ShapeBox> boxes = FindBars(cells.get());
  if (boxes.empty()) return;
  const PixPointer bars = Checked(pixCreateTemplate(ink)), beside = Checked(pixCreateTemplate(ink)),
                   between = Checked(pixCreateTemplate(ink));
  const auto set = [](Pix* places, int32_t left, int32_t top, int32_t width, int32_t height) {
    pixRasterop(places, kCell * left, kCell * top, kCell * width, kCell * height, PIX_SET, nullptr,
                0, 0);
  };
  for (const auto& [left, top, width, height] : boxes) {
    const int32_t gap = 2 * std::min(width, height);
    set(bars.get(), left - 1, top - 1, width + 2, height + 2);
    set(beside.get(), left - gap, top - 1, width + 2 * gap, height + 2);
    // Names stand beside a bar, not beside the gap to the next one.
    set(between.get(), left - 2, top - 2, width + 2, 2);
    set(between.get(), left - 2, top + height, width + 2, 2);
  }
  // Up to their very edges, but not to the labels beside them.
  const PixPointer solid = Opened(ink, 2 * kCell, 2 * kCell);
  Remove(Checked(pixAnd(nullptr, bars.get(), solid.get())).get(), 2, ink, picture);
  RemovePiecesOf(Lines::kAcross, beside.get(), ink, picture);
  RemovePiecesOf(Lines::kUpright, between.get(), ink, picture);
}

}  // namespace dorvane
