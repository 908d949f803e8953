#include "engine/prep/column_rules.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "engine/zones/rule_lines.h"

namespace dorvane {
namespace {

int32_t TopOf(const RuleLine& rule) {
  return std::min(rule.y0, rule.y1);
}
int32_t BottomOf(const RuleLine& rule) {
  return std::max(rule.y0, rule.y1);
}

// The rules above and below a row.
struct RowRules {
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

// Whether a row belongs to a table with rules between all its cells: those that part it go on
// through further rows. The boxes of a form have other widths in each row, or stand in pairs.
bool IsRowOfGrid(const Rect& row) {
  constexpr ptrdiff_t kFewestRules = 4;  // those at its sides, too
  const RowRules rules = FindRowRules(row);
  if (rules.above == INT32_MIN || rules.below == INT32_MAX) return false;
  ptrdiff_t count = 0;
  for (const RuleLine& rule : RuleLinesVertical()) {
    if (TopOf(rule) > row.top || BottomOf(rule) < row.bottom) continue;
    const int32_t height = BottomOf(rule) - TopOf(rule), row_height = rules.below - rules.above;
    if (10 * height < 9 * row_height) continue;  // a mark in the margin
    const bool has_three_rows = 2 * height > 5 * row_height;
    if (!has_three_rows) return false;
    ++count;
  }
  return count >= kFewestRules;
}

}  // namespace

bool RuleGoesOn(const TextColumn& left, const TextColumn& right) {
  Rect row = left.box;
  BoxUnion(row, right.box);
  return std::ranges::any_of(RuleLinesVertical(), [&](const RuleLine& rule) {
    return std::min(rule.x0, rule.x1) > left.box.right &&
           std::max(rule.x0, rule.x1) < right.box.left && TopOf(rule) < row.bottom &&
           BottomOf(rule) > row.top && BottomOf(rule) - TopOf(rule) > 3 * row.Height();
  });
}

Ruling RulingBetween(const TextColumn& left, const TextColumn& right) {
  constexpr ptrdiff_t kMostLines = 3;
  const ptrdiff_t lines = std::max(left.size(), right.size());
  if (lines < 2 || lines > kMostLines) return Ruling::kNone;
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
