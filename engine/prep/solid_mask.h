// The solid regions of a page: pictures, halftones and other areas of dense ink that hold neither
// text nor rules.
#ifndef DORVANE_ENGINE_PREP_SOLID_MASK_H_
#define DORVANE_ENGINE_PREP_SOLID_MASK_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/components.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

enum class SolidOutline { kAsFound, kSmoothed };

// Finds them in two images of level 3, PrepBitmaps::page_level3_solid and page_level3 or the same
// of a part of the page, and uses both up. `mask` has twice their size; it's written only when the
// answer is true, but for its margins.
bool SolidMaskBuild(Bitmap& solid, Bitmap& ink, const PrepMaskParams& params, SolidOutline outline,
                    Bitmap& mask);

// Adds rows of upright bars: hatching and barcodes, which otherwise look like lines of large type.
// True when there are any.
bool SolidMaskAddBars(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps);

// Takes lines of text out of the page's solid mask: captions stand so close to their pictures that
// both hang together in the reduced images. `pieces` are the page's own, whose letters show that.
// Answers where these lines are, as an image of level 2.
Bitmap SolidMaskReleaseLines(const CcrResult& pieces, const PrepMaskParams& params,
                             PrepBitmaps& bitmaps);

// Grows the page's solid mask into the ink that hangs together with it, as long as that isn't text,
// and takes it out of page_level1. `lines_beside` are known to be text.
void SolidMaskGrow(const Bitmap& lines_beside, PrepBitmaps& bitmaps);

// Takes dark borders of the scan out of a solid mask: long bars at the edges of the page and what
// hangs on them. If there are any, thin parts of what's left go, too, and all of it becomes ink
// that may be text.
void SolidMaskBorderClean(const PrepMaskParams& params, Bitmap& mask, Bitmap& page_level2_text);

// Fills the gaps in the page's solid mask, but not across white corridors, rules or text.
void SolidMaskClose(const PrepMaskParams& params, PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_SOLID_MASK_H_
