/*
 * Joins boxes of a list when the space between them holds no ink, judged on a reduced mask whose
 * pixels stand for blocks of the page. The list's own boxes are wiped from that mask before the
 * test and filled in solid afterwards, so merging changes the mask as well as the list.
 */
#include "engine/bitmap/rect_list_ink.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/shape_drawing.h"

namespace dorvane {
namespace {

constexpr int64_t kNearlyFull = 85;  // percent

// Both edges are inclusive and round down, so every reduced pixel the box touches counts: with
// shift 3, 5-17 becomes 0-2.
Rect Reduced(const Rect& box, const ReducedMask& mask) {
  return {box.left >> mask.x_shift, box.top >> mask.y_shift, box.right >> mask.x_shift,
          box.bottom >> mask.y_shift};
}

RectList MergedRuns(std::span<const Rect> boxes, int32_t width, int32_t height,
                    const ReducedMask& mask) {
  const auto is_large = [=](const Rect& box) {
    return box.Across() >= width && box.Down() >= height;
  };
  RectList merged = {boxes[0]};
  // Each box is tried only against the last merged one, so the result depends on the order of the
  // list.
  for (const Rect& next : boxes.subspan(1)) {
    Rect both = merged.back();
    BoxUnion(both, next);
    if ((is_large(next) && is_large(merged.back())) ||
        !RectListBlankAfterCut(both, merged.back(), next, mask)) {
      merged.push_back(next);
    } else {
      merged.back() = both;
    }
  }
  return merged;
}

}  // namespace

bool RectListAnyInk(std::span<const Rect> boxes, const ReducedMask& mask) {
  return std::any_of(boxes.begin(), boxes.end(), [&mask](const Rect& box) {
    return RectCountInk(Reduced(box, mask), mask.bitmap) != 0;
  });
}

bool RectListBlankAfterCut(const Rect& all, const Rect& a, const Rect& b, const ReducedMask& mask) {
  RectList rest = {all};
  RectListSubtractBox(rest, a);
  RectListSubtractBox(rest, b);
  return !RectListAnyInk(RectListGrow(rest, 1 << mask.x_shift, 1 << mask.y_shift), mask);
}

void RectListMergeBlankGaps(RectList& list, int32_t width, int32_t height,
                            const ReducedMask& mask) {
  if (list.size() < 2) return;
  // The gap test looks one reduced pixel past the gap, into the boxes themselves, whose own ink
  // would otherwise prevent the merge.
  for (const Rect& box : list) RowsClearBox(mask.bitmap, Reduced(box, mask));
  const Rect bounds = RectListBounds(list);
  if (RectListArea(list) * 100 > RectArea(bounds) * kNearlyFull &&
      !RectListAnyInk({&bounds, 1}, mask)) {
    list = {bounds};
  } else {
    list = MergedRuns(list, width, height, mask);
  }
  for (const Rect& box : list) RowsFillBox(mask.bitmap, Reduced(box, mask));
}

}  // namespace dorvane
