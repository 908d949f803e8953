// How far ink reaches across each row or column of a box: what is seen of a blob from its sides.
#ifndef DORVANE_ENGINE_LINES_INK_EXTENTS_H_
#define DORVANE_ENGINE_LINES_INK_EXTENTS_H_

#include <algorithm>
#include <cstdint>

#include "engine/lines/blob.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// The columns that ink covers in a row, or the rows in a column, from the first to the last.
struct InkExtent {
  bool HasInk() const { return first <= last; }
  void Add(int32_t from, int32_t to) {
    first = std::min(first, from);
    last = std::max(last, to);
  }

  int32_t first = 32'767;  // without ink, a minimum over `first` and a maximum over `last` hold
  int32_t last = 0;

  friend bool operator==(const InkExtent&, const InkExtent&) = default;
};

// One entry for each row, or column, of the box, inside which the ink is clipped.
EngineVector<InkExtent> BlobRowExtents(const Blob& blob, const Rect& box);
EngineVector<InkExtent> BlobColumnExtents(const Blob& blob, const Rect& box);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_INK_EXTENTS_H_
