#include "engine/prep/text_columns.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <span>
#include <utility>

#include "engine/prep/box_zones.h"
#include "engine/prep/text_cells.h"
#include "engine/runtime/median.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

using Columns = EngineVector<TextColumn>;
using ZoneSet = EngineVector<int>;

bool AreMost(ptrdiff_t count, ptrdiff_t all) {
  return 4 * count >= 3 * all;
}

void AddZones(const TextColumn& column, ZoneSet& zones) {
  for (const TextCell& cell : column.cells) {
    if (std::ranges::find(zones, cell.zone) == zones.end()) zones.push_back(cell.zone);
  }
}

// --- What stands side by side ---

// Rows of the page that share their gutters.
class Section {
 public:
  // A row is a set of cells with blank space above and below. That of a table holds one line.
  bool GoesOnWith(const TextCells& row) const {
    constexpr int32_t kWidestGap = 3, kRowsToKnowGap = 3;
    const int32_t size = LetterSize(row);
    const int32_t gap = row[0].box.top - bottom_;
    if (gap > kWidestGap * size) return false;
    if (rows_ >= kRowsToKnowGap && 2 * gap > 3 * widest_gap_ + size / 2) return false;
    TextCells all = cells_;
    all.insert(all.end(), row.begin(), row.end());
    const EngineVector<Gutter> gutters = FindGutters(all);
    return std::ranges::all_of(FindGutters(cells_), [&gutters](const Gutter& old) {
      return std::ranges::any_of(gutters, [&old](const Gutter& gutter) {
        return gutter.left >= old.left && gutter.right <= old.right;
      });
    });
  }

  void Add(const TextCells& row) {
    if (rows_ > 0) widest_gap_ = std::max(widest_gap_, row[0].box.top - bottom_);
    for (const TextCell& cell : row) bottom_ = std::max(bottom_, cell.box.bottom);
    cells_.insert(cells_.end(), row.begin(), row.end());
    ++rows_;
  }

  bool IsEmpty() const { return rows_ == 0; }

  // Without the end of a column beside which nothing stands any more.
  Columns FindColumns() const {
    const EngineVector<Gutter> gutters = FindGutters(cells_);
    EngineVector<TextCells> parts(gutters.size() + 1);
    for (const TextCell& cell : cells_) {
      const auto is_left = [&cell](const Gutter& gutter) { return gutter.right < cell.box.left; };
      parts[static_cast<size_t>(std::ranges::count_if(gutters, is_left))].push_back(cell);
    }
    EngineVector<int32_t> bottoms(parts.size());
    for (size_t i = 0; i < parts.size(); ++i) {
      for (const TextCell& cell : parts[i]) bottoms[i] = std::max(bottoms[i], cell.box.bottom);
    }
    Columns columns;
    for (size_t i = 0; i < parts.size(); ++i) {
      int32_t others = 0;
      for (size_t j = 0; j < parts.size(); ++j) {
        if (j != i) others = std::max(others, bottoms[j]);
      }
      std::erase_if(parts[i], [others](const TextCell& cell) { return cell.box.top > others; });
      if (!parts[i].empty()) columns.emplace_back(std::move(parts[i]));
    }
    return columns;
  }

 private:
  TextCells cells_;
  int32_t bottom_ = 0, widest_gap_ = 0;
  int rows_ = 0;
};

// Calls `visit` for each row, the uppermost first. Lines that stand close may overlap a little.
template <typename Visit>
void VisitRows(TextCells cells, Visit visit) {
  std::ranges::stable_sort(cells, {}, [](const TextCell& cell) { return cell.box.top; });
  TextCells row;
  int32_t bottom = 0;
  for (const TextCell& cell : cells) {
    const int32_t overlap = cell.box.Height() / 5;
    if (!row.empty() && cell.box.top + overlap > bottom) {
      visit(row);
      row.clear();
      bottom = 0;
    }
    row.push_back(cell);
    bottom = std::max(bottom, cell.box.bottom - overlap);
  }
  if (!row.empty()) visit(row);
}

// --- Tables and columns ---

bool AreEvenlySpaced(const Columns& columns) {
  int32_t least = columns.back().box.left - columns.front().box.left, most = 0;
  for (size_t i = 1; i < columns.size(); ++i) {
    const int32_t distance = columns[i].box.left - columns[i - 1].box.left;
    least = std::min(least, distance);
    most = std::max(most, distance);
  }
  return 2 * (most - least) <= columns.front().letter_size;
}

struct ZoneCut {
  int zone;
  RectList boxes;  // to be taken out of it
};

class PageColumns {
 public:
  PageColumns() : cells_(FindTextCells()) {
    MeasurePitch();
    Analyse(cells_);
  }

  bool has_columns() const { return has_columns_; }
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

  // False when no text stands beside other text.
  bool Analyse(const TextCells& cells) {
    bool has_sections = false;
    Section section;
    VisitRows(cells, [&](const TextCells& row) {
      if (!section.IsEmpty() && !section.GoesOnWith(row)) {
        has_sections |= Judge(section.FindColumns());
        section = Section();
      }
      if (!section.IsEmpty() || !FindGutters(row).empty()) section.Add(row);
    });
    if (!section.IsEmpty()) has_sections |= Judge(section.FindColumns());
    return has_sections;
  }

