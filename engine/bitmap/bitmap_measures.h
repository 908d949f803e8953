// What a bitmap holds: its ink counted, bounded, profiled and taken as runs.
//
// Boxes are in image coordinates. "Whole buffer" means that ink in the margins counts too; the
// others see the image alone.
//
// Only tests call BitmapEqual and BitmapRowProfile so far.
#ifndef DORVANE_ENGINE_BITMAP_BITMAP_MEASURES_H_
#define DORVANE_ENGINE_BITMAP_BITMAP_MEASURES_H_

#include <cstdint>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/run_shape.h"
#include "ipcore/ip_run_measures.h"

namespace dorvane {

// Ink of the whole buffer, and of one of its rows.
int64_t BitmapCountPixels(const Bitmap& bitmap);
int BitmapRowInkCount(const Bitmap& bitmap, int buffer_row);

// -1 when the image is blank.
int BitmapFirstInkRow(const Bitmap& bitmap);
int BitmapLastInkRow(const Bitmap& bitmap);

// Where the image holds ink; all four sides -1 when it is blank.
Rect BitmapInkBounds(const Bitmap& bitmap);

// True when both have the same size and the same pixels.
bool BitmapEqual(const Bitmap& a, const Bitmap& b);

// Ink row by row: profile[i] becomes the ink of the whole buffer row that holds image row
// box.top + i.
void BitmapRowProfile(const Bitmap& bitmap, const Rect& box, std::span<int32_t> profile);

// Ink column by column, added up over the box's rows: profile[i] grows by the ink of column
// l + i, where l is box.left rounded down to a multiple of 8. The profile's length decides how
// many columns are looked at, in steps of 8.
void BitmapColumnProfile(const Bitmap& bitmap, const Rect& box, std::span<int32_t> profile);

// Adds the lengths of the image's runs to histogram[length], of every `row_step`-th row or of all
// columns. -8 for a counting that the image library refuses.
int BitmapRunHistogram(const Bitmap& bitmap, std::span<int32_t> histogram, int row_step,
                       const IpRunCounting& counting);
int BitmapColumnRunHistogram(const Bitmap& bitmap, std::span<int32_t> histogram,
                             const IpRunCounting& counting);

// The image's black runs. Empty for images of 65,535 runs or more.
RunShape BitmapToRunShape(const Bitmap& bitmap);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BITMAP_MEASURES_H_
