/*
 * Keeps learnt templates in a pool and tells how far two of them differ, by summing squared
 * differences of their cells. A quarter's full distance takes in every cell of both grids. The
 * corner is a small copy from the first quarter with a fixed size, so that two of them compare
 * without a look at the grids' sizes.
 */
#include "engine/classify/glyph_grid.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<MpdTemplate> g_templates{"page mpd template", kPageLifetime | kPassLifetime, 40};

// What cells without a counterpart add, as if the other grid had 0 there. A cell adds at most 255
// * 255 = 65025, so an int has room for 33025 of them.
int SquareSum(const uint8_t* cells, int count) {
  int sum = 0;
  for (int i = 0; i < count; ++i) sum += cells[i] * cells[i];
  return sum;
}

int SquaredDifferences(const uint8_t* cells, const uint8_t* others, int count) {
  int sum = 0;
  for (int i = 0; i < count; ++i) {
    const int difference = cells[i] - others[i];
    sum += difference * difference;
  }
  return sum;
}

}  // namespace

MpdTemplate* MpdTemplateNew(MpdTemplate learnt) {
  return g_templates.New(std::move(learnt));
}

void MpdTemplateFree(MpdTemplate* learnt) {
  g_templates.Free(learnt);
}

int64_t MpdGridDistance(const MpdTemplate& a, const MpdTemplate& b, int quarter) {
  const MpdGrid& grid = a.grids[static_cast<size_t>(quarter)];
  const MpdGrid& other = b.grids[static_cast<size_t>(quarter)];
  const int shared_rows = std::min(grid.rows, other.rows);
  const int shared_columns = std::min(grid.columns, other.columns);
  const uint8_t* row = a.Cells(grid);
  const uint8_t* other_row = b.Cells(other);
  int64_t sum = 0;
  if (grid.columns == other.columns) {  // most are: their rows follow each other
    const int cells = shared_rows * shared_columns;
    sum = SquaredDifferences(row, other_row, cells);
    row += cells;
    other_row += cells;
  } else {
    // With 4 columns and 5 rows against 3 and 6, each of five rows compares 3 cells and adds the
    // fourth of the first grid; the other's sixth row is left for below.
    for (int y = 0; y < shared_rows; ++y, row += grid.columns, other_row += other.columns) {
      sum += SquaredDifferences(row, other_row, shared_columns);
      sum += SquareSum(row + shared_columns, grid.columns - shared_columns);
      sum += SquareSum(other_row + shared_columns, other.columns - shared_columns);
    }
  }
  // Both pointers are now past the shared rows, and at least one of these two counts is 0.
  sum += SquareSum(row, (grid.rows - shared_rows) * grid.columns);
  sum += SquareSum(other_row, (other.rows - shared_rows) * other.columns);
  return sum;
}

MpdCorner MpdCornerOf(const MpdTemplate& learnt) {
  constexpr int kSide = 4;
  // Cells that a smaller grid lacks stay 0 and so count in full, as in MpdGridDistance. That keeps
  // the corner's distance from exceeding the quarter's.
  MpdCorner corner{};
  const MpdGrid& grid = learnt.grids.front();
  for (int row = 0; row < std::min(grid.rows, kSide); ++row) {
    std::copy_n(learnt.Cells(grid) + row * grid.columns, std::min(grid.columns, kSide),
                corner.begin() + row * kSide);
  }
  return corner;
}

int MpdCornerDistance(const MpdCorner& a, const MpdCorner& b) {
  int sum = 0;
#pragma GCC unroll 1  // unrolled, it would no longer be compared in one go
  for (size_t i = 0; i < a.size(); ++i) {
    const int difference = a[i] - b[i];
    sum += difference * difference;
  }
  return sum;
}

}  // namespace dorvane
