#include "engine/bitmap/rect_list.h"

#include <algorithm>

namespace dorvane {
namespace {

// Appends the parts of `box` outside `cut`; the two overlap. Strips above and below the cut take
// the box's full width, and what is left of the rows between them lies beside the cut. Only where
// a strip stays on the left but none above does the left strip take the full height instead, and
// with it the right one. How the area is cut up, and in which order, shows in the zones.
void AppendDifference(const Rect& box, const Rect& cut, RectList& parts) {
  const bool above = cut.top > box.top, below = cut.bottom < box.bottom;
  const bool left = cut.left > box.left, right = cut.right < box.right;
  const Rect hole = RectIntersection(box, cut);

  if (above) parts.push_back({box.left, box.top, box.right, cut.top - 1});
  if (left && below && !above) {
    parts.push_back({box.left, box.top, cut.left - 1, box.bottom});
    parts.push_back({cut.left, cut.bottom + 1, hole.right, box.bottom});
    if (right) parts.push_back({cut.right + 1, box.top, box.right, box.bottom});
    return;
  }
  if (left) parts.push_back({box.left, hole.top, cut.left - 1, hole.bottom});
  if (right) parts.push_back({cut.right + 1, hole.top, box.right, hole.bottom});
  if (below) parts.push_back({box.left, cut.bottom + 1, box.right, box.bottom});
}

}  // namespace

void RectListSort(std::span<Rect> boxes) {
  std::sort(boxes.begin(), boxes.end(), RectCompareTopLeft);
}

bool RectListIsValid(std::span<const Rect> boxes) {
  return std::none_of(boxes.begin(), boxes.end(), [](const Rect& box) { return box.IsEmpty(); });
}

Rect RectListBounds(std::span<const Rect> boxes) {
  Rect bounds;
  for (const Rect& box : boxes) BoxUnion(bounds, box);
  return bounds;
}

int64_t RectListArea(std::span<const Rect> boxes) {
  int64_t area = 0;
  for (const Rect& box : boxes) area += RectArea(box);
  return area;
}

bool RectListContainsPoint(std::span<const Rect> boxes, int32_t x, int32_t y) {
  return RectListOverlapsRect(boxes, {x, y, x, y});
}

bool RectListOverlapsRect(std::span<const Rect> boxes, const Rect& box) {
  return std::any_of(boxes.begin(), boxes.end(),
                     [&box](const Rect& other) { return RectsOverlap(other, box); });
}

RectList RectListConcat(std::span<const Rect> a, std::span<const Rect> b) {
  RectList list;
  list.reserve(a.size() + b.size());
  list.insert(list.end(), a.begin(), a.end());
  list.insert(list.end(), b.begin(), b.end());
  return list;
}

RectList RectListGrow(std::span<const Rect> boxes, int32_t dx, int32_t dy) {
  RectList list(boxes.begin(), boxes.end());
  for (Rect& box : list) box = RectGrown(box, dx, dy);
  return list;
}

void RectListClipToRect(RectList& list, const Rect& frame) {
  for (Rect& box : list) box = RectIntersection(box, frame);
  std::erase_if(list, [](const Rect& box) { return box.IsEmpty(); });
}

bool RectListSubtractBox(RectList& list, const Rect& cut) {
  if (!RectListOverlapsRect(list, cut)) return false;
  RectList rest;
  rest.reserve(list.size() + 3);
  for (const Rect& box : list) {
    if (RectsOverlap(box, cut)) {
      AppendDifference(box, cut, rest);
    } else {
      rest.push_back(box);
    }
  }
  list = std::move(rest);
  return true;
}

bool RectListSubtractList(RectList& list, std::span<const Rect> cuts) {
  bool changed = false;
  for (const Rect& cut : cuts) changed |= RectListSubtractBox(list, cut);
  return changed;
}

RectList RectListDifference(std::span<const Rect> boxes, std::span<const Rect> cuts) {
  RectList rest(boxes.begin(), boxes.end());
  RectListSubtractList(rest, cuts);
  return rest;
}

}  // namespace dorvane
