/*
 * Turns the page's masks into zones by way of one label map, whose cells hold a zone's number,
 * kAllowed where a zone may still be found, or 0. AutoZoneClassesAndMasks parks the pictures,
 * paints the area that older zones allow, and traces the masks, coarser each time, until their
 * regions fit. It brings the pictures back last, so that they cut their area out of what was
 * found. Rules leave it as text zones that only their type tells apart. HorizontalRuleBoxes has to
 * read them before ZonesTypeCleanup removes them, and ZonesTakeTheirRules can then give those
 * boxes to the text above.
 */
#include "engine/prep/auto_zones.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/image_region.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list_analysis.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/mask_zones.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/prep/zone_joins.h"
#include "engine/runtime/error.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/letter_cells.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

// Cells that belong to no zone yet, but may.
constexpr uint16_t kAllowed = 2501;

// The class comes from the caller, as it need not be the zone's own: TakeAllowedArea paints its
// guides as kBlank whatever they are, while PaintKeptZones passes the real class.
void PaintPolygon(int zone, uint16_t label, ZoneClass zone_class, LabelEquivTable& table) {
  const ZoneOutline* const outline = ZoneGetOutline(zone);
  PolygonPaintLabel({outline->box, outline->polygon}, table, label, zone_class);
}

void PaintBitmap(const Bitmap& bitmap, uint16_t label, LabelMap& map) {
  const ImageRegion region(bitmap);
  for (int32_t y = 0; y < map.height(); ++y) {
    region.VisitRuns(y, InkColour::kBlack, [&](IpRun run) {
      // A run's last pixel still belongs to it, hence the + 1: a run from 3 to 5 fills cells 3, 4
      // and 5. Nothing is clipped here, so the bitmap may not be wider than the map.
      std::fill(map.Row(y) + run.first, map.Row(y) + run.last + 1, label);
    });
  }
}

// --- Pictures out of the way ---

void PictureZonesPark() {
  // The parked class takes pictures out of the way of all steps between: IsGuide passes them over,
  // so they neither limit the search nor are removed with the guides, and RemoveCoveredZones
  // leaves them alone although the map has no cell of theirs.
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    ZoneUpdate(zone, {{ZoneProperty::kClass, ZoneClass::kParked},
                      {ZoneProperty::kType, ZoneType::kParkedPicture}});
  }
}

// Pictures keep their area: zones that have been found there lose it.
void CutPictureOut(int picture) {
  for (const int zone : ZoneWalk(kEveryZone)) {
    // Parked zones are passed over, which keeps a picture from cutting itself or another picture
    // that is still parked.
    if (ZoneGetClass(zone) == ZoneClass::kParked || ZoneGetType(zone) == ZoneType::kTableCell ||
        !RectsOverlap(ZoneGetBox(zone), ZoneGetBox(picture))) {
      continue;
    }
    // Overlapping bounding boxes are only a quick first test. A picture may lie in the corner of
    // an L-shaped zone and touch none of its boxes; then the subtraction changes nothing and the
    // zone stays as it is.
    RectList boxes(ZoneRectList(zone).begin(), ZoneRectList(zone).end());
    if (!RectListSubtractList(boxes, ZoneRectList(picture))) continue;
    if (boxes.empty()) {
      ZoneRemove(zone);
    } else {
      ZoneUpdate(zone, {}, std::move(boxes));
      // The outline belonged to the area before the cut and would contradict the new boxes.
      ZoneClearOutlineShape(zone);
    }
  }
}

// kSolidPicture isn't among them. PictureZonesUnpark makes such a zone a picture again, too, but
// lets it cut nothing out of others.
bool IsPicture(ZoneType type) {
  return type == ZoneType::kPictureConfirmed || type == ZoneType::kPictureUnconfirmed ||
         type == ZoneType::kParkedPicture;
}

