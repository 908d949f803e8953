#include "engine/plan/column_judge.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

#include "engine/plan/column_lists.h"
#include "engine/plan/column_rules.h"
#include "engine/plan/row_bond.h"
#include "engine/plan/side_notes.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

ColumnVerdict Columns(std::string_view reason) {
  return {true, reason, {}};
}
ColumnVerdict Table(std::string_view reason) {
  return {false, reason, {}};
}
constexpr std::string_view kAlike = "a list that goes on";
constexpr std::string_view kUneven = "lines that don't agree";
constexpr std::string_view kBesideList = "text beside a list";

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
  return !left.is_running && !right.is_running && std::ranges::none_of(left.cells, has_neighbour);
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
// is that each has a name of its own. Names in capitals look like figures, but are far longer.
bool AreFiguresOf(const TextColumn& names, const TextColumn& figures) {
  const bool may_be_figures = figures.holds_figures || figures.is_flush_right;
  const bool are_names = !names.holds_figures || names.length > 2 * figures.length;
  return may_be_figures && figures.size() > 1 && are_names && !names.is_running &&
         HaveOwnLines(figures, names);
}

// Whether rows begin with these years, times or prices, which may be set in far larger type than
// what they tell about. Prose that goes on from line to line has no number before each, but may
// stand beside a list of them: the ingredients of a recipe.
bool AreNumbersBefore(const TextColumn& numbers, const TextColumn& text) {
  constexpr ptrdiff_t kFewestRows = 3;
  constexpr double kLongest = 6;  // in letter sizes
  const bool is_prose = text.runs_on && AreMost(text.CountLinesOfProse(), text.size());
  if (is_prose && 2 * numbers.size() > text.size()) return false;
  return numbers.size() >= kFewestRows && numbers.length <= kLongest &&
         2 * numbers.length <= text.length &&
         AreMost(std::ranges::count_if(numbers.lines, &TextCell::holds_number), numbers.size()) &&
         RowBondOf(numbers, text) != RowBond::kNone && HaveOwnLines(numbers, text);
}

// Whether figures come with each line of names, with every other one, or beside the middle of two,
// however the paper is bent. The lines of two slips that lie side by side have other distances.
bool KeepStep(const TextColumn& names, const TextColumn& figures) {
  constexpr double kPlay = 0.2;
  const double half_lines =
      2 * figures.pitch * figures.letter_size / std::max(names.pitch * names.letter_size, 1.0);
  return std::abs(half_lines - std::round(half_lines)) <= kPlay;
}

// Whether rows of a table begin or end with these entries, some of them beside the middle of two
// lines. Those of another list would share their lines.
bool AreOfRows(const TextColumn& entries, const TextColumn& texts) {
  constexpr ptrdiff_t kFewestEntries = 4;
  if (entries.size() < kFewestEntries || entries.is_running || texts.is_running) return false;
  const double play = texts.letter_size / 10.0;
  ptrdiff_t in_rows = 0, free = 0;  // lines above belong to other entries
  for (const TextCell& entry : entries.lines) {
    const auto distance = [&](ptrdiff_t line) {
      return texts.lines[line].BaselineAt(entry.box.MiddleX()) - entry.baseline;
    };
    for (ptrdiff_t line = free; line < texts.size(); ++line) {
      const bool is_level = std::abs(distance(line)) <= play;
      const bool is_between =
          line + 1 < texts.size() && std::abs(distance(line) + distance(line + 1)) <= 2 * play;
      if (!is_level && !is_between) continue;
      free = line + (is_level ? 1 : 2);
      ++in_rows;
      break;
    }
  }
  return AreMost(in_rows, entries.size());
}

// Whether each line stands above rows of its own, as the headings of a CV do whose entries are
// indented.
bool AreHeadingsOf(const TextColumn& lines, const TextColumn& rows) {
  const auto below = [&rows](const TextCell& line) {
    return std::ranges::find_if(rows.lines, [&line](const TextCell& row) {
      return row.BaselineAt(line.box.MiddleX()) > line.baseline - line.size;
    });
  };
  for (auto line = lines.lines.begin(); line != lines.lines.end(); ++line) {
    const auto row = below(*line);
    const bool is_above = row != rows.lines.end() &&
                          row->BaselineAt(line->box.MiddleX()) > line->baseline + row->size;
    const auto next = std::next(line);
    if (!is_above || (next != lines.lines.end() && below(*next) == row)) return false;
  }
  return true;
}

