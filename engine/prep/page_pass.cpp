#include "engine/prep/page_pass.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/auto_zones.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/header_band.h"
#include "engine/prep/inverse_blocks.h"
#include "engine/prep/inverted_zones.h"
#include "engine/prep/large_type.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/margin_zones.h"
#include "engine/prep/mark_zones.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_findings.h"
#include "engine/prep/page_frames.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_rings.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/page_tests.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/picture_confirm.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/run_statistics.h"
#include "engine/prep/solid_blobs.h"
#include "engine/prep/solid_mask.h"
#include "engine/prep/text_direction.h"
#include "engine/prep/text_masks.h"
#include "engine/prep/zone_forms.h"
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
  const auto becomes_solid = [&bitmaps](const Bitmap& mask) {
    MaskAdd(bitmaps.solid_mask, mask);
    if (bitmaps.picture_mask) MaskAdd(bitmaps.picture_mask, mask);
  };
  Bitmap& vertical = bitmaps.v_rule_mask;
  Bitmap crowded = BitmapCloneBlank(vertical);
  MorphCloseLine(vertical, crowded, 4);
  MorphOpenLine(crowded, crowded, 8);
  RasterOp(crowded, vertical, RasterOpCode::kAndNot);
  becomes_solid(crowded);

  Bitmap& horizontal = bitmaps.h_rule_mask;
  MorphCloseVLine(horizontal, crowded, 3);
  MorphOpenVLine(crowded, crowded, 8);
  RasterOp(crowded, horizontal, RasterOpCode::kAndNot);
  becomes_solid(crowded);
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

// The page as its zones are made from it. Rings, frames and other ink that is no text are taken out
// of this image, and stay on the page for everybody else.
class ZoningImage {
 public:
  ZoningImage() : own_(CurrentPage()) {
    EngineVector<uint32_t> memory;
    const PageRecord image = PageCopy(own_, memory);
    PageLinesSetFoundImage(image, std::move(memory));
    CurrentPage().data = image.data;
  }
  ~ZoningImage() { CurrentPage().data = own_.data; }
  ZoningImage(const ZoningImage&) = delete;
  ZoningImage& operator=(const ZoningImage&) = delete;

  const PageRecord& page() const { return own_; }

 private:
  const PageRecord own_;
};

// One pass over the page. What its steps find is kept here for those that follow. `image` is what
// zones are made from, and otherwise the page itself.
class Pass {
 public:
  Pass(const PageRecord& page, const PageRecord& image, PrepOption options,
       const WorkingResolution& resolution)
      : own_page_(page),
        page_(image),
        options_(options),
        params_(PrepMaskParamsBuild(resolution, HasAny(options, kWorn))),
        level2_{resolution.shifts.x + 1, resolution.shifts.y + 1},
        image_(PageRows(image, 0, image.height)),
        bitmaps_(image, resolution) {
    params_.spares_pictures = HasAny(options, kSparePictures);
    if (Has(kFindInverted) && (Has(kFindZones) || HasCandidates())) {
      bitmaps_.page_level1_strict = BitmapCloneBlank(bitmaps_.page_level1);
      bitmaps_.page_level2 = BitmapCloneBlank(bitmaps_.solid_mask);
    }
  }

  PassResult Run(PrepPass pass) {
    if (Has(kFindZones)) {
      pieces_ = PagePieces();
      if (ErasePageRings(pieces_)) pieces_ = PagePieces();
      frames_ = FindPageFrames(pieces_);
    }
    PageLevelsBuild(page_, params_, bitmaps_);
    PrepCheckAbort();
    FindInverseBlocks();
    if (pass == PrepPass::kSplitTest) {
      return {.end = PassEnd::kEarly, .gutter = FindGutter(page_, bitmaps_)};
    }
    // The page is known already, and has no white text that would change it.
    if (pass == PrepPass::kWhole && options_ == kFindInverted && !bitmaps_.inverse_block_mask) {
      return {.end = PassEnd::kEarly};
    }
    FindSolidRegions();
    FindRules();
    AddPhotographs();
    if (pass == PrepPass::kTextDirection || Has(kTestDirection | kTurnVertical)) {
      const TextDirection direction = TextDirectionTest(bitmaps_.page_level1);
      if (direction == TextDirection::kVertical) return {.end = PassEnd::kVerticalText};
      if (pass == PrepPass::kTextDirection) return {.end = PassEnd::kEarly};
    }
    PrepCheckAbort();
    if (Has(kTestDotMatrix) && DotMatrixTest(bitmaps_.solid_mask)) {
      return {.end = PassEnd::kDotMatrix};
    }
    RuleZoneReserve(bitmaps_, vertical_rules_, level2_);
    if (!Has(kFindZones) && HasCandidates()) ReadInverted();
    FindPictures();
    JudgePrint();
    if (Has(kFindZones)) FindText();
    if (masks_.solid) CloseSolidRegions();
    if (lines_at_solids_) MaskRemove(bitmaps_.solid_mask, lines_at_solids_);
    RunStatsEvaluate(own_page_, params_, bitmaps_.solid_mask,
                     Has(kErasePictures) ? SolidRegions::kErase : SolidRegions::kKeep);
    PrepCheckAbort();
    if (Has(kFindZones)) return {.error = MakeZones()};
    return {.error = Has(kMeasureZones) ? AnalyseZones() : 0};
  }

