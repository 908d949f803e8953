/*
 * Gives each block a TpdRecord with its columns and line spacing, and evens out differences
 * between blocks. LineBlocksCommit moves new blocks into the list of their zone and describes
 * them; the other passes work on such a list. They change the kind of a column, replace whole sets
 * of columns, or swap page descriptions for permanent ones. A block's columns and those of its
 * description belong together by index, so a change to one has to be made in the other as well.
 */
#include "engine/document/block_descriptions.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/document/block_rejection.h"
#include "engine/document/column_measures.h"
#include "engine/document/line_blocks.h"
#include "engine/document/table_description.h"
#include "engine/document/table_relations.h"

namespace dorvane {
namespace {

// The x at which a column is lined up. DescribeColumn builds the fuzzy position from it and
// ColumnMerge checks other columns against that position, so both have to take it from here.
int32_t PositionOf(const BlockColumn& column) {
  switch (column.kind) {
    case TabKind::kRight:
      return column.right;
    case TabKind::kDecimal:
      return column.alignment_x;
    default:
      return column.left;
  }
}

// Serves both column types: TpdColumn when descriptions are compared, BlockColumn when blocks are
// merged.
bool HasSameLeaders(const auto& a, const auto& b) {
  return a.leader == b.leader && a.second_leader == b.second_leader;
}

void DescribeColumn(TpdRecord& table, size_t index, const BlockColumn& column) {
  TpdColumn& described = table.columns[index];
  described.kind = column.kind;
  described.left = column.left;
  described.right = column.right;
  described.leader = column.leader;
  described.second_leader = column.second_leader;
  TpdColumnFuzzyCreate(PositionOf(column), table, index, column.kind);
}

void TpdSpacingSamples(const LineBlock& block, TpdRecord& table) {
  const int32_t height = DocFontOrDefault(table.font).line_height;
  const DocLine* above = nullptr;
  ForEachLine(block, [&](const DocLine& line) {
    if (above != nullptr) {
      const int32_t distance = line.baseline - above->baseline;
      // A distance under a quarter of the line height, negative ones included, is no step to a new
      // line, so the line height is entered instead. With a height of 40, a distance of 6 counts
      // as 40. A block of one line adds no sample.
      TpdSpacingAdd(distance < QuarterUnitsScale(1, height) ? height : distance, table);
    }
    above = &line;
  });
}

bool StandsFarApart(const LineBlock& block) {
  constexpr int32_t kFarApart = 10;  // quarter line heights
  const TpdRecord& table = *block.description;
  // The limit is two and a half line heights. Without an average the block does not count as far
  // apart.
  return table.line_spacing != nullptr &&
         FuzzyAverageMean(*table.line_spacing) >=
             QuarterUnitsScale(kFarApart, DocFontOrDefault(table.font).line_height);
}

// ---- Columns of the neighbours ----

bool ColumnsAgree(const LineBlock& a, const LineBlock& b, size_t index) {
  const TpdColumn& x = a.description->columns[index];
  const TpdColumn& y = b.description->columns[index];
  return x.kind == y.kind && FaCompatible(x.position, y.position);
}

// All three blocks must have the same number of columns, which ColumnKindSmoothing checks.
void TakeKinds(LineBlock& block, const LineBlock& above, const LineBlock& below) {
  constexpr int32_t kMayBeWorseBy = 30;
  for (size_t i = 0; i < block.columns.size(); ++i) {
    BlockColumn& column = block.columns[i];
    const TabKind kind = above.columns[i].kind;
    if (kind != below.columns[i].kind || kind == column.kind) continue;
    // Measured on a copy, so that a refusal leaves the column as it was. With a misfit of 12 now,
    // the other kind may come to 41 but not to 42.
    BlockColumn changed = column;
    ColumnMeasure(changed, *block.first_line, kind, block.last_line->number);
    if (changed.misfit >= column.misfit + kMayBeWorseBy) continue;
    column = changed;
    DescribeColumn(*block.description, i, column);
  }
}

// Each column of `y` is one of `x`, and none reaches into the one after that.
bool TpdColumnsSubsume(const TpdRecord& x, const TpdRecord& y) {
  constexpr size_t kMostMore = 7;
  if (x.columns.size() > y.columns.size() + kMostMore || x.font != y.font ||
      !FaCompatible(x.line_spacing, y.line_spacing) ||
      std::ranges::any_of(x.columns, [](const TpdColumn& c) { return c.position == nullptr; })) {
    return false;
  }
  bool overlaps = false;
  size_t i = 0;
  for (const TpdColumn& column : y.columns) {
    // `i` only moves forward, so the matches keep their order from left to right: if x has A B C
    // D, y may have A C but not C A.
    while (i < x.columns.size() &&
           !(x.columns[i].kind == column.kind && HasSameLeaders(x.columns[i], column) &&
             FaCompatible(x.columns[i].position, column.position))) {
      ++i;
    }
    if (i == x.columns.size()) return false;
    // At least one matching pair has to overlap, which also refuses a y without columns.
    overlaps |= column.left < x.columns[i].right && x.columns[i].left < column.right;
    ++i;
    // `i` is past the match here, so this is the next column of x; a column of y that reaches into
    // it would cover two.
    if (i < x.columns.size() && column.right > x.columns[i].left) return false;
  }
  return overlaps;
}

void TakeColumns(LineBlock& block, const EngineVector<BlockColumn>& columns) {
  TpdRecord& table = *block.description;
  // The averages are released first, because assign overwrites the columns that point to them.
  for (size_t i = 0; i < table.columns.size(); ++i) TpdColumnReleaseFuzzy(table, i);
  block.columns = columns;
  table.columns.assign(columns.size(), {});
  for (size_t i = 0; i < columns.size(); ++i) DescribeColumn(table, i, columns[i]);
}

// ---- Common columns of a relation ----

// Puts the columns of two blocks side by side.
class ColumnMerge {
 public:
  // False when some stand in each other's way, or both blocks have the same ones.
  bool Run(const EngineVector<BlockColumn>& a, const LineBlock& x);
  // Run appends to this without clearing it, so each run needs a fresh ColumnMerge.
  EngineVector<BlockColumn> columns;

