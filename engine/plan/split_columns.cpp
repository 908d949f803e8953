#include "engine/plan/split_columns.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>
#include <utility>

#include "engine/plan/page_plan.h"

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

constexpr int32_t kNear = 6;  // in letter sizes: where the next lines of each column stand

// How a line begins, as far as its first letter tells.
enum class Beginning { kLow, kNarrow, kHigh };  // as an "a", as a "t" or an "I", as a "T" or an "h"

Beginning BeginningOf(const TextCell& line, int32_t letter_size) {
  const Rect& letter = line.first_letter->box;
  const int32_t high = 3 * std::max(line.size, letter_size) / 4;
  // Marks of quotation are lower than any letter.
  if (2 * letter.Height() < high) return Beginning::kHigh;
  if (5 * letter.Height() <= 4 * high) return Beginning::kLow;
  const bool is_narrow = 5 * letter.Width() <= 3 * letter.Height();
  return is_narrow && 20 * letter.Height() <= 19 * high ? Beginning::kNarrow : Beginning::kHigh;
}

// How unlikely it is that a text goes on from one line to the other: behind a full stop hardly any
// line begins with a small letter, and others mostly do. From how often letters begin words.
double PriceOf(const TextCell& line, const TextCell& next, int32_t letter_size) {
  constexpr std::array kBehindStop = {3.8, 2.5, 0.1}, kWithinSentence = {0.5, 1.9, 1.3};
  const auto beginning = static_cast<size_t>(BeginningOf(next, letter_size));
  return line.ends_in_stop ? kBehindStop[beginning] : kWithinSentence[beginning];
}

// The lines of a column above or below what stands across it, up to the next that does.
EngineVector<TextCell> LinesFrom(const Rect& across, bool is_above, const Gutter& column,
                                 const TextCells& text, int32_t letter_size) {
  constexpr int32_t kFarthest = 4;  // in letter sizes, from line to line
  TextCells cells;
  for (const TextCell& cell : text) {
    const int32_t middle = cell.box.MiddleY();
    const bool is_there = is_above ? middle < across.top : middle > across.bottom;
    if (is_there && cell.box.left < column.right && cell.box.right > column.left) {
      cells.push_back(cell);
    }
  }
  if (cells.empty()) return {};
  TextCells lines = TextColumn(std::move(cells)).lines;
  if (is_above) std::ranges::reverse(lines);
  Rect last = across;
  const auto is_beyond = [&](const TextCell& line) {
    const int32_t gap = is_above ? last.top - line.box.bottom : line.box.top - last.bottom;
    const bool is_first = last == across;
    last = line.box;
    return gap > (is_first ? kNear : kFarthest) * letter_size || line.box.left < column.left ||
           line.box.right > column.right;
  };
  lines.erase(std::ranges::find_if(lines, is_beyond), lines.end());
  if (is_above) std::ranges::reverse(lines);
  return lines;
}

TextCells CellsNear(const Rect& across, const TextCells& text, int32_t letter_size) {
  const Rect near = RectGrown(across, 0, kNear * letter_size);
  TextCells cells;
  std::ranges::copy_if(text, std::back_inserter(cells), [&](const TextCell& cell) {
    return RectsOverlap(near, cell.box) && !RectsOverlap(across, cell.box);
  });
  return cells;
}

// Whether all of some columns are prose, whose lines are longer than the entries of a table.
bool AreOfProse(const EngineVector<TextCells>& columns) {
  constexpr double kShortestLine = 8;  // in letter sizes
  constexpr ptrdiff_t kFewestLines = 3;
  return std::ranges::all_of(columns, [](const TextCells& cells) {
    const TextColumn column(cells);
    return column.size() >= kFewestLines && column.length >= kShortestLine && !column.is_of_cells &&
           4 * column.CountLinesOfProse() >= 3 * column.size();
  });
}

}  // namespace

bool GoOnBelow(const Rect& across, const TextCells& text, int32_t letter_size) {
  constexpr double kLeastDifference = 1;
  const TextCells near = CellsNear(across, text, letter_size);
  const EngineVector<Gutter> gutters = FindGutters(near);
  if (gutters.empty() || !AreOfProse(PartsBetween(gutters, near))) return false;
  // Line by line: the other way goes down one column after the other before the next part.
  double below = 0, beside = 0;
  TextCells above_before, below_before, first_below;
  for (size_t i = 0; i <= gutters.size(); ++i) {
    const Gutter column = {i > 0 ? gutters[i - 1].right : 0,
                           i < gutters.size() ? gutters[i].left : kMaxPageSide};
    TextCells upper = LinesFrom(across, true, column, text, letter_size);
    TextCells lower = LinesFrom(across, false, column, text, letter_size);
    if (upper.empty() || lower.empty()) return false;
    const auto price = [letter_size](const TextCells& some, const TextCells& next) {
      return PriceOf(some.back(), next.front(), letter_size);
    };
    below += price(upper, lower);
    if (i == 0) {
      first_below = lower;
    } else {
      below += price(below_before, upper);
      beside += price(above_before, upper) + price(below_before, lower);
    }
    if (i == gutters.size()) beside += price(upper, first_below);
    above_before = std::move(upper);
    below_before = std::move(lower);
  }
  return beside - below >= kLeastDifference;
}

EngineVector<TextCells> FindTablesAcross(const TextCells& cells, int32_t letter_size) {
  constexpr size_t kFewestRows = 3, kFewestColumns = 3;
  const TextRows rows = PlanRows(cells);
  const auto gap_below = [&rows](size_t row) {
    return BoundsOf(rows[row + 1]).top - BoundsOf(rows[row]).bottom;
  };
  EngineVector<TextCells> tables;
  for (size_t first = 0, next = 0; first < rows.size(); first = std::max(next, first + 1)) {
    next = first + 1;
    if (rows[first].size() < kFewestColumns) continue;
    // White ends a table, as wide as its rows may be set.
    while (next < rows.size() &&
           2 * gap_below(next - 1) <=
               3 * std::max(next - first > 1 ? gap_below(first) : letter_size, letter_size / 2)) {
      ++next;
    }
    const size_t heading = first > 0 && rows[first - 1].size() == 1 &&
                                   (first == 1 || gap_below(first - 1) < gap_below(first - 2))
                               ? first - 1
                               : first;
    if (next - first < kFewestRows) continue;
    const TextCells table = CellsOf(std::span(rows).subspan(first, next - first));
    const Rect box = BoundsOf(table);
    TextCells others;
    for (size_t i = 0; i < rows.size(); ++i) {
      if (i < heading || i >= next) others.insert(others.end(), rows[i].begin(), rows[i].end());
    }
    const TextCells near = CellsNear(box, others, letter_size);
    const EngineVector<Gutter> gutters = FindGutters(near);
    const bool is_across = std::ranges::any_of(gutters, [&box](const Gutter& gutter) {
      return box.left < gutter.left && box.right > gutter.right;
    });
    const size_t columns = FindGutters(table).size() + 1;
    if (!is_across || columns < kFewestColumns || columns <= gutters.size() + 1 ||
        !AreOfProse(PartsBetween(gutters, near)))
      continue;
    tables.push_back(CellsOf(std::span(rows).subspan(heading, next - heading)));
  }
  return tables;
}

}  // namespace dorvane
