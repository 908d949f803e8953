// Candidates of text analysis: ways to divide a group of regions into strips. One comes from the
// columns that the group has been given, others from a region whose width all strips repeat.
#ifndef DORVANE_ENGINE_LAYOUT_STRIP_SETS_H_
#define DORVANE_ENGINE_LAYOUT_STRIP_SETS_H_

#include "engine/layout/block_conflicts.h"

namespace dorvane {

// A block for each column of each group that holds body text, as they are met in reading order.
LaTextBlocks LaBuildCellBlocks(const LaPage& page);

// How many columns are in each other's way, and how many regions within columns.
struct LaConflicts {
  int32_t columns = 0;
  int32_t regions = 0;
  int32_t Sum() const { return columns + regions; }
};
LaConflicts LaCellConflictCount(const LaPage& page, const LaTextBlocks& cells);
LaConflicts LaGroupConflictCount(const LaPage& page, const LaTextBlocks& cells, int32_t group);

// The strip that takes a region, -1 for none. A region may stick out by a tenth of the strip.
int32_t LaStripSetLookup(const LaStripSet& set, const LARgn& region);

std::unique_ptr<LaStripSet> LaStripSetFromCells(const LaPage& page, const LaTextBlocks& cells,
                                                int32_t group);
// Null when the strips would conflict or be too many.
std::unique_ptr<LaStripSet> LaStripSetFromSeed(const LaPage& page, LATextRgn& seed);

// The best of the candidates for a group.
std::unique_ptr<LaStripSet> LaChooseCandidate(EngineVector<std::unique_ptr<LaStripSet>> candidates,
                                              bool by_area);

// Dissolves a set with too many strips, or with tall regions that no strip takes.
void LaStripSetDissolveOdd(const LaPage& page, LaStripSet& set);

// --- Overlaps, model, finishing ---

// Takes regions out of neighbouring strips until these lie side by side.
void LaStripSetResolveOverlaps(LaStripSet& set);

// Whether strips of equal width fit the regions.
bool LaStripModelTest(const LaPage& page, const LaStripSet& set);

// Cleans the strips of a chosen set: what doesn't go with the text of its strip is set apart.
void LaStripSetJoinLeftover(const LaPage& page, LaStripSet& set);
void LaStripSetFinish(LaPage& page, LaStripSet& set, int32_t least_lines);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_STRIP_SETS_H_
