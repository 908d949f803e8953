#include "engine/plan/column_judge.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <functional>
#include <iterator>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

#include "engine/plan/column_lists.h"
#include "engine/plan/column_rules.h"
#include "engine/plan/row_bond.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// Of the signs, in their order: the logarithm of how many times likelier each is between the cells
// of a row. They were fitted all at once to pages whose true text is known (datakit/README.md), and
// to the short tables of the tests.
constexpr double kPrices[] = {
#include "engine/plan/column_prices.inc"
};

constinit ColumnWitness g_witness = nullptr;

ColumnVerdict Columns(std::string_view reason) {
  return {true, {.what = reason}, {}};
}
ColumnVerdict Table(std::string_view reason) {
  return {false, {.what = reason}, {}};
}

// Told by the signs that weighed most, but for the first one, which is always there.
ColumnVerdict Weighed(double weight, std::span<const ColumnSign> signs) {
  const auto weight_of = [](const ColumnSign& sign) { return std::abs(sign.Weight()); };
  ColumnReason reason;
  std::ranges::partial_sort_copy(signs.subspan(1), reason.signs, std::greater(), weight_of,
                                 weight_of);
  return {weight <= 0, reason, {}};
}

bool AreMost(ptrdiff_t count, ptrdiff_t all) {
  return 4 * count >= 3 * all;
}

// Entries as long as lines of prose may be all that the page has: these are set wider. So are
// paragraphs of one line each, of which a page may have as many as of others.
double PitchOf(const TextCells& cells) {
  constexpr double kUsualPitch = 1.5, kClosest = 1.25, kWidest = 1.7;
  constexpr int32_t kWordsInLine = 6;
  EngineVector<double> pitches;
  for (auto cell = cells.begin(); cell != cells.end(); ++cell) {
    const auto next = std::next(cell);
    if (next == cells.end()) break;
    if (next->zone == cell->zone && next->box.top > cell->box.top + cell->size / 2 &&
        std::min(cell->words, next->words) >= kWordsInLine) {
      pitches.push_back(static_cast<double>(next->box.bottom - cell->box.bottom) / cell->size);
    }
  }
  if (pitches.empty()) return kUsualPitch;
  const auto close = pitches.begin() + std::ssize(pitches) / 4;
  std::ranges::nth_element(pitches, close);
  return std::clamp(*close, kClosest, kWidest);
}

// The parts of a letter's head stand one below the other, now at the left and now at the right, as
// do the names and the words of a play.
bool AreInTurn(const TextColumn& left, const TextColumn& right, int32_t size) {
  const auto has_neighbour = [&](const TextCell& a) {
    return std::ranges::any_of(right.cells, [&](const TextCell& b) {
      const bool is_beside = b.box.MiddleY() > a.box.top && b.box.MiddleY() < a.box.bottom;
      return is_beside || std::abs(a.BaselineAt(b.box.MiddleX()) - b.baseline) < size;
    });
  };
  return std::ranges::none_of(left.cells, has_neighbour);
}

bool ShareRows(const TextColumn& a, const TextColumn& b) {
  const auto& [shorter, longer] = a.size() <= b.size() ? std::tie(a, b) : std::tie(b, a);
  return AreMost(shorter.CountRowsWith(longer), shorter.size());
}

bool AreLevel(const TextCell& a, const TextCell& b) {
  const double baseline = a.BaselineAt(b.box.MiddleX());
  return baseline - (a.baseline - a.box.top) <= b.baseline && baseline >= b.box.top;
}

// Whether it stands beside the first line of an entry, and so comes before it, however it is set.
// The name of a newspaper goes on below several lines at its side.
bool BeginsEntry(const TextCell& head, const TextColumn& entry) {
  return !entry.is_running && AreLevel(entry.lines[0], head) &&
         (entry.size() == 1 || entry.lines[1].BaselineAt(head.box.MiddleX()) > head.baseline);
}

