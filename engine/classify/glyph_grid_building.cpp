#include "engine/classify/glyph_grid_building.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "engine/classify/letter_shape.h"

namespace dorvane {
namespace {

constexpr int kSolidDensity = 512;

// One side of a quarter: pixels from the glyph's edge to its middle, which both halves share.
struct HalfSide {
  HalfSide(int length, bool is_far_half, int new_cell)
      : edge(is_far_half ? length - 1 : 0),
        step(is_far_half ? -1 : 1),
        pixels(is_far_half ? length - (length - 1) / 2 : (length - 1) / 2 + 1),
        cell(new_cell),
        cells((pixels - 1 + cell) / cell) {}

  int edge;
  int step;
  int pixels;
  int cell;
  int cells;
};

// Writes one row of a quarter's cells, and returns their ink. `changes` tells for each column of
// the glyph how many more rows have ink there than in the one before.
int64_t FillCells(const int16_t* changes, const HalfSide& across, uint8_t* cells) {
  int64_t total = 0;
  int rows_with_ink = 0;
  const int16_t* change = changes + (across.step > 0 ? 0 : across.edge + 1);
  for (int left = across.pixels; left > 0; left -= across.cell) {
    int ink = 0;
    for (int i = std::min(left, across.cell); i > 0; --i, change += across.step) {
      rows_with_ink += across.step * *change;
      ink += rows_with_ink;
    }
    total += ink;
    *cells++ = static_cast<uint8_t>(std::min(ink, 255));
  }
  return total;
}

}  // namespace

MpdTemplate* MpdTemplateBuild(const Letter& letter, MpdCellSize cell) {
  MpdTemplate learnt;
  learnt.stroke_width = letter.stroke_width;
  const auto [width, height] = LetterGlyphSize(letter);
  const std::array across = {HalfSide(width, false, cell.width), HalfSide(width, true, cell.width)};
  const std::array down = {HalfSide(height, false, cell.height),
                           HalfSide(height, true, cell.height)};
  int cells = 0;
  for (size_t quarter = 0; quarter < learnt.grids.size(); ++quarter) {
    MpdGrid& grid = learnt.grids[quarter];
    grid = {across[quarter % 2].cells, down[quarter / 2].cells, cells};
    cells += grid.CellCount();
  }
  learnt.cells.resize(static_cast<size_t>(cells));

  // For each row of cells, first those of the upper half.
  const int columns = width + 1;
  EngineVector<int16_t> changes(static_cast<size_t>((down[0].cells + down[1].cells) * columns));
  ForEachRunOfGlyph(letter, [&](int row, int first, int last) {
    int16_t* of_half = changes.data();
    for (const HalfSide& rows : down) {
      const int from_edge = (row - rows.edge) * rows.step;
      if (from_edge < rows.pixels) {
        int16_t* const of_cells = of_half + from_edge / rows.cell * columns;
        ++of_cells[first];
        --of_cells[last + 1];
      }
      of_half += rows.cells * columns;
    }
  });
  int64_t ink = 0;
  const int16_t* of_cells = changes.data();
  for (size_t half = 0; half < down.size(); ++half) {
    for (int row = 0; row < down[half].cells; ++row, of_cells += columns) {
      for (size_t side = 0; side < across.size(); ++side) {
        const MpdGrid& grid = learnt.grids[2 * half + side];
        ink += FillCells(of_cells, across[side],
                         learnt.cells.data() + grid.start + row * grid.columns);
      }
    }
  }
  const int64_t area = static_cast<int64_t>(learnt.cells.size()) * cell.Area();
  learnt.density = static_cast<uint16_t>((ink * kSolidDensity + area / 2) / area);
  return MpdTemplateNew(std::move(learnt));
}

}  // namespace dorvane
