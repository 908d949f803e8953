/*
 * Judges from the ruled lines of the page whether columns or rows of text belong together, as
 * cells of a table or boxes of a form do, or are parted. Each question reads the horizontal and
 * vertical rules anew, and IsRuleBetween the text boxes as well; nothing is kept between calls.
 * RulesAcross serves both IsRuleAcross and AreFramedApart, while RulingBetween first looks for a
 * rule in the gap and then asks IsRowOfGrid about it. Limits are integer ratios to the height or
 * width of the text, so they hold at any resolution.
 */
#include "engine/plan/column_rules.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "engine/zones/rule_lines.h"
#include "engine/zones/text_boxes.h"

namespace dorvane {
namespace {

// The smaller y, as y grows downwards; the ends may come in either order.
int32_t TopOf(const RuleLine& rule) {
  return std::min(rule.y0, rule.y1);
}
int32_t BottomOf(const RuleLine& rule) {
  return std::max(rule.y0, rule.y1);
}

// Follows the slant of the rule, also beyond its ends: one from (0, 100) to (200, 110) is at 105
// in column 100. An upright one has no width to divide by, so its first end must do.
int32_t RowAt(const RuleLine& rule, int32_t column) {
  const int32_t width = rule.x1 - rule.x0;
  return width == 0 ? rule.y0 : rule.y0 + (rule.y1 - rule.y0) * (column - rule.x0) / width;
}

auto IsAbove(const RuleLine& rule) {
  return [&rule](const TextCell& cell) {
    return cell.box.MiddleY() < RowAt(rule, cell.box.MiddleX());
  };
}

// Negative if they lie apart, so sums have to clamp it.
int32_t WidthWithin(const RuleLine& rule, const Rect& text) {
  return std::min(std::max(rule.x0, rule.x1), text.right) -
         std::max(std::min(rule.x0, rule.x1), text.left);
}

// The rules above and below a row.
struct RowRules {
  // These values stand for no rule. Their difference would overflow, so IsRowOfGrid checks for
  // them before it subtracts.
  int32_t above = INT32_MIN, below = INT32_MAX;
};

RowRules FindRowRules(const Rect& row) {
  RowRules found;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    if (std::min(rule.x0, rule.x1) > row.right || std::max(rule.x0, rule.x1) < row.left) continue;
    const int32_t y = (rule.y0 + rule.y1) / 2;
    if (y <= row.top) found.above = std::max(found.above, y);
    if (y >= row.bottom) found.below = std::min(found.below, y);
  }
  return found;
}

// How high a rule between two columns is, with what goes on behind a row that reaches across them,
// as that of a break in a timetable.
int32_t HeightInGrid(const RuleLine& rule, int32_t row_height) {
  int32_t height = 0;
  for (const RuleLine& other : RuleLinesVertical()) {
    // The sums of the ends are twice the middles, so these may differ by a sixteenth of the row's
    // height: 10 for a row of 160.
    const bool is_in_line = 8 * std::abs(other.x0 + other.x1 - rule.x0 - rule.x1) <= row_height;
    const int32_t gap = std::max(TopOf(other) - BottomOf(rule), TopOf(rule) - BottomOf(other));
    // The gap is negative where the rules overlap, so the rule itself is counted, too. Others may
    // be up to one and a half rows away.
    if (is_in_line && 2 * gap <= 3 * row_height) height += BottomOf(other) - TopOf(other);
  }
  return height;
}

constexpr ptrdiff_t kMostLinesInBox = 3;

// The tops of the rules across all columns between a row and the next.
EngineVector<int32_t> RulesAcross(std::span<const TextCells> rows, size_t upper) {
  constexpr size_t kNextRows = 4;
  // Up to four rows on each side: for an upper row of 5, those from 2 to 9. The row after the
  // upper one must exist.
  const size_t first = upper + 1 - std::min(upper + 1, kNextRows);
  const size_t end = std::min(upper + 1 + kNextRows, rows.size());
  const int32_t top = rows[upper][0].box.MiddleY(), bottom = rows[upper + 1][0].box.MiddleY();
  const auto is_across = [&](const RuleLine& rule) {
    if (BottomOf(rule) <= top || TopOf(rule) > bottom) return false;  // as nearly all
    Rect text;
    for (size_t i = first; i < end; ++i) {
      const auto above = std::ranges::count_if(rows[i], IsAbove(rule));
      // All cells down to the upper row must be above the rule, and none of those after it.
      if (above != (i <= upper ? std::ssize(rows[i]) : 0)) return false;
      BoxUnion(text, BoundsOf(rows[i]));
    }
    return 10 * WidthWithin(rule, text) > 9 * text.Width();
  };
  EngineVector<int32_t> tops;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    if (is_across(rule)) tops.push_back(TopOf(rule));
  }
  return tops;
}

}  // namespace

bool IsRowOfGrid(const Rect& row) {
  constexpr ptrdiff_t kFewestRules = 4;  // those at its sides, too
  const RowRules rules = FindRowRules(row);
  if (rules.above == INT32_MIN || rules.below == INT32_MAX) return false;
  ptrdiff_t count = 0;
  for (const RuleLine& rule : RuleLinesVertical()) {
    if (TopOf(rule) > row.top || BottomOf(rule) < row.bottom) continue;
    const int32_t height = BottomOf(rule) - TopOf(rule), row_height = rules.below - rules.above;
    if (10 * height < 9 * row_height) continue;  // a mark in the margin
    // More than two and a half rows. Between horizontal rules at 100 and 140, the pieces in line
    // must add up to more than 100. A single rule that falls short decides against the grid.
    const bool has_three_rows = 2 * HeightInGrid(rule, row_height) > 5 * row_height;
    if (!has_three_rows) return false;
    ++count;
  }
  return count >= kFewestRules;
}