 private:
  bool Has(PrepOption option) const { return HasAny(options_, option); }
  static bool HasCandidates() { return ZonesCountFiltered(ZoneIsInversionCandidate) > 0; }

  PolygonPlace LabelPlace() const { return {.x_shift = level2_.x, .y_shift = level2_.y}; }

  // White text on black: known zones of it, and dark blocks that hold some.
  void FindInverseBlocks() {
    const bool has_inverted = ZonesCountFiltered(ZoneIsInvertedFlag) > 0;
    // The mask tells recognition that white text has been looked for.
    if (Has(kFindZones) || (Has(kFindInverted) && (has_inverted || HasCandidates()))) {
      ZoningMaskCreate();
    }
    if (has_inverted) ZoningMaskAddFilled(MaskReduced(bitmaps_.page_level1));
    if (!bitmaps_.page_level1_strict) return;
    Bitmap candidates;
    if (ZoneClassCount(ZoneClass::kText) > 0) {
      candidates = BitmapCloneBlank(bitmaps_.solid_mask);
      ZonesPaintFiltered(candidates, LabelPlace(), ZoneIsInversionCandidate);
    }
    const bool is_found =
        FindLongStrokes(image_, params_, candidates ? &candidates : nullptr, bitmaps_);
    bitmaps_.page_level1_strict = Bitmap();
    bitmaps_.page_level2 = Bitmap();
    if (!is_found) return;
    ink_ = MaskReduced(bitmaps_.page_level1);
    const Bitmap& blocks = bitmaps_.inverse_block_mask;
    const Bitmap coarse_blocks = MaskReduced(blocks);
    MaskRemove(bitmaps_.page_level3, coarse_blocks);
    MaskRemove(bitmaps_.page_level3_solid, coarse_blocks);
    RemoveFromLevel1(blocks, bitmaps_);
    ZoningMaskAddEroded(blocks);
    InverseBlocksFillDots(blocks, level2_, image_);
  }

  // Dense ink that's neither text nor rules.
  void FindSolidRegions() {
    const bool finds_zones = Has(kFindZones);
    has_dense_ink_ = SolidMaskBuild(bitmaps_.page_level3_solid, bitmaps_.page_level3, params_,
                                    finds_zones ? SolidOutline::kAsFound : SolidOutline::kSmoothed,
                                    bitmaps_.solid_mask);
    has_dense_ink_ |= SolidMaskAddBars(image_, params_, bitmaps_);
    Bitmap photographs = BitmapCloneBlank(bitmaps_.solid_mask);
    if (PictureZonesType14ToMask(photographs)) {
      RemoveFromLevel1(photographs, bitmaps_);
      photographs_ = std::move(photographs);
    }
    masks_.solid = has_dense_ink_;
    if (has_dense_ink_) {
      if (finds_zones) lines_at_solids_ = SolidMaskReleaseLines(pieces_, params_, bitmaps_);
      RemoveFromLevel1(bitmaps_.solid_mask, bitmaps_);
      if (finds_zones) SolidMaskGrow(lines_at_solids_, bitmaps_);
    }
    PrepCheckAbort();
  }

