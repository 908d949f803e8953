#include "hostkit/chart_bars.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <set>
#include <vector>

#include "hostkit/even_light.h"
#include "hostkit/ink.h"
#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kCell = 4;  // pixels to each side; the strokes of text hardly fill any
constexpr int32_t kLong = 8;  // cells; bars that are shorter hide nothing

// Solid rectangles, in cells.
std::vector<ShapeBox> SolidBoxes(Pix* cells) {
  constexpr int32_t kThinnest = 3;
  std::vector<ShapeBox> boxes;
  for (const PixPart& shape : ConnectedShapes(cells, 4)) {
    const int32_t width = pixGetWidth(shape.mask.get()), height = pixGetHeight(shape.mask.get());
    if (std::min(width, height) < kThinnest || std::max(width, height) < kLong) continue;
    if (10 * CountPixels(shape.mask.get()) < 9 * int64_t{width} * height) continue;
    boxes.push_back({shape.left, shape.top, width, height});
  }
  return boxes;
}

// Bars are equally thick and of different lengths. Letters of a headline have few lengths.
bool AreBars(const ShapeBox& one, const std::vector<ShapeBox>& boxes) {
  constexpr size_t kFewestLengths = 4;
  const auto is_near = [](int32_t a, int32_t b) { return std::abs(a - b) <= 1; };
  std::set<int32_t> heights, widths;
  for (const ShapeBox& other : boxes) {
    const bool same_foot = is_near(one.top + one.height, other.top + other.height);
    if (same_foot && is_near(one.width, other.width)) heights.insert(other.height);
    if (is_near(one.left, other.left) && is_near(one.height, other.height)) {
      widths.insert(other.width);
    }
  }
  return std::max(heights.size(), widths.size()) >= kFewestLengths;
}

// Takes these pixels away, with so many blurred ones around them that are no ink.
void Remove(Pix* pixels, int32_t edge, Pix* ink, Pix* picture) {
  const PixPointer all = Checked(pixDilateBrick(nullptr, pixels, 2 * edge + 1, 2 * edge + 1));
  pixSetMasked(picture, all.get(), pixGetDepth(picture) == 1 ? 0 : kPaper);
  pixSubtract(ink, ink, all.get());
}

// Lines of the grid that bars interrupt, as they would be read as dashes. Signs of labels have none
// beside them at the same height.
void RemovePiecesOfGrid(Pix* chart, Pix* ink, Pix* picture) {
  constexpr int32_t kThickest = 4;  // pixels
  constexpr ptrdiff_t kFewest = 3;
  // Enlarged, pale ones may become ink.
  const PixPointer pale = Checked(
      pixGetDepth(picture) == 1 ? pixClone(ink) : pixThresholdToBinary(picture, kPalestInk));
  const PixPointer seeds = Checked(pixAnd(nullptr, chart, pale.get()));
  std::vector<ShapeBox> pieces =
      ShapeBoxes(Checked(pixSeedfillBinary(nullptr, seeds.get(), pale.get(), 8)).get());
  std::erase_if(pieces, [](const ShapeBox& piece) {
    return piece.height > kThickest || piece.width < 2 * piece.height;
  });
  const PixPointer grid = Checked(pixCreateTemplate(ink));
  for (const auto& [left, top, width, height] : pieces) {
    const auto is_level = [top = top](const ShapeBox& other) {
      return std::abs(other.top - top) <= 1;
    };
    if (std::ranges::count_if(pieces, is_level) < kFewest) continue;
    pixRasterop(grid.get(), left, top, width, height, PIX_SET, nullptr, 0, 0);
  }
  Remove(grid.get(), 1, ink, picture);
}

}  // namespace

bool RemoveChartBars(Pix* ink, Pix* picture) {
  if (std::min(pixGetWidth(ink), pixGetHeight(ink)) < kCell * kLong) return false;
  const PixPointer cells = Checked(pixReduceRankBinaryCascade(ink, 4, 4, 0, 0));
  const std::vector<ShapeBox> boxes = SolidBoxes(cells.get());
  PixPointer bars, chart;
  for (const ShapeBox& box : boxes) {
    if (!AreBars(box, boxes)) continue;
    if (!bars) {
      bars = Checked(pixCreateTemplate(ink));
      chart = Checked(pixCreateTemplate(ink));
    }
    const auto set = [&box](Pix* mask, int32_t beside) {
      pixRasterop(mask, kCell * (box.left - beside), kCell * (box.top - 1),
                  kCell * (box.width + 2 * beside), kCell * (box.height + 2), PIX_SET, nullptr, 0,
                  0);
    };
    set(bars.get(), 1);
    set(chart.get(), 2 * box.width);
  }
  if (!bars) return false;
  // Up to their very edges, but not to the labels beside them.
  const PixPointer solid = Checked(pixOpenBrick(nullptr, ink, 2 * kCell, 2 * kCell));
  pixAnd(bars.get(), bars.get(), solid.get());
  Remove(bars.get(), 2, ink, picture);
  RemovePiecesOfGrid(chart.get(), ink, picture);
  return true;
}

}  // namespace dorvane
