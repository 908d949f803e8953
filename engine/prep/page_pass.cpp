#include "engine/prep/page_pass.h"

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_findings.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/run_statistics.h"
#include "engine/prep/solid_mask.h"
#include "engine/runtime/error.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {
namespace {

// Level 1 loses the ink under a mask of level 2.
void RemoveFromLevel1(const Bitmap& mask, PrepBitmaps& bitmaps) {
  BitmapCombineScaled(bitmaps.page_level1, mask, 1, 1, RasterOpCode::kAndNot);
}

// Hatching and halftones look like many rules that lie close together. They turn from rules into
// solid regions.
void DropCrowdedRules(PrepBitmaps& bitmaps) {
  Bitmap& vertical = bitmaps.v_rule_mask;
  Bitmap crowded = BitmapCloneBlank(vertical);
  MorphCloseLine(vertical, crowded, 4);
  MorphOpenLine(crowded, crowded, 8);
  RasterOp(crowded, vertical, RasterOpCode::kAndNot);
  RasterOp(crowded, bitmaps.solid_mask, RasterOpCode::kOr);

  Bitmap& horizontal = bitmaps.h_rule_mask;
  MorphCloseVLine(horizontal, crowded, 3);
  MorphOpenVLine(crowded, crowded, 8);
  RasterOp(crowded, horizontal, RasterOpCode::kAndNot);
  RasterOp(crowded, bitmaps.solid_mask, RasterOpCode::kOr);
}

void CollectRules(const Bitmap& image, const RulesFound& found, const ReductionShifts& level2,
                  PrepBitmaps& bitmaps) {
  constexpr int kManyRules = 50;
  const int count = RuleLinesCollect(image, bitmaps, found, level2);
  if (count <= kManyRules) return;
  DropCrowdedRules(bitmaps);
  RuleLinesCollect(image, bitmaps, found, level2);
}

}  // namespace

int PreprocessPage(const PageRecord& page, PrepOption, PrepPass) {
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  if (!resolution) return Result(EngineError::kPreprocessingRefused);
  const PrepMaskParams params = PrepMaskParamsBuild(*resolution, false);
  const ReductionShifts level2 = {resolution->shifts.x + 1, resolution->shifts.y + 1};
  PrepBitmaps bitmaps(page, *resolution);
  PageLevelsBuild(page, params, bitmaps);
  const Bitmap image = PageRows(page, 0, page.height);
  if (ZonesCountFiltered(ZoneIsInvertedFlag) > 0) {
    ZoningMaskCreate();
    ZoningMaskAddFilled(MaskReduced(bitmaps.page_level1));
  }
  PrepCheckAbort();

  const bool has_solid = SolidMaskBuild(bitmaps.page_level3_solid, bitmaps.page_level3, params,
                                        SolidOutline::kSmoothed, bitmaps.solid_mask);
  if (has_solid) RemoveFromLevel1(bitmaps.solid_mask, bitmaps);
  PrepCheckAbort();

  RulesFound rules = RuleMasksBuild(params, bitmaps);
  PrepCheckAbort();
  if (has_solid) {
    SolidAbsorbRules(bitmaps);
    RemoveFromLevel1(bitmaps.solid_mask, bitmaps);
  }
  const RectList vertical_rules = RuleMasksApply(image, params, bitmaps, rules);
  RuleZoneReserve(bitmaps, vertical_rules, level2);
  PrepCheckAbort();

  ReservedZonesFromMasks(PictureCandidates(image, params, bitmaps), bitmaps.solid_mask, level2);
  PrepCheckAbort();
  CollectRules(image, rules, level2, bitmaps);
  PrepCheckAbort();

  if (has_solid) SolidMaskClose(params, bitmaps);
  RunStatsEvaluate(page, params, bitmaps.solid_mask, SolidRegions::kKeep);
  return 0;
}

}  // namespace dorvane