// Needs two passes. If a picture got its class back before the next one was cut out, it would no
// longer count as parked and would lose area to that one.
void PictureZonesUnpark() {
  for (const int zone : ZoneWalk(ZoneClass::kParked)) {
    // A zone with kFromPicture set to 1 takes no area from others, but the second pass still
    // unparks it.
    if (IsPicture(ZoneGetType(zone)) && ZoneGetInt(zone, ZoneProperty::kFromPicture) != 1) {
      CutPictureOut(zone);
    }
  }
  for (const int zone : ZoneWalk(ZoneClass::kParked)) {
    const ZoneType type = ZoneGetType(zone);
    if (!IsPicture(type) && type != ZoneType::kSolidPicture) continue;
    // Zones parked by PictureZonesPark come back as kPlain, since parking has overwritten their
    // type. Those that were parked with another picture type keep it.
    ZoneUpdate(zone,
               {{ZoneProperty::kClass, ZoneClass::kPicture},
                {ZoneProperty::kType, type == ZoneType::kParkedPicture ? ZoneType::kPlain : type}});
  }
}

// --- Where zones may be found ---

// Zones that only say where text is to be found, and where not. Those of type kSeparate stay.
bool IsGuide(int zone) {
  const ZoneClass zone_class = ZoneGetClass(zone);
  return zone_class != ZoneClass::kPicture && zone_class != ZoneClass::kParked;
}
bool Allows(int zone) {
  return ZoneGetClass(zone) != ZoneClass::kBlank && ZoneGetType(zone) != ZoneType::kSeparate;
}

// Takes the area that the page's zones allow into the label map, and removes them.
void TakeAllowedArea(LabelEquivTable& table) {
  // One guide that allows text is enough to forbid everything outside the guides. With blank
  // guides alone, the whole page is allowed but for them.
  bool is_limited = false, has_gaps = false;
  for (const int zone : ZoneWalk(kZonesInDrawingOrder)) {
    if (!IsGuide(zone)) continue;
    is_limited |= Allows(zone);
    has_gaps |= ZoneGetClass(zone) == ZoneClass::kBlank;
  }
  LabelEquivReset(table, is_limited ? 0 : kAllowed);
  if (!is_limited && !has_gaps) return;

  // Guides with boxes are gathered in two bitmaps rather than painted at once, so that the order
  // of drawing doesn't decide between an allowed and a blank one. Guides without boxes go straight
  // into the map, below both.
  Bitmap allowed(table.width, table.height), blank(table.width, table.height);
  for (const int zone : ZoneWalk(kZonesInDrawingOrder)) {
    if (!IsGuide(zone)) continue;
    if (ZoneRectList(zone).empty()) {
      PaintPolygon(zone, Allows(zone) ? kAllowed : 0, ZoneClass::kBlank, table);
    } else {
      RectListDraw(ZoneRectList(zone), Allows(zone) ? allowed : blank,
                   {.x_shift = -table.x_shift, .y_shift = -table.y_shift});
    }
    // From here on the map alone knows the guide's area. A kSeparate zone stays in the table, and
    // PaintKeptZones can put it back under its own number.
    if (ZoneGetType(zone) != ZoneType::kSeparate) ZoneRemove(zone);
  }
  // Blanks come second, so a cell that both bitmaps cover ends up forbidden.
  PaintBitmap(allowed, kAllowed, table.map);
  PaintBitmap(blank, 0, table.map);
}

// --- One try ---

// False when the page has more regions than there can be zones.
bool TraceMasks(const MasksFound& found, const PrepBitmaps& bitmaps, LabelEquivTable& table) {
  // The first mask that has too many regions ends the tracing. Zones made from the masks before it
  // remain, and FindZones has to remove them.
  const auto trace = [&table](const Bitmap& mask, TraceArea area, const MaskZoneKind& kind) {
    return ZoneClassMasks(mask, area, kind, table);
  };
  using enum TraceArea;
  if (found.h_rules &&
      !trace(bitmaps.h_rule_mask, kLabelled, {.zone_class = ZoneClass::kHorizontalRule})) {
    return false;
  }
  if (found.v_rules &&
      !trace(bitmaps.v_rule_mask, kLabelled, {.zone_class = ZoneClass::kVerticalRule})) {
    return false;
  }
  // Solid regions are traced with kEverywhere, which also takes cells that hold 0. They are found
  // outside the allowed area, too, unlike rules and text.
  if (found.solid && !trace(bitmaps.solid_mask, kEverywhere, {.zone_class = ZoneClass::kPicture})) {
    return false;
  }
  // This one flag stands for both text masks: without it the mask of single lines isn't traced
  // either.
  if (!found.text) return true;
  return trace(bitmaps.text_mask, kLabelled, {.zone_class = ZoneClass::kText}) &&
         trace(bitmaps.text_line_mask, kLabelled,
               {.zone_class = ZoneClass::kText, .type = ZoneType::kList});
}

