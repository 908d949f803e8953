// White text on black: dark blocks of the page whose holes stand in lines like letters. They must
// be known before solid regions are looked for, which they'd be taken for.
#ifndef DORVANE_ENGINE_PREP_INVERSE_BLOCKS_H_
#define DORVANE_ENGINE_PREP_INVERSE_BLOCKS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

// Makes inverse_block_mask from the images of level 1 and 2. `within`, an image of level 2, says
// where blocks are looked for; null for everywhere. False, and no mask, when there are none.
bool FindLongStrokes(const Bitmap& page, const PrepMaskParams& params, const Bitmap* within,
                     PrepBitmaps& bitmaps);

// Makes the blocks' ground black where a printer's screen leaves white dots, too small for letters.
// Their white text could not be told from them.
void InverseBlocksFillDots(const Bitmap& blocks, const ReductionShifts& level2, Bitmap& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_INVERSE_BLOCKS_H_
