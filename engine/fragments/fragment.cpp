#include "engine/fragments/fragment.h"

#include <algorithm>

#include "engine/fragments/region_query.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr int kMostHoles = 14;

// Lines keep their fragments beyond a recognition run, so only the page ends them.
constinit Pool<Fragment> g_fragments{"page fragment", kPageLifetime, 70};

}  // namespace

SmartFragmentPointer FragmentCreate(Fragment fragment) {
  fragment.references = 0;  // those of another one, when it's a copy
  return SmartFragmentPointer(g_fragments.New(std::move(fragment)));
}

void FragmentFree(Fragment* fragment) {
  g_fragments.Free(fragment);
}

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
  if (fragment.hole_count < 0) {
    const int32_t resolution =
        fragment.owner != nullptr ? fragment.owner->allocator->y_resolution : 0;
    const int holes = RunShapeHoleCount(FragmentGetShape(fragment), resolution / 100);
    fragment.hole_count = static_cast<int8_t>(std::min(holes, kMostHoles));
  }
  return fragment.hole_count;
}

}  // namespace dorvane
