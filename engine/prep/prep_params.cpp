/*
 * Chooses the speckle element by resolution class and wear; except at x class 100, a worn page
 * gets a larger one.
 */
#include "engine/prep/prep_params.h"

namespace dorvane {
namespace {

Strel SpeckleElement(int x_class, int y_class, bool is_worn) {
  switch (x_class) {
    case 100:
      return kStrelPoint;
    case 200:
      if (y_class == 400) return is_worn ? StrelVLine(3) : kStrelV2Bottom;
      return is_worn ? kStrelV2Bottom : kStrelPoint;
    case 400:
      // 400 by 200 has its own elements; 400 by 400 falls through to those of 300.
      if (y_class == 200) return is_worn ? kStrelBox2x2 : kStrelH2Left;
      [[fallthrough]];
    case 300:
      return is_worn ? kStrelBox2x3 : kStrelBox2x2;
    default:
      return is_worn ? kStrelBox3x5 : kStrelBox3x3;
  }
}

}  // namespace

// Leaves spares_pictures false, for callers to set afterwards.
PrepMaskParams PrepMaskParamsBuild(const WorkingResolution& resolution, bool is_worn) {
  return {.resolution = resolution,
          .is_worn = is_worn,
          .speckle_element = SpeckleElement(resolution.x_class, resolution.y_class, is_worn)};
}

}  // namespace dorvane