  void FindRules() {
    rules_ = RuleMasksBuild(params_, bitmaps_);
    PrepCheckAbort();
    if (ZonesCountFiltered(ZoneIsInvertedFlag) > 0) {
      Bitmap inverted = BitmapCloneBlank(bitmaps_.v_rule_mask);
      ZonesPaintFiltered(inverted, LabelPlace(), ZoneIsInvertedFlag);
      MaskRemove(bitmaps_.v_rule_mask, inverted);
      MaskRemove(bitmaps_.h_rule_mask, inverted);
    }
    if (masks_.solid) {
      SolidAbsorbRules(bitmaps_);
      RemoveFromLevel1(bitmaps_.solid_mask, bitmaps_);
    }
    // The boxes of vertical rules are taken out of text, and letters that touch one with them.
    // Frames leave their letters alone.
    const Bitmap loose = frames_.empty() ? Bitmap() : WithoutFrames(frames_, image_);
    vertical_rules_ = RuleMasksApply(loose ? loose : image_, params_, bitmaps_, rules_);
    AddFrames();
    PrepCheckAbort();
  }

  void AddPhotographs() {
    if (!photographs_) return;
    MaskAdd(bitmaps_.solid_mask, photographs_);
    has_dense_ink_ = masks_.solid = true;
  }

  // The masks miss rules that lie close together, as those between two boxes of a form do, and what
  // is thin or rough.
  void AddFrames() {
    if (frames_.empty()) return;
    const auto add = [this](RunShape PageFrame::*rules, Bitmap& mask, bool& is_found) {
      const Bitmap added = FrameRulesMask(frames_, rules, mask, level2_);
      if (BitmapIsEmpty(added)) return;
      is_found = true;
      MaskAdd(mask, added);
      MaskAdd(bitmaps_.rule_mask_level1, MaskExpanded(added));
      RemoveFromLevel1(added, bitmaps_);
    };
    add(&PageFrame::rows, bitmaps_.h_rule_mask, rules_.horizontal);
    add(&PageFrame::uprights, bitmaps_.v_rule_mask, rules_.vertical);
    // These part nothing, but would make a picture of what lies around them.
    RemoveFromLevel1(FrameRulesMask(frames_, &PageFrame::slanted, bitmaps_.h_rule_mask, level2_),
                     bitmaps_);
  }

  // Zones that may be white on black take the dark blocks that hold their text. The page is
  // inverted under the other blocks, whose rims go.
  void ReadInverted() {
    Bitmap& blocks = bitmaps_.inverse_block_mask;
    if (!blocks) return;
    InvertedZonesDetect(blocks, ink_);
    const Bitmap inner = MaskAfter(MorphErode, blocks, kStrelBox3x3);
    Bitmap rims = BitmapClone(blocks);
    MaskRemove(rims, inner);
    BitmapCombineScaled(image_, inner, level2_.x, level2_.y, RasterOpCode::kXor);
    BitmapCombineScaled(image_, rims, level2_.x, level2_.y, RasterOpCode::kAndNot);
    ZoneLinesResetAll();
  }

  // Rough print is read with more tolerance, and may come from a fax machine.
  void JudgePrint() {
    const auto texture = [this] {
      constexpr int kSamples = 4;
      return PageTextureTest(bitmaps_.solid_mask, bitmaps_.page_level1, kSamples);
    };
    const auto find_header = [this](HeaderSearch search) {
      Bitmap with_rules = BitmapClone(bitmaps_.page_level1);
      MaskAdd(with_rules, bitmaps_.rule_mask_level1);
      HeaderBandDetect(page_, params_, search, with_rules);
    };
    if (Has(kHeaderBand)) {
      find_header(HeaderSearch::kExpected);
    } else if (Has(kTestHeaderBand)) {
      if (AcqIsLowResolution()) return find_header(HeaderSearch::kCoarsePage);
      if (PageIsCoarse()) return find_header(HeaderSearch::kVeryRoughPage);
      const PageTexture found = texture();
      if (found == PageTexture::kClean) return;
      if (found == PageTexture::kRough) PageSetCoarse();
      find_header(found == PageTexture::kRough ? HeaderSearch::kRoughPage
                                               : HeaderSearch::kVeryRoughPage);
    } else if (Has(kTestResolution) && !PageIsCoarse()) {
      if (AcqIsLowResolution() || texture() == PageTexture::kRough) PageSetCoarse();
    }
  }

