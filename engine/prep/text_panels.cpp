#include "engine/prep/text_panels.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/prep/text_sections.h"

namespace dorvane {
namespace {

using TextRows = EngineVector<TextCells>;

// A gutter, with all rows that it goes through.
struct Divide {
  Gutter gutter;
  size_t first_row, last_row;
  bool is_between_lists = false;
};

void Append(const TextCells& more, TextCells& cells) {
  cells.insert(cells.end(), more.begin(), more.end());
}

// Takes the columns that the row covers out of the gutter. Fails if too little of it is left.
bool PassRow(Gutter& gutter, const TextCells& row) {
  Gutter rest = gutter;
  for (const TextCell& cell : row) {
    if (cell.box.right < rest.left || cell.box.left > rest.right) continue;
    if (cell.box.left - rest.left > rest.right - cell.box.right) {
      rest.right = cell.box.left - 1;
    } else {
      rest.left = cell.box.right + 1;
    }
    if (rest.right - rest.left < cell.size) return false;
  }
  gutter = rest;
  return true;
}

Divide FollowGutter(const Gutter& gutter, size_t row, const TextRows& rows) {
  Divide divide{gutter, row, row};
  while (divide.first_row > 0 && PassRow(divide.gutter, rows[divide.first_row - 1])) {
    --divide.first_row;
  }
  while (divide.last_row + 1 < rows.size() && PassRow(divide.gutter, rows[divide.last_row + 1])) {
    ++divide.last_row;
  }
  return divide;
}

// Rows may have text on one side and on the other in turn.
EngineVector<Divide> FindDivides(const TextRows& rows) {
  EngineVector<Divide> divides;
  for (size_t i = 0; i + 1 < rows.size(); ++i) {
    TextCells pair = rows[i];
    Append(rows[i + 1], pair);
    for (const Gutter& gutter : FindGutters(pair)) {
      const bool is_known = std::ranges::any_of(divides, [&](const Divide& known) {
        return known.last_row >= i && known.gutter.left >= gutter.left &&
               known.gutter.right <= gutter.right;
      });
      if (!is_known) divides.push_back(FollowGutter(gutter, i, rows));
    }
  }
  return divides;
}

struct Sides {
  TextCells left, right;
};

Sides PartAt(const Gutter& gutter, const TextCells& cells) {
  EngineVector<TextCells> parts = PartsBetween({gutter}, cells);
  return {std::move(parts[0]), std::move(parts[1])};
}

// Cells of a table with more lines than those beside them.
bool AreCentred(const Sides& row) {
  constexpr ptrdiff_t kMostLines = 3;
  if (row.left.empty() || row.right.empty()) return false;
  const TextColumn left(row.left), right(row.right);
  const auto middle = [](const TextColumn& side) {
    return (side.lines.front().baseline + side.lines.back().baseline) / 2.0;
  };
  return left.size() != right.size() && std::min(left.size(), right.size()) <= kMostLines &&
         8 * std::abs(middle(left) - middle(right)) <=
             std::min(left.letter_size, right.letter_size);
}

struct RowSpan {
  size_t first, last;

