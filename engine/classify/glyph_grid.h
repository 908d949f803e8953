// An MpdTemplate is the coarse image of a glyph by which the engine recognises letters that it has
// learnt from the document: ink counts in a grid of cells, each 1/65 of an inch wide.
//
// The glyph is cut into quarters, each with a grid that starts at its corner of the glyph. So the
// corners of two glyphs are compared with each other even when one is a little larger, and what
// doesn't fit falls into the middle.
#ifndef DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_H_
#define DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_H_

#include <array>
#include <cstdint>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct MpdCellSize {
  int width = 1;
  int height = 1;

  int Area() const { return width * height; }
  friend bool operator==(const MpdCellSize&, const MpdCellSize&) = default;
};

struct MpdGrid {
  int CellCount() const { return columns * rows; }

  int columns = 0;
  int rows = 0;
  int start = 0;  // of its cells in the template
};

struct MpdTemplate {
  const uint8_t* Cells(const MpdGrid& grid) const { return cells.data() + grid.start; }

  uint16_t density = 0;  // share of ink, 512 for solid black
  uint16_t stroke_width = 0;
  std::array<MpdGrid, 4> grids;  // top left, top right, bottom left, bottom right
  EngineVector<uint8_t> cells;   // ink pixels, 255 for more
};

MpdTemplate* MpdTemplateNew(MpdTemplate learnt);
void MpdTemplateFree(MpdTemplate* learnt);  // ignores null

// The squared differences of the cells of one quarter; cells that only one grid has count in full.
int64_t MpdGridDistance(const MpdTemplate& a, const MpdTemplate& b, int quarter);

// The outermost cells of the first quarter, by which most glyphs are told apart in no time.
using MpdCorner = std::array<uint8_t, 16>;
MpdCorner MpdCornerOf(const MpdTemplate& learnt);

// At most the distance of the first quarters.
int MpdCornerDistance(const MpdCorner& a, const MpdCorner& b);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_GLYPH_GRID_H_