// Whether rows of a table have no entry in one of its columns. Lists that stand side by side have
// blank lines at most between some groups.
bool HasEmptyCells(const TextColumn& table, const TextColumn& column) {
  if (column.CountRowsWith(table) < column.size()) return false;
  ptrdiff_t gaps = 0;
  for (ptrdiff_t i = 1; i < column.size(); ++i) {
    const TextCell &above = column.lines[i - 1], &below = column.lines[i];
    gaps += std::ranges::any_of(table.lines, [&](const TextCell& line) {
      return line.box.top > above.box.bottom && line.box.bottom < below.box.top;
    });
  }
  return gaps > 1 && 5 * gaps >= column.size();
}

// Rows of words, as in a list of words in two languages: all of them are whole. Those of two poems
// may be, too.
bool AreWholeRows(const TextColumn& left, const TextColumn& right) {
  return left.size() == right.size() && left.CountRowsWith(right) == left.size() &&
         (left.holds_entries || right.holds_entries);
}

// Whether these are dates or other figures, each level with a line of the text. Headings among them
// have nothing beside them, but that of a table's column, which stands above all. Dates with names
// of months stand beside entries, which are no prose: these end early, or are set wider than prose
// and have a date each.
bool AreDatesOf(const TextColumn& dates, const TextColumn& text) {
  constexpr ptrdiff_t kFewestDates = 4;
  constexpr double kLongestDate = 5, kWidestProse = 1.8;  // in letter sizes
  const bool are_entries =
      2 * text.CountLinesOfProse() <= text.size() ||
      (dates.size() == text.size() && dates.length < kLongestDate && text.pitch > kWidestProse);
  ptrdiff_t level = 0;
  bool is_first = true;  // of those beside the text
  for (const TextCell& date : dates.lines) {
    const auto is_beside = [&date](const TextCell& line) {
      return line.box.top < date.box.bottom && line.box.bottom > date.box.top;
    };
    const auto is_level = [&date](const TextCell& line) {
      return 8 * std::abs(line.BaselineAt(date.box.MiddleX()) - date.baseline) <= date.size;
    };
    if (std::ranges::none_of(text.lines, is_beside)) continue;
    const bool is_heading = std::exchange(is_first, false) && !date.is_figure;
    const bool has_sign = date.holds_number && date.words == 2;  // or a unit
    const bool may_be_date = date.is_figure || date.is_date || has_sign || are_entries;
    if (std::ranges::none_of(text.lines, is_level) || !(may_be_date || is_heading)) return false;
    level += may_be_date;
  }
  return level >= kFewestDates;
}

// Whether each line of the text says something of the entry beside it. Prose would fill its lines.
bool HasRemarks(const TextColumn& entries, const TextColumn& text) {
  constexpr ptrdiff_t kFewestRows = 5;  // fewer may agree by chance
  return text.size() >= kFewestRows && !text.runs_on && AreWholeRows(entries, text);
}

// Whether lines begin, end or have their middles at a place or two, as those of a column do: some
// may be indented. What goes on behind a blank stands anywhere.
bool IsAligned(const TextColumn& column) {
  constexpr ptrdiff_t kFewestLines = 3;  // fewer may be ragged by chance
  if (column.size() < kFewestLines) return true;
  const auto agree = [&column](auto place) {
    EngineVector<int32_t> places;
    for (const TextCell& line : column.lines) places.push_back(place(line));
    std::ranges::sort(places);
    ptrdiff_t aligned = 0;
    for (auto first = places.begin(); first != places.end();) {
      const auto end = std::upper_bound(first, places.end(), *first + column.letter_size / 2);
      if (end - first >= kFewestLines) aligned += end - first;
      first = end;
    }
    return AreMost(aligned, column.size());
  };
  return agree([](const TextCell& line) { return line.box.left; }) ||
         agree([](const TextCell& line) { return line.box.right; }) ||
         agree([](const TextCell& line) { return line.box.MiddleX(); });
}

// Whether each of these is in bold, thicker than what stands beside it, as labels are, or the
// actors beside their parts. A list goes on in the same type, but light and focus may make one side
// of it a little thicker, as may the letters of a name.
bool AreInBoldBeside(const TextColumn& column, const TextColumn& other) {
  const auto is_bold = [&](const TextCell& line) {
    return std::ranges::any_of(other.lines, [&](const TextCell& beside) {
      return AreLevel(line, beside) &&
             4 * line.stroke * other.letter_size > 5 * beside.stroke * column.letter_size;
    });
  };
  return AreMost(std::ranges::count_if(column.lines, is_bold),
                 std::max(column.size(), other.size()));
}

