// What the passes of page preparation have to know of the page. All of them work on reduced images
// (prep_bitmaps.h), and measure there in parts of an inch, so that a page looks the same to them at
// any resolution.
#ifndef DORVANE_ENGINE_PREP_PREP_PARAMS_H_
#define DORVANE_ENGINE_PREP_PREP_PARAMS_H_

#include <cstdint>

#include "engine/bitmap/strel.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

struct PrepMaskParams {
  WorkingResolution resolution;  // its x and y are those of level 1

  // Set by callers who know that the page is worn: specks go without a test, and thin connections
  // between ink are cut.
  bool is_worn = false;

  // Pictures keep their specks.
  bool spares_pictures = false;

  // Specks are what this element doesn't fit into; a single pixel fits everywhere.
  Strel speckle_element = kStrelPoint;

  // n parts of 75 to the inch, in pixels of level 1. Passes on level 2 and 3 use the same lengths.
  int32_t Across(int32_t n) const { return n * resolution.x / 75; }
  int32_t Down(int32_t n) const { return n * resolution.y / 75; }
};

PrepMaskParams PrepMaskParamsBuild(const WorkingResolution& resolution, bool is_worn);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PREP_PARAMS_H_
