// A RectList is an area of the page given as boxes: a zone, its visible part, the free space
// around it. Zoning adds such lists up, takes them out of one another and grows them.
//
// No box of a list is empty, but boxes may overlap. Later steps take the boxes as they come, so
// every operation here also says in which order it leaves them.
//
// Only tests call RectListDifference and RectListContainsPoint so far.
#ifndef DORVANE_ENGINE_BITMAP_RECT_LIST_H_
#define DORVANE_ENGINE_BITMAP_RECT_LIST_H_

#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

using RectList = EngineVector<Rect>;

// True when the boxes share a pixel.
constexpr bool RectsOverlap(const Rect& a, const Rect& b) {
  return a.bottom >= b.top && a.top <= b.bottom && a.right >= b.left && a.left <= b.right;
}

// True when the boxes overlap or are neighbours, even if only their corners meet.
constexpr bool RectsTouch(const Rect& a, const Rect& b) {
  return RectsOverlap({a.left - 1, a.top - 1, a.right + 1, a.bottom + 1}, b);
}

// The part that both boxes cover, perhaps empty.
constexpr Rect RectIntersection(const Rect& a, const Rect& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

constexpr Rect RectGrown(const Rect& box, int32_t dx, int32_t dy) {
  return {box.left - dx, box.top - dy, box.right + dx, box.bottom + dy};
}

constexpr int64_t RectArea(const Rect& box) {
  return int64_t{box.Width()} * box.Height();
}

// The order from top to bottom, and from left to right among equal tops.
constexpr bool RectCompareTopLeft(const Rect& a, const Rect& b) {
  return a.top != b.top ? a.top < b.top : a.left < b.left;
}
void RectListSort(std::span<Rect> boxes);

bool RectListIsValid(std::span<const Rect> boxes);
Rect RectListBounds(std::span<const Rect> boxes);

// The sum over the boxes: what two of them share counts twice.
int64_t RectListArea(std::span<const Rect> boxes);

bool RectListContainsPoint(std::span<const Rect> boxes, int32_t x, int32_t y);
bool RectListOverlapsRect(std::span<const Rect> boxes, const Rect& box);

RectList RectListConcat(std::span<const Rect> a, std::span<const Rect> b);
RectList RectListGrow(std::span<const Rect> boxes, int32_t dx, int32_t dy);

// Cuts every box to `frame` and drops those outside.
void RectListClipToRect(RectList& list, const Rect& frame);

// Take pixels out of a list. A box that loses some is replaced, in its place, by the pieces that
// are left. True when any box did.
bool RectListSubtractBox(RectList& list, const Rect& cut);
bool RectListSubtractList(RectList& list, std::span<const Rect> cuts);
RectList RectListDifference(std::span<const Rect> boxes, std::span<const Rect> cuts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RECT_LIST_H_