// Zones that were there before and stay cover what has been found below them.
void PaintKeptZones(LabelEquivTable& table) {
  for (const int zone : ZoneWalk(kZonesInDrawingOrder)) {
    if (!ZoneIsOfHost(zone) && ZoneGetType(zone) != ZoneType::kSeparate) continue;
    // Zones with boxes are passed over here, and RemoveCoveredZones doesn't look for them in the
    // map either. The others are painted under their own number, as tracing does with new zones.
    if (!ZoneRectList(zone).empty() || zone > kLastHostZone) continue;
    PaintPolygon(zone, static_cast<uint16_t>(zone), ZoneGetClass(zone), table);
    // These zones didn't come from tracing, so they are entered into the table's count and highest
    // label by hand.
    ++table.zone_count;
    table.highest_label = std::max(table.highest_label, zone);
  }
}

// A zone without boxes lives only by its cells in the map, and goes when later labels have left it
// none. This has to follow PaintKeptZones, or zones that are to stay would have no cells yet and
// be removed.
void RemoveCoveredZones(const LabelEquivTable& table) {
  // One flag for each value a 16-bit label can have, so that any cell may serve as an index
  // unchecked.
  EngineVector<uint8_t> is_present(UINT16_MAX + 1);
  for (int32_t y = 0; y < table.height; ++y) {
    const uint16_t* const row = table.map.Row(y);
    for (int32_t x = 0; x < table.width; ++x) is_present[row[x]] = 1;
  }
  for (const int zone : ZoneWalk(kEveryZone)) {
    const ZoneClass zone_class = ZoneGetClass(zone);
    if (is_present[static_cast<size_t>(zone)] != 0 || zone_class == ZoneClass::kBlank ||
        zone_class == ZoneClass::kParked || !ZoneRectList(zone).empty()) {
      continue;
    }
    ZoneRemove(zone);
  }
}

// White text on black, and text that was taken for a solid region, lie over everything else.
bool TraceTextInSolids(const PrepBitmaps& bitmaps, LabelEquivTable& table) {
  // Runs after the overlaps are settled, so ZoneOverlapResolve has no chance to take area from
  // these zones. Either bitmap may be missing and is then skipped.
  if (bitmaps.inverse_block_mask &&
      !ZoneClassMasks(bitmaps.inverse_block_mask, TraceArea::kEverywhere,
                      {.zone_class = ZoneClass::kText, .inversion = ZoneInversion::kWhiteOnBlack},
                      table)) {
    return false;
  }
  return !bitmaps.solid_blob_image ||
         ZoneClassMasks(bitmaps.solid_blob_image, TraceArea::kEverywhere,
                        {.zone_class = ZoneClass::kText, .type = ZoneType::kSolidBlock}, table);
}

void RulesBecomeText() {
  for (const auto& [zone_class, type] :
       {std::pair(ZoneClass::kHorizontalRule, ZoneType::kHorizontalRule),
        std::pair(ZoneClass::kVerticalRule, ZoneType::kVerticalRule)}) {
    for (const int zone : ZoneWalk(zone_class)) {
      ZoneUpdate(zone, {{ZoneProperty::kClass, ZoneClass::kText}, {ZoneProperty::kType, type}});
    }
  }
}

