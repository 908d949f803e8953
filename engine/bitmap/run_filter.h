// Filters that see a bitmap as black runs: they keep, change or drop whole runs, or whole
// components by the runs they are made of.
#ifndef DORVANE_ENGINE_BITMAP_RUN_FILTER_H_
#define DORVANE_ENGINE_BITMAP_RUN_FILTER_H_

#include "engine/bitmap/bitmap.h"
#include "ipcore/ip_components.h"

namespace dorvane {

// Adds the source's horizontal runs to the destination, each as `change` leaves it; runs for which
// it answers false are left out. The two bitmaps have the same size and may be the same.
void BitmapRunWalk(const Bitmap& source, Bitmap& destination, IpFunctionRef<bool(IpRun&)> change);

struct LongRunSelection {
  int least_mean_run;  // in hundredths of a pixel, each run weighted by its length
  int longest_run;     // longer ones count as this
  int least_height;
  int greatest_width;
  IpConnectivity connectivity = IpConnectivity::kEight;
};

// The components of the source that cover long enough horizontal runs in `reference`, an image of
// twice the resolution. Sizes are in the source's pixels, runs in the reference's. No bitmap when
// both are the same one.
Bitmap BitmapSelectLongRunComponents(const Bitmap& source, const Bitmap& reference,
                                     const LongRunSelection& selection);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_RUN_FILTER_H_
