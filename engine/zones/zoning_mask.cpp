/*
 * Collects dark blocks in one bitmap at level 1 of zoning, which exists from ZoningMaskCreate to
 * ZoningMaskFree; each addition is ORed into it, so earlier blocks stay.
 */
#include "engine/zones/zoning_mask.h"

#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/runtime/partitions.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zoning_labels.h"

namespace dorvane {
namespace {

Bitmap g_mask;

}  // namespace

void ZoningMaskCreate() {
  const PartitionScope memory(Partition::kPermanent);
  g_mask = Bitmap(ZoningMapWidthAt(1), ZoningMapHeightAt(1));
}

void ZoningMaskFree() {
  g_mask = Bitmap();
}

const Bitmap* ZoningMaskGet() {
  return g_mask ? &g_mask : nullptr;
}

void ZoningMaskAddFilled(const Bitmap& page) {
  if (!g_mask) return;
  Bitmap zones = BitmapCloneBlank(g_mask);
  ZonesPaintFiltered(zones, {.x_shift = ZoningShiftX(1), .y_shift = ZoningShiftY(1)},
                     ZoneIsInvertedFlag);
  Bitmap blocks = BitmapClone(page);
  // Cut to the zones first, so that the closing can't join their ink to dark places outside.
  RasterOp(zones, blocks, RasterOpCode::kAnd);

  constexpr int kWidestGap = 10;
  MorphClose(blocks, blocks, kStrelBox3x3);
  RunLengthClose(blocks, blocks, kWidestGap);
  BitmapFillHoles(blocks, blocks, HoleFill::kEightConnectedInk);
  // Closing and filling may have spread across the space between zones, so the result is cut to
  // them once more.
  RasterOp(zones, blocks, RasterOpCode::kAnd);
  ZoningMaskAddEroded(blocks);
}

void ZoningMaskAddEroded(const Bitmap& blocks) {
  if (!g_mask) return;
  Bitmap inner = BitmapCloneBlank(g_mask);
  MorphErode(blocks, inner, kStrelBox3x3);
  RasterOp(inner, g_mask, RasterOpCode::kOr);
}

}  // namespace dorvane
