/*
 * Finds the text zones that lie on dark blocks, marks them as white on black and cuts their shape
 * down to the block; later it can turn them back. Detection works at the label map's scale: zones
 * are painted into bitmaps, compared with blocks and ink, and the dark part goes back to the zone
 * at page scale. Restoring paints the inverted zones into one mask and flips the page below it.
 */
#include "engine/prep/inverted_zones.h"

#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/auto_zones.h"
#include "engine/prep/mask_steps.h"
#include "engine/runtime/partitions.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

// True when most of the ink around the zone belongs to dark blocks.
bool LiesOnBlocks(int zone, const Bitmap& blocks, const Bitmap& page) {
  const Rect box = ZoneGetBox(zone);
  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  const Rect reduced = {box.left >> x_shift, box.top >> y_shift, box.right >> x_shift,
                        box.bottom >> y_shift};
  const int64_t dark = RectCountInk(reduced, blocks);
  // 80 dark pixels of 100 are enough, 79 aren't. Without the first condition a box with no ink
  // would pass, as 0 >= 0.
  return dark > 0 && 10 * dark >= 8 * RectCountInk(reduced, page);
}

// The part of the zone that is a dark block; no bitmap when there's ordinary text as well.
Bitmap DarkPart(int zone, const Bitmap& blocks, const Bitmap& page) {
  Bitmap shape = BitmapCloneBlank(page);
  ZonePaint(zone, shape, {.x_shift = ZoningShiftX(1), .y_shift = ZoningShiftY(1)});
  Bitmap ink = BitmapClone(shape);
  MaskKeep(ink, page);

  constexpr int kWidestLetterGap = 10;
  Bitmap closed = BitmapCloneBlank(ink);
  MorphClose(ink, closed, kStrelBox3x3);
  RunLengthClose(closed, closed, kWidestLetterGap);
  Bitmap dark = BitmapClone(closed);
  MaskKeep(dark, blocks);
  const int64_t all = BitmapCountPixels(closed), on_blocks = BitmapCountPixels(dark);
  // Of 1000 pixels, up to 900 on blocks mean ordinary text, 999 a dark block at once, and 950 a
  // closer look. A zone without ink ends here too, as 0 <= 0.
  if (100 * on_blocks <= 90 * all) return {};
  if (1000 * on_blocks >= 999 * all) {
    MaskKeep(shape, blocks);
    return shape;
  }

  // What lies beside the blocks may be their ragged edge, or a line of text.
  BitmapFillHoles(closed, closed, HoleFill::kEightConnectedInk);
  MaskKeep(closed, shape);
  dark = MaskReached(blocks, closed, ReconstructMode::kEightConnected);
  MaskRemove(ink, dark);
  // Ink not connected with a block counts as text only if some of it survives this opening;
  // thinner remains are ignored.
  MorphOpen(ink, ink, kStrelBox3x2);
  if (!BitmapIsEmpty(ink)) return {};
  return dark;
}

void SetShape(int zone, const Bitmap& part) {
  RunShape shape = BitmapToRunShape(part);
  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  if (ZonesHaveBoxes()) {
    RectList boxes = RunShapeToRectList(shape, x_shift, y_shift);
    // Cells can reach past the zone's edge: with a shift of 3, an edge at 885 lies in the cell
    // from 880 to 887.
    RectListClipToRect(boxes, ZoneGetBox(zone));
    ZoneUpdate(zone, {}, std::move(boxes));
  } else {
    const PartitionScope memory(Partition::kPermanent);
    // Only columns are brought to page scale; rows stay reduced, and y_shift is handed over with
    // them.
    RunShapeExpandX(shape, x_shift, 0, 0);
    ZoneSetOutlineShape(zone, {RunShape(shape), y_shift});
  }
}

}  // namespace

void InvertedZonesDetect(Bitmap& blocks, const Bitmap& page) {
  ZoningLabelsFromZones();
  // Zones take their blocks out of `blocks` as the loop goes on. Candidates are picked by the full
  // set, so a second zone on a block already taken is still decided on: it finds nothing dark and
  // becomes normal.
  const Bitmap all_blocks = BitmapClone(blocks);
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!ZoneIsInversionCandidate(zone) || !LiesOnBlocks(zone, all_blocks, page)) continue;
    const Bitmap dark = DarkPart(zone, blocks, page);
    ZoneSetInt(zone, ZoneProperty::kInversion,
               dark ? ZoneInversion::kWhiteOnBlack : ZoneInversion::kNormal);
    if (!dark) continue;
    MaskRemove(blocks, dark);
    SetShape(zone, dark);
  }
  ZoningLabelsMarkValid();
  ZonesTypeSettle();
}

void InvertedZonesRestore() {
  const int x_shift = ZoningShiftX(2), y_shift = ZoningShiftY(2);
  Bitmap inverted;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!ZoneIsInvertedFlag(zone)) continue;
    if (!inverted) inverted = Bitmap(ZoningMapWidthAt(2), ZoningMapHeightAt(2));
    // One mask for all zones: inverting them one by one would turn the overlap of two zones back
    // again.
    ZonePaint(zone, inverted, {.x_shift = x_shift, .y_shift = y_shift});
    ZoneSetInt(zone, ZoneProperty::kInversion, ZoneInversion::kNormal);
  }
  if (!inverted) return;
  const PageRecord& page = CurrentPage();
  // Lies on the page's own rows, so the XOR changes the page itself.
  Bitmap image(
      {.width = page.width, .height = page.height, .margins = kNoMargins, .stride = page.stride},
      reinterpret_cast<uint32_t*>(page.data), PixelOrder::kEngine);
  BitmapCombineScaled(image, inverted, x_shift, y_shift, RasterOpCode::kXor);
}

}  // namespace dorvane
