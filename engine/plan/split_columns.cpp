#include "engine/plan/split_columns.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>
#include <utility>

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

constexpr int32_t kNear = 15;          // in letter sizes: where the next lines of each column stand
constexpr double kShortestOfText = 8;  // likewise; the entries of a table are shorter

// How a line begins, as far as its first letter tells.
enum class Beginning { kLow, kMiddle, kHigh };  // as an "a", as a "t", as a "T" or an "h"

Beginning BeginningOf(const TextCell& line, int32_t letter_size) {
  const Rect& letter = line.first_letter->box;
  const int32_t high = 3 * std::max(line.size, letter_size) / 4;
  const double rise = line.BaselineAt(letter.MiddleX()) - letter.top;  // a "p" goes below it
  // Marks of quotation are lower than any letter.
  if (2 * letter.Height() < high) return Beginning::kHigh;
  if (5 * rise <= 4 * high) return Beginning::kLow;
  const bool is_narrow = 5 * letter.Width() <= 3 * letter.Height();
  const bool has_bar = 3 * letter.Width() >= letter.Height();  // unlike an I
  return is_narrow && has_bar && 20 * rise <= 19 * high ? Beginning::kMiddle : Beginning::kHigh;
}

// How unlikely it is that a text goes on from one line to the other: behind a full stop hardly any
// line begins with a small letter, and others mostly do. Logarithms of how often letters begin
// words.
double PriceOf(const TextCell& line, const TextCell& next, int32_t letter_size) {
  constexpr std::array kBehindStop = {3.8, 3.4, 0.1}, kWithinSentence = {0.5, 2.0, 1.3};
  const auto beginning = static_cast<size_t>(BeginningOf(next, letter_size));
  return line.ends_in_stop ? kBehindStop[beginning] : kWithinSentence[beginning];
}

// The same of several texts, each of which goes on with the next one.
double PriceOf(std::span<const TextCells> texts, int32_t letter_size) {
  double price = 0;
  for (size_t i = 1; i < texts.size(); ++i) {
    price += PriceOf(texts[i - 1].back(), texts[i].front(), letter_size);
  }
  return price;
}

// The lines of a column above or below what stands across it, up to the next that does.
TextCells LinesFrom(const Rect& across, bool is_above, const Gutter& column, const TextCells& text,
                    int32_t letter_size) {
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
  return std::ranges::all_of(columns, [](const TextCells& cells) {
    const TextColumn column(cells);
    return column.length >= kShortestOfText && column.HoldsProse();
  });
}

constexpr size_t kFewestColumns = 3;  // of a table, which may look like text in two

// From lines of a row to those that stand below them, where these are closest: texts side by side
// have lines at different heights.
double DistanceBelow(const TextRows& rows, size_t row) {
  double least = kMaxPageSide;
  for (const TextCell& cell : rows[row]) {
    for (const TextCell& next : rows[row + 1]) {
      if (next.box.left > cell.box.right || next.box.right < cell.box.left) continue;
      least = std::min(least, next.baseline - cell.BaselineAt(next.box.MiddleX()));
    }
  }
  return least < kMaxPageSide ? least : rows[row + 1][0].baseline - rows[row][0].baseline;
}

// Those below the first row, which may stand a little apart.
double WidestPitch(const TextRows& rows, size_t first, size_t next) {
  double widest = 0;
  for (size_t row = first + 1; row + 1 < next; ++row) {
    widest = std::max(widest, DistanceBelow(rows, row));
  }
  return widest;
}

// Behind the last row of what may be a table: more white ends it than stands between its rows. The
// first row may stand a little apart.
size_t EndOfTable(const TextRows& rows, size_t first, int32_t letter_size) {
  constexpr size_t kFewestRows = 3;
  constexpr double kWidestPitch = 3;  // in letter sizes
  if (first + kFewestRows > rows.size() || rows[first].size() < 2) {
    return first;
  }
  const double below_head = DistanceBelow(rows, first), below_next = DistanceBelow(rows, first + 1);
  if (2 * below_head > 3 * below_next) return first;
  const double pitch = std::min(std::max(below_head, below_next), kWidestPitch * letter_size);
  size_t next = first + 1;
  while (next < rows.size() && 4 * DistanceBelow(rows, next - 1) <= 5 * pitch) ++next;
  return next - first < kFewestRows ? first : next;
}

// Whether a line stands above the table that is closer to it than to the text.
bool HasHeading(const TextRows& rows, size_t table) {
  return table > 0 && rows[table - 1].size() == 1 &&
         (table == 1 || DistanceBelow(rows, table - 1) < DistanceBelow(rows, table - 2));
}

// Whether nearly all rows have an entry in each column. Columns that go on beside a table hold
// prose. Two columns, and short items side by side, are no table unless one holds figures.
bool AreRowsOfTable(const EngineVector<TextCells>& columns, size_t rows) {
  constexpr int32_t kFewestWords = 3;  // in a line of text
  constexpr double kShortestLine = 6;
  ptrdiff_t entries = 0;
  bool has_figures = false, may_be_text = columns.size() < kFewestColumns;
  for (const TextCells& cells : columns) {
    const TextColumn column(cells);
    if (column.is_running) return false;
    int32_t words = 0;
    for (const TextCell& line : column.lines) words += line.words;
    may_be_text |= column.length >= kShortestLine && words >= kFewestWords * column.size();
    const ptrdiff_t figures = std::ranges::count_if(column.lines, &TextCell::is_figure);
    has_figures |= 3 * figures >= 2 * column.size();  // with a word at their head
    entries += column.size();
  }
  return (has_figures || !may_be_text) &&
         3 * entries >= 2 * static_cast<ptrdiff_t>(rows * columns.size());
}