// Whether one column has numbers in its lines and the other hardly any, as opening times beside the
// days have. A list goes on with entries of one kind.
bool HasNumbersAlone(const TextColumn& a, const TextColumn& b) {
  const auto count = [](const TextColumn& column) {
    return std::ranges::count_if(column.lines, &TextCell::holds_number);
  };
  const auto [least, most] = std::minmax({count(a), count(b)});
  const auto [shorter, longer] = std::minmax({a.size(), b.size()});
  return 4 * least <= shorter && 3 * most >= 2 * longer && ShareRows(a, b);
}

// An address beside what an invoice tells of itself, names and numbers: these stand far closer to
// each other than to the address. The first column of a table has figures or entries beside it.
// Figures of old style look like words, but two columns of them both end at their right edges, with
// white between them.
bool IsBesideData(const EngineVector<TextColumn>& columns, size_t middle) {
  constexpr ptrdiff_t kMostLines = 6;
  constexpr int32_t kWidestPadding = 2;  // between names and numbers, in letter sizes
  if (columns.size() != 3) return false;
  const auto gap_before = [&columns](size_t column) {
    return columns[column].box.left - columns[column - 1].box.right;
  };
  const auto& [text, names, values] = middle == 1 ? std::tie(columns[0], columns[1], columns[2])
                                                  : std::tie(columns[2], columns[0], columns[1]);
  const bool has_leaders = std::ranges::any_of(text.lines, &TextCell::holds_leader);
  const bool are_amounts = names.is_flush_right && values.is_flush_right &&
                           gap_before(3 - middle) > kWidestPadding * names.letter_size;
  return gap_before(middle) > 3 * gap_before(3 - middle) && text.size() <= kMostLines &&
         !has_leaders && !are_amounts && std::ssize(text.cells) == text.size() &&
         !text.holds_figures && !text.is_flush_right && !names.holds_figures &&
         2 * names.size() >= values.size() &&
         3 * std::ranges::count_if(values.lines, &TextCell::holds_number) >= values.size();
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

// The short items of a newspaper are a few lines of prose, most below a heading of their own. So
// few lines agree with those beside them by chance. The panels of a leaflet hold anything but
// figures below their headings.
struct Item {
  explicit Item(const TextCells& cells) : column(cells) {
    constexpr ptrdiff_t kFewestLines = 2, kFewestWords = 3;  // in a line
    constexpr double kWidestPitch = 1.8;                     // the rows of a log are further apart
    has_heading = IsHeading(column.lines.front());
    TextCells others = cells;
    std::erase_if(others, [this](const TextCell& cell) { return IsHeading(cell); });
    if (others.empty()) return;
    const TextColumn text(std::move(others));
    has_further_headings = std::ranges::any_of(column.lines, [&](const TextCell& line) {
      return IsHeading(line) && line.box.top > text.lines.front().box.bottom;
    });
    ptrdiff_t words = 0;
    for (const TextCell& line : text.lines) words += line.words;
    is_of_words =
        text.size() >= kFewestLines && !text.holds_figures && words >= kFewestWords * text.size();
    figures = std::ranges::count_if(text.cells, &TextCell::is_figure);
    // A heading may be as small as the text.
    const ptrdiff_t of_prose = text.CountLinesOfProse();
    is_prose = is_of_words && text.pitch <= kWidestPitch && of_prose >= kFewestLines &&
               (AreMost(of_prose, text.size()) || of_prose + 1 == text.size());
  }

  bool IsHeading(const TextCell& cell) const {
    return dorvane::IsHeading(cell, column.letter_size);
  }

  // Whether an entry has nothing beside it: further lines of one follow more closely than the next.
  bool HasMoreThan(const Item& other) const {
    EngineVector<int32_t> distances = {0};  // between lines of text
    for (ptrdiff_t i = 1; i < column.size(); ++i) {
      const TextCell &above = column.lines[i - 1], &line = column.lines[i];
      const bool is_text = !IsHeading(above) && !IsHeading(line);
      distances.push_back(is_text ? line.baseline - above.baseline : 0);
    }
    const int32_t widest = std::ranges::max(distances);
    for (ptrdiff_t i = 1; i < column.size(); ++i) {
      const bool is_entry = distances[i] > 0 && 5 * distances[i] >= 4 * widest;
      if (is_entry && !other.column.HasRowWith(column.lines[i])) return true;
    }
    return false;
  }

  TextColumn column;
  ptrdiff_t figures = 0;
  bool has_heading, has_further_headings = false, is_of_words = false, is_prose = false;
};

// Whether items below headings are panels. The rows of a table have a cell of each, and no headings
// among them.
bool ArePanels(const Item& a, const Item& b) {
  const auto are_words = [](const Item& item) {
    return item.is_of_words && 4 * item.figures < std::ssize(item.column.cells);
  };
  return are_words(a) && are_words(b) &&
         ((a.has_further_headings && b.has_further_headings) || a.HasMoreThan(b) ||
          b.HasMoreThan(a));
}

// Whether such items stand on both sides of a gutter. One of them may be a list below its heading,
// where the gutter is one of the page.
bool AreItems(const TextCells& left, const TextCells& right, bool is_in_grid) {
  if (left.empty() || right.empty()) return false;
  const TextCells last = PartsBetweenGutters(left).back();
  const TextCells next = PartsBetweenGutters(right).front();
  if (RulingBetween(TextColumn(last), TextColumn(next)) == Ruling::kGrid) return false;
  const Item a(last), b(next);
  const bool have_headings = a.has_heading && b.has_heading;
  if (a.is_prose && b.is_prose) return is_in_grid || have_headings;
  return have_headings && (ArePanels(a, b) || (is_in_grid && (a.is_prose || b.is_prose)));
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

// Two columns alone may be notes and what these belong to. Nothing, if they may be anything else.
std::optional<ColumnVerdict> JudgeNotes(const TextColumn& a, const TextColumn& b) {
  const RowBond bond = RowBondOf(a, b);
  if (bond == RowBond::kEachLine) return Table("rows that keep step");
  if (bond != RowBond::kNone) {
    NotedEntries entries = FindNotedEntries(a, b);
    if (!entries.starts.empty()) {
      if (entries.are_rows) return Table("notes beside their entries");
      return ColumnVerdict{true, "notes beside their entries", std::move(entries.starts)};
    }
  }
  if (bond == RowBond::kSure) return Table("rows that keep step");
  TextCells lines = FindNotedLines(a, b);
  if (lines.empty()) return std::nullopt;
  return ColumnVerdict{true, "notes beside their paragraphs", std::move(lines)};
}

// The rows that follow each other with text on both sides, where they are most.
TextCells LongestRows(const TextCells& left, const TextCells& right, int32_t middle) {
  TextCells cells = left;
  cells.insert(cells.end(), right.begin(), right.end());
  const EngineVector<TextCells> rows = PlanRows(std::move(cells));
  const auto has_both = [middle](const TextCells& row) {
    return row.front().box.MiddleX() < middle && row.back().box.MiddleX() > middle;
  };
  std::span<const TextCells> longest;
  for (auto first = rows.begin(); first != rows.end();) {
    const auto end = std::find_if_not(first, rows.end(), has_both);
    if (end - first > std::ssize(longest)) longest = std::span(first, end);
    first = end == rows.end() ? end : std::next(end);
  }
  return CellsOf(longest);
}

// Whether the names and amounts of a bill stand among other lines: its letterhead above them has
// lines of its own on both sides, and its totals stand on one.
bool HoldFiguresOfRows(const TextCells& left, const TextCells& right) {
  constexpr ptrdiff_t kFewestRows = 4;  // fewer may agree by chance
  const int32_t middle = (BoundsOf(left).right + BoundsOf(right).left) / 2;
  TextCells names = LongestRows(left, right, middle);
  const auto behind = std::ranges::partition(
      names, [middle](const TextCell& cell) { return cell.box.MiddleX() < middle; });
  const TextCells entries(behind.begin(), behind.end());
  names.erase(behind.begin(), behind.end());
  if (std::ssize(names) < kFewestRows) return false;
  const TextColumn column(std::move(names)), figures(PartsBetweenGutters(entries).back());
  const bool are_names = column.size() >= kFewestRows && !column.holds_figures &&
                         std::ssize(column.cells) == column.size();
  return are_names && AreFiguresOf(column, figures);
}

}  // namespace

// How the columns on both sides of a gutter are read. Only pairs that are alike ask, but then many.
class OrderOfColumns {
 public:
  explicit OrderOfColumns(const EngineVector<TextColumn>& columns) : columns_(columns) {}

  ReadingOrder Find() {
    if (!order_) order_ = OrderOfShortLines(columns_);
    return *order_;
  }

 private:
  const EngineVector<TextColumn>& columns_;
  std::optional<ReadingOrder> order_;
};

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

// Heads beside running text stand at the beginnings of its paragraphs. `table` is `a` with the
// columns that belong to it, and `other_table` is `b` with its own: where one has an empty cell,
// another of them has the row.
ColumnVerdict ColumnJudge::Compare(const TextColumn& table, const TextColumn& a,
                                   const TextColumn& b, const TextColumn& other_table,
                                   OrderOfColumns& order_of_columns, bool is_of_lists) const {
  switch (RulingBetween(a, b)) {
    case Ruling::kBoxes:
      return Columns("boxes");
    case Ruling::kGrid:
      return Table("the rules of a table");
    case Ruling::kNone:
      break;
  }
  const bool is_first = table.box.left == a.box.left;
  if (is_first && AreNumbersBefore(a, b)) return Table("numbers before their rows");
  if (table.size() == 1 && BeginsEntry(table.lines[0], b)) {
    return Table("the beginning of an entry");
  }
  if (HoldsItems(a) && HoldsItems(b)) return Columns("items");
  const bool are_apart =
      RowBondOf(a, b) == RowBond::kNone && RowBondOf(table, other_table) == RowBond::kNone;
  if ((!are_apart || KeepStep(a, b)) && AreFiguresOf(a, b)) return Table("figures of the rows");
  if (are_apart || (!ShareRows(a, b) && !ShareRows(table, b) && !ShareRows(table, other_table))) {
    return AreOfRows(a, b) || AreOfRows(b, a) ? Table("entries beside several lines")
                                              : Columns(kUneven);
  }
  if (a.size() == 1 && b.size() == 1) return Table("a single row");
  const bool is_prose_behind = b.is_running && b.runs_on;  // as beside the charges of a bill
  if ((a.is_flush_right && !is_prose_behind) || b.is_flush_right) return Table("flush right");
  if (a.is_running && b.is_running) return Columns("running text");
  if (a.holds_labels) return Table("labels");
  if (is_of_lists) return Table("entries of a list");
  if (!IsAligned(b)) return Table("lines that go on");
  if (a.is_running || b.is_running) {
    const TextColumn& text = a.is_running ? a : b;
    const TextColumn& heads = a.is_running ? b : a;
    if (AreDatesOf(heads, text)) return Table("dates beside their entries");
    const bool are_heads =
        heads.CountRowsWith(text) == heads.size() &&
        (4 * heads.pitch > 5 * text.pitch || IsLoose(heads) ||
         (heads.holds_figures && heads.size() == text.size()) || HasRemarks(heads, text));
    return are_heads ? Table("heads beside their text") : Columns(kBesideList);
  }
  if (HasEmptyCells(table, b)) return Table("rows with empty cells");
  if (a.holds_figures || b.holds_figures) return Table("figures");
  // The first column of a table has all its rows. What stands beside a label may have more lines.
  const ptrdiff_t most_below = b.length > a.length ? 2 : 0;
  const bool may_be_rows = std::ranges::count_if(b.lines, [&a](const TextCell& line) {
                             return line.box.top > a.box.bottom;
                           }) <= most_below;
  const auto [shorter_lines, longer_lines] = std::minmax(a.length, b.length);
  if (may_be_rows && longer_lines > 1.6 * shorter_lines) return Table("entries of other lengths");
  if (IsLoose(a)) return Table("loose rows");
  if (AreInBoldBeside(a, b) || AreInBoldBeside(b, a)) return Table("one side in bold");
  if (HasNumbersAlone(a, b)) return Table("numbers beside words");
  const ReadingOrder order = order_of_columns.Find();
  const bool are_rows = (order == ReadingOrder::kAcross && !a.runs_on && !b.runs_on) ||
                        (order == ReadingOrder::kByRows && AreWholeRows(a, b));
  return are_rows ? Table("whole rows") : Columns(kAlike);
}

bool ColumnJudge::IsTableBesideItself(const TextCells& left, const TextCells& right) {
  EngineVector<TextColumn> columns = ColumnsIn(left);
  const size_t middle = columns.size();
  std::ranges::move(ColumnsIn(right), std::back_inserter(columns));
  // A single row may have cells of two lines, beside others that stand halfway between these.
  constexpr ptrdiff_t kFewestRows = 3;
  const auto has_rows = [](const TextColumn& column) { return column.size() >= kFewestRows; };
  return std::ranges::any_of(columns, has_rows) && Repeats(columns, middle);
}

ColumnVerdict ColumnJudge::Judge(const TextCells& left, const TextCells& right,
                                 const GutterPlace& place) const {
  const TextColumn table(left), other_side(right);
  if (AreInTurn(table, other_side, letter_size_)) return Table("one below the other");
  if (AreInRuledRows(table, other_side)) return Table("rules between the rows");
  EngineVector<TextColumn> columns = ColumnsIn(left);
  const size_t middle = columns.size();
  std::ranges::move(ColumnsIn(right), std::back_inserter(columns));
  if (Repeats(columns, middle)) return Columns("a table beside itself");
  // Slips are too narrow for columns but those of prose. What stands beside a gutter through the
  // page, as an index or a panel does, is of a small book or sheet: a slip begins and ends with
  // lines of its own.
  if (is_slip_ && !place.is_through && !(table.runs_on && other_side.runs_on)) {
    return Table("the slip of a till");
  }
  const ColumnVerdict verdict = JudgeLines(table, other_side, columns, middle, place);
  const bool may_be_rows = verdict.reason == kUneven || verdict.reason == kBesideList;
  if (may_be_rows && HoldFiguresOfRows(left, right)) {
    return Table("rows among other lines");
  }
  const bool are_items = !verdict.are_columns && AreItems(left, right, place.is_in_grid);
  return are_items ? Columns("short items") : verdict;
}

// The columns from the middle on are those at the right.
ColumnVerdict ColumnJudge::JudgeLines(const TextColumn& table, const TextColumn& other_side,
                                      const EngineVector<TextColumn>& columns, size_t middle,
                                      const GutterPlace& place) const {
  // The lines of an address are set closely.
  const TextColumn& outer = middle == 1 ? columns.front() : columns.back();
  if (!IsLoose(outer) && IsBesideData(columns, middle)) {
    return Columns("an address beside names and numbers");
  }
  if (columns.size() == 2 && middle == 1) {
    if (std::optional<ColumnVerdict> notes = JudgeNotes(columns[0], columns[1])) return *notes;
  }
  // Specks and page numbers may stand between the texts.
  const auto is_whole = [&columns](const TextColumn& column) { return !IsSparse(column, columns); };
  const auto begin = columns.begin(), gutter = begin + static_cast<ptrdiff_t>(middle);
  // Where a cell is empty, others of its row tell.
  const bool are_cells = std::any_of(begin, gutter, [&](const TextColumn& left) {
    return is_whole(left) && std::any_of(gutter, columns.end(), [&](const TextColumn& right) {
             return is_whole(right) && RowBondOf(left, right) == RowBond::kEachLine;
           });
  });
  if (are_cells) return Table("rows that keep step");
  if (AreHeadingsOf(table, other_side)) return Table("headings above their rows");
  const auto nearest = std::find_if(std::reverse_iterator(gutter), columns.rend(), is_whole);
  const auto next_whole = std::find_if(gutter, columns.end(), is_whole);
  if (nearest == columns.rend() || next_whole == columns.end()) {
    const bool are_rows = ShareRows(table, other_side);
    return are_rows ? Table("rows with empty cells") : Columns(kUneven);
  }
  const TextColumn &a = *nearest, &b = *next_whole;
  if (RowBondOf(a, b) == RowBond::kSure) return Table("rows that keep step");
  OrderOfColumns order(columns);
  const ColumnVerdict verdict = Compare(table, a, b, other_side, order, place.is_of_lists);
  if (verdict.reason != kAlike) return verdict;
  // Names of a list may go on beside the midst of a text, but hardly numbers.
  const ptrdiff_t numbers = std::ranges::count_if(b.lines, &TextCell::holds_number);
  if (place.is_in_midst && AreMost(numbers, b.size()) && b.length < a.length) {
    return Table("numbers beside the midst of a list");
  }
  // Among columns that are alike, one pair that belongs to a table tells about all.
  for (auto next = std::find_if(begin, columns.end(), is_whole); next != columns.end();) {
    const TextColumn& column = *next;
    next = std::find_if(std::next(next), columns.end(), is_whole);
    if (next == columns.end()) break;
    const ColumnVerdict other = Compare(column, column, *next, *next, order, place.is_of_lists);
    if (!other.are_columns) return other;
  }
  return verdict;
}

}  // namespace dorvane
