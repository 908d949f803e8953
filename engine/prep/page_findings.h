// What page preparation has found, put where later steps look for it: rules into the store of rule
// lines (engine/zones/rule_lines.h), areas that text lines have to know of into zones of their own.
#ifndef DORVANE_ENGINE_PREP_PAGE_FINDINGS_H_
#define DORVANE_ENGINE_PREP_PAGE_FINDINGS_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_bitmaps.h"
#include "engine/prep/rule_masks.h"
#include "engine/runtime/rect.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

// Moves the rules that lie wholly within or beside a solid region into the solid mask.
void SolidAbsorbRules(PrepBitmaps& bitmaps);

// Replaces the rule lines of the page by those of the two rule masks, and answers how many
// components the masks have. `level2` is the scale of the masks.
int RuleLinesCollect(const Bitmap& page, const PrepBitmaps& bitmaps, const RulesFound& found,
                     const ReductionShifts& level2);

// Where horizontal rules meet vertical ones, kRuleCrossingsZone takes the junctions and the given
// boxes of the vertical rules out of all text zones.
void RuleZoneReserve(const PrepBitmaps& bitmaps, std::span<const Rect> vertical_rules,
                     const ReductionShifts& level2);

// Makes kPictureTextZone and kSolidRegionsZone.
void ReservedZonesFromMasks(const Bitmap& picture_candidates, const Bitmap& solid_mask,
                            const ReductionShifts& level2);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_FINDINGS_H_
