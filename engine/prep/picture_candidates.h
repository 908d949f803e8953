// Where a page may hold pictures: what wide runs of white don't explain.
#ifndef DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_
#define DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

// A level-2 image of everything but white space and the thin bands of ink in it, such as lines of
// text between wide margins.
Bitmap PictureCandidates(const Bitmap& page, const PrepMaskParams& params,
                         const PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_
