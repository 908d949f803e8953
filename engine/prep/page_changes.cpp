/*
 * Changes the page image in place, by inverting it, clearing the runs of a shape or joining dots.
 * Joining picks its three elements by the page's resolution class, works on a copy with a margin
 * and writes back only at the end, so a refused page stays as it was.
 */
#include "engine/prep/page_changes.h"

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/error.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {
namespace {

// Dots grow until they touch, shrink back, and then become strokes as thick as printed ones.
struct DotElements {
  Strel grow, shrink, thicken;
};

// A box of 3 lets dots touch that are up to 2 white pixels apart. The pairs of 200 and 400 must
// come first, since the comparisons of x and y would catch them too. After those the two are
// equal, so the switch looks at x alone.
DotElements DotElementsFor(const WorkingResolution& resolution) {
  const int x = resolution.x_class, y = resolution.y_class;
  if (x == 200 && y == 400) return {kStrelBox2x4, kStrelPlus3, kStrelRound3x4};
  if (x == 400 && y == 200) return {kStrelBox4x2, kStrelPlus3, kStrelRound4x3};
  if (x > y) return {StrelHLine(3), StrelHLine(3), kStrelPlus3};
  if (x < y) return {StrelVLine(3), StrelVLine(3), kStrelPlus3};
  switch (x) {
    case 100:
      return {kStrelPoint, kStrelPoint, kStrelBox2x2};
    case 200:
      return {kStrelBox2x2, kStrelBox2x2, kStrelPlus3};
    case 600:
      return {kStrelBox5x5, kStrelBox3x3, kStrelDisk6};
    default:
      return {kStrelBox3x3, kStrelBox2x2, kStrelRound4};
  }
}

}  // namespace

void PageInvert(const PageRecord& page) {
  Bitmap image = PageView(page);
  RasterOp(image, image, RasterOpCode::kNotCopy);
}

// Clears the shape's runs and not its box, so other ink within the box stays.
void PageErase(const RunShape& ink, const PageRecord& page) {
  for (int32_t y = ink.box.top; y <= ink.box.bottom; ++y) {
    uint8_t* const row = page.Row(y);
    for (const ShapeRun& run : ink.Row(y)) BitSpanClear(row, run.first, run.last);
  }
}

int DotJoinPass(const PageRecord& page) {
  const auto resolution = WorkingResolutionOf(page.x_resolution, page.y_resolution);
  if (!resolution) return Result(EngineError::kPreprocessingRefused);
  const DotElements elements = DotElementsFor(*resolution);
  Bitmap image = PageView(page);

  // With room around the page, so that dots at its edges don't shrink more than they have grown.
  Bitmap dots(image.width() + 64, image.height() + 64), strokes = BitmapCloneBlank(dots);
  BitmapPasteTile(image, dots, 1, 1);
  // The two images take turns as source and target, and the third step ends in `strokes`.
  MorphDilate(dots, strokes, elements.grow);
  MorphErode(strokes, dots, elements.shrink);
  MorphDilate(dots, strokes, elements.thicken);
  BitmapCopyTile(strokes, image, 1, 1);
  return 0;
}

}  // namespace dorvane
