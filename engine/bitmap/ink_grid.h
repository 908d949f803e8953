// An InkGrid tells how much ink of a glyph lies in each cell when the glyph is parted into equal
// columns and rows. Cells needn't end where pixels do. Classifiers see glyphs so.
//
// It takes runs of ink, so that a letter's blobs need not be drawn first.
#ifndef DORVANE_ENGINE_BITMAP_INK_GRID_H_
#define DORVANE_ENGINE_BITMAP_INK_GRID_H_

#include <array>
#include <cstddef>
#include <cstdint>

#include "engine/bitmap/byte_map.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

class InkGrid {
 public:
  static constexpr int kMostColumns = 12;

  InkGrid(int width, int height, int columns, int rows);
  InkGrid(const ByteMap& glyph, int columns, int rows);

  int Width() const { return width_; }  // in pixels
  int Height() const { return height_; }

  // From one pixel of a row to another, both within the glyph. No pixel may come twice.
  void AddRun(int row, int first, int last);

  // Calls use(ink) for all cells, row by row. A pixel has columns x rows parts, so a full cell
  // holds as many as the glyph has pixels.
  template <typename Use>
  void ForEachCell(Use use) const {
    for (const Row& row : rows_) {
      uint32_t before = 0;
      for (int column = 0; column < columns_; ++column) {
        const uint32_t ink = row[static_cast<size_t>(column)];
        use(ink - before);
        before = ink;
      }
    }
  }

  // Draws the cells that hold enough as pixels of 1. How much that is depends on how dense and how
  // tall the glyph is, so thin strokes survive and holes stay open. False, and no change, without
  // ink. The map must have a pixel for each cell.
  bool Draw(ByteMap& map) const;

 private:
  using Row = std::array<uint32_t, kMostColumns>;

  int width_, height_, columns_;
  Row edges_;               // where columns end, in the parts of a pixel
  EngineVector<Row> rows_;  // their ink up to each of these edges
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_INK_GRID_H_
