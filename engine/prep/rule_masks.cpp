#include "engine/prep/rule_masks.h"

#include <algorithm>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/component_stats.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

// Lengths are parts of 75 to the inch, as PrepMaskParams::Across and Down take them.
constexpr int kRuleLength = 5;           // horizontal
constexpr int kVerticalRuleLength = 16;  // text is full of shorter ones
constexpr int kTallestLine = 39;         // that morphology can close

constexpr RasterOpCode kAny = RasterOpCode::kOr, kAll = RasterOpCode::kAnd;

Bitmap HalfWidth(const Bitmap& mask, RasterOpCode code) {
  Bitmap half((mask.width() + 1) / 2, mask.height());
  BitmapReduce(mask, half, code);
  return half;
}
Bitmap HalfHeight(const Bitmap& mask, RasterOpCode code) {
  Bitmap half(mask.width(), mask.height() / 2);
  BitmapHalveHeight(mask, half, code);
  return half;
}
Bitmap DoubleWidth(const Bitmap& mask, int width) {
  Bitmap wide(width, mask.height());
  BitmapDoubleWidth(mask, wide);
  BitmapFillMargins(wide, false);
  return wide;
}
Bitmap DoubleHeight(const Bitmap& mask) {
  Bitmap high(mask.width(), 2 * mask.height());
  BitmapDoubleHeight(mask, high);
  return high;
}

// --- Finding them ---

// Sure pieces of horizontal rules: ink that runs on through an eighth of the width. Gaps are closed
// there as long as a piece of twice the length is among them.
Bitmap HorizontalSeeds(const PrepMaskParams& params, const Bitmap& page) {
  const int length = params.Across(kRuleLength);
  const Bitmap half = HalfWidth(page, kAll);
  const Bitmap quarter = HalfWidth(half, kAll);
  Bitmap runs = HalfWidth(quarter, kAll);
  if (params.is_worn) {
    MorphOpenLine(runs, runs, 3 * length);
  } else {
    MorphOpenLine(runs, runs, length);
    Bitmap joined = BitmapCloneBlank(runs), long_runs = BitmapCloneBlank(runs);
    MorphCloseLine(runs, joined, length / 2);
    MorphOpenLine(runs, long_runs, 2 * length);
    runs = MaskReached(long_runs, joined, kHorizontalRun);
  }
  return HalfHeight(DoubleWidth(DoubleWidth(runs, quarter.width()), half.width()), kAny);
}

// The same for vertical ones, in a quarter of the height.
Bitmap VerticalSeeds(const PrepMaskParams& params, const Bitmap& page) {
  const int length = params.Down(kVerticalRuleLength);
  Bitmap runs = HalfHeight(HalfHeight(page, params.is_worn ? kAll : kAny), kAll);
  if (params.is_worn) {
    MorphOpenVLine(runs, runs, length);
  } else {
    Bitmap joined = BitmapCloneBlank(runs);
    MorphOpenVLine(runs, joined, length / 2);
    MorphCloseVLine(joined, joined, length);
    MorphOpenVLine(joined, joined, length);
    MaskKeep(runs, joined);
  }
  return HalfWidth(DoubleHeight(runs), kAny);
}

// Blocks of bold or large print, whose upright strokes look like vertical rules. No bitmap when
// what was found is not solid enough for that.
Bitmap RuleTextBlocks(const PrepMaskParams& params, const Bitmap& page) {
  const int32_t x = params.resolution.x, y = params.resolution.y;
  const Bitmap ink = MaskReduced(page);
  const Bitmap letters =
      CcStatsDrawFiltered(MaskReduced(page, 4), {.width = x / 16, .height = y / 4, .ink = 10},
                          {.width = 2 * x, .height = y});
  Bitmap strokes = MaskReduced(letters, 4);
  MorphOpenVLine(strokes, strokes, y / 15);
  MorphOpenLine(strokes, strokes, x / 40);
  Bitmap blocks = BitmapCloneBlank(strokes);
  MorphCloseLine(strokes, blocks, x / 5);
  MorphOpenLine(blocks, blocks, x / 8);

  Bitmap ink_of_blocks = MaskExpanded(blocks);
  MaskKeep(ink_of_blocks, ink);
  MaskKeep(blocks, strokes);
  Bitmap print = MaskReached(MaskExpanded(blocks), ink, kEightConnected);
  const bool is_print = BitmapCountPixels(print) * 10 > BitmapCountPixels(ink_of_blocks) * 8;
  return is_print ? std::move(print) : Bitmap();
}