  void FindPictures() {
    TextBlobs blobs;
    if (Has(kFindZones)) blobs = SplitSolidBlobs(page_, bitmaps_.solid_mask, level2_);
    PicturesFound pictures;
    if (Has(PrepOption::kFindPictures)) {
      pictures = PictureConfirm(image_, params_, rules_, bitmaps_);
      masks_.solid |= pictures.count > 0;
    } else {
      pictures.candidates = PictureCandidates(image_, params_, bitmaps_);
    }
    ReservedZonesFromMasks(pictures.candidates, bitmaps_.solid_mask, level2_);
    PrepCheckAbort();
    if (blobs.loose) {
      MaskRemove(bitmaps_.solid_mask, blobs.loose);
      MaskAdd(bitmaps_.page_level1, MaskExpanded(blobs.loose));
    }
    if (blobs.full) MaskRemove(bitmaps_.solid_mask, blobs.full);
    bitmaps_.solid_blob_image = std::move(blobs.full);
    CollectRules(image_, rules_, level2_, bitmaps_);
    PrepCheckAbort();
  }

  void FindText() {
    bitmaps_.page_level2_text = MaskReduced(bitmaps_.page_level1);
    TextCandidatesClean(params_, bitmaps_);
    if (has_dense_ink_) CleanBorders();
    masks_.text = TextMaskBuild(
        params_, masks_.solid ? SolidRegionsOnPage::kSome : SolidRegionsOnPage::kNone, bitmaps_);
    PrepCheckAbort();
  }

  void CloseSolidRegions() {
    if (photographs_) MaskRemove(bitmaps_.solid_mask, photographs_);
    SolidMaskClose(params_, bitmaps_);
    if (photographs_) MaskAdd(bitmaps_.solid_mask, photographs_);
  }

  // Confirmed pictures stay where they are.
  void CleanBorders() {
    if (!bitmaps_.picture_mask || BitmapIsEmpty(bitmaps_.picture_mask)) {
      SolidMaskBorderClean(params_, bitmaps_.solid_mask, bitmaps_.page_level2_text);
      return;
    }
    Bitmap others = BitmapClone(bitmaps_.solid_mask);
    MaskRemove(others, bitmaps_.picture_mask);
    SolidMaskBorderClean(params_, others, bitmaps_.page_level2_text);
  }

  // The masks become zones, which are tidied up and handed to layout analysis.
  int MakeZones() {
    HeaderBandZone();
    masks_.h_rules = rules_.horizontal;
    masks_.v_rules = rules_.vertical;
    const int result = AutoZoneClassesAndMasks(params_, masks_, bitmaps_);
    PrepCheckAbort();
    Layout().reset_settings();
    PictureZoneTypes(bitmaps_.solid_mask, bitmaps_.picture_mask, level2_);
    const EngineVector<Rect> rules = HorizontalRuleBoxes();
    ZonesTypeCleanup();
    MarkZonesJoinText();
    StopZonesJoinText();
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
    ZonesPartLargeType(bitmaps_.page_level1, {level2_.x - 1, level2_.y - 1});
    ZonesSplitDisconnected();
    StopZonesJoinText();  // those that have just come apart
    ErasePageFrames(frames_);
    MeasureZones();
    PrepCheckAbort();
    if (!Has(kSkipLayout)) AnalyseLayout();
    ZonesTakeTheirRules(rules);
    ZoneBoxListsNormalize();
    ZonesMergeBlankGaps(true);
    ZonesTypeSettle();
    return result;
  }

  // For zones that were there before.
  int AnalyseZones() {
    if (const int error = ZoningLabelsFromZones()) return error;
    MeasureZones();
    const BoxZonesScope box_zones;
    Layout().auto_zone();
    return 0;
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

  const PageRecord& own_page_;
  const PageRecord& page_;
  const PrepOption options_;
  PrepMaskParams params_;
  const ReductionShifts level2_;
  Bitmap image_;
  PrepBitmaps bitmaps_;

  Bitmap ink_;  // level 2 of the page with its inverse blocks, if there are any
  // The host knows how far they reach. Other solid regions take in the ink beside them and between
  // them, which would be the captions of these. Null if there are none.
  Bitmap photographs_;
  RulesFound rules_;
  RectList vertical_rules_;
  CcrResult pieces_;  // of the page, when zones are to be found
  PageFrames frames_;
  Bitmap lines_at_solids_;      // of text, which are no part of them
  bool has_dense_ink_ = false;  // in the solid mask from the beginning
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
  if (!HasAny(options, kFindZones)) return Pass(page, page, options, *resolution).Run(pass);
  const ZoningImage image;
  BoxFormScope boxes;
  const PassResult result = Pass(image.page(), CurrentPage(), options, *resolution).Run(pass);
  boxes.Finish();
  return result;
}

}  // namespace dorvane
