// What zoning and layout ask about the boxes of zones: whether two zones touch, into how many parts
// one falls, and what the outline around scattered boxes is.
//
// Only tests call RectListBandIntervals, RectListsOverlap and RectListsOverlapAny so far.
#ifndef DORVANE_ENGINE_BITMAP_RECT_LIST_ANALYSIS_H_
#define DORVANE_ENGINE_BITMAP_RECT_LIST_ANALYSIS_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/run_shape.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

// Fills the gaps between the boxes: the closing of their area by a box of 2 dx + 1 by 2 dy + 1
// pixels, cut to their bounds. With dx and dy as large as the page this is their rectilinear hull:
// all that has some of the area in each of its four quadrants.
RectList RectListClose(std::span<const Rect> boxes, int32_t dx, int32_t dy);

// True when the boxes fall into several groups that don't touch, which `groups` then receives.
// Sorts the boxes by top and left; the groups come in the order of their first boxes.
bool RectListSplitConnected(std::span<Rect> boxes, EngineVector<RectList>* groups = nullptr);

// True when a box of one list touches, or overlaps, a box of the other. Both sort the lists by top
// and left.
bool RectListsTouch(std::span<Rect> a, std::span<Rect> b);
bool RectListsOverlap(std::span<Rect> a, std::span<Rect> b);

// The same for short lists whose order must not change.
bool RectListsOverlapAny(std::span<const Rect> a, std::span<const Rect> b);

// Where the boxes cross `band`: for each that does, its extent within the band.
enum class BandAxis { kColumns, kRows };
EngineVector<ShapeRun> RectListBandIntervals(std::span<const Rect> boxes, const Rect& band,
                                             BandAxis axis);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RECT_LIST_ANALYSIS_H_
