#include "engine/prep/text_columns.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/facing_pages.h"
#include "engine/prep/sorted_list.h"
#include "engine/prep/text_panels.h"
#include "engine/prep/text_sections.h"
#include "engine/runtime/median.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using ZoneSet = EngineVector<int>;

bool AreMost(ptrdiff_t count, ptrdiff_t all) {
  return 4 * count >= 3 * all;
}

void AddZones(const TextColumn& column, ZoneSet& zones) {
  for (const TextCell& cell : column.cells) {
    if (std::ranges::find(zones, cell.zone) == zones.end()) zones.push_back(cell.zone);
  }
}

template <class Parts>
Rect BoundsOf(const Parts& parts) {
  Rect bounds;
  for (const auto& part : parts) BoxUnion(bounds, part.box);
  return bounds;
}

// Whether the column ends there, a line or two below the others: as the longer of two lists does.
bool EndsBelow(const TextCells& column, int32_t others) {
  constexpr int kMostLines = 2;
  constexpr double kNextLine = 1.7;  // letter sizes
  int lines = 0;
  int32_t bottom = others;
  bool goes_on = true;
  VisitTextRows(column, [&](const TextCells& row) {
    const Rect line = BoundsOf(row);
    if (line.top > others) {
      ++lines;
      goes_on &= line.bottom - bottom <= kNextLine * row.front().size;
    }
    bottom = line.bottom;
  });
  return goes_on && lines <= kMostLines;
}

// Without the end of a column beside which nothing stands any more.
EngineVector<TextColumn> ColumnsOf(const TextCells& section) {
  EngineVector<TextCells> parts = PartsBetweenGutters(section);
  EngineVector<int32_t> bottoms;
  for (const TextCells& part : parts) {
    bottoms.push_back(std::ranges::max(part, {}, [](const TextCell& cell) {
                        return cell.box.bottom;
                      }).box.bottom);
  }
  EngineVector<TextColumn> columns;
  for (size_t i = 0; i < parts.size(); ++i) {
    int32_t others = 0;
    for (size_t j = 0; j < parts.size(); ++j) {
      if (j != i) others = std::max(others, bottoms[j]);
    }
    if (!EndsBelow(parts[i], others)) {
      std::erase_if(parts[i], [others](const TextCell& cell) { return cell.box.top > others; });
    }
    if (!parts[i].empty()) columns.emplace_back(std::move(parts[i]));
  }
  return columns;
}

// A few lines of a justified column may have wide gaps one below the other.
bool AreLinesOf(const TextColumn& column, const TextCells& cells) {
  constexpr int kFewLines = 4, kWidestIndent = 3;
  int lines = 0;
  bool are_full = true;
  VisitTextRows(cells, [&](const TextCells& row) {
    const Rect line = BoundsOf(row);
    are_full &= FindGutters(row).empty() ||
                (line.left - column.box.left < kWidestIndent * column.letter_size &&
                 column.box.right - line.right < column.letter_size);
    ++lines;
  });
  return are_full && lines <= kFewLines && lines < column.size();
}

// Where the first lines of justified columns have more gaps than the gutters, they look like
// sections of their own.
bool AreFirstLinesOf(const TextCells& section, const TextCells& lines) {
  const int32_t gap = BoundsOf(section).top - BoundsOf(lines).bottom;
  if (gap > LetterSize(lines)) return false;
  size_t found = 0;
  for (const TextColumn& column : ColumnsOf(section)) {
    TextCells inside;
    std::ranges::copy_if(lines, std::back_inserter(inside), [&column](const TextCell& cell) {
      return cell.box.right >= column.box.left && cell.box.left <= column.box.right;
    });
    if (!AreLinesOf(column, inside)) return false;
    found += inside.size();
  }
  return found == lines.size();
}