  bool operator==(const RowSpan&) const = default;
};

// Where text stands on both sides, or on one of them between rows of the other.
RowSpan SharedRows(const Divide& divide, const TextRows& rows) {
  RowSpan left{rows.size(), 0}, right = left;
  for (size_t i = divide.first_row; i <= divide.last_row; ++i) {
    for (const TextCell& cell : rows[i]) {
      RowSpan& side = cell.box.right < divide.gutter.left ? left : right;
      side.first = std::min(side.first, i);
      side.last = i;
    }
  }
  return {std::max(left.first, right.first), std::min(left.last, right.last)};
}

// A divide that goes on above or below another is the one that parts the text: the gaps of
// justified lines may lie one below the other, too.
void DropShortDivides(EngineVector<Divide>& divides, const TextRows& rows) {
  EngineVector<RowSpan> spans;
  for (const Divide& divide : divides) spans.push_back(SharedRows(divide, rows));
  std::erase_if(divides, [&](const Divide& divide) {
    const RowSpan own = SharedRows(divide, rows);
    return std::ranges::any_of(spans, [&own](const RowSpan& other) {
      return other.first <= own.first && other.last >= own.last && other != own;
    });
  });
}

// How two lines on both sides of a gutter stand to each other.
enum class LinePair { kOneRow, kApart, kFar };

LinePair Compare(const TextCell& a, const TextCell& b) {
  constexpr double kSlopeError = 0.1;  // as a share of it
  const double column =
      (std::max(a.box.left, b.box.left) + std::min(a.box.right, b.box.right)) / 2.0;
  const double rise = a.slope * (a.box.MiddleX() - b.box.MiddleX());
  const double distance = std::max(
      std::abs(a.BaselineAt(column) - b.BaselineAt(column)) - kSlopeError * std::abs(rise), 0.0);
  const int32_t size = std::max(a.size, b.size);
  if (8 * distance <= size) return LinePair::kOneRow;
  return distance < size ? LinePair::kApart : LinePair::kFar;
}

// The whole gap at a gutter, where a row goes on behind it.
std::optional<Gutter> GapInRow(const Gutter& gutter, const TextCells& row) {
  const Sides sides = PartAt(gutter, row);
  if (sides.left.empty() || sides.right.empty()) return std::nullopt;
  const TextCell left =
      std::ranges::max(sides.left, {}, [](const TextCell& cell) { return cell.box.right; });
  const TextCell right =
      std::ranges::min(sides.right, {}, [](const TextCell& cell) { return cell.box.left; });
  if (Compare(left, right) != LinePair::kOneRow) return std::nullopt;
  return Gutter{left.box.right + 1, right.box.left - 1};
}

struct LineCounts {
  int in_rows = 0;  // beside a line of the other side
  int apart = 0;    // closer to one than two lines of one text ever are
  int joined = 0;   // rows that go on right behind the gutter