// Whether each of these has a line of the text for itself.
bool HaveOwnLines(const TextColumn& heads, const TextColumn& text) {
  const auto has_line = [&](const TextCell& head) {
    return std::ranges::any_of(text.lines, [&](const TextCell& line) {
      return AreLevel(line, head) &&
             std::ranges::count_if(heads.lines, [&line](const TextCell& other) {
               return AreLevel(line, other);
             }) == 1;
    });
  };
  return AreMost(std::ranges::count_if(heads.lines, has_line), heads.size());
}

// Whether these are the figures of a table's rows. Those may be set in much smaller type than the
// names of the rows, stand a little higher or lower, or beside the middle of two lines: what counts
// is that each has a name of its own. Names in capitals look like figures, but are far longer. A
// single one, as the price of a dish, stands beside the first line of its entry.
bool AreFiguresOf(const TextColumn& names, const TextColumn& figures) {
  const bool may_be_figures = figures.holds_figures || figures.is_flush_right;
  const bool are_names = !names.holds_figures || names.length > 2 * figures.length;
  const bool are_figures =
      figures.size() > 1 || (figures.lines[0].is_figure && BeginsEntry(figures.lines[0], names));
  return may_be_figures && are_figures && are_names && !names.is_running &&
         HaveOwnLines(figures, names);
}

// Whether figures come with each line of names, with every other one, or beside the middle of two,
// however the paper is bent. The lines of two slips that lie side by side have other distances.
bool KeepStep(const TextColumn& names, const TextColumn& figures) {
  constexpr double kPlay = 0.2;
  const double half_lines =
      2 * figures.pitch * figures.letter_size / std::max(names.pitch * names.letter_size, 1.0);
  return std::abs(half_lines - std::round(half_lines)) <= kPlay;
}

// Whether several numbers end at the right edge.
bool EndsInAmounts(const TextCells& page) {
  constexpr ptrdiff_t kFewest = 4;
  const int32_t right = BoundsOf(page).right;
  return std::ranges::count_if(page, [right](const TextCell& cell) {
           return cell.holds_number && right - cell.box.right < cell.size;
         }) >= kFewest;
}

// Whether the page is as narrow as the slips of a till, and isn't one of a small book. Some of its
// cells may be dirt beside it. A slip for a few things may be wider than high, but has its amounts.
bool IsSlip(TextCells page) {
  constexpr double kWidest = 30, kShortestCell = 2;  // in letter sizes
  constexpr double kLeastHeight = 0.7;               // of its width
  constexpr size_t kFewestCells = 10, kCellsOfDirt = 20;
  std::erase_if(page,
                [](const TextCell& cell) { return cell.box.Width() <= kShortestCell * cell.size; });
  if (page.size() < kFewestCells) return false;
  // With the amounts behind them, short lines would be as long as those of prose.
  TextCells beginnings;
  for (const TextCells& row : PlanRows(page)) beginnings.push_back(row.front());
  if (TextColumn(std::move(beginnings)).is_running) return false;
  const size_t dirt = page.size() / kCellsOfDirt, last = page.size() - 1 - dirt;
  const auto length = [&](int32_t Rect::*begin, int32_t Rect::*end, int32_t resolution) {
    EngineVector<int32_t> begins, ends;
    for (const TextCell& cell : page) {
      begins.push_back(cell.box.*begin);
      ends.push_back(cell.box.*end);
    }
    std::ranges::sort(begins);
    std::ranges::sort(ends);
    return static_cast<double>(ends[last] - begins[dirt]) / std::max(resolution, 1);
  };
  const PageRecord& image = CurrentPage();
  const double width = length(&Rect::left, &Rect::right, image.x_resolution);
  return width <= kWidest * LetterSize(page) / std::max(image.y_resolution, 1) &&
         (EndsInAmounts(page) ? kLeastHeight : 1) * width <
             length(&Rect::top, &Rect::bottom, image.y_resolution);
}

