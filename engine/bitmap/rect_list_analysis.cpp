/*
 * Answers questions about lists of boxes from their coordinates alone, without painting a pixel.
 * Closing is done by taking boxes out of boxes, twice. The touch and split tests sort by top
 * first, so that a scan can stop at the first box that starts too low.
 */
#include "engine/bitmap/rect_list_analysis.h"

#include <algorithm>

namespace dorvane {
namespace {

// True when a box of `a`, grown by `reach`, overlaps one of `b`.
bool MeetWithin(std::span<Rect> a, std::span<Rect> b, int32_t reach) {
  if (!RectsOverlap(RectGrown(RectListBounds(a), reach, reach), RectListBounds(b))) return false;
  RectListSort(a);
  RectListSort(b);
  auto first =
      b.begin();  // those before it end above the current box of a, and above all later ones
  for (const Rect& box : a) {
    const Rect near = RectGrown(box, reach, reach);
    while (first != b.end() && first->bottom < near.top) ++first;
    // Tops are sorted but bottoms are not: a box after `first` may still end above `near`, so each
    // one needs the full test.
    for (auto other = first; other != b.end() && other->top <= near.bottom; ++other) {
      if (RectsOverlap(near, *other)) return true;
    }
  }
  return false;
}

}  // namespace

// The free space around the grown boxes, grown in turn, is what the closing leaves out.
RectList RectListClose(std::span<const Rect> boxes, int32_t dx, int32_t dy) {
  if (boxes.empty()) return {};
  const RectList grown = RectListGrow(boxes, dx, dy);
  RectList gaps = {RectGrown(RectListBounds(grown), 1, 1)};
  // With dx 2, columns 0-9 and 14-23 grow to meet at 11 and 12, and the gap closes. Were the
  // second box at 15-24, column 12 would stay free and grow back to 10-14, the whole gap.
  RectListSubtractList(gaps, grown);
  RectList closed = {RectListBounds(boxes)};
  RectListSubtractList(closed, RectListGrow(gaps, dx, dy));
  return closed;
}

bool RectListSplitConnected(std::span<Rect> boxes, EngineVector<RectList>* groups) {
  // A lone box can't split; `groups` then keeps what it held.
  if (boxes.size() < 2) return false;
  if (groups != nullptr) groups->clear();
  RectListSort(boxes);

  EngineVector<bool> taken(boxes.size());
  for (size_t seed = 0; seed < boxes.size(); ++seed) {
    if (taken[seed]) continue;
    taken[seed] = true;
    RectList group = {boxes[seed]};
    int32_t reach = boxes[seed].bottom;
    // The group grows while it is walked, hence the index: push_back may move the boxes.
    for (size_t member = 0; member < group.size(); ++member) {
      // Boxes before the seed are all taken. One that starts below reach + 1 touches no member,
      // nor does any after it.
      for (size_t i = seed + 1; i < boxes.size() && boxes[i].top <= reach + 1; ++i) {
        if (taken[i] || !RectsTouch(boxes[i], group[member])) continue;
        taken[i] = true;
        group.push_back(boxes[i]);
        reach = std::max(reach, boxes[i].bottom);
      }
    }
    // Only the first group can hold every box, so `groups` is still empty here.
    if (group.size() == boxes.size()) return false;
    if (groups == nullptr) return true;
    groups->push_back(std::move(group));
  }
  return true;
}

bool RectListsTouch(std::span<Rect> a, std::span<Rect> b) {
  return MeetWithin(a, b, 1);
}
bool RectListsOverlap(std::span<Rect> a, std::span<Rect> b) {
  return MeetWithin(a, b, 0);
}

bool RectListsOverlapAny(std::span<const Rect> a, std::span<const Rect> b) {
  return std::any_of(a.begin(), a.end(),
                     [b](const Rect& box) { return RectListOverlapsRect(b, box); });
}

EngineVector<ShapeRun> RectListBandIntervals(std::span<const Rect> boxes, const Rect& band,
                                             BandAxis axis) {
  EngineVector<ShapeRun> intervals;
  for (const Rect& box : boxes) {
    const Rect shared = RectIntersection(box, band);
    // Intervals follow the order of the boxes and are not joined where they overlap.
    if (shared.IsEmpty()) continue;
    intervals.push_back(axis == BandAxis::kRows ? ShapeRun{shared.top, shared.bottom}
                                                : ShapeRun{shared.left, shared.right});
  }
  return intervals;
}

}  // namespace dorvane
