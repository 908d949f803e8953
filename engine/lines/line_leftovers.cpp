// What grouping leaves over is mostly ink that joins two lines: letters that touch across them,
// large initials, brackets.
#include <algorithm>
#include <iterator>
#include <optional>

#include "engine/lines/fragment_split.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_passes.h"

namespace dorvane {
namespace {

struct Place {
  LineRecord* line = nullptr;       // null: none takes it,
  std::optional<int32_t> cut = {};  // unless it's cut in two below this row of the page
};

int32_t Reach(RowRange rows) {
  return rows.Down();
}

// For a fragment that reaches well into both lines.
Place PlaceAcross(Fragment& fragment, LineRecord& upper, LineRecord& lower, int32_t middle,
                  int32_t tolerance) {
  const FragmentBox& box = fragment.box;
  if (box.Height() > 8 * box.Width()) {
    fragment.type = FragmentType::kLeftoverBar;
    return {};
  }
  if (box.left >= std::max(upper.right_x, lower.right_x)) {
    fragment.type = FragmentType::kBehindText;
    return {};
  }
  if (!FragmentStrokeOutlier(fragment, upper)) {
    // The middle is a deskewed row, so the offset comes off to give a row of the page, as the box
    // and the cut need.
    const int32_t row = middle - fragment.row_offset;
    // A sliver lower than the tolerance isn't worth a cut: the fragment goes whole to the line
    // that holds the rest.
    if (box.bottom - row < tolerance) return {&upper};
    if (row - box.top < tolerance) return {&lower};
    return {.cut = row};
  }
  if (box.right <= std::min(upper.left_x, lower.left_x)) {
    fragment.type = FragmentType::kBeforeText;
    return {&upper};
  }
  // Odd strokes between or beside the letters stay among the leftovers, with no type set here.
  return {};
}

// Expects the lines from top to bottom, since each is weighed against the one that follows.
Place FindPlace(Fragment& fragment, ZoneLineList& lines) {
  const RowRange rows = DeskewedRows(fragment);
  const int32_t reach = Reach(rows);
  for (auto line = lines.begin(); line != lines.end(); ++line) {
    if (line->claim.bottom <= rows.top || rows.bottom <= line->claim.top) continue;
    if (RangeMostlyCovered(line->claim, rows)) return {&*line};
    const auto next = std::next(line);
    if (next == lines.end()) return {};

    const int32_t upper = RangeOverlapLength(line->claim, rows);
    const int32_t lower = RangeOverlapLength(next->claim, rows);
    // With a reach of 40, overlaps of 24 and 8 make 320 > 280. As 48 > 40 and, for a lower claim
    // of 36, 24 < 36, the upper line takes it whole.
    if ((upper + lower) * 10 > reach * 7) {
      if (upper * 2 > reach && lower * 3 < Reach(next->claim)) return {&*line};
      if (lower * 2 > reach && upper * 3 < Reach(line->claim)) return {&*next};
    }
    if (next->claim.top >= rows.bottom) return {};
    if (rows.top >= next->text.top - 2 && rows.bottom <= next->text.bottom + 2) return {&*next};

    const int32_t tolerance = std::max(3, std::max(Reach(line->claim), Reach(next->claim)) / 4);
    const int32_t middle = (next->claim.top + line->claim.bottom) / 2;
    // What starts lower than this hardly touches the upper line, so the next turn tries the lower
    // one as the upper of a pair.
    if (middle - rows.top >= tolerance) {
      return PlaceAcross(fragment, *line, *next, middle, tolerance);
    }
  }
  return {};
}

}  // namespace

void LineAssignLeftovers(LineBuilder& builder) {
  FragmentList& leftovers = builder.working;
  for (auto next = leftovers.begin(); next != leftovers.end();) {
    const auto fragment = next;
    if ((*fragment)->box.Height() < builder.params.min_text_height) {
      ++next;
      continue;
    }
    const Place place = FindPlace(**fragment, builder.lines);
    // Pieces join the end of the list, so this walk comes to them as well.
    const size_t count = leftovers.size();
    if (place.cut) FragmentSplitRows(**fragment, leftovers, leftovers, *place.cut);
    // Only a split that added pieces lets the fragment be erased below; otherwise its ink would be
    // lost.
    const bool is_cut = leftovers.size() > count;
    // Not earlier: behind the last fragment this would already be the end, and new pieces would be
    // missed. Not later: the fragment may leave the list.
    ++next;
    if (place.line != nullptr) {
      place.line->main.splice(place.line->main.end(), leftovers, fragment);
    } else if (is_cut) {
      leftovers.erase(fragment);
    }
  }
  // Splicing put the newcomers last, whatever their column.
  for (LineRecord& line : builder.lines) FragmentListSortByLeft(line.main);
}

}  // namespace dorvane