// Whether the columns from the middle on are those before it once more. A line or two above a table
// are none of its columns.
bool Repeats(const EngineVector<TextColumn>& columns, size_t middle) {
  const size_t period = PeriodOf(columns);
  if (period == columns.size() || middle % period != 0) return false;
  const EngineVector<TextColumn> rights(columns.begin() + static_cast<ptrdiff_t>(middle),
                                        columns.end());
  return std::ranges::none_of(
      rights, [&rights](const TextColumn& column) { return IsSparse(column, rights); });
}

// Two columns alone may be notes and what these belong to.
std::optional<ColumnVerdict> JudgeNotes(const TextColumn& notes, const TextColumn& text) {
  const RowBond bond = RowBondOf(notes, text);
  if (bond == RowBond::kNone || bond == RowBond::kEachLine) return std::nullopt;
  NotedEntries entries = FindNotedEntries(notes, text);
  const bool are_behind = entries.starts.empty();
  if (are_behind) entries = FindNotedEntries(text, notes);
  if (entries.starts.empty() || (are_behind && entries.are_rows)) return std::nullopt;
  if (entries.are_rows) return Table("notes beside their entries");
  return ColumnVerdict{true, {.what = "notes beside their entries"}, std::move(entries.starts)};
}

// Whether an address, or another text of a few words a line, stands beside names and numbers, as
// the data of a bill do: these are far closer to each other than to the address.
bool IsBesideData(std::span<const TextColumn* const> columns, size_t middle) {
  constexpr int32_t kTimesWider = 3;
  if (columns.size() != 3 || middle == 0 || middle == 3) return false;
  const TextColumn& text = *columns[middle == 1 ? 0 : 2];
  const TextColumn &names = *columns[middle == 1 ? 1 : 0], &data = *columns[3 - middle];
  const auto gap_before = [&columns](size_t column) {
    return columns[column]->box.left - columns[column - 1]->box.right;
  };
  return gap_before(middle) >
             kTimesWider * std::max(gap_before(3 - middle), text.letter_size / 2) &&
         !text.holds_figures && !text.is_flush_right && !names.holds_figures &&
         std::ranges::none_of(text.lines, &TextCell::holds_leader) &&
         3 * std::ranges::count_if(data.lines, &TextCell::holds_number) >= data.size();
}

// How many of the lines that stand beside others are level with one.
double ShareLevel(const TextColumn& a, const TextColumn& b) {
  constexpr double kPlay = 0.15;  // in letter sizes
  ptrdiff_t level = 0, all = 0;
  for (const auto& [own, other] : {std::tie(a, b), std::tie(b, a)}) {
    for (const TextCell& line : own.lines) {
      const auto is_beside = [&line](const TextCell& beside) {
        return line.box.top < beside.box.bottom && line.box.bottom > beside.box.top;
      };
      if (std::ranges::none_of(other.lines, is_beside)) continue;
      ++all;
      level += std::ranges::any_of(other.lines, [&line](const TextCell& beside) {
        return std::abs(line.BaselineAt(beside.box.MiddleX()) - beside.baseline) <=
               kPlay * std::max(line.size, beside.size);
      });
    }
  }
  return all > 0 ? static_cast<double>(level) / static_cast<double>(all) : 1;
}

double ShareOf(ptrdiff_t lines, const TextColumn& column) {
  return static_cast<double>(lines) / static_cast<double>(column.size());
}

int32_t WordsIn(const TextColumn& column) {
  int32_t words = 0;
  for (const TextCell& line : column.lines) words += line.words;
  return words;
}

// How much of it are full lines of prose. Those of one or two words may be full by chance.
double ProseIn(const TextColumn& column) {
  constexpr double kWordsInLine = 4;
  const int32_t words = WordsIn(column);
  if (column.is_of_cells || column.holds_figures || words < 2 * column.size()) return 0;
  return ShareOf(column.CountLinesOfProse(), column) *
         std::min((ShareOf(words, column) - 1) / (kWordsInLine - 1), 1.0);
}

double ShareWithNumbers(const TextColumn& column) {
  return ShareOf(std::ranges::count_if(column.lines, &TextCell::begins_with_number), column);
}

