// Columns and tables. White channels give blocks of lines with common columns; once the paragraphs
// of the zone are known, single lines that look like a row join them.
#include "engine/document/table_analysis.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>
#include <utility>

#include "engine/document/block_building.h"
#include "engine/document/block_descriptions.h"
#include "engine/document/block_rejection.h"
#include "engine/document/column_measures.h"
#include "engine/document/line_blocks.h"
#include "engine/document/line_groups.h"
#include "engine/document/paragraph_description.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// ---- All lines of a zone ----

// Answers the line at which the next scan starts; null at the end.
DocLine* AddBlocksFrom(DocLine& start) {
  // Finds the channels from this line on, turns them into blocks and hands those to the zone.
  ChannelScanResult scan = ChannelScan(start, ChannelSpacing::kWatched);
  if (!scan.HasFound()) return nullptr;
  LineBlockList blocks;
  BuildBlocks(scan.channels, *scan.first_line, *scan.last_line, blocks);
  DocLine* next = DocLineNext(*scan.last_line);
  if (blocks.blocks.empty()) return next;
  const LineBlock& last = *blocks.blocks.back();
  // The scan may have cut the last block short, so a block of one line is given back and the next
  // scan starts with it. A block that is the only one stays, as the next scan could otherwise
  // start at the same line again.
  if (blocks.blocks.size() > 1 && last.first_line == last.last_line) {
    next = last.first_line;  // what begins there may be longer
    LineBlockListRemove(blocks, blocks.blocks.size() - 1);
  }
  LineBlocksCommit(blocks, *start.zone);
  return next;
}

// ---- Single lines ----

// Replaces a paragraph of one line by a block, unless the zone's list is full.
bool ReplaceByBlock(DocZone& zone, LineGroup* group, LineBlockList& blocks) {
  DocLine& line = *group->first_line;
  LineBlocksCommit(blocks, zone);
  const EngineVector<LineBlock*>& list = zone.blocks->blocks;
  const bool is_in_block = std::ranges::any_of(
      list, [&line](const LineBlock* block) { return block->first_line == &line; });
  // Whether the list took the block shows only after the commit. If it didn't, the line stays with
  // its paragraph and nothing has been changed.
  if (!is_in_block) return false;
  line.flags |= kLineInactive;
  // Read before the group is freed, since the paragraph is reached through its members.
  PpdRecord* paragraph = group->members->paragraph;
  const bool is_permanent = paragraph->IsPermanent();
  LineGroupFree(zone, group);
  if (is_permanent) PpdDrop(paragraph);
  return true;
}

// A short line below or above the first columns of a table.
bool IsInFirstColumns(LineBlock& block) {
  const RelationRecord* relation = RelationForBlock(block);
  // One column that starts at or behind the line's end is enough. With columns at 0, 200 and 400,
  // a line ending at 180 passes and one ending at 450 doesn't.
  return relation != nullptr && std::ranges::any_of(relation->columns, [&](DocSpan column) {
           return column.start >= block.right;
         });
}

// Numbers behind most of a line's tabs.
bool ColumnsFromNumbers(DocLine& line, LineBlock& block) {
  constexpr int kMostTabs = 23;
  // The start of the line counts as a column too, so a number there is counted before the first
  // tab.
  int tabs = 0, numbers = (line.flags & kStartsWithNumber) != 0;
  block.columns = {{.left = line.left}};
  for (const WhiteMarkup* tab = line.first_tab; tab != nullptr; tab = tab->next_tab) {
    // White outside the line's text separates no columns.
    if (tab->position <= line.first_position || tab->position > line.last_position) continue;
    ++tabs;
    numbers += (tab->tab_flags & kNumberFollows) != 0;
    block.columns.back().right = tab->start;
    block.columns.push_back({.left = tab->end});
  }
  block.columns.back().right = line.right;
  // More than half of the columns must begin with a number. Two tabs make three columns and need
  // two numbers; a single tab needs a number on both sides.
  if (tabs < 1 || tabs > kMostTabs || 2 * numbers <= tabs + 1) return false;
  for (BlockColumn& column : block.columns) ColumnKindChoose(column, line, line.number);
  return RelationForBlock(block) != nullptr;
}