// One attempt, which can fail at both ends: when the masks are traced, or at the very last, when
// text in solid regions needs more zones. Either way its zones and labels are left for FindZones
// to clear.
bool TryZones(const PrepMaskParams& params, const MasksFound& found, PrepBitmaps& bitmaps,
              LabelEquivTable& table) {
  // Lines that stand by themselves don't make a picture hold text, either.
  if (bitmaps.text_line_mask) MaskRemove(bitmaps.text_mask, bitmaps.text_line_mask);
  if (!TraceMasks(found, bitmaps, table)) return false;
  // Cells where nothing was found become background. Otherwise the steps below would read kAllowed
  // as the number of a zone.
  table.map.Replace(kAllowed, 0);
  PaintKeptZones(table);
  RemoveCoveredZones(table);
  LabelMapClearRuleCrossings(table);
  PrepCheckAbort();

  ZoneOverlapResolve({.text = bitmaps.text_mask,
                      .solid = bitmaps.solid_mask,
                      .picture = bitmaps.picture_mask,
                      .h_rules = bitmaps.h_rule_mask,
                      .v_rules = bitmaps.v_rule_mask,
                      .is_worn = params.is_worn});
  // Table cells still take part while overlaps are resolved, and go only afterwards.
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneGetType(zone) == ZoneType::kTableCell) ZoneRemove(zone);
  }
  for (const ZoneClass zone_class : {ZoneClass::kText, ZoneClass::kHorizontalRule,
                                     ZoneClass::kVerticalRule, ZoneClass::kPicture}) {
    ZoneOutlinesSimplify(zone_class);
  }
  return TraceTextInSolids(bitmaps, table);
}

// Joins regions that lie close together.
void Coarsen(int size, PrepBitmaps& bitmaps) {
  for (Bitmap* const mask :
       {&bitmaps.text_mask, &bitmaps.text_line_mask, &bitmaps.h_rule_mask, &bitmaps.v_rule_mask,
        &bitmaps.solid_mask, &bitmaps.inverse_block_mask}) {
    // A mask that was never made has nothing to widen. The others are widened in place, so each
    // call adds to the ones before: after sizes 3 and 6 a region has grown by both.
    if (!*mask) continue;
    MorphDilateLine(*mask, *mask, size);
    MorphDilateVLine(*mask, *mask, size);
  }
}

// Tries coarser and coarser masks. False, and no new zones, when even the coarsest have too many
// regions.
bool FindZones(const PrepMaskParams& params, const MasksFound& found, PrepBitmaps& bitmaps,
               LabelEquivTable& table) {
  // This gives up to six tries: one with the masks as they are, and one each after widening by 3,
  // 6, 9, 12 and 15. When the last fails, size has reached 18 and the loop ends.
  constexpr int kStep = 3, kCoarsest = 15;
  // A try overwrites the map, so the allowed area is kept for the next. The snapshot of zone
  // numbers lets a failed try be undone without touching zones that were there before it.
  const LabelMap allowed = table.map;
  const ZoneIds known = ZoneIdsSnapshot(kEveryZone);
  for (int size = kStep; !TryZones(params, found, bitmaps, table); size += kStep) {
    ZonesRemoveNew(kEveryZone, known);
    // Comes before the size is checked, so that giving up leaves no labels of the failed try
    // behind.
    LabelEquivReset(table, 0);
    if (size > kCoarsest) return false;
    Coarsen(size, bitmaps);
    table.map = allowed;
  }
  return true;
}

// Among them are short blanks to be filled in, which layout analysis takes for noise.
EngineVector<int> FlatBlankZones(int32_t highest) {
  // A blank has to be at least ten times as wide as it is high: 40 by 4 pixels will do, 39 by 4
  // won't.
  constexpr int32_t kFlatness = 10;
  EngineVector<int> flat;
  for (const int zone : ZoneWalk(ZoneClass::kBlank)) {
    const Rect box = ZoneGetBox(zone);
    const bool is_flat = box.Height() <= highest && box.Width() >= kFlatness * box.Height();
    if (is_flat && ZoneGetType(zone) == ZoneType::kPictureGap) flat.push_back(zone);
  }
  return flat;
}

}  // namespace