// Nothing where all lines hold numbers, or none does, as in a table. An address has some of each.
double MixtureOf(double share_with_numbers) {
  return 4 * share_with_numbers * (1 - share_with_numbers);
}

// How much two columns differ in kind, as those of a table do.
double DifferenceOf(const TextColumn& a, const TextColumn& b) {
  constexpr double kShortest = 0.3, kMost = 1.5;
  const double lengths = std::log(std::max(a.length, kShortest) / std::max(b.length, kShortest));
  return std::min(std::abs(lengths), kMost) + (a.holds_figures != b.holds_figures) +
         std::abs(ShareWithNumbers(a) - ShareWithNumbers(b)) +
         0.5 * (a.is_flush_right != b.is_flush_right);
}

// How many lines of one stand below the end of the other.
ptrdiff_t LinesBelow(const TextColumn& a, const TextColumn& b) {
  const auto& [longer, shorter] = a.box.bottom > b.box.bottom ? std::tie(a, b) : std::tie(b, a);
  const int32_t end = shorter.box.bottom - shorter.letter_size / 4;
  return std::ranges::count_if(longer.lines,
                               [end](const TextCell& line) { return line.box.top > end; });
}

// Whether these are the numbers, marks or dates before the entries of a list: far closer to them
// than the text on the other side of the gutter is.
bool AreBeforeEntries(const TextColumn& marks, const TextColumn& entries, int32_t gutter) {
  constexpr double kLongestMark = 3, kLongestDate = 8;  // in letter sizes
  constexpr ptrdiff_t kFewest = 3;                      // the head of a table may have two lines
  const ptrdiff_t numbers = std::ranges::count_if(marks.lines, &TextCell::begins_with_number);
  const bool are_numbers = marks.holds_figures || AreMost(numbers, marks.size());
  const bool are_marks = WordsIn(marks) == marks.size();  // "[12]" or "a)"
  return marks.size() >= kFewest &&
         ((are_numbers && marks.length <= kLongestDate) ||
          (are_marks && marks.length <= kLongestMark)) &&
         !entries.holds_figures && entries.length > 2 * marks.length &&
         8 * (entries.box.left - marks.box.right) < 5 * gutter;
}

}  // namespace

EngineVector<TextColumn> ColumnsIn(const TextCells& text, ptrdiff_t most_across) {
  EngineVector<std::pair<int32_t, int>> edges;  // and how many cells more there are from there on
  EngineVector<int32_t> lines;
  for (const TextCell& cell : text) {
    edges.emplace_back(cell.box.left, 1);
    edges.emplace_back(cell.box.right + 1, -1);
    lines.push_back(cell.line);
  }
  std::ranges::sort(edges);
  std::ranges::sort(lines);
  const ptrdiff_t rows = std::unique(lines.begin(), lines.end()) - lines.begin();
  ptrdiff_t covered = 0, most = 0;
  for (const auto& [column, change] : edges) most = std::max(most, covered += change);
  // Where many columns stand side by side, all of their lines are far more than one of them has.
  const ptrdiff_t few = std::min({rows / 6, most / 2, most_across});
  const int32_t narrowest = 2 * LetterSize(text) / 5;  // those of a table may be no wider
  EngineVector<Gutter> gutters;
  std::optional<int32_t> end;  // where the last column does
  for (const auto& [column, change] : edges) {
    const ptrdiff_t before = std::exchange(covered, covered + change);
    if (before > few && covered <= few) end = column;
    if (before <= few && covered > few && end) {
      if (column - *end > narrowest) gutters.push_back({*end, column - 1});
    }
  }
  EngineVector<TextCells> parts(gutters.size() + 1);
  for (const TextCell& cell : text) {
    const auto is_left = [&cell](const Gutter& gutter) {
      return gutter.left + gutter.right < 2 * cell.box.MiddleX();
    };
    const auto is_covered = [&cell](const Gutter& gutter) {
      return cell.box.left < gutter.left && cell.box.right > gutter.right;
    };
    if (std::ranges::any_of(gutters, is_covered)) continue;
    parts[static_cast<size_t>(std::ranges::count_if(gutters, is_left))].push_back(cell);
  }
  EngineVector<TextColumn> columns;
  for (TextCells& part : parts) {
    if (!part.empty()) columns.emplace_back(std::move(part));
  }
  return columns;
}

