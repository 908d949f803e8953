#include "engine/prep/solid_mask.h"

#include <algorithm>

#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_filter.h"
#include "engine/prep/mask_steps.h"

namespace dorvane {
namespace {

using enum ReconstructMode;

// Lengths are parts of 75 to the inch, as PrepMaskParams::Across and Down take them.
constexpr int kCoreSide = 5;

Bitmap Smoothed(const Bitmap& mask) {
  Bitmap smooth = BitmapCloneBlank(mask);
  MorphCompound(mask, smooth, 2, SmoothingGroups::kBoth, 1);
  return smooth;
}

// White that runs through half of the image parts what lies on either side of it.
Bitmap Corridors(const Bitmap& mask) {
  return MaskLongRuns(MaskInverse(mask), mask.width() / 2, mask.height() / 2);
}

// Rules are one pixel thick at this scale, where they're no part of something larger.
void RemoveThinLines(const PrepMaskParams& params, Bitmap& ink) {
  constexpr int kLeastLine = 10;
  Bitmap lines = BitmapCloneBlank(ink), thick = BitmapCloneBlank(ink);
  MorphOpenLine(ink, lines, params.Across(kLeastLine));
  MorphOpenVLine(ink, thick, params.Down(kLeastLine));
  MaskAdd(lines, thick);
  MorphOpen(ink, thick, kStrelBox2x2);
  MaskRemove(lines, thick);
  MaskRemove(ink, lines);
}

// Joins dense ink into areas, which wide strips of white keep apart, and drops thin strokes.
Bitmap DenseAreas(const PrepMaskParams& params, const Bitmap& ink) {
  constexpr int kTall = 10;
  Bitmap tall = BitmapCloneBlank(ink);
  BitmapRunFilterV(ink, params.Down(kTall), tall);

  constexpr int kWidth = 2, kHeight = 3;
  Bitmap strokes = BitmapCloneBlank(ink), cores = BitmapCloneBlank(ink);
  MorphOpenLine(ink, strokes, std::max(params.Across(kWidth), 2));
  MorphOpenVLine(strokes, cores, params.Down(kHeight));
  Bitmap areas = MaskReached(cores, strokes, kEightConnected);
  MaskAdd(areas, tall);

  constexpr int kWideWhite = 40, kTallWhite = 30;
  const Bitmap white =
      MaskLongRuns(MaskInverse(areas), std::min(params.Across(kWideWhite), ink.width() / 4),
                   std::min(params.Down(kTallWhite), ink.height() / 4));
  areas = MaskClosedByBox(areas, 3, 3);
  MaskRemove(areas, white);
  return areas;
}

// Only cuts the thinnest connections.
Bitmap OpenedAreas(const PrepMaskParams& params, const Bitmap& ink) {
  constexpr int kEnough = 60;
  const bool is_wide = params.resolution.x >= kEnough, is_high = params.resolution.y >= kEnough;
  Bitmap areas = BitmapCloneBlank(ink);
  MorphOpen(
      ink, areas,
      is_wide ? (is_high ? kStrelBox2x2 : kStrelH2Left) : (is_high ? kStrelV2Bottom : kStrelPoint));
  return areas;
}

}  // namespace

bool SolidMaskBuild(Bitmap& solid, Bitmap& ink, const PrepMaskParams& params, SolidOutline outline,
                    Bitmap& mask) {
  BitmapFillMargins(mask, false);
  const int core_width = params.Across(kCoreSide), core_height = params.Down(kCoreSide);
  MorphErodeLine(solid, solid, core_width);
  MorphErodeVLine(solid, solid, core_height);
  if (BitmapIsEmpty(solid)) return false;

  RemoveThinLines(params, ink);
  const Bitmap areas = params.is_worn ? OpenedAreas(params, ink) : DenseAreas(params, ink);
  const Bitmap found = MaskReached(solid, areas, params.is_worn ? kFourConnected : kEightConnected);
  Bitmap closed = MaskClosedByBox(found, core_width, core_height);
  MaskRemove(closed, Corridors(found));
  if (outline == SolidOutline::kSmoothed) closed = Smoothed(closed);
  BitmapExpand2(closed, mask);
  BitmapFillMargins(mask, false);
  return true;
}

void SolidMaskClose(const PrepMaskParams& params, PrepBitmaps& bitmaps) {
  Bitmap& solid = bitmaps.solid_mask;
  Bitmap barrier = Corridors(solid);
  MaskAdd(barrier, bitmaps.h_rule_mask);
  MaskAdd(barrier, bitmaps.v_rule_mask);

  constexpr int kWidestGap = 20;
  Bitmap closed = MaskClosedByBox(solid, params.Across(kWidestGap), params.Down(kWidestGap));
  MaskRemove(closed, barrier);
  solid = Smoothed(closed);
}

}  // namespace dorvane
