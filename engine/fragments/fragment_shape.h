// The ink of a fragment. The query that found the fragment knows its shape, so it is asked for it
// when somebody needs it.
#ifndef DORVANE_ENGINE_FRAGMENTS_FRAGMENT_SHAPE_H_
#define DORVANE_ENGINE_FRAGMENTS_FRAGMENT_SHAPE_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/fragments/fragment.h"

namespace dorvane {

// The fragment's runs, in page coordinates. Extraction can build them at once; otherwise they are
// taken from the image on first use. Empty when the image no longer shows the fragment.
const RunShape& FragmentGetShape(Fragment& fragment);

// Its ink, in a bitmap of somebody else or in one as large as its box.
void FragmentDrawInto(Fragment& fragment, Bitmap& bitmap, const DrawPlace& place = {});
Bitmap FragmentToBitmap(Fragment& fragment);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_FRAGMENTS_FRAGMENT_SHAPE_H_
