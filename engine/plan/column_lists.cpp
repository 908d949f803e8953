#include "engine/plan/column_lists.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iterator>

#include "engine/prep/sorted_list.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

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

// Names in capitals look like figures, but the figures beside them end at one edge.
bool AreOfOtherKinds(const TextColumn& names, const TextColumn& figures) {
  return names.holds_figures != figures.holds_figures ||
         (!names.is_flush_right && figures.is_flush_right);
}

// Quantities with their units look like words, but all begin with a number.
bool AreNamesAndNumbers(const TextColumn& a, const TextColumn& b) {
  const auto share_of_numbers = [](const TextColumn& column) {
    return static_cast<double>(std::ranges::count_if(column.lines, &TextCell::begins_with_number)) /
           static_cast<double>(column.size());
  };
  return std::abs(share_of_numbers(a) - share_of_numbers(b)) > 0.75;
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

// Whether columns stand at distances of several widths, and a period later at the same ones.
bool HaveOwnDistances(std::span<const TextColumn> table, size_t period) {
  constexpr size_t kFewestColumns = 3;
  if (period < kFewestColumns) return false;
  EngineVector<int32_t> distances;
  for (size_t i = 1; i < period; ++i) {
    distances.push_back(table[i].box.left - table[i - 1].box.left);
  }
  const auto [least, most] = std::ranges::minmax(distances);
  const int32_t size = table.front().letter_size;
  return most - least > 2 * size && 2 * Unevenness(table, period) <= size;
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
    return a.holds_figures == b.holds_figures && !AreNamesAndNumbers(a, b) && have_one_edge &&
           a.length < 1.5 * b.length && b.length < 1.5 * a.length;
  };
  size_t best = table.size();  // where all columns hold numbers, several may do
  for (size_t period = 2; 2 * period <= table.size(); ++period) {
    const size_t whole = table.size() / period * period;
    const auto first = table.first(period), rest = table.subspan(period, whole - period);
    const bool may_repeat = AreOfOtherKinds(first.front(), first.back()) ||
                            HaveOwnDistances(table.first(whole), period);
    if (may_repeat && std::ranges::equal(rest, table.first(rest.size()), are_alike) &&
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
  return 3 * column.size() < std::ranges::max_element(columns, {}, &TextColumn::size)->size();
}

bool AreOneList(std::span<const TextColumn* const> columns) {
  bool hold_references = true, have_subentries = true;
  EngineVector<FirstLetters> first_letters;
  for (const TextColumn* column : columns) {
    hold_references &= column->holds_references;
    have_subentries &= HasSubentries(*column);
    FirstLetters& letters = first_letters.emplace_back();
    for (ptrdiff_t i = 0; i < column->size(); ++i) {
      const TextCell& line = column->lines[i];
      const bool goes_on = IsIndented(line, *column) || (i > 0 && column->IsFull(i - 1));
      if (!goes_on) letters.push_back(line.first_letter);
    }
  }
  return hold_references || have_subentries || IsSortedList(first_letters);
}

}  // namespace dorvane