ColumnJudge::ColumnJudge(const TextCells& page)
    : text_pitch_(PitchOf(page)),
      page_size_(page.size()),
      letter_size_(LetterSize(page)),
      is_slip_(IsSlip(page)) {}

// Where a cell is empty, another column of its table has the row.
bool ColumnJudge::AreApart(const Sides& sides) {
  return RowBondOf(sides.a, sides.b) == RowBond::kNone &&
         RowBondOf(sides.table, sides.other_side) == RowBond::kNone;
}
bool ColumnJudge::HaveCommonLines(const Sides& sides) {
  const auto& [table, other_side, a, b, first, columns, middle] = sides;
  // Years before entries may be in far larger type, and days beside the middle of several lines.
  const ptrdiff_t numbers = std::ranges::count_if(a.lines, &TextCell::holds_number);
  const bool have_numbers = a.size() > 1 && a.length < b.length &&
                            (a.holds_figures || AreMost(numbers, a.size())) && HaveOwnLines(a, b);
  if (AreApart(sides)) return have_numbers && a.box.left == table.box.left;
  return have_numbers || ShareRows(a, b) || ShareRows(table, other_side);
}

// Whether rows go across both texts, however these are set: their lines stand in turn, or between
// rules, or at the same uneven distances, or each figure has a name of its own.
bool ColumnJudge::HaveRows(const Sides& sides) const {
  const auto& [table, other_side, a, b, first, columns, middle] = sides;
  if (AreInTurn(table, other_side, letter_size_) ||
      (table.size() == 1 && BeginsEntry(table.lines[0], b)) || AreInRuledRows(table, other_side) ||
      RowBondOf(a, b) >= RowBond::kSure) {
    return true;
  }
  // Where a cell is empty, others of its row tell.
  const bool are_cells = std::ranges::any_of(columns.first(middle), [&](const TextColumn* left) {
    return std::ranges::any_of(columns.subspan(middle), [left](const TextColumn* right) {
      return RowBondOf(*left, *right) == RowBond::kEachLine;
    });
  });
  return are_cells || ((!AreApart(sides) || KeepStep(a, b)) && AreFiguresOf(a, b));
}

EngineVector<ColumnSign> ColumnJudge::SignsOf(const Sides& sides) const {
  constexpr ptrdiff_t kManyLines = 8;
  const auto& [table, other_side, a, b, first, columns, middle] = sides;
  const int32_t gap = std::max(other_side.box.left - table.box.right, 1);
  const int32_t narrower = std::max(std::min(a.box.Width(), b.box.Width()), 1);
  const double uneven = HaveCommonLines(sides) ? 0 : 1 - ShareLevel(table, other_side);
  // Rows may begin with numbers, or with names of a word each before entries of several.
  const bool has_names = 4 * WordsIn(first) <= 5 * first.size() && WordsIn(a) >= 2 * a.size() &&
                         WordsIn(b) >= 2 * b.size() && AreMost(first.size(), b.size());
  const bool begins_rows = &first != &a && (first.holds_figures || has_names);
  const auto share_with_numbers = [](const TextColumn& column) {
    return ShareOf(std::ranges::count_if(column.lines, &TextCell::holds_number), column);
  };
  const double numbers = share_with_numbers(a), next_numbers = share_with_numbers(b);
  const auto [least, most] = std::minmax(numbers, next_numbers);
  // The last cells of a column may be empty: then another one of its side has them.
  const ptrdiff_t below = std::min(LinesBelow(a, b), LinesBelow(table, other_side));
  return {
      {"side by side", 1},
      {"prose", ProseIn(a) + ProseIn(b)},
      {"gap", std::clamp(std::log(1.0 * gap / letter_size_), -1.0, 3.0)},
      {"boxes", 1.0 * (RulingBetween(a, b) == Ruling::kBoxes)},
      {"gap beside narrow text", std::clamp(std::log(1.0 * gap / narrower), -3.0, 3.0)},
      {"uneven lines", uneven < 0.5 ? uneven : 1.5},
      {"numbers behind", 1.0 * (ShareWithNumbers(b) - ShareWithNumbers(a) > 0.5)},
      {"longer side", std::log(1.0 + static_cast<double>(below))},
      {"other beginnings", DifferenceOf(first, b)},
      {"loose lines", Looseness(a) + Looseness(b)},
      {"address beside data", 1.0 * IsBesideData(columns, middle)},
      {"names", 1.0 * (begins_rows && HaveOwnLines(first, b))},
      {"labels", ShareOf(std::ranges::count_if(a.lines, &TextCell::ends_in_colon), a)},
      {"some numbers", std::min(MixtureOf(numbers), MixtureOf(next_numbers))},
      {"many lines", std::log(static_cast<double>(std::min({a.size(), b.size(), kManyLines})))},
      {"many words", std::log(ShareOf(WordsIn(a), a))},
      {"numbers on one side", 1.0 * (most >= 0.9 && least <= 0.3 && !b.is_running)},
  };
}

