/*
 * Turns the masks found on a reduced page into lasting results: lists of rule lines and reserved
 * zones. The masks say where something is, and the shifts of `level2` bring that back to page
 * pixels; for rules, the page's own ink then gives position and thickness. SolidAbsorbRules
 * replaces the rule masks that RuleLinesCollect and RuleZoneReserve read, so their order matters.
 * The zones go through ReserveZone, which replaces whatever had the same number before.
 */
#include "engine/prep/page_findings.h"

#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// At half the scale, an element reaches twice as far and costs a quarter.
template <typename Work>
Bitmap AtHalfScale(const Bitmap& mask, Work work) {
  // A threshold of 1 makes a half-size pixel black when any of its four is, so thin strokes
  // survive. `work` changes this image in place, and the result has the mask's size again.
  Bitmap half(mask.width() / 2, mask.height() / 2);
  BitmapScale(mask, half, 1);
  work(half);
  Bitmap result = BitmapCloneBlank(mask);
  BitmapExpand2(half, result);
  BitmapFillMargins(result, false);
  return result;
}

// --- Rule lines ---

// A rule as its own ink on the page shows it, seen along its length.
struct RuleInk {
  // Summed over all pieces that count, so a broken rule is measured as one.
  int64_t length = 0;
  int64_t ink = 0;
  int64_t weighted_ends = 0;  // of each piece, its two edges across the rule, times its ink

  bool IsAny() const { return length > 0; }
  // Ink per pixel of length, rounded: 350 pixels of ink over a length of 100 give 4, and 340 give
  // 3. Call it only when IsAny(), as it divides by the length.
  int32_t Thickness() const { return static_cast<int32_t>((ink + length / 2) / length); }
  // The mean of the pieces' middles, weighted by ink and rounded. A single piece from row 10 to 13
  // has ends of 23, which is 11.5 and gives 12.
  int32_t Centre() const { return static_cast<int32_t>((ink + weighted_ends) / (2 * ink)); }
};

// Only pieces that are five times as long as thick have a say: text may touch a rule.
bool IsAlongRule(const IpFoundComponent& piece, const PageRecord& page, bool is_vertical) {
  // Each side is multiplied by the other direction's resolution, which compares real lengths
  // without dividing. At 200 by 100 dots per inch, a piece of 40 by 5 pixels is only four times as
  // long as thick and doesn't count.
  const int64_t width = int64_t{piece.width} * page.y_resolution;
  const int64_t height = int64_t{piece.height} * page.x_resolution;
  return is_vertical ? width * 5 < height : height * 5 < width;
}

// The sums are gathered in the callback while components are being found, and the result of
// CcrExtract itself isn't used.
RuleInk MeasureRule(const ImageRegion& region, bool is_vertical) {
  const PageRecord& page = CurrentPage();
  RuleInk rule;
  const auto add = [&](const IpFoundComponent& piece) {
    if (!IsAlongRule(piece, page, is_vertical)) return false;
    const Rect box = BoxOf(piece);
    // Twice the piece's middle, so that halves aren't lost before Centre() divides.
    const int32_t ends = is_vertical ? box.left + box.right : box.top + box.bottom;
    rule.length += is_vertical ? piece.height : piece.width;
    rule.ink += piece.pixel_count;
    rule.weighted_ends += int64_t{piece.pixel_count} * ends;
    return false;
  };
  CcrExtract(region, {}, add);
  return rule;
}

// The first and last page pixel of a stretch of mask pixels; the last one only half.
struct Stretch {
  // With a shift of 2, mask pixels 10 to 20 become 40 to 82, though the last one covers 80 to 83.
  // With a shift of 0 nothing is added.
  Stretch(int32_t first, int32_t last, int shift)
      : from(first << shift), to((last << shift) + (1 << shift) / 2) {}
  int32_t from, to;
};

CcrResult MaskComponents(const Bitmap& mask) {
  return CcrExtract(mask, {.with_shapes = true});
}

int CollectVertical(const Bitmap& page, const Bitmap& mask, const ReductionShifts& level2) {
  const CcrResult rules = MaskComponents(mask);
  for (const CcrObject& object : rules) {
    PrepCheckAbort();
    // The component's shape, enlarged to page size, limits the measuring to ink under this rule.
    const RuleInk rule = MeasureRule(
        ImageRegion(page, object.shape, {.x_shift = level2.x, .y_shift = level2.y}), true);
    const int32_t middle = object.box.MiddleX() << level2.x;
    // A vertical rule without a long enough piece is still recorded, at the middle of its mask box
    // and with a thickness of 1.
    const int32_t column = rule.IsAny() ? rule.Centre() : middle;
    const Stretch rows(object.box.top, object.box.bottom, level2.y);
    RuleLinesVertical().push_back({.x0 = column,
                                   .y0 = rows.from,
                                   .x1 = column,
                                   .y1 = rows.to,
                                   .thickness = rule.IsAny() ? rule.Thickness() : 1});
  }
  return static_cast<int>(rules.size());
}

int CollectHorizontal(const Bitmap& page, const Bitmap& mask, const ReductionShifts& level2) {
  const CcrResult rules = MaskComponents(mask);
  for (const CcrObject& object : rules) {
    PrepCheckAbort();
    const RuleInk rule = MeasureRule(
        ImageRegion(page, object.shape, {.x_shift = level2.x, .y_shift = level2.y}), false);
    // Unlike a vertical rule, a horizontal one without measurable ink is left out of the list.
    if (!rule.IsAny() || rule.Thickness() == 0) continue;
    const int32_t row = rule.Centre();
    const Stretch columns(object.box.left, object.box.right, level2.x);
    RuleLinesHorizontal().push_back({.x0 = columns.from,
                                     .y0 = row,
                                     .x1 = columns.to,
                                     .y1 = row,
                                     .thickness = rule.Thickness()});
  }
  // Counts the components of the mask, including those left out above.
  return static_cast<int>(rules.size());
}

