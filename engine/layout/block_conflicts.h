// Text regions that stand side by side in one column are in each other's way, unless they are
// pieces of the same lines.
#ifndef DORVANE_ENGINE_LAYOUT_BLOCK_CONFLICTS_H_
#define DORVANE_ENGINE_LAYOUT_BLOCK_CONFLICTS_H_

#include "engine/layout/region_pairs.h"

namespace dorvane {

int32_t LaTextBlockConflictCount(const LaPage& page, const LaTextBlock& block);

// Takes what is in the way out of a block. It goes back where it fits after all, the rest goes into
// `leftover`.
void LaTextBlockSplitOverlaps(const LaPage& page, LaTextBlock& block, LaTextBlock& leftover);

// Merges pieces of the same lines. Returns how many are gone.
int32_t LaTextBlockMergeContinuations(LaPage& page, LaTextBlock& block);

// The nearest members above and below a region.
struct LaStackNeighbours {
  LATextRgn* above = nullptr;
  LATextRgn* below = nullptr;
};
LaStackNeighbours LaTextBlockStackNeighbours(const LaTextBlock& block, const LATextRgn& region);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_BLOCK_CONFLICTS_H_
