#include "engine/fragments/fragment_shape.h"

#include <algorithm>

#include "engine/fragments/region_query.h"

namespace dorvane {

const RunShape& FragmentGetShape(Fragment& fragment) {
  if (!fragment.shape_is_settled && fragment.shape.IsEmpty() && fragment.is_component &&
      fragment.owner != nullptr) {
    fragment.shape = RegionQueryFindShape(*fragment.owner, fragment);
    fragment.shape_is_settled = true;
  }
  return fragment.shape;
}

void FragmentDrawInto(Fragment& fragment, Bitmap& bitmap, const DrawPlace& place) {
  RunShapeDraw(FragmentGetShape(fragment), bitmap, place);
}

Bitmap FragmentToBitmap(Fragment& fragment) {
  const FragmentBox& box = fragment.box;
  Bitmap bitmap = BitmapForBox(box);
  FragmentDrawInto(fragment, bitmap, {.x0 = box.left, .y0 = box.top});
  return bitmap;
}

int FragmentHoleCount(Fragment& fragment) {
  constexpr int kMostHoles = 14;
  if (fragment.hole_count < 0) {
    const int32_t resolution =
        fragment.owner != nullptr ? fragment.owner->allocator->y_resolution : 0;
    const int holes = RunShapeHoleCount(FragmentGetShape(fragment), resolution / 100);
    fragment.hole_count = static_cast<int8_t>(std::min(holes, kMostHoles));
  }
  return fragment.hole_count;
}

}  // namespace dorvane
