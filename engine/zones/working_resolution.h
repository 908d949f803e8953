// Page preparation and zoning look at the page reduced, at about 75 to 125 dots per inch; zones are
// told apart on half of that.
#ifndef DORVANE_ENGINE_ZONES_WORKING_RESOLUTION_H_
#define DORVANE_ENGINE_ZONES_WORKING_RESOLUTION_H_

#include <cstdint>
#include <optional>

namespace dorvane {

// Both directions are reduced by 2^shift.
struct ReductionShifts {
  int x = 0;
  int y = 0;

  friend constexpr bool operator==(const ReductionShifts&, const ReductionShifts&) = default;
};

struct WorkingResolution {
  int x_class = 0;  // the usual resolution next to the page's own: 100, 200, 300, 400 or 600
  int y_class = 0;
  ReductionShifts shifts;
  int32_t x = 0;  // in dots per inch, after the reduction
  int32_t y = 0;
};

// Nothing for pages whose two resolutions don't go together.
std::optional<WorkingResolution> WorkingResolutionOf(int32_t x_resolution, int32_t y_resolution);

// For zones, on any page.
ReductionShifts ZoningReductionShifts(int32_t x_resolution, int32_t y_resolution);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_WORKING_RESOLUTION_H_