// Whether a column of one text reaches over white between those of the other, or stands within it.
bool HaveOtherColumns(const TextCells& a, const TextCells& b) {
  const auto has_other = [](const TextCells& text, const EngineVector<Gutter>& gutters) {
    return std::ranges::any_of(PartsBetweenGutters(text), [&gutters](const TextCells& column) {
      const Rect box = BoundsOf(column);
      return std::ranges::any_of(gutters, [&box](const Gutter& gutter) {
        return (box.left < gutter.left && box.right > gutter.right) ||
               (box.left > gutter.left && box.right < gutter.right);
      });
    });
  };
  return has_other(a, FindGutters(b)) || has_other(b, FindGutters(a));
}

// The lines above a table, up to one that stands across their columns.
TextCells ColumnsAbove(const TextCells& text) {
  TextCells columns;
  const TextRows rows = PlanRows(text);
  for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
    const bool are_columns = !FindGutters(columns).empty();
    const auto size = std::ssize(columns);
    columns.insert(columns.end(), row->begin(), row->end());
    if (are_columns && FindGutters(columns).empty()) {
      columns.erase(columns.begin() + size, columns.end());
      break;
    }
  }
  return columns;
}

bool IsTableAcross(std::span<const TextCells> rows, const TextCells& others, int32_t letter_size) {
  const TextCells table = CellsOf(rows);
  const EngineVector<TextCells> columns = PartsBetweenGutters(table);
  if (columns.size() < 2 || !AreRowsOfTable(columns, rows.size())) return false;
  const Rect box = BoundsOf(table);
  const auto cells_near = [&](bool is_above) {
    TextCells cells = CellsNear(box, others, letter_size);
    std::erase_if(cells, [&](const TextCell& cell) {
      return (cell.box.MiddleY() < box.MiddleY()) != is_above;
    });
    return cells;
  };
  const TextCells above = ColumnsAbove(cells_near(true)), below = cells_near(false);
  const EngineVector<TextCells> parts = PartsBetweenGutters(above);
  const auto has_lines = [](const TextCells& part) { return part.size() > 1; };
  if (parts.size() < 2 || !std::ranges::all_of(parts, has_lines)) return false;
  // What has the columns of a table above or below it is part of that.
  return HaveOtherColumns(above, table) &&
         (PartsBetweenGutters(below).size() < kFewestColumns || HaveOtherColumns(below, table));
}

}  // namespace

bool AreColumnsOfText(const TextCells& cells) {
  const EngineVector<TextCells> parts = PartsBetweenGutters(cells);
  return parts.size() > 1 && std::ranges::all_of(parts, [](const TextCells& part) {
           return TextColumn(part).length >= kShortestOfText;
         });
}

bool GoOnBelow(const Rect& across, const TextCells& text, int32_t letter_size) {
  constexpr double kLeastDifference = 0.5;
  // Where the text ends with the last column above, that has a full stop at its end. Few other
  // lines have one.
  constexpr double kStopInText = 1.9, kNoStopAtEnd = 3;
  const TextCells near = CellsNear(across, text, letter_size);
  const EngineVector<Gutter> gutters = FindGutters(near);
  if (gutters.empty() || !AreOfProse(PartsBetween(gutters, near))) return false;
  EngineVector<TextCells> above, below, down;  // column by column; the last may end above
  for (size_t i = 0; i <= gutters.size(); ++i) {
    const Gutter column = {i > 0 ? gutters[i - 1].right : 0,
                           i < gutters.size() ? gutters[i].left : kMaxPageSide};
    above.push_back(LinesFrom(across, true, column, text, letter_size));
    if (above.back().empty()) return false;
    down.push_back(above.back());
    TextCells lower = LinesFrom(across, false, column, text, letter_size);
    if (lower.empty()) continue;
    if (below.size() < i) return false;
    below.push_back(lower);
    down.push_back(std::move(lower));
  }
  if (below.empty()) return false;
  const bool has_stop = above.back().back().ends_in_stop;
  const bool may_be_end = below.size() == above.size();
  EngineVector<TextCells> parts = std::move(above);
  std::ranges::move(below, std::back_inserter(parts));
  const double price_down = PriceOf(down, letter_size) + (may_be_end && has_stop ? kStopInText : 0);
  const double price_of_parts =
      PriceOf(parts, letter_size) + (may_be_end && !has_stop ? kNoStopAtEnd : 0);
  return price_of_parts - price_down >= kLeastDifference;
}

EngineVector<TextCells> FindTablesAcross(const TextCells& cells, int32_t letter_size) {
  const TextRows rows = PlanRows(cells);
  EngineVector<TextCells> tables;
  for (size_t first = 0, next = 0; first < rows.size(); first = next) {
    next = std::max(EndOfTable(rows, first, letter_size), first + 1);
    if (next == first + 1) continue;
    const size_t heading = HasHeading(rows, first) ? first - 1 : first;
    // Spaces of justified lines stand below one another by chance, but no white above these.
    if (heading > 1 &&
        4 * DistanceBelow(rows, heading - 1) <=
            5 * std::min(WidestPitch(rows, first, next), DistanceBelow(rows, heading - 2))) {
      continue;
    }
    TextCells others = CellsOf(std::span(rows).first(heading));
    std::ranges::copy(CellsOf(std::span(rows).subspan(next)), std::back_inserter(others));
    if (IsTableAcross(std::span(rows).subspan(first, next - first), others, letter_size)) {
      tables.push_back(CellsOf(std::span(rows).subspan(heading, next - heading)));
    }
  }
  return tables;
}

}  // namespace dorvane
