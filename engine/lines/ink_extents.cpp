/*
 * Clips the runs of a blob to a box and notes, for each row or column of it, the first and last
 * place with ink. Both functions share one walk over the runs and differ only in what they index
 * by; gaps between the ends aren't recorded.
 */
#include "engine/lines/ink_extents.h"

namespace dorvane {
namespace {

template <typename Visit>
void ForEachRunInside(const Blob& blob, const Rect& box, Visit visit) {
  for (const Span& span : blob.spans) {
    if (span.row < box.top || span.row > box.bottom) continue;
    // With a box from 10 to 20, a run from 5 to 12 becomes 10 to 12, while one from 2 to 6 becomes
    // 10 to 6 and is skipped.
    const int32_t first = std::max(span.first, box.left);
    const int32_t last = std::min(span.last, box.right);
    if (first <= last) visit(span.row, first, last);
  }
}

}  // namespace

EngineVector<InkExtent> BlobRowExtents(const Blob& blob, const Rect& box) {
  EngineVector<InkExtent> extents(static_cast<size_t>(box.Height()));
  ForEachRunInside(blob, box, [&](int32_t row, int32_t first, int32_t last) {
    extents[static_cast<size_t>(row - box.top)].Add(first, last);
  });
  return extents;
}

EngineVector<InkExtent> BlobColumnExtents(const Blob& blob, const Rect& box) {
  EngineVector<InkExtent> extents(static_cast<size_t>(box.Width()));
  ForEachRunInside(blob, box, [&](int32_t row, int32_t first, int32_t last) {
    for (int32_t x = first; x <= last; ++x)
      extents[static_cast<size_t>(x - box.left)].Add(row, row);
  });
  return extents;
}

}  // namespace dorvane
