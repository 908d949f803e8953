/*
 * Keeps a zone's blocks in the order of their first lines. Blocks and lists come from pools; a
 * zone's list is made on first use and then owns the blocks added to it. Relations are cleared or
 * adjusted while their blocks still exist. Adding and removing leave the line flags alone:
 * LineBlocksMarkLines sets them afresh from the list, and LineBlocksHoldInactiveLines checks that
 * the two agree.
 */
#include "engine/document/line_blocks.h"

#include <algorithm>

#include "engine/document/table_description.h"
#include "engine/document/table_relations.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

struct {
  Pool<LineBlock> blocks{"line block", kFormatAnalysisLifetime, 20};
  Pool<LineBlockList> lists{"line block list", kFormatAnalysisLifetime, 10};
} g_pools;

// A white run at the first position stands before all characters, so the text starts where it
// ends.
int32_t TextLeft(const DocLine& line) {
  const WhiteMarkup* white = line.whites.first;
  return white != nullptr && white->position == line.first_position ? white->end : line.left;
}
int32_t TextRight(const DocLine& line) {
  const WhiteMarkup* white = line.whites.last;
  return white != nullptr && white->position > line.last_position ? white->start : line.right;
}

}  // namespace

LineBlock* LineBlockNew(const LineBlock& block) {
  return g_pools.blocks.New(block);
}
void LineBlockFree(LineBlock* block) {
  g_pools.blocks.Free(block);
}

void LineBlockListClear(LineBlockList& list) {
  list.relations.Clear(RelationFree);
  for (LineBlock* block : list.blocks) {
    TpdRecord* table = block->description;
    if (table != nullptr && !table->IsPermanent()) TpdDelete(table);
    LineBlockFree(block);
  }
  list.blocks.clear();
}

LineBlockList& LineBlocksOf(DocZone& zone) {
  if (zone.blocks == nullptr) zone.blocks = g_pools.lists.New();
  return *zone.blocks;
}

void LineBlocksFree(DocZone& zone) {
  if (zone.blocks == nullptr) return;
  LineBlockListClear(*zone.blocks);
  g_pools.lists.Free(zone.blocks);
  zone.blocks = nullptr;
}

// A full list doesn't take the block over, and the caller still has it to free. Otherwise it goes
// behind blocks with the same first line: 8 added to 3, 8, 9 lands before 9.
LineBlock* LineBlockListAdd(LineBlockList& list, LineBlock* block) {
  if (list.blocks.size() >= LineBlockList::kMaxBlocks) return nullptr;
  const auto place =
      std::ranges::upper_bound(list.blocks, block->first_line->number, {},
                               [](const LineBlock* other) { return other->first_line->number; });
  list.blocks.insert(place, block);
  return block;
}

// Later blocks move down by one index. A block in a relation has to leave it first, as in
// LineBlockDissolve.
void LineBlockListRemove(LineBlockList& list, size_t index) {
  LineBlock* block = list.blocks[index];
  list.blocks.erase(list.blocks.begin() + static_cast<ptrdiff_t>(index));
  if (block->description != nullptr) TpdDrop(block->description);
  LineBlockFree(block);
}

void LineBlockDissolve(LineBlockList& list, size_t index) {
  if (RelationRecord* relation = RelationRemoveBlock(*list.blocks[index])) {
    RelationRebuild(*relation, false);
  }
  LineBlockListRemove(list, index);
}

void LineBlocksMarkLines(DocZone& zone) {
  for (DocLine& line : zone.lines) line.flags &= ~uint32_t{kLineInactive};
  if (zone.blocks == nullptr) return;
  for (const LineBlock* block : zone.blocks->blocks) {
    ForEachLine(*block, [](DocLine& line) { line.flags |= kLineInactive; });
  }
}

bool LineBlocksHoldInactiveLines(const DocZone& zone) {
  int32_t last = -1;  // of the block before: blocks don't overlap
  // Runs through the zone once, shared by the gaps and the blocks, which therefore must be in
  // order. Blocks 2 to 4 and 4 to 6 fail, as the second starts at `last`.
  const DocLine* line = DocLineFirst(zone);
  const auto skip_active_to = [&](int32_t number) {
    for (; line != nullptr && line->number < number; line = DocLineNext(*line)) {
      if (!line->IsActive()) return false;
    }
    return true;
  };
  if (zone.blocks != nullptr) {
    for (const LineBlock* block : zone.blocks->blocks) {
      if (block->first_line->number <= last || !skip_active_to(block->first_line->number)) {
        return false;
      }
      last = block->last_line->number;
      for (; line != nullptr && line->number <= last; line = DocLineNext(*line)) {
        if (line->IsActive()) return false;
      }
    }
  }
  // What is left are the lines behind the last block. The null test comes first, as an empty zone
  // has no last line to ask for its number.
  return line == nullptr || skip_active_to(zone.lines.last->number + 1);
}

int32_t BlockTextLeft(const DocLine& first, int32_t last) {
  // Starts at the far edge, so that the first line can already lower it.
  int32_t left = first.right;
  ForEachLine(&first, last, [&](const DocLine& line) { left = std::min(left, TextLeft(line)); });
  return left;
}
int32_t BlockTextRight(const DocLine& first, int32_t last) {
  int32_t right = first.left;
  ForEachLine(&first, last, [&](const DocLine& line) { right = std::max(right, TextRight(line)); });
  return right;
}

}  // namespace dorvane
