/*
 * Chooses by how many powers of two a page is reduced. Each direction gets a class, the class
 * gives a shift, and the page's real resolution is shifted by it. Pairs of classes that differ are
 * first reconciled, then accepted if one is twice the other, or else refused. Zoning takes one
 * shift more.
 */
#include "engine/zones/working_resolution.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

int ClassOf(int32_t resolution) {
  if (resolution < 150) return 100;
  if (resolution < 250) return 200;
  if (resolution < 350) return 300;
  return resolution < 475 ? 400 : 600;
}

// The classes come down to 100, 100, 75, 100 and 75 dpi.
int ShiftOf(int resolution_class) {
  switch (resolution_class) {
    case 100:
      return 0;
    case 200:
      return 1;
    case 600:
      return 3;
    default:
      return 2;
  }
}

}  // namespace

std::optional<WorkingResolution> WorkingResolutionOf(int32_t x_resolution, int32_t y_resolution) {
  int x_class = ClassOf(x_resolution);
  int y_class = ClassOf(y_resolution);
  const int32_t difference = std::abs(x_resolution - y_resolution);
  // Nearly square means that the two differ by less than half the smaller. 240 by 300 falls into
  // classes 200 and 300; 300 fits its class exactly, so both become 300. On a tie the vertical
  // class wins.
  const bool is_nearly_square = 2 * difference < std::min(x_resolution, y_resolution);
  if (is_nearly_square && x_class != y_class) {
    const bool x_fits = std::abs(x_class - x_resolution) < std::abs(y_class - y_resolution);
    x_class = y_class = x_fits ? x_class : y_class;
  }
  // Faxes and their kin have twice the resolution one way. From 200 by 400 on, both directions are
  // reduced alike.
  ReductionShifts shifts = {ShiftOf(x_class), ShiftOf(y_class)};
  if (x_class != y_class) {
    const int smaller = std::min(x_class, y_class);
    constexpr int32_t kTwice300 = 750;  // at most; beyond it the class of 600 goes on
    // 100 by 300 is refused, as 300 isn't twice 100. 300 by 600 passes, but 300 by 900 doesn't,
    // although its classes are the same.
    if (std::max(x_class, y_class) != 2 * smaller ||
        (smaller == 300 && std::max(x_resolution, y_resolution) > kTwice300)) {
      return std::nullopt;
    }
    // 204 by 391 becomes 51 by 97; the shifts of its classes would have given 102 by 97.
    if (smaller >= 200) shifts = {2, 2};
  }
  return WorkingResolution{.x_class = x_class,
                           .y_class = y_class,
                           .shifts = shifts,
                           .x = x_resolution >> shifts.x,
                           .y = y_resolution >> shifts.y};
}

// Pages that were refused still get an answer, the same shifts as class 600: a reduction by 16.
ReductionShifts ZoningReductionShifts(int32_t x_resolution, int32_t y_resolution) {
  const auto working = WorkingResolutionOf(x_resolution, y_resolution);
  return working ? ReductionShifts{working->shifts.x + 1, working->shifts.y + 1}
                 : ReductionShifts{4, 4};
}

}  // namespace dorvane
