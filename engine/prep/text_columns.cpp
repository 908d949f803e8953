#include "engine/prep/text_columns.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/box_zones.h"
#include "engine/prep/column_lists.h"
#include "engine/prep/column_rules.h"
#include "engine/prep/text_panels.h"
#include "engine/prep/text_sections.h"
#include "engine/runtime/median.h"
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

Rect BoundsOf(std::span<const TextColumn> columns) {
  Rect bounds;
  for (const TextColumn& column : columns) BoxUnion(bounds, column.box);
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

bool AreInBoxes(const TextColumn& left, const TextColumn& right) {
  return RulingBetween(left, right) == Ruling::kBoxes;
}

bool IsFrame(int zone) {
  return ZoneGetType(zone) == ZoneType::kFramed;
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
  explicit PageColumns(FramedText framed) : cells_(FindTextCells(framed)) {
    MeasurePitch();
    AnalysePanels(cells_, false);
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

  // Each by itself, and so is what stands above and below them.
  void AnalysePanels(const TextCells& cells, bool are_lists) {
    const std::optional<TextPanels> panels = FindTextPanels(cells);
    if (!panels) {
      are_lists_ = are_lists;
      Analyse(cells, nullptr);
      return;
    }
    beside_.columns = true;
    const TextColumn left(panels->left), right(panels->right);
    Rect rows = left.box;
    BoxUnion(rows, right.box);
    CutZones(left, right, rows);
    AnalysePanels(panels->above, are_lists);
    AnalysePanels(panels->left, are_lists || panels->are_lists);
    AnalysePanels(panels->right, are_lists || panels->are_lists);
    AnalysePanels(panels->below, are_lists);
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
    if (are_lists_) return Neighbours::kTable;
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
      std::erase_if(zones,
                    [this, group](int zone) { return IsFrame(zone) || IsCaption(zone, group[0]); });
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

  // Whether the zone's text goes on beyond the group, and isn't like that of a table.
  bool IsOtherText(int zone, std::span<const TextColumn> group, const ZoneSet& zones) const {
    TextCells all, here;
    const auto is_of_zone = [zone](const TextCell& cell) { return cell.zone == zone; };
    std::ranges::copy_if(cells_, std::back_inserter(all), is_of_zone);
    for (const TextColumn& column : group) {
      std::ranges::copy_if(column.cells, std::back_inserter(here), is_of_zone);
    }
    if (are_lists_ || AreMost(std::ssize(here), std::ssize(all))) return false;
    const TextColumn text(all);
    const bool runs_on = text.is_running || text.runs_on;
    return runs_on && !ReachesAround(zone, zones) && !IsFarBeside(text, group);
  }

  // Tables that share a zone are one. Single rows of running text may look like those of a table.
  void AddTable(std::span<const TextColumn> group, ZoneSet zones) {
    ZoneSet others;
    std::ranges::copy_if(zones, std::back_inserter(others),
                         [&](int zone) { return IsOtherText(zone, group, zones); });
    if (!std::ranges::all_of(others, IsFrame)) return;
    std::erase_if(zones,
                  [&others](int zone) { return std::ranges::find(others, zone) != others.end(); });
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
  bool are_lists_ = false;  // what is analysed: entries stand beside what they mean
};

bool CutZones(const EngineVector<ZoneCut>& cuts) {
  for (const ZoneCut& cut : cuts) {
    RectList boxes = ZoneRectListCopy(cut.zone);
    if (!RectListSubtractList(boxes, cut.boxes)) continue;
    ZoneUpdate(cut.zone, {{ZoneProperty::kType, ZoneType::kPlain}}, std::move(boxes));
  }
  return !cuts.empty();
}

// Rules above and below sums look like frames around a few rows, or around nothing. They belong to
// the table like any other part of it.
void TakeFramesOfSums(ZoneSet& table) {
  if (std::ranges::all_of(table, IsFrame)) return;
  Rect bounds;
  for (const int zone : table) BoxUnion(bounds, ZoneGetBox(zone));
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!IsFrame(zone)) continue;
    if (std::ranges::find(table, zone) == table.end()) {
      const bool is_blank = BuildZoneLines(zone).empty();
      if (!is_blank || !RectsOverlap(ZoneGetBox(zone), bounds)) continue;
      table.push_back(zone);
    }
    ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kPlain}});
  }
}

}  // namespace

void ZonesFollowColumns() {
  if (!ZonesHaveBoxes()) return;
  PageColumns page(FramedText::kIncluded);
  if (CutZones(page.cuts())) {
    ZonesSplitDisconnected();
    page = PageColumns(FramedText::kIncluded);
  }
  for (const ZoneSet& column : page.columns()) ZonesMerge(column, {.must_be_connected = true});
  for (ZoneSet table : page.tables()) {
    TakeFramesOfSums(table);
    ZonesMerge(table, {.must_be_connected = true});
  }
}

TextBeside FindTextBeside() {
  return PageColumns(FramedText::kLeftOut).beside();
}

}  // namespace dorvane
