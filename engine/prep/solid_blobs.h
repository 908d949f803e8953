// Solid regions looked at once more, against the page itself: some are text, printed so densely
// that it ran together in the reduced images.
#ifndef DORVANE_ENGINE_PREP_SOLID_BLOBS_H_
#define DORVANE_ENGINE_PREP_SOLID_BLOBS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/zones/page_record.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

// The regions of the solid mask that are stacks of text lines. Bitmaps without any have no memory.
struct TextBlobs {
  Bitmap full;   // those that nearly fill their boxes
  Bitmap loose;  // the others
};
TextBlobs SplitSolidBlobs(const PageRecord& page, const Bitmap& solid_mask,
                          const ReductionShifts& level2);

// Tells picture zones by how much of their solid ink has been confirmed as pictures.
void PictureZoneTypes(const Bitmap& solid_mask, const Bitmap& picture_mask,
                      const ReductionShifts& level2);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_SOLID_BLOBS_H_
