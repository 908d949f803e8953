#include "engine/plan/side_panel.h"

#include <algorithm>
#include <cstdint>

namespace dorvane {
namespace {

// Whether it's a column of a table, which may be shaded: most rows have a cell there, or each cell
// stands in a row. Unlike the panel of a page, it has no headings among them.
bool IsOfRows(const TextCells& panel, const TextCells& others) {
  const TextColumn column(panel), rows(others);
  if (4 * rows.CountRowsWith(column) >= 3 * rows.size()) return true;
  const int32_t size = std::max(column.letter_size, rows.letter_size);
  return column.CountRowsWith(rows) == column.size() &&
         std::ranges::none_of(panel,
                              [size](const TextCell& cell) { return IsHeading(cell, size); });
}

std::optional<Gutter> GutterBeside(const Rect& box, const TextCells& cells) {
  const int32_t size = LetterSize(cells);
  TextCells panel, others;
  for (const TextCell& cell : cells) {
    const bool is_inside = cell.box.MiddleX() > box.left && cell.box.MiddleX() < box.right;
    (is_inside ? panel : others).push_back(cell);
  }
  if (panel.empty() || others.empty()) return std::nullopt;
  const Rect own = BoundsOf(panel), rest = BoundsOf(others);
  const bool is_left = own.MiddleX() < rest.MiddleX();
  const Gutter gutter =
      is_left ? Gutter{own.right + 1, rest.left - 1} : Gutter{rest.right + 1, own.left - 1};
  if (gutter.right - gutter.left < size || IsOfRows(panel, others)) return std::nullopt;
  return gutter;
}

}  // namespace

std::optional<Gutter> FindSidePanel(const TextCells& cells, std::span<const Rect> boxes,
                                    int32_t page_height) {
  for (const Rect& box : boxes) {
    if (8 * box.Height() < 7 * page_height) continue;
    if (const std::optional<Gutter> gutter = GutterBeside(box, cells)) return gutter;
  }
  return std::nullopt;
}

}  // namespace dorvane