bool SingleLineBlock(const LineGroup& group, LineBlockList& blocks) {
  constexpr int kShortLine = 4;
  DocLine& line = *group.first_line;
  const int32_t width = ZoneLineSpan(*line.zone);
  // Centred text is likelier a heading than a row. The line's middle must be less than a quarter
  // of the zone's width from the zone's middle: within 200 of 400 where the width is 800.
  const bool is_centred = group.members->paragraph->kind == ParagraphKind::kCentred &&
                          4 * std::abs((line.left + line.right) / 2 - width / 2) < width;
  LineBlock block;
  block.first_line = block.last_line = &line;
  block.left = BlockTextLeft(line, line.number);
  block.right = BlockTextRight(line, line.number);
  block.columns = {{.left = block.left, .right = block.right}};
  const bool is_short = LineTextRunsIn(line, line.left, line.right) < kShortLine;
  // The block still has its one column when it is tried as a short line. ColumnsFromNumbers then
  // replaces the columns, and where it fails the block is simply given up.
  if (!(is_short && !is_centred && IsInFirstColumns(block)) && !ColumnsFromNumbers(line, block)) {
    return false;
  }
  LineBlockListAdd(blocks, LineBlockNew(block));
  return true;
}

enum class LineGaps { kText, kColumns };

// Decides which test a single line gets. One wide gap of more than 5 percent of the line means
// columns, unless it is the white behind a label. Smaller wide gaps count together, the label's
// included: in a line of 1000, four of 45 make 18 percent and so columns too.
LineGaps GapsOf(const DocLine& line) {
  constexpr int32_t kWide = 10, kMostOfLine = 5, kMostInAll = 16;  // quarter characters; percent
  // Keeps the width above zero, so that an empty line without tabs comes out as text.
  const int32_t width = std::max(line.Across(), 1);
  int32_t sum = 0;
  for (const WhiteMarkup* tab = line.first_tab; tab != nullptr; tab = tab->next_tab) {
    const int32_t gap = tab->end - tab->start;
    if (ToQuarterChars(gap, line.main_font) <= kWide) continue;
    sum += gap;
    if (tab != line.label_white && 100 * gap > kMostOfLine * width) return LineGaps::kColumns;
  }
  return 100 * sum < kMostInAll * width ? LineGaps::kText : LineGaps::kColumns;
}

bool ColumnsInLine(const LineGroup& group, LineBlockList& blocks) {
  constexpr size_t kAlmostFull = 59;
  DocLine& line = *group.first_line;
  const LineBlockList* list = line.zone->blocks;
  // Stops short of filling the zone's list with single lines.
  if (list != nullptr && list->blocks.size() >= kAlmostFull) return false;
  ChannelScanResult scan = ChannelScan(line, ChannelSpacing::kWatched);
  if (!scan.HasFound()) return false;
  // The scan may reach beyond this line, but blocks are built from this line alone.
  BuildBlocks(scan.channels, line, line, blocks);
  const bool has_tab = group.members->paragraph->Average(FuzzyType::kFirstTab) != nullptr;
  // A paragraph with a first tab has two columns already, its label and its text, so only a third
  // speaks for a table.
  return blocks.blocks.size() == 1 && blocks.blocks[0]->columns.size() > (has_tab ? 2u : 1u);
}

void TryAsBlock(DocZone& zone, LineGroup* group) {
  LineBlockList blocks;
  // ColumnsInLine can leave blocks in the list and still answer false, so the list is cleared when
  // the line is no row.
  const bool is_row = GapsOf(*group->first_line) == LineGaps::kText
                          ? SingleLineBlock(*group, blocks)
                          : ColumnsInLine(*group, blocks);
  if (is_row)
    ReplaceByBlock(zone, group, blocks);
  else
    LineBlockListClear(blocks);
}

// ---- Labels that are none ----

