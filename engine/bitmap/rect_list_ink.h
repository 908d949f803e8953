// Zones' boxes beside a mask of the page at a reduced scale: where the gaps between boxes hold no
// ink, the boxes can be joined.
#ifndef DORVANE_ENGINE_BITMAP_RECT_LIST_INK_H_
#define DORVANE_ENGINE_BITMAP_RECT_LIST_INK_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/rect_list.h"

namespace dorvane {

// A mask in which a pixel stands for 2^x_shift by 2^y_shift of the boxes' pixels.
struct ReducedMask {
  Bitmap& bitmap;
  int x_shift = 0, y_shift = 0;
};

// True when the mask has ink under any of the boxes.
bool RectListAnyInk(std::span<const Rect> boxes, const ReducedMask& mask);

// True when the mask is blank around `a` and `b` as far as `all` reaches, and one of its pixels
// further.
bool RectListBlankAfterCut(const Rect& all, const Rect& a, const Rect& b, const ReducedMask& mask);

// Joins each box with those that follow it in the list, as long as the gaps hold no ink but that of
// the list's own boxes. Boxes that are both wider than `width` and higher than `height` stay apart,
// unless all of them together nearly fill their bounds. The mask has ink under all boxes
// afterwards.
void RectListMergeBlankGaps(RectList& list, int32_t width, int32_t height, const ReducedMask& mask);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RECT_LIST_INK_H_