bool IsRuleBetween(const TextCells& upper, const TextCells& lower) {
  Rect text = BoundsOf(upper);
  BoxUnion(text, BoundsOf(lower));
  const auto parts_them = [&](const RuleLine& rule) {
    return std::ranges::all_of(upper, IsAbove(rule)) && std::ranges::none_of(lower, IsAbove(rule));
  };
  // The boxes of a form may stand side by side, so their lower edges count together: two of 200
  // each are enough below a text 600 wide.
  int32_t width = 0;  // of the boxes that end there
  for (const Rect& box : TextBoxes()) {
    const RuleLine edge = {box.left, box.bottom, box.right, box.bottom};
    if (parts_them(edge)) width += std::max(WidthWithin(edge, text), 0);
  }
  return 2 * width > text.Width() ||
         std::ranges::any_of(RuleLinesHorizontal(), [&](const RuleLine& rule) {
           return 2 * WidthWithin(rule, text) > text.Width() && parts_them(rule);
         });
}

bool IsRuleAcross(std::span<const TextCells> rows, size_t upper) {
  return !RulesAcross(rows, upper).empty();
}

bool AreFramedApart(std::span<const TextCells> rows, size_t upper) {
  const EngineVector<int32_t> rules = RulesAcross(rows, upper);
  if (rules.size() < 2) return false;
  const auto [first, last] = std::ranges::minmax(rules);
  // For letters of size 30, the tops must be more than 15 apart.
  return 2 * (last - first) > rows[upper][0].size;  // rather than a double line
}

bool AreInRuledRows(const TextColumn& left, const TextColumn& right) {
  // Puts the edges in order, even if the columns overlap a little.
  const auto [start, end] = std::minmax(left.box.right, right.box.left);
  const int32_t middle = (start + end) / 2;
  EngineVector<int32_t> rules;
  for (const RuleLine& rule : RuleLinesHorizontal()) {
    if (std::min(rule.x0, rule.x1) < start && std::max(rule.x0, rule.x1) > end) {
      rules.push_back(RowAt(rule, middle));
    }
  }
  // The search below needs them sorted, and goes on from the rule found for the line before, so
  // lines must come from top to bottom.
  std::ranges::sort(rules);
  // A note or a legend may have more lines than other boxes, and a figure beside it.
  ptrdiff_t rows = 0, fewest = PTRDIFF_MAX, in_high_boxes = 0;
  for (const TextColumn* side : {&left, &right}) {
    auto rule = rules.begin();
    ptrdiff_t lines = 0, most = 0;
    for (const TextCell& line : side->lines) {
      const auto next = std::lower_bound(rule, rules.end(), line.BaselineAt(middle));
      if (next != rule) lines = 0;
      // A rule above the first line parts it from nothing in this column.
      if (next != rule && &line != &side->lines.front()) ++rows;
      most = std::max(most, ++lines);
      // Counts only the lines after the third in a box: two for a box of five.
      in_high_boxes += lines > kMostLinesInBox;
      rule = next;
    }
    fewest = std::min(fewest, most);
  }
  // Either one column has a single line in each box, or few lines are in excess: of 40 lines in
  // both columns, at most 4.
  return rows > 1 && (fewest == 1 || 8 * in_high_boxes < left.size() + right.size());
}

bool RuleGoesOn(const TextColumn& left, const TextColumn& right) {
  Rect row = left.box;
  BoxUnion(row, right.box);
  return std::ranges::any_of(RuleLinesVertical(), [&](const RuleLine& rule) {
    // Must stand clear of both columns, and be over three times as high as the two together.
    return std::min(rule.x0, rule.x1) > left.box.right &&
           std::max(rule.x0, rule.x1) < right.box.left && TopOf(rule) < row.bottom &&
           BottomOf(rule) > row.top && BottomOf(rule) - TopOf(rule) > 3 * row.Height();
  });
}

Ruling RulingBetween(const TextColumn& left, const TextColumn& right) {
  const ptrdiff_t lines = std::max(left.size(), right.size());
  if (lines < 2 || lines > kMostLinesInBox) return Ruling::kNone;
  // As high as both columns together, so that it can also stand for the row when IsRowOfGrid is
  // asked.
  const Rect gap = {left.box.right + 1, std::min(left.box.top, right.box.top), right.box.left - 1,
                    std::max(left.box.bottom, right.box.bottom)};
  const bool is_parted = std::ranges::any_of(RuleLinesVertical(), [&gap](const RuleLine& rule) {
    const int32_t top = std::max(TopOf(rule), gap.top);
    const int32_t bottom = std::min(BottomOf(rule), gap.bottom);
    return std::min(rule.x0, rule.x1) >= gap.left && std::max(rule.x0, rule.x1) <= gap.right &&
           2 * (bottom - top + 1) >= gap.Height();
  });
  if (!is_parted) return Ruling::kNone;
  const bool has_prose = left.runs_on || right.runs_on;  // which is read cell by cell
  return !has_prose && IsRowOfGrid(gap) ? Ruling::kGrid : Ruling::kBoxes;
}

}  // namespace dorvane