// Rows of text that stand beside other text.
EngineVector<TextCells> FindSections(const TextCells& cells) {
  EngineVector<TextCells> sections;
  TextSection section;
  const auto end_section = [&] {
    if (!section.IsEmpty()) sections.push_back(section.cells());
    section = TextSection();
  };
  VisitTextRows(cells, [&](const TextCells& row) {
    if (!section.GoesOnWith(row)) end_section();
    if (!section.IsEmpty() || !FindGutters(row).empty()) section.Add(row);
  });
  end_section();
  for (size_t i = sections.size(); i-- > 1;) {
    if (!AreFirstLinesOf(sections[i], sections[i - 1])) continue;
    sections[i - 1].insert(sections[i - 1].end(), sections[i].begin(), sections[i].end());
    sections.erase(sections.begin() + static_cast<ptrdiff_t>(i));
  }
  return sections;
}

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

// A long table may go on beside itself, as a list of names and numbers does. Then its columns
// repeat. At the end of the page a few may be missing, or have become one. Answers how many there
// are before that.
size_t PeriodOf(std::span<const TextColumn> table) {
  const auto are_alike = [](const TextColumn& a, const TextColumn& b) {
    return a.holds_figures == b.holds_figures && a.length < 1.5 * b.length &&
           b.length < 1.5 * a.length;
  };
  for (size_t period = 2; 2 * period <= table.size(); ++period) {
    const size_t whole = table.size() / period * period;
    const auto first = table.first(period), rest = table.subspan(period, whole - period);
    if (first.front().holds_figures != first.back().holds_figures &&
        std::ranges::equal(rest, table.first(rest.size()), are_alike) &&
        (whole == table.size() || RepeatAtOneDistance(table, period))) {
      return period;
    }
  }
  return table.size();
}

// A column in which few rows have an entry tells nothing about its kind.
bool IsSparse(const TextColumn& column, const EngineVector<TextColumn>& columns) {
  return 3 * column.size() < std::ranges::max(columns, {}, &TextColumn::size).size();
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
  return AreMost(std::ranges::count_if(lefts, is_usual), count);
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

// How short lines side by side are read. Where their places don't tell, the rows may.
enum class ReadingOrder { kAcross, kDown, kByRows };

ReadingOrder OrderOfShortLines(const EngineVector<TextColumn>& columns) {
  constexpr ptrdiff_t kFewestCells = 14;  // addresses beside each other have less
  if (AreOneList(columns)) return ReadingOrder::kDown;
  if (!AreEvenlySpaced(columns) || AreCellsApart(columns)) return ReadingOrder::kAcross;
  const ptrdiff_t rows = std::ranges::min(columns, {}, &TextColumn::size).size();
  const bool may_be_table = EndTogether(columns) && std::ssize(columns) * rows >= kFewestCells;
  return may_be_table ? ReadingOrder::kByRows : ReadingOrder::kDown;
}

// Rows of words, as in a list of words in two languages: all of them are whole. Those of two poems
// may be, too.
bool AreWholeRows(const TextColumn& left, const TextColumn& right) {
  return left.size() == right.size() && left.CountRowsWith(right) == left.size() &&
         (left.holds_entries || right.holds_entries);
}

// Whether each line of the text says something of the entry beside it. Prose would fill its lines.
bool HasRemarks(const TextColumn& entries, const TextColumn& text) {
  constexpr ptrdiff_t kFewestRows = 5;  // fewer may agree by chance
  return text.size() >= kFewestRows && !text.runs_on && AreWholeRows(entries, text);
}

struct ZoneCut {
  int zone;
  RectList boxes;  // to be taken out of it
};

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
    const bool has_three_rows =
        2 * (BottomOf(rule) - TopOf(rule)) > 5 * (rules.below - rules.above);
    if (!has_three_rows) return false;
    ++count;
  }
  return count >= kFewestRules;
}

enum class Ruling { kNone, kBoxes, kGrid };

// Which kind of rule stands between two columns of a few lines. Those in the boxes of a form are
// read box by box, those of a table row by row.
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

