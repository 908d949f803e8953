// Puts text that is set apart back together: regions next to each other become blocks, blocks that
// line up join, and each block becomes one region, read in order.
#ifndef DORVANE_ENGINE_LAYOUT_BLOCK_GROWTH_H_
#define DORVANE_ENGINE_LAYOUT_BLOCK_GROWTH_H_

#include "engine/layout/region_pairs.h"

namespace dorvane {

// Regroups the regions of a block that are set apart. Blocks side by side in rows look like a table
// and are marked as such.
void LaRegroupPageBlock(LaPage& page, LaTextBlock& page_block);

// Sorts the regions of a block into reading order.
void LaTextBlockReadingOrder(const LaPage& page, LaTextBlock& block);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_BLOCK_GROWTH_H_
