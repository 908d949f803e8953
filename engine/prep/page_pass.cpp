#include "engine/prep/page_pass.h"

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/auto_zones.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/inverted_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/margin_zones.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_findings.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_split.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/page_tests.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/preprocessing.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/run_statistics.h"
#include "engine/prep/solid_mask.h"
#include "engine/prep/text_direction.h"
#include "engine/prep/text_masks.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/error.h"
#include "engine/runtime/prep_abort.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "engine/zones/zoning_mask.h"

namespace dorvane {
namespace {

using enum PrepOption;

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

// What the passes over zones of boxes have to know, while they run.
class BoxZonesScope {
 public:
  BoxZonesScope() { BoxZoneMasksCreate(); }
  ~BoxZonesScope() { BoxZoneMasksFree(); }
  BoxZonesScope(const BoxZonesScope&) = delete;
  BoxZonesScope& operator=(const BoxZonesScope&) = delete;
};

// One pass over the page. What its steps find is kept here for those that follow.
class Pass {
 public:
  Pass(const PageRecord& page, PrepOption options, const WorkingResolution& resolution)
      : page_(page),
        options_(options),
        params_(PrepMaskParamsBuild(resolution, HasAny(options, kWorn))),
        level2_{resolution.shifts.x + 1, resolution.shifts.y + 1},
        image_(PageRows(page, 0, page.height)),
        bitmaps_(page, resolution) {
    params_.spares_pictures = HasAny(options, kSparePictures);
  }

  PassResult Run(PrepPass pass) {
    PageLevelsBuild(page_, params_, bitmaps_);
    PrepCheckAbort();
    FindInverseBlocks();
    if (pass == PrepPass::kSplitTest) {
      PageSplitDetect(bitmaps_);
      return {.end = PassEnd::kEarly};
    }
    FindSolidRegions();
    FindRules();
    if (pass == PrepPass::kTextDirection || Has(kTestDirection | kTurnVertical)) {
      const TextDirection direction = TextDirectionTest(bitmaps_.page_level1);
      if (direction == TextDirection::kVertical) return {.end = PassEnd::kVerticalText};
      if (pass == PrepPass::kTextDirection) return {.end = PassEnd::kEarly};
    }
    PrepCheckAbort();
    FindPictures();
    if (Has(kFindZones)) FindText();
    if (masks_.solid) SolidMaskClose(params_, bitmaps_);
    RunStatsEvaluate(page_, params_, bitmaps_.solid_mask,
                     Has(kErasePictures) ? SolidRegions::kErase : SolidRegions::kKeep);
    PrepCheckAbort();
    if (Has(kFindZones)) return {.error = MakeZones()};
    if (Has(kMeasureZones)) AnalyseZones();
    return {};
  }

 private:
  bool Has(PrepOption option) const { return HasAny(options_, option); }

  // White text on black.
  void FindInverseBlocks() {
    if (ZonesCountFiltered(ZoneIsInvertedFlag) > 0) {
      ZoningMaskCreate();
      ZoningMaskAddFilled(MaskReduced(bitmaps_.page_level1));
    }
  }

  // Dense ink that's neither text nor rules.
  void FindSolidRegions() {
    masks_.solid = SolidMaskBuild(
        bitmaps_.page_level3_solid, bitmaps_.page_level3, params_,
        Has(kFindZones) ? SolidOutline::kAsFound : SolidOutline::kSmoothed, bitmaps_.solid_mask);
    masks_.solid |= PictureZonesType14ToMask(bitmaps_.solid_mask);
    if (masks_.solid) RemoveFromLevel1(bitmaps_.solid_mask, bitmaps_);
    PrepCheckAbort();
  }

  void FindRules() {
    rules_ = RuleMasksBuild(params_, bitmaps_);
    PrepCheckAbort();
    if (masks_.solid) {
      SolidAbsorbRules(bitmaps_);
      RemoveFromLevel1(bitmaps_.solid_mask, bitmaps_);
    }
    const RectList vertical_rules = RuleMasksApply(image_, params_, bitmaps_, rules_);
    RuleZoneReserve(bitmaps_, vertical_rules, level2_);
    PrepCheckAbort();
  }

