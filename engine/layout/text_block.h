// A set of text regions with the box around them: a column of a group, or one of the strips that
// text analysis tries in place of the columns.
#ifndef DORVANE_ENGINE_LAYOUT_TEXT_BLOCK_H_
#define DORVANE_ENGINE_LAYOUT_TEXT_BLOCK_H_

#include <cstdint>
#include <memory>

#include "engine/layout/layout_page.h"

namespace dorvane {

struct LaTextBlock {
  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* block) { PoolFree(block); }

  bool Has(const LARgn& region) const;
  void Add(LATextRgn& region);  // unless it has it
  void Remove(const LATextRgn& region);
  void MoveAllTo(LaTextBlock& target);
  void SortByTop();
  void RecomputeBox();  // after regions have changed theirs

  int32_t Width() const { return right - left; }
  int32_t Height() const { return bottom - top; }
  int32_t LineSum() const;
  int64_t AreaSum() const;

  int32_t group = -1;
  int32_t strip = -1;  // the column that it stands for, or its place in a LaStripSet
  LaTextList regions;
  // The smallest and largest sides of the regions; -1 without any.
  int32_t left = -1, right = -1, top = -1, bottom = -1;
  LaExtent strip_columns = {-1, -1};  // where a strip of equal width lies
  int32_t merged_blocks = 0;          // that have gone into it
  bool looks_like_table = false;
  std::unique_ptr<LaTextBlock> child;  // what the overlap split has found to belong side by side

 private:
  void Cover(const LATextRgn& region);
};

using LaTextBlocks = EngineVector<std::unique_ptr<LaTextBlock>>;

// One way to divide a group into strips, from left to right.
struct LaStripSet {
  static constexpr size_t kMostStrips = 25;

  static void* operator new(size_t size) { return PartitionAllocOwned(size); }
  static void operator delete(void* set) { PoolFree(set); }

  int32_t UsedStrips() const;  // those that hold something
  void RemoveEmptyStrips();

  int32_t group = -1;
  LaTextBlocks strips;
  LaTextBlock leftover;  // what no strip takes
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_TEXT_BLOCK_H_
