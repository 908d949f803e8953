// Takes the specks of a worn page out of its image, strip by strip. The first strip decides for the
// whole page whether there are enough of them to bother.
#ifndef DORVANE_ENGINE_PREP_SPECKLE_FILTER_H_
#define DORVANE_ENGINE_PREP_SPECKLE_FILTER_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_params.h"
#include "engine/zones/page_record.h"

namespace dorvane {

class SpeckleFilter {
 public:
  SpeckleFilter(const PageRecord& page, const PrepMaskParams& params);

  // True when the strip has been cleaned. `solid` and `ink` are its rows of
  // PrepBitmaps::page_level3_solid and page_level3: specks in pictures don't count.
  bool Clean(int32_t first_row, int32_t row_count, const Bitmap& solid, const Bitmap& ink);

 private:
  enum class State { kOff, kToBeTested, kOn };

  const PageRecord& page_;
  const PrepMaskParams& params_;
  State state_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_SPECKLE_FILTER_H_