bool AreInBoxes(const TextColumn& left, const TextColumn& right) {
  return RulingBetween(left, right) == Ruling::kBoxes;
}

enum class Neighbours { kTable, kColumns, kAlike };

// Whether heads stand where the text beside them begins anew, below lines that end early.
bool BeginEntries(const TextColumn& heads, const TextColumn& text) {
  ptrdiff_t with_head = 0, anew = 0, both = 0;
  for (ptrdiff_t i = 1; i < text.size(); ++i) {
    const bool has_head = heads.HasRowWith(text.lines[i]), begins = !text.IsFull(i - 1);
    with_head += has_head;
    anew += begins;
    both += has_head && begins;
  }
  return both > 1 && AreMost(both, with_head) && AreMost(both, anew);
}

class PageColumns {
 public:
  PageColumns() : cells_(FindTextCells()) {
    MeasurePitch();
    const EngineVector<Gutter> gutters = FindPanelGutters(cells_);
    has_panels_ = !gutters.empty();
    if (has_panels_) {
      AnalyseLists(PartsBetween(gutters, cells_));
    } else {
      AnalysePanels(cells_);
    }
  }

  TextBeside beside() const { return beside_; }
  const EngineVector<ZoneSet>& tables() const { return tables_; }
  const EngineVector<ZoneSet>& columns() const { return columns_; }
  const EngineVector<ZoneCut>& cuts() const { return cuts_; }

 private:
  // How close the lines of running text are set on this page.
  void MeasurePitch() {
    constexpr double kUsualPitch = 1.5, kClosest = 1.25;
    constexpr int32_t kWordsInLine = 6;
    EngineVector<double> pitches;
    for (auto cell = cells_.begin(); cell != cells_.end(); ++cell) {
      const auto next = std::next(cell);
      if (next == cells_.end()) break;
      if (next->zone == cell->zone && next->box.top > cell->box.top + cell->size / 2 &&
          cell->words >= kWordsInLine) {
        pitches.push_back(static_cast<double>(next->box.bottom - cell->box.bottom) / cell->size);
      }
    }
    text_pitch_ = pitches.empty() ? kUsualPitch : std::max(Median(pitches), kClosest);
  }

  void AnalyseLists(const EngineVector<TextCells>& panels) {
    beside_.columns = true;
    for (size_t i = 0; i < panels.size(); ++i) {
      if (i > 0) CutZones(TextColumn(panels[i - 1]), TextColumn(panels[i]), BoundsOf(cells_));
      Analyse(panels[i], nullptr);
    }
  }

  // Each by itself, and so is what stands above and below them.
  void AnalysePanels(const TextCells& cells) {
    const std::optional<TextPanels> panels = FindTextPanels(cells);
    if (!panels) {
      Analyse(cells, nullptr);
      return;
    }
    beside_.columns = true;
    const TextColumn left(panels->left), right(panels->right);
    Rect rows = left.box;
    BoxUnion(rows, right.box);
    CutZones(left, right, rows);
    for (const TextCells* part : {&panels->above, &panels->left, &panels->right, &panels->below}) {
      AnalysePanels(*part);
    }
  }

  // False when no text stands beside other text. The cells may be those of a column.
  bool Analyse(const TextCells& cells, const TextColumn* column) {
    bool has_sections = false;
    for (const TextCells& section : FindSections(cells)) {
      if (column != nullptr && AreLinesOf(*column, section)) continue;
      has_sections |= Judge(ColumnsOf(section));
    }
    return has_sections;
  }

  bool IsLoose(const TextColumn& column) const { return column.pitch > 1.2 * text_pitch_; }

  // In large type, between two columns. Labels in brackets are as high.
  static bool IsQuotationBeside(const TextColumn& quotation, const TextColumn& text) {
    constexpr double kLongestLabel = 3;
    return quotation.length > kLongestLabel && 5 * quotation.letter_size > 7 * text.letter_size &&
           quotation.size() < text.size();
  }

