// Filters that see a bitmap as black runs: they keep, change or drop whole runs.
#ifndef DORVANE_ENGINE_BITMAP_RUN_FILTER_H_
#define DORVANE_ENGINE_BITMAP_RUN_FILTER_H_

#include "engine/bitmap/bitmap.h"
#include "ipcore/ip_function_ref.h"
#include "ipcore/ip_row_scan.h"

namespace dorvane {

// Adds the source's horizontal runs to the destination, each as `change` leaves it; runs for which
// it answers false are left out. The two bitmaps have the same size and may be the same.
void BitmapRunWalk(const Bitmap& source, Bitmap& destination, IpFunctionRef<bool(IpRun&)> change);

// The destination becomes the source without the black runs of up to n pixels, along rows (H) or
// columns (V). The two bitmaps have the same size and may be the same.
void BitmapRunFilterH(const Bitmap& source, int n, Bitmap& destination);
void BitmapRunFilterV(const Bitmap& source, int n, Bitmap& destination);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RUN_FILTER_H_