  void FindPictures() {
    ReservedZonesFromMasks(PictureCandidates(image_, params_, bitmaps_), bitmaps_.solid_mask,
                           level2_);
    PrepCheckAbort();
    CollectRules(image_, rules_, level2_, bitmaps_);
    PrepCheckAbort();
  }

  void FindText() {
    bitmaps_.page_level2_text = MaskReduced(bitmaps_.page_level1);
    TextCandidatesClean(params_, bitmaps_);
    masks_.text = TextMaskBuild(
        params_, masks_.solid ? SolidRegionsOnPage::kSome : SolidRegionsOnPage::kNone, bitmaps_);
    PrepCheckAbort();
  }

  // The masks become zones, which are tidied up and handed to layout analysis.
  int MakeZones() {
    masks_.h_rules = rules_.horizontal;
    masks_.v_rules = rules_.vertical;
    const int result = AutoZoneClassesAndMasks(params_, masks_, bitmaps_);
    PrepCheckAbort();
    Layout().reset_settings();
    ZonesTypeCleanup();
    Layout().drop_border_noise();
    ZoningMaskFree();
    ZoningLabelsMarkValid();
    if (SettingGet(Setting::kMarginTest) != 0) {
      MarginZonesReclassify(StatusGet(StatusWord::kPageRotation),
                            SettingGet(Setting::kMarginWidth) * page_.x_resolution / 100);
    }
    const BoxZonesScope box_zones;
    PictureZonesAbsorbBlankZones();
    ZonesMergeBlankGaps(false);
    ZonesResolveOverlaps();
    ZonesSplitDisconnected();
    MeasureZones();
    PrepCheckAbort();
    if (!Has(kSkipLayout)) AnalyseLayout();
    ZoneBoxListsNormalize();
    ZonesMergeBlankGaps(true);
    ZonesTypeSettle();
    return result;
  }

  // For zones that were there before.
  void AnalyseZones() {
    MeasureZones();
    const BoxZonesScope box_zones;
    Layout().auto_zone();
  }

  void MeasureZones() {
    const Bitmap& ink = bitmaps_.page_level1;
    Bitmap half((ink.width() + 1) / 2, ink.height()), quarter((ink.width() + 3) / 4, ink.height());
    BitmapReduce(ink, half, RasterOpCode::kOr);
    BitmapReduce(half, quarter, RasterOpCode::kOr);
    ZoneImageStatsMeasure(quarter, {level2_.x + 1, level2_.y - 1});
  }

  static void AnalyseLayout() {
    const int32_t merge_mode = SettingGet(Setting::kLayoutMergeMode);
    if (SettingGet(Setting::kPlainLayout) == 0 && SettingGet(Setting::kAutoZonePrecheck) == 1) {
      Layout().precheck();
    }
    Layout().auto_zone();
    SettingSet(Setting::kLayoutMergeMode, merge_mode);
  }

  const PageRecord& page_;
  const PrepOption options_;
  PrepMaskParams params_;
  const ReductionShifts level2_;
  const Bitmap image_;
  PrepBitmaps bitmaps_;

  RulesFound rules_;
  MasksFound masks_;
};

}  // namespace

PassResult PreprocessPage(const PageRecord& page, PrepOption options, PrepPass pass) {
  const bool has_inverted = ZonesCountFiltered(ZoneIsInvertedFlag) > 0 ||
                            ZonesCountFiltered(ZoneIsInversionCandidate) > 0;
  if (options == kFindInverted && pass == PrepPass::kWhole && !has_inverted) {
    return {.end = PassEnd::kEarly};
  }
  if (HasAny(options, kFindZones)) InvertedZonesRestore();
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  if (!resolution) return {.error = Result(EngineError::kPreprocessingRefused)};
  return Pass(page, options, *resolution).Run(pass);
}

}  // namespace dorvane