 private:
  bool Place(const BlockColumn& column) {
    if (!columns.empty() && !CutBack(columns.back(), column.left)) return false;
    columns.push_back(column);
    return columns.size() <= TpdRecord::kMostColumns;
  }
  static bool CutBack(BlockColumn& column, int32_t right);
};

// Takes space from the right side of a column where its text does not hang on that edge. A
// left-aligned one from 100 to 260 can be cut to 240. A right-aligned one that would have to be
// cut fails, and so does a decimal one whose alignment_x would fall outside.
bool ColumnMerge::CutBack(BlockColumn& column, int32_t right) {
  if (column.right <= right) return true;
  column.right = right;
  return right > column.left && column.kind != TabKind::kRight &&
         (column.kind != TabKind::kDecimal || right >= column.alignment_x);
}

bool ColumnMerge::Run(const EngineVector<BlockColumn>& a, const LineBlock& x) {
  const int32_t apart = QuarterCharsToTenthMm(4, x.description->font);
  size_t i = 0, j = 0;
  while (i < a.size() && j < x.columns.size()) {
    const BlockColumn &from_a = a[i], &from_x = x.columns[j];
    const FuzzyAverage* usual = x.description->columns[j].position;
    const int32_t at_a = PositionOf(from_a), at_x = PositionOf(from_x);
    BlockColumn next = from_x;
    // The tolerance comes from the average in x's description; without one, the same kind and
    // leaders are enough. A match takes in the extent of both columns.
    if (from_a.kind == from_x.kind && HasSameLeaders(from_a, from_x) &&
        (usual == nullptr || FaValueAccepts(at_a, *usual))) {
      next.left = std::min(from_a.left, from_x.left);
      next.right = std::max(from_a.right, from_x.right);
      ++i;
      ++j;
    } else if (at_a + apart < at_x) {
      next = from_a;
      ++i;
    } else if (at_x + apart < at_a) {
      ++j;
    } else {
      // The two do not match, yet lie within one character of each other. With `apart` at 20,
      // positions 100 and 130 are two columns and the left one goes first, but 100 and 115 cannot
      // both be kept.
      return false;
    }
    if (!Place(next)) return false;
  }
  for (; i < a.size(); ++i) {
    if (!Place(a[i])) return false;
  }
  for (; j < x.columns.size(); ++j) {
    if (!Place(x.columns[j])) return false;
  }
  return columns.size() > a.size() || columns.size() > x.columns.size();
}

bool LinesFitColumns(const DocLine& first, int32_t last, const EngineVector<BlockColumn>& columns) {
  constexpr int32_t kMostMisfit = 25;
  for (size_t i = 0; i < columns.size(); ++i) {
    // A copy, as trimming and measuring change it while the caller still needs the common columns.
    BlockColumn column = columns[i];
    const int32_t before = i > 0 ? columns[i - 1].right : column.left;
    const int32_t behind = i + 1 < columns.size() ? columns[i + 1].left : column.right;
    const bool is_inner = column.kind == TabKind::kDecimal || column.kind == TabKind::kCentre;
    // These kinds must be clear of their neighbours as they stand, while left and right columns
    // are trimmed on the side they are not aligned to.
    if (is_inner && (column.left < before || column.right > behind)) return false;
    if (column.kind == TabKind::kLeft) column.right = std::min(column.right, behind);
    if (column.kind == TabKind::kRight) column.left = std::max(column.left, before);
    ColumnMeasure(column, first, column.kind, last);
    if (column.misfit > kMostMisfit ||
        (is_inner && (column.alignment_x < column.left || column.alignment_x > column.right))) {
      return false;
    }
  }
  return true;
}

// Both ends count as part of a block; null means that the line is in none.
LineBlock* BlockWith(const LineBlockList& list, const DocLine& line) {
  for (LineBlock* block : list.blocks) {
    if (block->first_line->number <= line.number && line.number <= block->last_line->number) {
      return block;
    }
  }
  return nullptr;
}

// A line that alone parts two blocks belongs to the table when it fits.
void TakeLinesBetween(LineBlockList& list, RelationRecord& relation,
                      const EngineVector<BlockColumn>& columns) {
  // A sorted copy leaves the relation's own order alone, and blocks appended to the relation below
  // do not disturb the walk.
  EngineVector<LineBlock*> members = relation.blocks;
  std::ranges::sort(members, {}, [](const LineBlock* block) { return block->first_line->number; });
  for (size_t i = 0; i + 1 < members.size(); ++i) {
    DocLine* line = DocLineNext(*members[i]->last_line);
    // Exactly one line must lie between the two blocks, and no block may hold it. The limits are
    // tested in each round, because a line that is taken adds a block and a table.
    if (line == nullptr || DocLineNext(*line) != members[i + 1]->first_line ||
        BlockWith(list, *line) != nullptr ||
        relation.blocks.size() >= RelationRecord::kMostBlocks ||
        relation.tables.size() >= RelationRecord::kMostTables ||
        !LinesFitColumns(*line, line->number, columns)) {
      continue;
    }
    LineBlock* block = LineBlockNew(*members[i]);
    block->first_line = block->last_line = line;
    // The list has not taken the block, so it is freed here. One refusal ends the search.
    if (LineBlockListAdd(list, block) == nullptr) {
      LineBlockFree(block);
      return;
    }
    BlockDescribe(*block);
    relation.blocks.push_back(block);
    relation.tables.push_back(block->description);
  }
}

void MergeBlocksOf(LineBlockList& list, RelationRecord& relation) {
  if (relation.blocks.size() < 2 || relation.tables.size() >= RelationRecord::kMostTables ||
      relation.blocks.size() >= RelationRecord::kMostBlocks) {
    return;
  }
  EngineVector<BlockColumn> columns = relation.blocks.front()->columns;
  for (const LineBlock* block : relation.blocks) {
    // RejectWeakLineBlocks turns label blocks into paragraphs, so one of them is enough to leave
    // the whole relation as it is.
    if (ClassifyLabelColumnBlock(*block) == BlockVerdict::kLabels) return;
    if (block == relation.blocks.front()) continue;
    ColumnMerge merge;
    if (!merge.Run(columns, *block)) return;
    columns = std::move(merge.columns);
  }
  // No block has been changed up to here. The common columns must fit all of them first, or some
  // would be left with columns that do not suit their lines.
  for (const LineBlock* block : relation.blocks) {
    if (!LinesFitColumns(*block->first_line, block->last_line->number, columns)) return;
  }
  for (LineBlock* block : relation.blocks) {
    TakeColumns(*block, columns);
    // RemoveUnless does not score exempt blocks, so a merged block is not dropped for weak columns
    // of its own.
    block->is_exempt = true;
  }
  TakeLinesBetween(list, relation, columns);
  RelationRebuild(relation, false);
}

// ---- Learning ----

void BlockMakePermanent(LineBlockList& list, LineBlock& block) {
  TpdRecord* table = block.description;
  if (table->IsPermanent()) return;
  // The relations of the list must be built by now, as a match is replaced in the relation that
  // holds the table.
  TpdRecord* known = RelationMatchPermanent(list, *table);
  if (known == nullptr) {
    TpdMakePermanent(*table);
    return;
  }
  RelationRecord* relation = RelationOfTpd(list.relations, *table);
  // Relation and block must point to the known description before TpdMergeDelete takes the old one
  // away.
  RelationReplaceTpd(*relation, table, known);
  block.description = known;
  TpdMergeDelete(table, *known);
  RelationRebuild(*relation, false);
}

}  // namespace

// Sets a new record without releasing an earlier one. The columns are resized first, since
// DescribeColumn writes to them by index.
void BlockDescribe(LineBlock& block) {
  TpdRecord* table = TpdInitPage();
  table->font = block.first_line->main_font;
  table->columns.resize(block.columns.size());
  block.description = table;
  for (size_t i = 0; i < block.columns.size(); ++i) DescribeColumn(*table, i, block.columns[i]);
  TpdSpacingSamples(block, *table);
}

void LineBlocksCommit(LineBlockList& blocks, DocZone& zone) {
  LineBlockList& list = LineBlocksOf(zone);
  // Taken by reference, because a block that has been handed over is set to null in the old list.
  // What remains there is still owned by `blocks`.
  for (LineBlock*& block : blocks.blocks) {
    BlockDescribe(*block);
    // The block is described before this test because the test reads the average spacing from the
    // description.
    if (!StandsFarApart(*block)) {
      if (LineBlockListAdd(list, block) == nullptr) break;
      block = nullptr;
      continue;
    }
    // The block itself stays in `blocks` and is freed with it; the zone's list gets one new block
    // for each line.
    ForEachLine(*block, [&](DocLine& line) {
      LineBlock* single = LineBlockNew(*block);
      single->first_line = single->last_line = &line;
      // Without this, RemoveUnless would judge the line as a single one, without the others it was
      // found with.
      single->is_exempt = true;
      if (LineBlockListAdd(list, single) != nullptr)
        BlockDescribe(*single);
      else
        LineBlockFree(single);
    });
  }
  // The entries handed over have to be gone before the clear, which is meant for the blocks that
  // are left.
  std::erase(blocks.blocks, nullptr);
  LineBlockListClear(blocks);
}

void ColumnKindSmoothing(LineBlockList& list) {
  // The first and the last block lack a neighbour and stay as they are. A block changed here is
  // `above` in the next round, with its new kinds.
  for (size_t i = 1; i + 1 < list.blocks.size(); ++i) {
    LineBlock& block = *list.blocks[i];
    const LineBlock &above = *list.blocks[i - 1], &below = *list.blocks[i + 1];
    const size_t count = block.columns.size();
    if (count <= 2 || above.columns.size() != count || below.columns.size() != count) continue;
    size_t agreeing = 0;
    for (size_t k = 0; k < count; ++k) {
      agreeing += ColumnsAgree(block, above, k) + ColumnsAgree(block, below, k);
    }
    // Each column can agree twice, so half of the comparisons are enough: 4 of 8 for four columns.
    if (agreeing >= count) TakeKinds(block, above, below);
  }
}

void LineBlocksSubsume(LineBlockList& list) {
  for (const LineBlock* x : list.blocks) {
    for (LineBlock* y : list.blocks) {
      // The strict comparison of sizes keeps a block from being matched with itself and lets y
      // gain columns but not lose them. A block that has grown can serve as x later in the walk.
      if (!y->description->IsPermanent() &&
          y->description->columns.size() < x->description->columns.size() &&
          TpdColumnsSubsume(*x->description, *y->description)) {
        TakeColumns(*y, x->columns);
      }
    }
  }
}

void RelationsMergeBlocks(LineBlockList& list) {
  for (RelationRecord& relation : list.relations) MergeBlocksOf(list, relation);
}

void LineBlocksMakePermanent(LineBlockList& list) {
  for (LineBlock* block : list.blocks) BlockMakePermanent(list, *block);
}

// A description that has been read from a file may lack positions.
void LineBlocksDropEmptyColumns(LineBlockList& list) {
  for (LineBlock* block : list.blocks) {
    const EngineVector<TpdColumn>& described = block->description->columns;
    // Goes from the back, so that erasing a column does not shift those still to be looked at.
    for (size_t i = std::min(described.size(), block->columns.size()); i-- > 0;) {
      if (described[i].position == nullptr) {
        block->columns.erase(block->columns.begin() + static_cast<ptrdiff_t>(i));
      }
    }
  }
  // Needs a walk of its own, because blocks can share a description. Shortened in the first walk,
  // it would no longer match the columns of the next block by index.
  for (LineBlock* block : list.blocks) {
    std::erase_if(block->description->columns,
                  [](const TpdColumn& column) { return column.position == nullptr; });
  }
}

}  // namespace dorvane
