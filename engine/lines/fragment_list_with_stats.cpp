/*
 * Measures a list of fragments when first asked and keeps the results until the list is changed.
 * Change() drops them before it hands out the list, so its reference must not be used for changes
 * after a later measurement, or stale values stay.
 */
#include "engine/lines/fragment_list_with_stats.h"

#include <algorithm>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/median.h"

namespace dorvane {

FragmentList& FragmentListWithStats::Change() {
  median_height_.reset();
  box_.reset();
  deskewed_box_.reset();
  return fragments_;
}

int32_t FragmentListWithStats::MedianHeight() {
  if (!median_height_) {
    EngineVector<int32_t> heights;
    heights.reserve(fragments_.size());
    for (const SmartFragmentPointer& fragment : fragments_) {
      heights.push_back(fragment->box.Height());
    }
    median_height_ = heights.empty() ? 0 : Median(heights);
  }
  return *median_height_;
}

const FragmentBox& FragmentListWithStats::Box() {
  if (!box_) box_ = BoundingBox(fragments_);
  return *box_;
}

const FragmentBox& FragmentListWithStats::DeskewedBox() {
  if (!deskewed_box_) {
    // Set before the loop, so that a list without fragments is remembered too, as an empty box.
    deskewed_box_.emplace();
    for (const SmartFragmentPointer& fragment : fragments_) {
      FragmentBox box = fragment->box;
      if (box.IsEmpty()) continue;
      box.top += fragment->row_offset;
      box.bottom += fragment->row_offset;
      BoxUnion(*deskewed_box_, box);
    }
  }
  return *deskewed_box_;
}

}  // namespace dorvane