  static bool ShareRows(const TextColumn& a, const TextColumn& b) {
    const auto& [shorter, longer] = a.size() <= b.size() ? std::tie(a, b) : std::tie(b, a);
    return AreMost(shorter.CountRowsWith(longer), shorter.size());
  }

  // What two neighbours are to each other. The lines of a row have to agree, but those of columns
  // often do, too. Heads beside running text stand at the beginnings of its paragraphs. Of two
  // columns of short lines, those of a list that goes on are alike. `table` is `a` with the columns
  // that belong to it: where `a` has an empty cell, another of them has the row.
  Neighbours Compare(const TextColumn& table, const TextColumn& a, const TextColumn& b,
                     ReadingOrder order) const {
    const Ruling ruling = RulingBetween(a, b);
    if (ruling != Ruling::kNone) {
      return ruling == Ruling::kGrid ? Neighbours::kTable : Neighbours::kColumns;
    }
    if (!ShareRows(a, b) && !ShareRows(table, b)) return Neighbours::kColumns;
    if (a.size() == 1 && b.size() == 1) return Neighbours::kTable;
    if (IsQuotationBeside(a, b) || IsQuotationBeside(b, a)) return Neighbours::kColumns;
    if (a.is_flush_right || b.is_flush_right) return Neighbours::kTable;
    if (a.is_running && b.is_running) return Neighbours::kColumns;
    if (has_panels_) return Neighbours::kTable;
    if (a.is_running || b.is_running) {
      const TextColumn& text = a.is_running ? a : b;
      const TextColumn& heads = a.is_running ? b : a;
      constexpr double kLongHead = 10;
      const bool are_heads =
          heads.CountRowsWith(text) == heads.size() &&
          (4 * heads.pitch > 5 * text.pitch || IsLoose(heads) ||
           (heads.length < kLongHead && BeginEntries(heads, text)) || HasRemarks(heads, text));
      return are_heads ? Neighbours::kTable : Neighbours::kColumns;
    }
    const auto [shorter_lines, longer_lines] = std::minmax(a.length, b.length);
    // The first column of a table has all its rows.
    const bool may_be_rows = b.lines.back().box.top <= a.box.bottom;
    const bool differ_in_length = may_be_rows && longer_lines > 1.6 * shorter_lines;
    const bool differ = a.holds_labels || a.holds_figures || b.holds_figures || differ_in_length ||
                        IsLoose(a) ||
                        (order == ReadingOrder::kAcross && !a.runs_on && !b.runs_on) ||
                        (order == ReadingOrder::kByRows && AreWholeRows(a, b));
    return differ ? Neighbours::kTable : Neighbours::kAlike;
  }

  static bool IsAmongRowsOf(const TextColumn& table, const TextColumn& column) {
    return !IsQuotationBeside(column, table) && column.CountRowsWith(table) == column.size();
  }

