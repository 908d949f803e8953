/*
 * Spreads runs of ink over a grid of cells in whole numbers and turns the cells into a small
 * picture. A pixel is split into columns by rows parts, so cell edges always fall between parts.
 * AddRun adds running totals per row of cells, which ForEachCell subtracts again and Draw compares
 * with a threshold. All runs must be in before Draw, because its threshold depends on the total
 * ink.
 */
#include "engine/bitmap/ink_grid.h"

#include <algorithm>

namespace dorvane {
namespace {

// Which share of a cell must be ink, in thousandths, by the ink percentage of the glyph.
int InkThreshold(int percent, bool tall) {
  const int k = percent;
  if (tall) {
    if (k <= 25) return k + 5;
    if (k <= 50) return 19 * k - 450;
    if (k <= 70) return 5 * k + 250;
    if (k <= 90) return 10 * k - 100;
    return 19 * k - 910;
  }
  if (k < 40) return (9 * k + 50) / 2;
  if (k < 60) return 9 * k;
  if (k <= 70) return 9 * k + 50;
  return 550 + 4 * k;
}

}  // namespace

InkGrid::InkGrid(int width, int height, int columns, int rows)
    : width_(width), height_(height), columns_(columns), rows_(static_cast<size_t>(rows)) {
  // Edges behind the last column repeat the full width, so the last entry of a row is its total
  // ink whatever the number of columns. Width 10 in 4 columns gives 10, 20, 30, 40, 40 and so on.
  for (int i = 0; i < kMostColumns; ++i) {
    edges_[static_cast<size_t>(i)] = static_cast<uint32_t>(std::min(i + 1, columns) * width);
  }
}

InkGrid::InkGrid(const ByteMap& glyph, int columns, int rows)
    : InkGrid(glyph.width, glyph.height, columns, rows) {
  for (int row = 0; row < height_; ++row) {
    ForEachRunOfRow(glyph, row, [&](int first, int last) { AddRun(row, first, last); });
  }
}

void InkGrid::AddRun(int row, int first, int last) {
  const auto begin = static_cast<uint32_t>(first * columns_);
  const auto length = static_cast<uint32_t>((last + 1 - first) * columns_);
  Row run;
  for (size_t i = 0; i < run.size(); ++i) {
    // The run's ink left of each edge. Taking the maximum first keeps the unsigned difference from
    // wrapping. With 4 columns of a glyph 10 wide, pixels 2 to 4 begin at 8 with length 12, which
    // gives 2, 12, 12, 12.
    run[i] = std::min(std::max(edges_[i], begin) - begin, length);
  }
  // A row of cells is as high as the glyph has rows, in the parts of a pixel.
  const int rows = static_cast<int>(rows_.size());
  // A glyph row may straddle cell rows. With height 5 and 2 rows, row 2 covers parts 4 and 5, one
  // for each cell row.
  int top = row * rows;
  const int bottom = top + rows;
  for (int cell_row = top / height_; top < bottom; ++cell_row) {
    const int end = std::min(bottom, (cell_row + 1) * height_);
    const auto share = static_cast<uint32_t>(end - top);
    Row& ink = rows_[static_cast<size_t>(cell_row)];
    for (size_t i = 0; i < ink.size(); ++i) ink[i] += share * run[i];
    top = end;
  }
}

bool InkGrid::Draw(ByteMap& map) const {
  const int64_t area = int64_t{width_} * height_;
  int64_t ink = 0;
  for (const Row& row : rows_) ink += row.back();
  // From parts back to whole pixels.
  ink /= static_cast<int64_t>(columns_ * rows_.size());
  if (ink == 0) return false;
  const int percent = static_cast<int>(std::min<int64_t>((area / 2 + 100 * ink) / area, 99));
  // A full cell holds area parts, so the share is taken of area. For 20 by 30 pixels with 150 of
  // ink, the percentage is 25, the share 137 thousandths and the threshold 82 parts.
  const int64_t threshold = (InkThreshold(percent, height_ >= 50) * area + 500) / 1000;
  uint8_t* pixel = map.pixels.data();
  ForEachCell([&](uint32_t cell) { *pixel++ = cell >= threshold; });
  return true;
}

}  // namespace dorvane