int AutoZoneClassesAndMasks(const PrepMaskParams& params, const MasksFound& found,
                            PrepBitmaps& bitmaps) {
  LabelEquivTable& table = *ZoningLabelTable();
  PictureZonesPark();
  TakeAllowedArea(table);
  const bool is_done = FindZones(params, found, bitmaps, table);
  // A failure doesn't return early. The pictures are still parked and have to get their class back
  // in any case.
  ZoningLabelsMarkValid();
  RulesBecomeText();
  ZoneShapesFromLabels(table);
  // Pictures are cut out of lists of boxes, so this has to wait until the labels have become
  // shapes.
  PictureZonesUnpark();
  return is_done ? 0 : Result(EngineError::kPreprocessingFailed);
}

EngineVector<Rect> HorizontalRuleBoxes() {
  EngineVector<Rect> boxes;
  for (const int zone : ZoneWalk(kEveryZone)) {
    // Goes by type, because RulesBecomeText has given rules the class of text.
    if (ZoneGetType(zone) == ZoneType::kHorizontalRule) boxes.push_back(ZoneGetBox(zone));
  }
  return boxes;
}

void ZonesTakeTheirRules(EngineVector<Rect> rules) {
  const PageRecord& page = CurrentPage();
  // How far below a text its rule may end: 12 pixels at a resolution of 300.
  const int32_t reach = page.y_resolution / 25;
  EngineVector<int> blanks = FlatBlankZones(reach);
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneIsOfHost(zone) || ZoneGetType(zone) != ZoneType::kPlain) continue;
    const Rect text = ZoneGetBox(zone);
    const auto is_at_text = [&](const Rect& rule) {
      return rule.left >= text.left && rule.right <= text.right && rule.top >= text.top &&
             rule.bottom <= text.bottom + reach;
    };
    // A blank goes to the first text it fits and leaves the list, so no later text asks for a zone
    // that has been removed. Its box joins the rules and is treated like them below.
    std::erase_if(blanks, [&](int blank) {
      const Rect box = ZoneGetBox(blank);
      if (!is_at_text(box)) return false;
      rules.push_back(box);
      ZoneRemove(blank);
      return true;
    });
    RectList boxes = ZoneRectListCopy(zone);
    const size_t own = boxes.size();
    for (const Rect& rule : rules) {
      if (rule.bottom <= text.bottom || !is_at_text(rule)) continue;
      // The strip starts at the text's lower edge and not at the rule, so that no gap divides
      // them. If the text ends at 500 and a rule from 100 to 300 lies at 508 to 510, the box added
      // is 100, 500, 300, 510.
      boxes.push_back({rule.left, text.bottom, rule.right, rule.bottom});
    }
    // A zone without boxes has its shape elsewhere. Given these strips alone, it would shrink to
    // its rules.
    if (own > 0 && boxes.size() > own) {
      ZoneUpdate(zone, {}, RectListClose(boxes, page.width, page.height));
    }
  }
}

// Rules are of class text by now, and any that stayed would pass for text.
void ZonesTypeCleanup() {
  for (const int zone : ZoneWalk(kEveryZone)) {
    const ZoneType type = ZoneGetType(zone);
    if (type == ZoneType::kVerticalRule || type == ZoneType::kHorizontalRule ||
        type == ZoneType::kTableCell) {
      ZoneRemove(zone);
    }
  }
}

void ZonesTypeSettle() {
  for (const int zone : ZoneWalk(kEveryZone)) {
    const ZoneType type = ZoneGetType(zone);
    if (type == ZoneType::kSolidBlock) {
      ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
      // The type that set these zones apart is gone after the update, and the flag is what still
      // marks them.
      ZoneSetFlags(zone, ZoneFlag::kSpeckled);
    } else if (type == ZoneType::kTable && !ZoneIsOfHost(zone) &&
               ZoneGetClass(zone) != ZoneClass::kParked) {
      ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kFramed}});
    }
  }
}

// Zones, rule lines and letter cells have to turn together, or they would no longer lie over one
// another. Zones that are to be replaced skip the new layout, which would be lost with them.
void ZonesAfterRotate180(OldZones zones) {
  ZonesRotate180();
  RuleLinesRotate180();
  LetterCellsRotate180();
  if (zones == OldZones::kStay) RezoneByZoneStats();
  if (!ZonesHaveBoxes()) SmallTextZonesJoinNeighbour();
  ZoningLabelsMarkValid();
}

}  // namespace dorvane
