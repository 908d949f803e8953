// Text-region analysis: a second look at pages whose columns conflict. The regions of a group are
// put into strips in several ways, and the best of these candidates tells which regions belong to
// the columns and which are set apart.
#ifndef DORVANE_ENGINE_LAYOUT_TEXT_BLOCKS_H_
#define DORVANE_ENGINE_LAYOUT_TEXT_BLOCKS_H_

#include <array>
#include <cstdint>
#include <memory>

#include "engine/layout/layout_page.h"

namespace dorvane {

struct LaStripSet;

// A set of text regions with the box around them.
struct LaTextBlock {
  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* block) { PoolFree(block); }

  bool HasMember(const LATextRgn& region) const;
  void Add(LATextRgn& region);  // once
  void Remove(const LATextRgn& region);
  void RecomputeBox();

  int32_t group = -1;
  int32_t strip = -1;  // column index of a cell, or place in its LaStripSet
  LaStripSet* owner = nullptr;
  // The smallest and largest sides of the members; -1 without any.
  int32_t left = -1, right = -1, top = -1, bottom = -1;
  int32_t line_sum = 0;
  // The strip that a seeded set has given it.
  int32_t strip_left = -1, strip_right = -1, strip_top = -1, strip_bottom = -1;
  LaTextList regions;
  int32_t total_lines = 0;
  int32_t merged_regions = 0;
  int32_t merged_blocks = 0;
  std::unique_ptr<LaTextBlock> child;  // what the overlap split has set aside
  bool mark = false;                   // looks like part of a table
};

// A way to divide one group into strips.
struct LaStripSet {
  static constexpr int32_t kMostStrips = 25;
  static constexpr int32_t kCells = -2;  // groups of the sets that only own blocks
  static constexpr int32_t kGather = -1;

  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* set) { PoolFree(set); }

  LaStripSet(LaPage& its_page, int32_t group_index);

  LaPage& page;
  int32_t group;
  int32_t id = -1;
  EngineVector<std::unique_ptr<LaTextBlock>> strips;  // from left to right, at most kMostStrips
  std::unique_ptr<LaTextBlock> leftover;              // what no strip takes
  LATextRgn* seed = nullptr;
};

// Lines, edges and pitch of a region, from the words of its zone. Computed once; true when that was
// now. The region gets the box of its words.
bool LaTextRegionLineStats(LaPage& page, LATextRgn& region);
void LaRegionFindNeighbours(const LaRegionStore& store, LATextRgn& region);

// Analyses the page anew, after an analysis entry has run, and joins and orders its regions again.
void LaRun(LaPage& page);
// How many regions stand in each other's way in the columns they have been given.
int32_t LaTextConflictQuery(LaPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_TEXT_BLOCKS_H_