// Rules that are a little askew or uneven reach further than their sure pieces.
void GrowHorizontal(const PrepMaskParams& params, const Bitmap& ink, PrepBitmaps& bitmaps) {
  Bitmap& rules = bitmaps.rule_mask_level1;
  rules = MaskExpanded(bitmaps.h_rule_mask);
  MaskKeep(rules, bitmaps.page_level1);
  MorphDilateVLine(rules, rules, 3);
  MaskKeep(rules, bitmaps.page_level1);
  Bitmap grown = MaskReduced(rules);
  MorphOpenLine(grown, grown, 3 * params.Across(kRuleLength));
  MaskAdd(bitmaps.h_rule_mask, grown);
  bitmaps.h_rule_mask = MaskReached(bitmaps.h_rule_mask, ink, kHorizontalRun);
}

// Vertical rules stay when they are long or cross a horizontal one.
void KeepLongOrCrossing(const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  const Bitmap& rules = bitmaps.v_rule_mask;
  Bitmap crossings = BitmapClone(rules);
  MaskKeep(crossings, bitmaps.h_rule_mask);
  Bitmap kept = MaskReached(crossings, rules, kEightConnected);

  Bitmap long_rules = HalfHeight(HalfHeight(rules, kAll), kAll);
  MorphOpenVLine(long_rules, long_rules, 2 * params.Down(kVerticalRuleLength) / 3);
  // A height that doesn't divide by four ends in blank rows.
  Bitmap seeds = BitmapCloneBlank(rules);
  BitmapCopyWords(DoubleHeight(DoubleHeight(long_rules)), seeds);
  MaskAdd(kept, MaskReached(seeds, rules, kEightConnected));
  bitmaps.v_rule_mask = std::move(kept);
}

// --- Checking the vertical ones against the page ---

// Where white runs down the page on both sides of a thin line, or on its own.
Bitmap WhiteChannels(const PrepMaskParams& params, const PrepBitmaps& bitmaps) {
  const int32_t x = params.resolution.x, y = params.resolution.y;
  Bitmap white = MaskInverse(bitmaps.page_level1);
  MaskAdd(white, MaskExpanded(bitmaps.h_rule_mask));
  MorphErodeVLine(white, white, y / 7);
  MorphOpenLine(white, white, x / 37);
  MorphCloseLine(white, white, x / 15);
  MorphDilateVLine(white, white, y / 7);
  return HalfHeight(HalfWidth(white, kAll), kAny);
}

// The parts of the mask that no further test has to confirm.
Bitmap SureVerticalRules(const PrepMaskParams& params, const PrepBitmaps& bitmaps) {
  Bitmap free = WhiteChannels(params, bitmaps);
  MaskKeep(free, bitmaps.v_rule_mask);
  Bitmap crossings = BitmapClone(bitmaps.h_rule_mask);
  MaskKeep(crossings, bitmaps.v_rule_mask);
  MaskAdd(free, crossings);

  Bitmap cores = BitmapCloneBlank(free);
  MorphErodeVLine(free, cores, params.resolution.y / 5);
  MorphCloseVLine(cores, cores, kTallestLine);
  const Bitmap reached = MaskReached(cores, free, kEightConnected);
  MaskKeep(cores, bitmaps.v_rule_mask);
  MaskAdd(cores, reached);
  return cores;
}

// Vertical rules as components of the page itself.
class PageRules {
 public:
  PageRules(const Bitmap& page, const PrepMaskParams& params)
      : page_(page),
        x_shift_(params.resolution.shifts.x + 1),
        y_shift_(params.resolution.shifts.y + 1),
        least_height_(CurrentPage().y_resolution / 3),
        ratio_(CurrentPage().y_resolution * 10 / CurrentPage().x_resolution) {}

  // Draws those under the mask that are tall and thin.
  Bitmap DrawTall(const Bitmap& mask) const {
    Bitmap tall = BitmapCloneBlank(mask);
    Extract(mask, least_height_, [&](const IpFoundComponent& component) {
      if (!IsThin(component)) return;
      RunRecordsDraw(component, tall, {.x_shift = -x_shift_, .y_shift = -y_shift_});
    });
    return tall;
  }