// The document has many paragraphs like this one, but without the label.
PpdRecord* FindWithoutLabel(const PpdRecord& paragraph) {
  // The tab is taken out of a copy, so the paragraph keeps its own while the others are compared
  // with it.
  PpdRecord tried = paragraph;
  tried.Slot(FuzzyType::kFirstTab) = nullptr;
  for (PpdRecord& other : LearntFormats().paragraphs) {
    if (&other != &paragraph && other.kind == ParagraphKind::kNormal &&
        other.Average(FuzzyType::kOtherLinesLeft) != nullptr &&
        other.usage_count > paragraph.usage_count && PpdEqual(tried, other)) {
      return &other;
    }
  }
  return nullptr;
}

void CheckLabel(LineGroupMember& member, DocLine& line) {
  PpdRecord& paragraph = *member.paragraph;
  if (PpdRecord* other = FindWithoutLabel(paragraph)) {
    // The member is moved to the other paragraph before the old one is dropped. The drop may free
    // the old record, so it isn't used after that.
    member.paragraph = other;
    ++other->usage_count;
    PpdDrop(&paragraph);
    line.label_white = nullptr;
    return;
  }
  const FuzzyAverage* tab = paragraph.Average(FuzzyType::kFirstTab);
  // Compares the averages' addresses, not their values: slots that share one average stand at the
  // same place. A tab at the margin of all lines sets no label apart.
  const bool is_at_margin = tab == paragraph.Average(FuzzyType::kOtherLinesLeft) &&
                            tab == paragraph.Average(FuzzyType::kFirstLineLeft);
  if (tab == nullptr || is_at_margin) line.label_white = nullptr;
  if (is_at_margin) PpdReleaseFuzzy(paragraph, FuzzyType::kFirstTab);
}

// ---- What blocks have in common ----

void LearnBlocks(LineBlockList& list) {
  LineBlocksMakePermanent(list);
  LineBlocksDropEmptyColumns(list);
}

}  // namespace

void ZoneTableAnalysis(DocZone& zone) {
  for (DocLine* line = DocLineFirst(zone); line != nullptr;) {
    DocLine* next = AddBlocksFrom(*line);
    // Each round must get further down the zone, or the loop wouldn't end.
    assert(next == nullptr || next->number > line->number);
    line = next;
  }
  if (zone.blocks == nullptr) return;
  LineBlockList& list = *zone.blocks;
  // These steps compare blocks with each other, so they wait until the whole zone has been
  // scanned. The rejection may leave no block at all, and then the list itself is freed.
  ColumnKindSmoothing(list);
  LineBlocksSubsume(list);
  RelationsCluster(list);
  RelationsMergeBlocks(list);
  RejectWeakLineBlocks(zone);
  if (list.blocks.empty())
    LineBlocksFree(zone);
  else
    LearnBlocks(list);
  assert(LineBlocksHoldInactiveLines(zone));
}

void ZoneBlockAnalysis(DocZone& zone) {
  if (StateHasAny(EngineState::kOutputCloseRequested)) return;
  for (LineGroup *group = zone.groups, *next; group != nullptr; group = next) {
    // Read first, because TryAsBlock may free the group.
    next = group->next;
    LineGroupMember& member = *group->members;
    DocLine& line = *group->first_line;
    // Only a paragraph of a single line without a hanging label is tried as a row. The others have
    // their label checked, unless its white is so wide that it may well separate columns.
    if (member.line == &line && (line.flags & kHangingLabel) == 0 &&
        member.paragraph->Average(FuzzyType::kOtherLinesLeft) == nullptr) {
      TryAsBlock(zone, group);
    } else if (line.label_white != nullptr && (line.label_white->tab_flags & kVeryWideWhite) == 0) {
      CheckLabel(member, line);
    }
  }
  // Rows added above may repeat blocks or change what they have in common, so the list is gone
  // through once more.
  if (zone.blocks != nullptr) {
    LineBlocksSubsume(*zone.blocks);
    RelationsCluster(*zone.blocks);
    LearnBlocks(*zone.blocks);
  }
  assert(LineBlocksHoldInactiveLines(zone));
}

}  // namespace dorvane
