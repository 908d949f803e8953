// Rows from `top` to `bottom`, both of them included.
//
// Line building compares fragments on deskewed rows: those on which they would stand if the text
// ran straight. A fragment's row_offset leads there.
#ifndef DORVANE_ENGINE_LINES_ROW_RANGE_H_
#define DORVANE_ENGINE_LINES_ROW_RANGE_H_

#include <algorithm>
#include <cstdint>

#include "engine/fragments/fragment_containers.h"

namespace dorvane {

struct RowRange {
  int32_t top = 0;
  int32_t bottom = 0;

  constexpr int32_t Height() const { return bottom - top + 1; }
  constexpr int32_t Down() const { return bottom - top; }  // as Rect::Down()

  friend constexpr bool operator==(const RowRange&, const RowRange&) = default;
};

// How many rows two ranges share.
constexpr int32_t RangeOverlapLength(RowRange a, RowRange b) {
  return std::max(std::min(a.bottom, b.bottom) - std::max(a.top, b.top) + 1, 0);
}

// The claim rule: a range takes a fragment when it covers seven tenths of its rows.
constexpr bool RangeMostlyCovered(RowRange range, RowRange fragment_rows) {
  const int32_t shared = RangeOverlapLength(range, fragment_rows);
  return shared > 0 && shared >= static_cast<int32_t>(0.7 * fragment_rows.Height());
}

inline RowRange DeskewedRows(const Fragment& fragment) {
  return {fragment.box.top + fragment.row_offset, fragment.box.bottom + fragment.row_offset};
}
// Those that all of them cover. There must be one.
inline RowRange DeskewedRows(const FragmentList& fragments) {
  RowRange rows = DeskewedRows(*fragments.front());
  for (const SmartFragmentPointer& fragment : fragments) {
    const RowRange other = DeskewedRows(*fragment);
    rows = {std::min(rows.top, other.top), std::max(rows.bottom, other.bottom)};
  }
  return rows;
}
inline int32_t DeskewedCentre(const Fragment& fragment) {
  return fragment.box.MiddleY() + fragment.row_offset;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ROW_RANGE_H_
