// What wide runs of white explain of a page: white space, and thin bands of ink in it such as lines
// of text between wide margins. Pictures can only be in the rest.
#ifndef DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_
#define DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

// Images of level 2.
struct WideRuns {
  Bitmap explained;
  Bitmap bands;  // besides, where the widest white explains bands as high as the largest letters
};

enum class WideBands { kLeaveOut, kFind };
WideRuns FindWideRuns(const Bitmap& page, const PrepMaskParams& params, const PrepBitmaps& bitmaps,
                      WideBands wide_bands);

// Where a page may hold pictures, for those who ask no further.
Bitmap PictureCandidates(const Bitmap& page, const PrepMaskParams& params,
                         const PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PICTURE_CANDIDATES_H_
