/*
 * Fetches a fragment's runs through its owner, keeps them in the fragment and draws from them.
 */
#include "engine/fragments/fragment_shape.h"

#include "engine/fragments/region_query.h"

namespace dorvane {

const RunShape& FragmentGetShape(Fragment& fragment) {
  // A piece, or a fragment without an owner, can't be looked up, so it gives back the shape it
  // holds, even an empty one.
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

}  // namespace dorvane
