// Where white letters on black are real: the dark blocks of the page's inverted zones, as automatic
// zoning has seen them. Their outline is truer than that of the zones, so the lines of such a zone
// leave out what lies beside it.
#ifndef DORVANE_ENGINE_ZONES_ZONING_MASK_H_
#define DORVANE_ENGINE_ZONES_ZONING_MASK_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// A blank mask of the label map's size (zoning_labels.h).
void ZoningMaskCreate();
void ZoningMaskFree();

// Null while there is no mask; nothing is added then.
const Bitmap* ZoningMaskGet();

// Adds the blocks that a page image of the mask's size shows within inverted zones, their letters
// filled.
void ZoningMaskAddFilled(const Bitmap& page);

// Adds blocks that are known, without their outermost pixels.
void ZoningMaskAddEroded(const Bitmap& blocks);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONING_MASK_H_