ColumnVerdict ColumnJudge::Judge(const TextCells& left, const TextCells& right,
                                 bool is_through) const {
  if (left.empty() || right.empty()) return Table("one side alone");
  const TextColumn table(left), other_side(right);
  EngineVector<TextColumn> all = ColumnsIn(left);
  const size_t lefts = all.size();
  std::ranges::move(ColumnsIn(right), std::back_inserter(all));
  if (Repeats(all, lefts)) return Columns("a table beside itself");
  if (all.size() == 2 && lefts == 1) {
    if (std::optional<ColumnVerdict> notes = JudgeNotes(all[0], all[1])) return *notes;
  }
  EngineVector<const TextColumn*> columns;
  size_t middle = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    if (IsSparse(all[i], all)) continue;
    columns.push_back(&all[i]);
    middle += i < lefts;
  }
  const auto begins_with_numbers = [&](size_t first, size_t end) {
    return end - first > 1 && AreBeforeEntries(*columns[first], *columns[first + 1],
                                               other_side.box.left - table.box.right);
  };
  // The entries of a list are what counts, but where only the left text has numbers, these may lead
  // the rows of a table.
  const bool is_list = begins_with_numbers(middle, columns.size());
  const size_t next = middle + is_list, first = is_list && begins_with_numbers(0, middle);
  const Sides sides = {table,
                       other_side,
                       middle > 0 ? *columns[middle - 1] : table,
                       next < columns.size() ? *columns[next] : other_side,
                       middle > 0 ? *columns[first] : table,
                       columns,
                       middle};
  // Slips are too narrow for columns but those of prose. What stands beside a gutter through the
  // page, as an index or a panel does, is of a small book or sheet.
  if (is_slip_ && !is_through && !(table.is_running && other_side.is_running)) {
    return Table("the slip of a till");
  }
  if (HaveRows(sides)) return Table("rows that keep step");
  EngineVector<ColumnSign> signs = SignsOf(sides);
  assert(signs.size() + 1 == std::size(kPrices));
  double weight = 0;
  for (size_t i = 0; i < signs.size(); ++i) {
    signs[i].price = kPrices[i];
    weight += signs[i].Weight();
  }
  // The order of entries takes long to find, and is asked for where it can tell.
  ColumnSign list = {"one list", 0, std::end(kPrices)[-1]};
  const bool may_tell = g_witness != nullptr || (weight > 0 && weight + list.price <= 0);
  if (may_tell && !sides.a.holds_figures && !sides.b.holds_figures) {
    list.value = AreOneList(columns);
    weight += list.Weight();
  }
  signs.push_back(list);
  if (g_witness != nullptr) g_witness(sides.a, sides.b, signs);
  return Weighed(weight, signs);
}

void SetColumnWitness(ColumnWitness witness) {
  g_witness = witness;
}

}  // namespace dorvane
