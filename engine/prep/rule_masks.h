// The rules of a page: lines of tables, separators, underlines. They must be taken neither for text
// nor for pictures.
#ifndef DORVANE_ENGINE_PREP_RULE_MASKS_H_
#define DORVANE_ENGINE_PREP_RULE_MASKS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/rect_list.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/prep_params.h"

namespace dorvane {

struct RulesFound {
  bool horizontal = false;
  bool vertical = false;
};

// Fills the two rule masks from page_level1.
RulesFound RuleMasksBuild(const PrepMaskParams& params, PrepBitmaps& bitmaps);

// Checks the vertical rules against the page itself, then takes all rules from page_level1 and
// leaves them in rule_mask_level1. Answers the boxes of the vertical rules on the page.
RectList RuleMasksApply(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps,
                        RulesFound& found);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_RULE_MASKS_H_
