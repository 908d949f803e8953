// The connected components of images. Page preparation takes a page apart with CcrExtract and looks
// at the pieces: letters, specks, rules, pictures.
//
//   for (const CcrObject& object : CcrExtract(page)) ...
//   const CcrResult letters = CcrExtract({page, zone_shape, {.y_shift = 1}}, {.white = true},
//                                        [](const IpFoundComponent& c) { return c.height > 9; });
//
// Components come in the order in which they end, from the top down (ipcore/ip_components.h). Every
// extraction ends early, with what it has found so far, when the host has cancelled.
#ifndef DORVANE_ENGINE_BITMAP_COMPONENTS_H_
#define DORVANE_ENGINE_BITMAP_COMPONENTS_H_

#include <cstdint>

#include "engine/bitmap/image_region.h"
#include "engine/bitmap/run_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_components.h"

namespace dorvane {

struct CcrObject {
  Rect box;
  int32_t pixel_count = 0;
  int32_t run_count = 0;
  int32_t seed_x = 0, seed_y = 0;  // one of its pixels
  RunShape shape;                  // empty unless it was asked for
};
using CcrResult = EngineVector<CcrObject>;

struct CcrOptions {
  IpConnectivity connectivity = IpConnectivity::kEight;
  bool white = false;        // the background falls into components instead of the ink
  bool with_shapes = false;  // callbacks get the runs as well
  int32_t least_width = 1, least_height = 1;
};

// Answers whether a component is to be kept.
using CcrFilter = IpFunctionRef<bool(const IpFoundComponent& component)>;
inline constexpr auto kKeepAllComponents = [](const IpFoundComponent&) { return true; };

// The components of a bitmap, or of a part of it.
CcrResult CcrExtract(const ImageRegion& region, const CcrOptions& options = {},
                     CcrFilter filter = kKeepAllComponents);

// The same for those who make records of their own. The sink may throw.
void ExtractComponents(const ImageRegion& region, const CcrOptions& options, IpComponentSink sink);

// The image library's extraction for a source and a sink that may throw. EngineStop when there is
// no memory.
void ExtractComponents(const IpCcRequest& request, IpRowSource source, IpComponentSink sink);

inline Rect BoxOf(const IpFoundComponent& component) {
  return {component.left, component.top, component.left + component.width - 1,
          component.top + component.height - 1};
}

// The runs of a component that was extracted with them; empty when there are more than 65,536.
RunShape RunShapeFromRunList(const IpFoundComponent& component);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_COMPONENTS_H_
