#include "engine/plan/column_lists.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "engine/prep/sorted_list.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

bool AreEvenlySpaced(const EngineVector<TextColumn>& columns) {
  int32_t least = columns.back().box.left - columns.front().box.left, most = 0;
  for (size_t i = 1; i < columns.size(); ++i) {
    const int32_t distance = columns[i].box.left - columns[i - 1].box.left;
    least = std::min(least, distance);
    most = std::max(most, distance);
  }
  return 2 * (most - least) <= columns.front().letter_size;
}

// The last column of a list often ends early, while a table ends with a whole row.
bool EndTogether(const EngineVector<TextColumn>& columns) {
  const TextCell& last = columns.front().lines.back();
  return std::ranges::all_of(columns, [&last](const TextColumn& column) {
    return 2 * std::abs(column.lines.back().box.bottom - last.box.bottom) < last.size;
  });
}

// Cells of a table may be evenly spaced, too. But a list with lines this short would have been set
// in more columns. Two columns tell too little.
bool AreCellsApart(const EngineVector<TextColumn>& columns) {
  if (columns.size() < 3 || !EndTogether(columns)) return false;
  const int32_t distance = columns[1].box.left - columns[0].box.left;
  return std::ranges::all_of(
      columns, [distance](const TextColumn& column) { return 2 * column.box.Width() < distance; });
}

// Whether each column stands as far from the one a period before it as the first two such do.
bool RepeatAtOneDistance(std::span<const TextColumn> table, size_t period) {
  const auto distance = [&](size_t i) { return table[i].box.left - table[i - period].box.left; };
  for (size_t i = 2 * period; i < table.size(); i += period) {
    if (2 * std::abs(distance(i) - distance(period)) > table[i].letter_size) return false;
  }
  return true;
}

bool IsIndented(const TextCell& line, const TextColumn& column) {
  return 2 * (line.box.left - column.box.left) > column.letter_size;
}

// A dot or a dash before the text, higher than those at the foot of letters. Far from the text it's
// no part of the cell.
bool HasMark(const TextCell& line) {
  constexpr int32_t kFarthest = 3;  // letters
  const auto is_mark = [&line](const Rect& box) {
    return 5 * box.Height() < 2 * line.size && box.Width() <= line.size &&
           8 * (line.baseline - box.bottom) > line.size;
  };
  if (is_mark(line.first_word)) return true;
  if (line.source == nullptr) return false;
  const FragmentList& letters = line.source->main;
  const auto first = std::ranges::find_if(
      letters, [&line](const auto& letter) { return letter.get() == line.first_letter; });
  if (first == letters.begin() || first == letters.end()) return false;
  const Rect& before = (*std::prev(first))->box;
  return is_mark(before) && line.box.left - before.right < kFarthest * line.size;
}

// Lines that go on with an entry, or name a part of it, begin at one place to the right of others.
bool HasSubentries(const TextColumn& column) {
  constexpr ptrdiff_t kFewest = 3;
  EngineVector<int32_t> lefts;
  for (const TextCell& line : column.lines) {
    if (IsIndented(line, column)) lefts.push_back(line.box.left);
  }
  const ptrdiff_t count = std::ssize(lefts);
  if (column.holds_figures || count < kFewest || 8 * count < column.size()) return false;
  const int32_t usual = Median(lefts);
  const auto is_usual = [&](int32_t left) {
    return 4 * std::abs(left - usual) <= column.letter_size;
  };
  return 4 * std::ranges::count_if(lefts, is_usual) >= 3 * count;
}

// An index, or another list that is in order. The cells of a table hardly have subentries in all
// columns. Lines that go on with an entry tell nothing about the order. They are indented, or come
// after a full line.
bool AreOneList(const EngineVector<TextColumn>& columns) {
  bool hold_references = true, have_subentries = true;
  EngineVector<FirstLetters> first_letters;
  for (const TextColumn& column : columns) {
    if (IsSparse(column, columns)) continue;
    hold_references &= column.holds_references;
    have_subentries &= HasSubentries(column);
    FirstLetters& letters = first_letters.emplace_back();
    for (ptrdiff_t i = 0; i < column.size(); ++i) {
      const TextCell& line = column.lines[i];
      const bool goes_on = IsIndented(line, column) || (i > 0 && column.IsFull(i - 1));
      if (!goes_on) letters.push_back(line.first_letter);
    }
  }
  return hold_references || have_subentries || IsSortedList(first_letters);
}