// --- Zones ---

void ReserveZone(int zone, ZoneType type, const Bitmap& mask, std::span<const Rect> more_boxes,
                 const ReductionShifts& level2) {
  ZoneRemove(zone);
  // Stands before the shape and the outline are made, so that what the zone takes over is
  // allocated in the permanent partition.
  const PartitionScope memory(Partition::kPermanent);
  RunShape shape = BitmapToRunShape(mask);
  // Only x is brought to page size. The rows stay reduced, which is why level2.y goes along with
  // the shape, both into the boxes and into the zone.
  RunShapeExpandX(shape, level2.x, 0, 0);
  ZoneOutline outline;
  if (ZonesHaveBoxes()) {
    RectList boxes = RectListConcat(RunShapeToRectList(shape, 0, level2.y), more_boxes);
    // Boxes put at the end break the list's order.
    if (!more_boxes.empty()) RectListSort(boxes);
    outline = ZoneOutline(std::move(boxes));
  } else {
    // Without boxes the outline is just the whole page, `more_boxes` has no effect, and the shape
    // set below tells what belongs to the zone.
    const Rect page = CurrentPage().Box();
    outline = ZoneOutline(EngineVector<Point>{{page.left, page.top},
                                              {page.right, page.top},
                                              {page.right, page.bottom},
                                              {page.left, page.bottom}});
  }
  ZoneUpdate(zone,
             {{ZoneProperty::kClass, ZoneClass::kParked},
              {ZoneProperty::kType, type},
              {ZoneProperty::kFromPicture, type == ZoneType::kCutOut ? 0 : 1}},
             std::move(outline));
  // The shape is moved away here, so the boxes have to be taken from it before.
  ZoneSetOutlineShape(zone, {std::move(shape), level2.y});
}

}  // namespace

void SolidAbsorbRules(PrepBitmaps& bitmaps) {
  Bitmap& solid = bitmaps.solid_mask;
  // Made once, before the loop, so horizontal rules are judged by the solid areas as they were
  // before any vertical rule was absorbed. A box of 5 reaches 2 pixels at half scale, which is 4
  // in the mask.
  const Bitmap near_solid =
      AtHalfScale(solid, [](Bitmap& half) { MorphDilate(half, half, kStrelBox5x5); });
  for (Bitmap* rules : {&bitmaps.v_rule_mask, &bitmaps.h_rule_mask}) {
    Bitmap outside = BitmapClone(*rules);
    RasterOp(near_solid, outside, RasterOpCode::kAndNot);
    // What reaches outside leaves the mask; the rest stays in it and is absorbed.
    Bitmap reaching = BitmapCloneBlank(*rules);
    constexpr int kRounds = 4;
    MorphReconstruct(outside, *rules, reaching, ReconstructMode::kFourConnected, kRounds);
    RasterOp(*rules, solid, RasterOpCode::kOr);
    *rules = std::move(reaching);
  }
  // Fills the gaps of up to 4 pixels that are left between absorbed rules and the areas beside
  // them.
  MorphClose(solid, solid, kStrelBox5x5);
}

int RuleLinesCollect(const Bitmap& page, const PrepBitmaps& bitmaps, const RulesFound& found,
                     const ReductionShifts& level2) {
  // Comes first and without a condition, so lines of an earlier run are gone even if nothing was
  // found now.
  RuleLinesFree();
  int count = 0;
  if (found.vertical) count += CollectVertical(page, bitmaps.v_rule_mask, level2);
  if (found.horizontal) count += CollectHorizontal(page, bitmaps.h_rule_mask, level2);
  return count;
}

void RuleZoneReserve(const PrepBitmaps& bitmaps, std::span<const Rect> vertical_rules,
                     const ReductionShifts& level2) {
  constexpr int kReach = 3;
  // Has to come before the early return, or an old zone would outlast a page without junctions.
  ZoneRemove(kRuleCrossingsZone);
  Bitmap junctions = BitmapCloneBlank(bitmaps.v_rule_mask);
  // Leaves the pixels of horizontal rules right beside a vertical one. A vertical rule in columns
  // 50 and 51 grows to 49 to 52; without its own columns, 49 and 52 remain, and of those only what
  // is also in a horizontal rule.
  MorphDilateLine(bitmaps.v_rule_mask, junctions, kReach);
  RasterOp(bitmaps.v_rule_mask, junctions, RasterOpCode::kAndNot);
  RasterOp(bitmaps.h_rule_mask, junctions, RasterOpCode::kAnd);
  if (BitmapIsEmpty(junctions)) return;
  ReserveZone(kRuleCrossingsZone, ZoneType::kCutOut, junctions, vertical_rules, level2);
}

void ReservedZonesFromMasks(const Bitmap& picture_candidates, const Bitmap& solid_mask,
                            const ReductionShifts& level2) {
  // At half scale a box of 6 closes gaps of up to 5 pixels, so parts of a picture that are 10 mask
  // pixels apart become one.
  const Bitmap closed =
      AtHalfScale(picture_candidates, [](Bitmap& half) { MorphClose(half, half, kStrelBox6x6); });
  ReserveZone(kPictureTextZone, ZoneType::kFoundRegion, closed, {}, level2);
  ReserveZone(kSolidRegionsZone, ZoneType::kFoundRegion, solid_mask, {}, level2);
}

}  // namespace dorvane