  bool Judge(const EngineVector<TextColumn>& columns) {
    if (columns.size() < 2) return false;
    const ReadingOrder order = OrderOfShortLines(columns);
    const auto is_sparse = [&columns](const TextColumn& column) {
      return IsSparse(column, columns);
    };
    const Rect section = BoundsOf(columns);
    // One pair that belongs to a table tells about those that are alike.
    bool has_table = false;
    for (size_t i = 1; i < columns.size(); ++i) {
      has_table |= !is_sparse(columns[i - 1]) && !is_sparse(columns[i]) &&
                   Compare(columns[i - 1], columns[i - 1], columns[i], order) == Neighbours::kTable;
    }
    const auto are_one = [&](const TextColumn& table, const TextColumn& a, const TextColumn& b) {
      const Neighbours neighbours = Compare(table, a, b, order);
      return neighbours == Neighbours::kTable || (neighbours == Neighbours::kAlike && has_table);
    };
    TextCells group;  // columns that belong together
    const TextColumn* last = nullptr;
    auto first = columns.begin();
    for (auto column = columns.begin(); column != columns.end(); ++column) {
      if (last != nullptr) {
        const TextColumn table(group);
        const bool is_one =
            is_sparse(*column) ? IsAmongRowsOf(table, *column) : are_one(table, *last, *column);
        if (!is_one) {
          if (last->size() > 1 && column->size() > 1 && !last->holds_figures &&
              !column->holds_figures) {
            beside_.columns = true;
            beside_.boxes |= AreInBoxes(*last, *column);
            CutZones(table, *column, section);
          }
          EndGroup(std::span(first, column));
          group.clear();
          first = column;
        }
      }
      group.insert(group.end(), column->cells.begin(), column->cells.end());
      if (last == nullptr || !is_sparse(*column)) last = &*column;
    }
    EndGroup(std::span(first, columns.end()));
    return true;
  }

  // Whether lines in larger type stand within a column.
  static bool HoldsQuotation(const TextColumn& column) {
    const auto [smallest, largest] = std::ranges::minmax(column.lines, {}, &TextCell::size);
    return 5 * largest.size > 7 * smallest.size;
  }

  // A line by itself, close below a picture. The text that begins there goes on below.
  bool IsCaption(int zone, const TextColumn& column) const {
    if (std::ranges::count(cells_, zone, &TextCell::zone) != 1) return false;
    const auto found = std::ranges::find(column.lines, zone, &TextCell::zone);
    if (found == column.lines.end()) return false;
    const TextCell& line = *found;
    if (const auto next = std::next(found); next != column.lines.end()) {
      const double pitch = 1.0 * (next->box.bottom - line.box.bottom) / column.letter_size;
      if (pitch <= 1.2 * column.pitch && 10 * line.size > 9 * next->size) return false;
    }
    for (const int picture : ZoneWalk(ZoneClass::kPicture)) {
      const Rect box = ZoneGetBox(picture);
      if (box.left <= line.box.right && box.right >= line.box.left && box.top < line.box.top &&
          line.box.top - box.bottom <= 2 * line.size) {
        return true;
      }
    }
    return false;
  }

  void EndGroup(std::span<const TextColumn> group) {
    const size_t period = PeriodOf(group);
    if (period < group.size()) {
      beside_.columns = true;
      const Rect rows = BoundsOf(group);
      for (size_t i = 0; i < group.size(); i += period) {
        if (i > 0) CutZones(group[i - 1], group[i], rows);
        EndGroup(group.subspan(i, std::min(period, group.size() - i)));
      }
      return;
    }
    ZoneSet zones;
    for (const TextColumn& column : group) AddZones(column, zones);
    if (group.size() > 1) {
      AddTable(group, std::move(zones));
    } else if (group[0].size() > 1 && !Analyse(group[0].cells, &group[0]) &&
               !HoldsQuotation(group[0])) {
      std::erase_if(zones, [this, group](int zone) { return IsCaption(zone, group[0]); });
      columns_.push_back(std::move(zones));
    }
  }

  // Where zones have text in two columns of a section that reaches over `rows`.
  void CutZones(const TextColumn& left, const TextColumn& right, const Rect& rows) {
    constexpr ptrdiff_t kFewestLines = 3;
    if (std::min(left.size(), right.size()) < kFewestLines && !AreInBoxes(left, right)) return;
    ZoneSet zones;
    AddZones(left, zones);
    for (const int zone : zones) {
      if (std::ranges::find(right.cells, zone, &TextCell::zone) == right.cells.end()) continue;
      const Rect box = ZoneGetBox(zone);
      int32_t above = box.top, below = box.bottom;  // where the zone's other lines are
      for (const TextCell& cell : cells_) {
        if (cell.zone != zone) continue;
        if (cell.box.bottom < rows.top) above = std::max(above, cell.box.bottom);
        if (cell.box.top > rows.bottom) below = std::min(below, cell.box.top);
      }
      const int32_t top = above == box.top ? box.top : (above + rows.top) / 2;
      const int32_t bottom = below == box.bottom ? box.bottom : (rows.bottom + below) / 2;
      RectList cut = {{left.box.right + 1, top, right.box.left - 1, bottom}};
      if (top != box.top) cut.push_back({box.left, top, box.right, top});
      if (bottom != box.bottom) cut.push_back({box.left, bottom, box.right, bottom});
      cuts_.push_back({zone, std::move(cut)});
    }
  }

