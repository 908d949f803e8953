// Strip finishing sets aside what doesn't go with the text of its strip. These tests tell when a
// region was set aside for its size alone, and belongs to its neighbours after all.
#ifndef DORVANE_ENGINE_LAYOUT_SMALL_REGIONS_H_
#define DORVANE_ENGINE_LAYOUT_SMALL_REGIONS_H_

#include "engine/layout/block_conflicts.h"

namespace dorvane {

// A region among others that are set aside, too: no test relies on those.
struct LaSetAside {
  LaPage& page;
  LaTextBlock& block;
  const LaTextList& excluded;

  bool Has(const LATextRgn* region) const {
    return std::find(excluded.begin(), excluded.end(), region) != excluded.end();
  }
};

// Whether it goes on with plain text above or below.
bool LaSmallRegionJoinsStack(const LaSetAside& aside, LATextRgn& region, int32_t least_lines);

// Whether its edges are those of most of the block.
bool LaRegionAlignsWithBlock(const LaSetAside& aside, const LATextRgn& region);

// Whether a short list goes with one that is set aside, or is in `other`.
bool LaSubtype8RegionAttaches(const LaSetAside& aside, const LATextRgn& region,
                              const LaTextBlock& other);

// Whether plain text belongs to a list next to it.
bool LaSubtype1JoinsSubtype8(const LaSetAside& aside, const LATextRgn& region);

// Whether a line of another colour has its neighbours in the block.
bool LaSmallRegionBetweenNeighbours(const LaSetAside& aside, LATextRgn& region);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_SMALL_REGIONS_H_