  // Lists are known by their headings, too, and may be set on a common grid.
  bool ArePanels(bool are_lists) const {
    constexpr int kFewestApart = 6;
    return apart >= kFewestApart && (are_lists ? 3 * apart > in_rows : 2 * apart >= 3 * in_rows);
  }
  int Difference() const { return apart - in_rows - joined; }
};

void CountLines(TextCells side, const TextCells& others, LineCounts& counts) {
  std::ranges::stable_sort(side, {}, &TextCell::line);
  for (auto cell = side.begin(); cell != side.end();) {
    LinePair closest = LinePair::kFar;
    for (const int32_t line = cell->line; cell != side.end() && cell->line == line; ++cell) {
      for (const TextCell& other : others) closest = std::min(closest, Compare(*cell, other));
    }
    counts.in_rows += closest == LinePair::kOneRow;
    counts.apart += closest == LinePair::kApart;
  }
}

// Rows that stand close enough to be one of a table, with lines between those beside them.
TextRows JoinCloseRows(const Divide& divide, const TextRows& rows) {
  TextRows joined;
  int32_t bottom = 0;
  for (size_t i = divide.first_row; i <= divide.last_row; ++i) {
    const Rect box = BoundsOf(rows[i]);
    if (joined.empty() || 3 * (box.top - bottom) > LetterSize(rows[i])) joined.emplace_back();
    Append(rows[i], joined.back());
    bottom = box.bottom;
  }
  return joined;
}

// Unlike the shadow between two pages, the numbers of lines, or the marks that end comments.
bool HoldsWords(const TextCells& side) {
  const auto is_word = [](const TextCell& cell) { return 4 * cell.box.Width() > 5 * cell.size; };
  return 2 * std::ranges::count_if(side, is_word) > std::ssize(side);
}

// Nothing where one of the sides can't be a text of its own.
LineCounts CountLines(const Divide& divide, const TextRows& rows) {
  LineCounts counts;
  Sides all;
  for (const TextCells& row : JoinCloseRows(divide, rows)) {
    const Sides sides = PartAt(divide.gutter, row);
    if (AreCentred(sides)) {
      counts.in_rows += 2;
      continue;
    }
    Append(sides.left, all.left);
    Append(sides.right, all.right);
  }
  if (!HoldsWords(all.left) || !HoldsWords(all.right)) return {};
  CountLines(all.left, all.right, counts);
  CountLines(all.right, all.left, counts);
  for (size_t i = divide.first_row; i <= divide.last_row; ++i) {
    counts.joined += GapInRow(divide.gutter, rows[i]).has_value();
  }
  return counts;
}

// Whether some of its lines are parted, as "Ctrl+C   copy" is.
bool IsList(const TextCells& side) {
  constexpr int kFewestEntries = 4;
  int entries = 0;
  VisitTextRows(side, [&entries](const TextCells& row) { entries += !FindGutters(row).empty(); });
  return entries >= kFewestEntries;
}

// Lists have headings that go across from the entries to what they mean. The sides of one table
// have none.
bool IsBetweenLists(const Divide& divide, const TextRows& rows) {
  TextCells cells;
  for (size_t i = divide.first_row; i <= divide.last_row; ++i) Append(rows[i], cells);
  const auto [left, right] = PartAt(divide.gutter, cells);
  const bool has_heading = FindGutters(left).empty() || FindGutters(right).empty();
  return has_heading && IsList(left) && IsList(right);
}

// Whether the first or last row beside a gutter is read across: the menu of a web page, the foot of
// a magazine. It stands far from the next one, or has more gaps that are as wide.
bool IsAcross(const Gutter& gutter, const TextCells& row, const TextCells& next) {
  constexpr ptrdiff_t kFewestGaps = 2;
  const std::optional<Gutter> gap = GapInRow(gutter, row);
  if (!gap) return false;
  const Rect own = BoundsOf(row), others = BoundsOf(next);
  const int32_t distance = std::max(others.top - own.bottom, own.top - others.bottom);
  const auto is_as_wide = [&gap](const Gutter& other) {
    return other.left != gap->left &&
           5 * (other.right - other.left) >= 4 * (gap->right - gap->left);
  };
  return distance > 2 * LetterSize(row) ||
         std::ranges::count_if(FindGutters(row), is_as_wide) >= kFewestGaps;
}

void LeaveRowsAcross(Divide& divide, const TextRows& rows) {
  size_t &first = divide.first_row, &last = divide.last_row;
  while (first < last && IsAcross(divide.gutter, rows[first], rows[first + 1])) ++first;
  while (first < last && IsAcross(divide.gutter, rows[last], rows[last - 1])) --last;
}

std::optional<Divide> FindBestDivide(const TextRows& rows) {
  EngineVector<Divide> divides = FindDivides(rows);
  DropShortDivides(divides, rows);
  std::optional<Divide> best;
  int most = 0;
  for (Divide& divide : divides) {
    LeaveRowsAcross(divide, rows);
    divide.is_between_lists = IsBetweenLists(divide, rows);
    const LineCounts lines = CountLines(divide, rows);
    if (!lines.ArePanels(divide.is_between_lists)) continue;
    if (best && lines.Difference() <= most) continue;
    most = lines.Difference();
    best = divide;
  }
  return best;
}

}  // namespace

std::optional<TextPanels> FindTextPanels(const TextCells& cells) {
  TextRows rows;
  VisitTextRows(cells, [&rows](const TextCells& row) { rows.push_back(row); });
  const std::optional<Divide> divide = FindBestDivide(rows);
  if (!divide) return std::nullopt;
  TextPanels panels{.gutter = divide->gutter, .are_lists = divide->is_between_lists};
  for (size_t i = 0; i < rows.size(); ++i) {
    if (i < divide->first_row) {
      Append(rows[i], panels.above);
    } else if (i > divide->last_row) {
      Append(rows[i], panels.below);
    } else {
      const Sides sides = PartAt(divide->gutter, rows[i]);
      Append(sides.left, panels.left);
      Append(sides.right, panels.right);
    }
  }
  return panels;
}

EngineVector<Gutter> FindListGutters(const TextCells& cells) {
  const std::optional<TextPanels> panels = FindTextPanels(cells);
  if (!panels || !panels->are_lists) return {};
  if (!panels->above.empty() || !panels->below.empty() || IsCrossed(panels->gutter)) return {};
  EngineVector<Gutter> gutters = FindListGutters(panels->left);
  gutters.push_back(panels->gutter);
  for (const Gutter& gutter : FindListGutters(panels->right)) gutters.push_back(gutter);
  return gutters;
}

}  // namespace dorvane