// Names in capitals look like figures, but the figures beside them end at one edge.
bool AreOfOtherKinds(const TextColumn& names, const TextColumn& figures) {
  return names.holds_figures != figures.holds_figures ||
         (!names.is_flush_right && figures.is_flush_right);
}

// Codes and years do, amounts of several lengths don't.
bool BeginBelowOneAnother(const TextColumn& column) {
  ptrdiff_t level = 0;
  for (ptrdiff_t i = 1; i < column.size(); ++i) {
    level +=
        4 * std::abs(column.lines[i].box.left - column.lines[i - 1].box.left) <= column.letter_size;
  }
  return 4 * level >= 3 * (column.size() - 1);
}

// How much the distances from column to column differ from those a period before.
double Unevenness(std::span<const TextColumn> table, size_t period) {
  const auto distance = [&](size_t i) { return table[i].box.left - table[i - 1].box.left; };
  int64_t sum = 0;
  for (size_t i = period + 1; i < table.size(); ++i) {
    sum += std::abs(distance(i) - distance(i - period));
  }
  return static_cast<double>(sum) / static_cast<double>(table.size() - period);
}

// Whether all parts of the table may begin with numbers of one kind.
bool BeginAlike(std::span<const TextColumn> table, size_t period) {
  if (!table.front().holds_figures || !BeginBelowOneAnother(table.front())) return true;
  for (size_t i = period; i < table.size(); i += period) {
    if (!BeginBelowOneAnother(table[i])) return false;
  }
  return true;
}

}  // namespace

size_t PeriodOf(std::span<const TextColumn> table) {
  // Dates that are as wide as one another end at one edge, too.
  const auto is_at_right = [](const TextColumn& column) {
    return column.is_flush_right && !BeginBelowOneAnother(column);
  };
  const auto is_at_left = [](const TextColumn& column) {
    return !column.is_flush_right && BeginBelowOneAnother(column);
  };
  const auto are_alike = [&](const TextColumn& a, const TextColumn& b) {
    const bool have_one_edge =
        !(is_at_right(a) && is_at_left(b)) && !(is_at_left(a) && is_at_right(b));
    return a.holds_figures == b.holds_figures && have_one_edge && a.length < 1.5 * b.length &&
           b.length < 1.5 * a.length;
  };
  size_t best = table.size();  // where all columns hold numbers, several may do
  for (size_t period = 2; 2 * period <= table.size(); ++period) {
    const size_t whole = table.size() / period * period;
    const auto first = table.first(period), rest = table.subspan(period, whole - period);
    if (AreOfOtherKinds(first.front(), first.back()) &&
        std::ranges::equal(rest, table.first(rest.size()), are_alike) &&
        BeginAlike(table.first(whole), period) &&
        (whole == table.size() || RepeatAtOneDistance(table, period)) &&
        (best == table.size() ||
         Unevenness(table, period) + table[0].letter_size < Unevenness(table, best))) {
      best = period;
    }
  }
  return best;
}

bool IsSparse(const TextColumn& column, const EngineVector<TextColumn>& columns) {
  return 3 * column.size() < std::ranges::max(columns, {}, &TextColumn::size).size();
}

bool HoldsItems(const TextColumn& column) {
  constexpr ptrdiff_t kFewest = 2;
  const ptrdiff_t items = std::ranges::count_if(column.lines, HasMark);
  return items >= kFewest && 2 * items >= column.size();  // some have several lines
}

ReadingOrder OrderOfShortLines(const EngineVector<TextColumn>& columns) {
  constexpr ptrdiff_t kFewestCells = 12;  // addresses beside each other have less
  if (AreOneList(columns)) return ReadingOrder::kDown;
  if (!AreEvenlySpaced(columns) || AreCellsApart(columns)) return ReadingOrder::kAcross;
  const ptrdiff_t rows = std::ranges::min(columns, {}, &TextColumn::size).size();
  const bool may_be_table = EndTogether(columns) && std::ssize(columns) * rows >= kFewestCells;
  return may_be_table ? ReadingOrder::kByRows : ReadingOrder::kDown;
}

}  // namespace dorvane
