// Pictures among what wide runs of white don't explain, told from text by the components that the
// page has there.
#ifndef DORVANE_ENGINE_PREP_PICTURE_CONFIRM_H_
#define DORVANE_ENGINE_PREP_PICTURE_CONFIRM_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"
#include "engine/prep/rule_masks.h"

namespace dorvane {

struct PicturesFound {
  Bitmap candidates;  // everything but white space, as PictureCandidates answers it
  int count = 0;      // of the pictures
};

// Makes picture_mask. Its pictures join the solid mask, and page_level1 and the rules lose them.
PicturesFound PictureConfirm(const Bitmap& page, const PrepMaskParams& params, RulesFound& rules,
                             PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PICTURE_CONFIRM_H_
