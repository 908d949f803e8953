#include "engine/lines/line_grouping.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "engine/lines/line_bands.h"
#include "engine/lines/line_passes.h"

namespace dorvane {
namespace {

// The deskewed rows to search. Makes the row arrays long enough for them, and for any place where a
// fragment may turn up later.
RowRange PrepareRows(LineBuilder& builder) {
  constexpr int32_t kRowsToSpare = 512;
  const RowRange rows = DeskewedRows(builder.working);
  const int32_t length = std::max(rows.bottom, 500) + kRowsToSpare;
  for (auto* const counts : {&builder.profile, &builder.bottom_counts, &builder.height_counts}) {
    counts->assign(static_cast<size_t>(length), 0);
  }
  return {rows.top - 1, rows.bottom + 1};
}

// True when two fragments of text height share no row: then they can't be neighbours in one line.
bool HoldsSeveralRows(const LineRecord& line, int32_t least_height) {
  int32_t highest_bottom = std::numeric_limits<int32_t>::max();
  int32_t lowest_top = 0;
  for (const SmartFragmentPointer& fragment : line.main) {
    if (fragment->box.Height() < least_height) continue;
    const RowRange rows = DeskewedRows(*fragment);
    highest_bottom = std::min(highest_bottom, rows.bottom);
    lowest_top = std::max(lowest_top, rows.top);
    if (lowest_top > highest_bottom) return true;
  }
  return false;
}

// The lines that a search among the line's own fragments finds; none when it stays one line.
ZoneLineList SplitLine(LineBuilder& builder, LineRecord& line) {
  const RowRange rows = DeskewedRows(line.main);
  ZoneLineList parts;
  BandSearch search(builder, line.main, {rows.top, rows.bottom + 1}, parts);
  search.FindLines();
  if (parts.size() < 2) return {};
  search.AssignFragments();
  return parts;
}

void SplitLines(LineBuilder& builder) {
  ZoneLineList& lines = builder.lines;
  for (auto line = lines.begin(); line != lines.end();) {
    const auto current = line++;
    if (!HoldsSeveralRows(*current, builder.params.min_text_height)) continue;
    ZoneLineList parts = SplitLine(builder, *current);
    if (parts.empty()) continue;
    builder.working.splice(builder.working.end(), current->main);
    lines.splice(current, parts);
    lines.erase(current);
  }
}

}  // namespace

bool LineBuilderGroupLines(LineBuilder& builder) {
  if (builder.working.empty()) return false;
  ZoneLineList& lines = builder.lines;
  BandSearch search(builder, builder.working, PrepareRows(builder), lines);
  if (!search.FindLines()) return false;
  search.AssignFragments();
  SplitLines(builder);

  LineBuilderMeasureLines(builder);
  lines.remove_if([](const LineRecord& line) { return line.main.empty(); });
  LineBuilderMergeThinLines(builder);
  LineBuilderFindMarkLines(builder);
  LineBuilderAssignSmall(builder);
  for (LineRecord& line : lines) LineSortSmall(line, builder.params);
  LineBuilderAttachRules(builder);
  return true;
}

}  // namespace dorvane
