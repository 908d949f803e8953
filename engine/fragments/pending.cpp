#include "engine/fragments/region_query.h"

namespace dorvane {

// Region queries do not exist yet: no image shows any fragment again.
RunShape RegionQueryFindShape(RegionQuery&, const Rect&) {
  return {};
}
int32_t RegionQueryYResolution(const RegionQuery&) {
  return 300;
}

}  // namespace dorvane
