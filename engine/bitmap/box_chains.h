// Do components line up like text? Each box is linked to its neighbours on the left and right, the
// links that both sides want make chains, and a chain whose boxes stand on a straight baseline is a
// line of text. Page preparation tells letters from the parts of pictures by it.
//
//   const BoxGroups letters = BoxChainsFind(boxes, x_resolution, y_resolution);
//   const GroupImages ink =
//       BoxGroupImages(components, letters, {.x_shift = -2, .y_shift = -2}, page_at_a_quarter);
//
// Boxes go by their places in the span they are given in. When the host cancels page preparation,
// these operations end with an EngineStop.
#ifndef DORVANE_ENGINE_BITMAP_BOX_CHAINS_H_
#define DORVANE_ENGINE_BITMAP_BOX_CHAINS_H_

#include <cstdint>
#include <optional>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_function_ref.h"

namespace dorvane {

using BoxIds = EngineVector<int32_t>;

struct BoxChainEntry {
  BoxIds contained;    // the other boxes that lie within this one
  int32_t chain = -1;  // its place among the chains; -1 when the box is on none
};

struct BoxChainTable {
  EngineVector<BoxChainEntry> entries;  // one for each box
  EngineVector<BoxIds> chains;          // of two boxes or more, from left to right
};

// What makes two boxes neighbours. A candidate on either side scores its horizontal distance times
// the gap weight, plus the distances between both tops and both bottoms times the edge weight.
struct NeighbourRule {
  int32_t gap_weight = 1, edge_weight = 1;
  int32_t score_limit = 0;  // scores must stay below it

  // With a cell size, a grid keeps boxes that are far apart from being compared.
  int32_t cell_width = 0, cell_height = 0;
};

// Nothing for 32,767 boxes or more: that many are no text, and would take too long.
std::optional<BoxChainTable> BoxChainBuild(std::span<const Rect> boxes, const NeighbourRule& rule);

struct BoxGroups {
  BoxIds fitted;  // on lines of text
  BoxIds rest;
};

// A baseline and the boxes that stand on it. It runs one pixel below their last rows.
struct BaselineFit {
  const BoxChainTable& table;
  std::span<const int32_t> ids;  // a part of a chain
  int32_t median_height = 0;
  int32_t median_bottom = 0;  // below the bottom of the first box
  float slope = 0;
  float baseline = 0;  // its row at the left edge of the first box
  float spread = 0;    // mean squared distance of the boxes from it
};

// Deals the boxes of an accepted line out to the groups.
using BoxChainFitCallback = IpFunctionRef<void(const BaselineFit& fit, BoxGroups& groups)>;
inline constexpr auto kTakeWholeLine = [](const BaselineFit& fit, BoxGroups& groups) {
  groups.fitted.insert(groups.fitted.end(), fit.ids.begin(), fit.ids.end());
};

// Deals all boxes out. Both groups are empty for 32,767 boxes or more.
BoxGroups BoxChainsFind(std::span<const Rect> boxes, int32_t x_resolution, int32_t y_resolution,
                        BoxChainFitCallback accept = kTakeWholeLine);

// The ink of each group: what hangs together with the group's components in the source, as far as
// it lies in their boxes. `place` leads from the components to the source, which is the same
// afterwards. The rest gets neither what the fitted group has nor the ink of the exclusion.
struct GroupImages {
  Bitmap fitted, rest;
};
GroupImages BoxGroupImages(std::span<const CcrObject> components, const BoxGroups& groups,
                           const DrawPlace& place, Bitmap& source,
                           const Bitmap* exclusion = nullptr);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BOX_CHAINS_H_
