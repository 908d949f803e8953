// A RegionQuery finds the components of an image within a region: a zone's outline or a box.
#ifndef DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_
#define DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_

#include <cstdint>

#include "engine/bitmap/run_shape.h"
#include "engine/runtime/rect.h"

namespace dorvane {

class RegionQuery;

// The component that fills exactly this box; empty when the image shows none.
RunShape RegionQueryFindShape(RegionQuery& query, const Rect& box);

// Of the query's image, in dots per inch.
int32_t RegionQueryYResolution(const RegionQuery& query);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_FRAGMENTS_REGION_QUERY_H_