  bool IsLoose(const TextColumn& column) const { return column.pitch > 1.15 * text_pitch_; }

  // Whether the two are read row by row.
  bool AreOneTable(const TextColumn& a, const TextColumn& b, bool evenly_spaced) const {
    const TextColumn& shorter = a.size() <= b.size() ? a : b;
    if (!AreMost(shorter.CountRowsWith(&shorter == &a ? b : a), shorter.size())) return false;
    if (a.size() == 1 && b.size() == 1) return true;
    if (a.is_running && b.is_running) return false;
    if (a.is_running || b.is_running) {
      const TextColumn& text = a.is_running ? a : b;
      const TextColumn& heads = a.is_running ? b : a;
      return heads.CountRowsWith(text) == heads.size() &&
             (4 * heads.pitch > 5 * text.pitch || IsLoose(heads) ||
              (!text.runs_on && text.size() == heads.size()));
    }
    return a.holds_labels || a.holds_figures || b.holds_figures ||
           (!evenly_spaced && !a.runs_on && !b.runs_on) || a.length > 2 * b.length ||
           b.length > 2 * a.length || IsLoose(a);
  }

  // A column in which few rows have an entry tells nothing about its kind.
  bool Judge(const Columns& columns) {
    if (columns.size() < 2) return false;
    const bool evenly_spaced = AreEvenlySpaced(columns);
    const ptrdiff_t rows = std::ranges::max(columns, {}, &TextColumn::size).size();
    const auto is_sparse = [rows](const TextColumn& column) { return 3 * column.size() < rows; };
    TextCells group;  // columns that belong together
    const TextColumn* last = nullptr;
    auto first = columns.begin();
    for (auto column = columns.begin(); column != columns.end(); ++column) {
      if (last != nullptr) {
        const bool is_one = is_sparse(*column)
                                ? column->CountRowsWith(TextColumn(group)) == column->size()
                                : AreOneTable(*last, *column, evenly_spaced);
        if (!is_one) {
          if (last->size() > 1 && column->size() > 1 && !last->holds_figures &&
              !column->holds_figures) {
            has_columns_ = true;
            CutZones(TextColumn(group), *column);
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

  void EndGroup(std::span<const TextColumn> group) {
    ZoneSet zones;
    for (const TextColumn& column : group) AddZones(column, zones);
    if (group.size() > 1) {
      AddTable(group, std::move(zones));
    } else if (group[0].size() > 1 && !Analyse(group[0].cells)) {
      columns_.push_back(std::move(zones));
    }
  }

  // Where zones have text in two columns.
  void CutZones(const TextColumn& left, const TextColumn& right) {
    constexpr ptrdiff_t kFewestLines = 3;
    if (std::min(left.size(), right.size()) < kFewestLines) return;
    ZoneSet zones;
    AddZones(left, zones);
    for (const int zone : zones) {
      if (std::ranges::find(right.cells, zone, &TextCell::zone) == right.cells.end()) continue;
      const Rect box = ZoneGetBox(zone);
      Rect both = left.box;
      BoxUnion(both, right.box);
      bool has_more_above = false, has_more_below = false;
      for (const TextCell& cell : cells_) {
        if (cell.zone != zone) continue;
        has_more_above |= cell.box.bottom < both.top;
        has_more_below |= cell.box.top > both.bottom;
      }
      RectList cut = {{left.box.right + 1, has_more_above ? both.top : box.top, right.box.left - 1,
                       has_more_below ? both.bottom : box.bottom}};
      if (has_more_above) cut.push_back({box.left, both.top - 1, box.right, both.top - 1});
      if (has_more_below) cut.push_back({box.left, both.bottom + 1, box.right, both.bottom + 1});
      cuts_.push_back({zone, std::move(cut)});
    }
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
      if (!AreMost(std::ssize(here), std::ssize(all)) && TextColumn(all).is_running) return;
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

  const TextCells cells_;
  double text_pitch_ = 0;
  EngineVector<ZoneSet> tables_, columns_;
  EngineVector<ZoneCut> cuts_;
  bool has_columns_ = false;
};

bool CutZones(const EngineVector<ZoneCut>& cuts) {
  for (const ZoneCut& cut : cuts) {
    RectList boxes = ZoneRectListCopy(cut.zone);
    if (RectListSubtractList(boxes, cut.boxes)) ZoneUpdate(cut.zone, {}, std::move(boxes));
  }
  return !cuts.empty();
}

}  // namespace

void ZonesFollowColumns() {
  if (CutZones(PageColumns().cuts())) ZonesSplitDisconnected();
  const PageColumns page;
  for (const EngineVector<ZoneSet>* sets : {&page.columns(), &page.tables()}) {
    for (const ZoneSet& zones : *sets) ZonesMerge(zones, {.must_be_connected = true});
  }
}

bool TextHasColumns() {
  return PageColumns().has_columns();
}

}  // namespace dorvane
