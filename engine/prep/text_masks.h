// Where the text of the page is. Automatic zoning looks at the white between the ink: gaps between
// lines lie, gaps between columns stand, and what neither of them parts belongs together.
#ifndef DORVANE_ENGINE_PREP_TEXT_MASKS_H_
#define DORVANE_ENGINE_PREP_TEXT_MASKS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

// Takes out of page_level2_text what is too thin or too loose for text: the fringes of rules,
// specks that don't lie together.
void TextCandidatesClean(const PrepMaskParams& params, PrepBitmaps& bitmaps);

enum class SolidRegionsOnPage { kNone, kSome };

// Makes text_mask and text_line_mask from page_level2_text. False, and no masks, for a blank image.
bool TextMaskBuild(const PrepMaskParams& params, SolidRegionsOnPage solid_regions,
                   PrepBitmaps& bitmaps);

// The typical length of black runs along rows and columns. Long ones, and images without any,
// answer 15 and 18.
int RunModeH(const Bitmap& image);
int RunModeV(const Bitmap& image);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_TEXT_MASKS_H_