  // The boxes of the rules in `region`. Small or thick pieces must lie in the rule mask.
  RectList Boxes(const Bitmap& region, const Bitmap& rules) const {
    constexpr size_t kMostBoxes = 10'000;
    RectList boxes;
    Extract(region, 1, [&](const IpFoundComponent& component) {
      const bool is_rule = IsThin(component) && component.height > least_height_;
      if (boxes.size() >= kMostBoxes || (!is_rule && !IsWithin(BoxOf(component), rules))) return;
      const RectList added = RunShapeToRectList(RunShapeFromRunList(component));
      boxes.insert(boxes.end(), added.begin(), added.end());
    });
    return boxes;
  }

 private:
  bool IsThin(const IpFoundComponent& component) const {
    return component.height > component.width * ratio_;
  }

  bool IsWithin(const Rect& box, const Bitmap& rules) const {
    const Rect reduced = {box.left >> x_shift_, box.top >> y_shift_, box.right >> x_shift_,
                          box.bottom >> y_shift_};
    return RectCountInk(reduced, rules) == RectArea(reduced);
  }

  template <typename Visit>
  void Extract(const Bitmap& mask, int32_t least_height, Visit visit) const {
    const RunShape shape = BitmapToRunShape(mask);
    if (shape.IsEmpty()) return;
    ExtractComponents(ImageRegion(page_, shape, {.x_shift = x_shift_, .y_shift = y_shift_}),
                      {.with_shapes = true, .least_height = least_height},
                      [&](const IpFoundComponent& component) {
                        visit(component);
                        return IpNext::kGoOn;
                      });
  }

  const Bitmap& page_;
  int x_shift_, y_shift_;  // from the page to level 2
  int32_t least_height_;   // a third of an inch
  int32_t ratio_;          // of the height to the width of a thin component, in pixels
};

RectList VRuleBoxesExtract(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  Bitmap& rules = bitmaps.v_rule_mask;
  const Bitmap sure = SureVerticalRules(params, bitmaps);
  const PageRules page_rules(page, params);
  Bitmap tall = page_rules.DrawTall(rules);
  MorphCloseVLine(tall, tall, kTallestLine);
  MaskKeep(rules, tall);
  MaskAdd(rules, sure);

  Bitmap region = BitmapCloneBlank(rules);
  MorphDilateLine(rules, region, 3);
  MaskRemove(region, bitmaps.h_rule_mask);
  MaskAdd(region, rules);
  return page_rules.Boxes(region, rules);
}

}  // namespace

RulesFound RuleMasksBuild(const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  const Bitmap& page = bitmaps.page_level1;
  Bitmap ink = MaskReduced(page);
  const Bitmap horizontal = HorizontalSeeds(params, page);
  MaskAdd(ink, horizontal);
  bitmaps.h_rule_mask = MaskReached(horizontal, ink, kHorizontalRun);
  bitmaps.v_rule_mask = MaskReached(VerticalSeeds(params, page), ink, kVerticalRun);
  RulesFound found = {.horizontal = !BitmapIsEmpty(bitmaps.h_rule_mask),
                      .vertical = !BitmapIsEmpty(bitmaps.v_rule_mask)};
  if (found.vertical) {
    if (const Bitmap print = RuleTextBlocks(params, page)) MaskRemove(bitmaps.v_rule_mask, print);
    found.vertical = !BitmapIsEmpty(bitmaps.v_rule_mask);
  }
  if (found.horizontal) GrowHorizontal(params, ink, bitmaps);
  if (found.vertical) KeepLongOrCrossing(params, bitmaps);
  return found;
}

RectList RuleMasksApply(const Bitmap& page, const PrepMaskParams& params, PrepBitmaps& bitmaps,
                        RulesFound& found) {
  RectList boxes;
  if (found.vertical) {
    boxes = VRuleBoxesExtract(page, params, bitmaps);
    found.vertical = !BitmapIsEmpty(bitmaps.v_rule_mask);
  }
  Bitmap rules = BitmapClone(bitmaps.h_rule_mask);
  MaskAdd(rules, bitmaps.v_rule_mask);
  bitmaps.rule_mask_level1 = MaskExpanded(rules);
  MaskRemove(bitmaps.page_level1, bitmaps.rule_mask_level1);
  return boxes;
}

}  // namespace dorvane