  // Whether other zones stand within its lines, as the date at the end of one does.
  static bool ReachesAround(int zone, const ZoneSet& others) {
    const Rect box = ZoneGetBox(zone);
    return std::ranges::all_of(others, [&box](int other) {
      const Rect inside = ZoneGetBox(other);
      return inside.left < box.right && inside.right > box.left && inside.top >= box.top &&
             inside.bottom <= box.bottom;
    });
  }

  // What stands far behind a line of few, as the date of a message does. Prose has no such gaps.
  static bool IsFarBeside(const TextColumn& text, std::span<const TextColumn> group) {
    constexpr ptrdiff_t kFewLines = 2;
    constexpr int32_t kFar = 4;
    return text.size() <= kFewLines && group.size() == 2 &&
           group[1].box.left - group[0].box.right > kFar * text.letter_size;
  }

  // Tables that share a zone are one. Single rows of running text may look like those of a table.
  void AddTable(std::span<const TextColumn> group, ZoneSet zones) {
    for (const int zone : zones) {
      TextCells all, here;
      const auto is_of_zone = [zone](const TextCell& cell) { return cell.zone == zone; };
      std::ranges::copy_if(cells_, std::back_inserter(all), is_of_zone);
      for (const TextColumn& column : group) {
        std::ranges::copy_if(column.cells, std::back_inserter(here), is_of_zone);
      }
      if (has_panels_ || AreMost(std::ssize(here), std::ssize(all))) continue;
      const TextColumn text(all);
      const bool runs_on = text.is_running || text.runs_on;
      if (runs_on && !ReachesAround(zone, zones) && !IsFarBeside(text, group)) return;
    }
    std::erase_if(tables_, [&zones](const ZoneSet& known) {
      const bool is_same = std::ranges::find_first_of(known, zones) != known.end();
      if (!is_same) return false;
      for (const int zone : known) {
        if (std::ranges::find(zones, zone) == zones.end()) zones.push_back(zone);
      }
      return true;
    });
    tables_.push_back(std::move(zones));
  }

  TextCells cells_;
  double text_pitch_ = 0;
  EngineVector<ZoneSet> tables_, columns_;
  EngineVector<ZoneCut> cuts_;
  TextBeside beside_;
  bool has_panels_ = false;  // with lists, whose entries stand beside what they mean
};

bool CutZones(const EngineVector<ZoneCut>& cuts) {
  for (const ZoneCut& cut : cuts) {
    RectList boxes = ZoneRectListCopy(cut.zone);
    if (!RectListSubtractList(boxes, cut.boxes)) continue;
    ZoneUpdate(cut.zone, {{ZoneProperty::kType, ZoneType::kPlain}}, std::move(boxes));
  }
  return !cuts.empty();
}

}  // namespace

void ZonesFollowColumns() {
  PageColumns page;
  if (CutZones(page.cuts())) {
    ZonesSplitDisconnected();
    page = PageColumns();
  }
  for (const EngineVector<ZoneSet>* sets : {&page.columns(), &page.tables()}) {
    for (const ZoneSet& zones : *sets) ZonesMerge(zones, {.must_be_connected = true});
  }
}

TextBeside FindTextBeside() {
  return PageColumns().beside();
}

}  // namespace dorvane
