#include "engine/prep/zone_order.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "engine/lines/zone_lines.h"
#include "engine/prep/facing_pages.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/text_columns.h"
#include "engine/prep/text_panels.h"
#include "engine/prep/text_sections.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

int32_t OutputOrder(int zone) {
  return ZoneGetInt(zone, ZoneProperty::kOutputOrder);
}

// The foot of the page in a zone that goes down to it: a few lines in smaller print, below a gap.
// Answers the row between the two.
std::optional<int32_t> RowAboveFoot(const TextCells& lines) {
  constexpr ptrdiff_t kMostLines = 3;
  for (ptrdiff_t i = std::ssize(lines) - 1; i > 0 && std::ssize(lines) - i <= kMostLines; --i) {
    const TextCell &above = lines[i - 1], &line = lines[i];
    if (6 * line.size > 5 * above.size) continue;
    const int32_t gap = line.box.top - above.box.bottom;
    return gap > line.size ? std::optional((above.box.bottom + line.box.top) / 2) : std::nullopt;
  }
  return std::nullopt;
}

// The zone keeps what lies outside `rest`. What lies outside `own` becomes a new one with the same
// layout, to be read last. Zones of polygons stay whole.
void PartZone(int zone, const Rect& own, const Rect& rest) {
  if (ZoneIsOfHost(zone)) return;
  RectList kept = ZoneRectListCopy(zone), other = kept;
  RectListSubtractList(kept, RectList{rest});
  RectListSubtractList(other, RectList{own});
  if (kept.empty() || other.empty()) return;
  int32_t last = 0;
  for (const int text : ZoneWalk(ZoneClass::kText)) last = std::max(last, OutputOrder(text));
  ZoneUpdate(zone, {}, std::move(kept));
  const int added =
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}}, std::move(other));
  ZoneSetInt(added, ZoneProperty::kOutputOrder, last + 1);
  Layout().copy_layout(zone, added);
}

// Parts all zones that stand both above and below a row.
void PartZonesAtRow(int32_t row, const EngineVector<int>& zones) {
  for (const int zone : zones) {
    const Rect box = ZoneGetBox(zone);
    PartZone(zone, {box.left, box.top, box.right, row}, {box.left, row, box.right, box.bottom});
  }
}

EngineVector<int> ZonesAcrossRow(int32_t row, const TextCells& cells) {
  EngineVector<int> zones;
  for (const TextCell& above : cells) {
    const bool goes_on = std::ranges::any_of(cells, [&](const TextCell& below) {
      return below.zone == above.zone && below.box.top > row;
    });
    if (above.box.bottom < row && goes_on && std::ranges::find(zones, above.zone) == zones.end()) {
      zones.push_back(above.zone);
    }
  }
  return zones;
}

int32_t BottomOf(const TextCells& cells) {
  return std::ranges::max(cells, {}, [](const TextCell& cell) { return cell.box.bottom; })
      .box.bottom;
}

bool HasTextBeside(const Rect& text, const TextCells& cells) {
  return !text.IsEmpty() && std::ranges::any_of(cells, [&text](const TextCell& cell) {
    return cell.box.bottom > text.top && (cell.box.left > text.right || cell.box.right < text.left);
  });
}

// Layout analysis joins a line to the column below it, though it may stand above all columns: the
// head of the page, or a heading with new columns below.
void PartHeadings(const TextCells& cells) {
  EngineVector<TextCells> rows;
  VisitTextRows(cells, [&rows](const TextCells& row) { rows.push_back(row); });
  if (rows.empty()) return;
  // From below: zones that are parted keep what stands above.
  for (size_t i = rows.size() - 1; i-- > 0;) {
    const TextCell& heading = rows[i][0];
    const TextCells& below = rows[i + 1];
    if (rows[i].size() > 1 || FindGutters(below).empty()) continue;
    const int32_t size = LetterSize(below);
    const int32_t row_below = (heading.box.bottom + below[0].box.top) / 2;
    if (i == 0) {
      const bool is_apart = below[0].box.top - heading.box.bottom > size;
      if (is_apart) PartZonesAtRow(row_below, ZonesAcrossRow(row_below, cells));
      continue;
    }
    const int32_t end_above = BottomOf(rows[i - 1]);
    if (5 * heading.size < 6 * size || heading.box.top - end_above < size) continue;
    const EngineVector<int> columns = ZonesAcrossRow(row_below, cells);
    if (columns.size() < 2) continue;
    PartZonesAtRow(row_below, columns);
    PartZonesAtRow((end_above + heading.box.top) / 2, {heading.zone});
  }
}

// What stands by itself below columns, far from all of them, belongs to none: the date of a letter
// below two addresses.
void PartBelowColumns(const TextCells& cells) {
  constexpr int32_t kFar = 2;
  TextCells above;
  VisitTextRows(cells, [&](const TextCells& row) {
    const int32_t gap = above.empty() ? 0 : row[0].box.top - BottomOf(above);
    if (row.size() == 1 && gap > kFar * LetterSize(above)) {
      const int zone = row[0].zone;
      Rect column;
      for (const TextCell& cell : above) {
        if (cell.zone == zone) BoxUnion(column, cell.box);
      }
      if (HasTextBeside(column, above)) PartZonesAtRow(row[0].box.top - gap / 2, {zone});
    }
    above.insert(above.end(), row.begin(), row.end());
  });
}

// Layout analysis joins it to the column above, but it stands below all columns.
void PartFootOfPage() {
  const TextCells cells = FindTextCells();
  if (cells.empty()) return;
  const int zone =
      std::ranges::max(cells, {}, [](const TextCell& cell) { return cell.box.bottom; }).zone;
  TextCells own;
  std::ranges::copy_if(cells, std::back_inserter(own),
                       [zone](const TextCell& cell) { return cell.zone == zone; });
  const TextColumn text(std::move(own));
  const std::optional<int32_t> row = RowAboveFoot(text.lines);
  if (!row || !HasTextBeside(text.box, cells)) return;
  PartZonesAtRow(*row, {zone});
}

// Each zone as one cell, as far as its text reaches. Pictures fill their places in the columns, but
// aren't read. Zones of the host keep the order that they have.
constexpr int kPicture = 0;

TextCells ZonesAsCells() {
  TextCells cells;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneIsOfHost(zone)) continue;
    TextCell cell;
    cell.zone = zone;
    EngineVector<int32_t> heights;
    for (const LineRecord& line : BuildZoneLines(zone)) {
      BoxUnion(cell.box, line.box);
      heights.push_back(line.box.Height());
    }
    if (heights.empty()) continue;
    cell.size = Median(heights);
    cells.push_back(cell);
  }
  if (cells.empty()) return cells;
  const int32_t size = LetterSize(cells);
  for (const int zone : ZoneWalk(ZoneClass::kPicture)) {
    cells.push_back({.zone = kPicture, .size = size, .box = ZoneGetBox(zone)});
  }
  return cells;
}

class ZoneOrder {
 public:
  void Add(TextCells cells) {
    EngineVector<TextSection> sections;
    VisitTextRows(cells, [&sections](const TextCells& row) {
      if (sections.empty() || !IsOneSection(sections.back(), row)) sections.emplace_back();
      sections.back().Add(row);
    });
    for (const TextSection& section : sections) {
      const EngineVector<TextCells> parts = PartsBetweenGutters(section.cells());
      if (sections.size() > 1 || parts.size() > 1) {
        for (const TextCells& part : parts) Add(part);
        continue;
      }
      AddAsKnown(std::move(cells));
    }
  }

  void AddAsKnown(TextCells cells) {
    std::erase_if(cells, [](const TextCell& cell) { return cell.zone == kPicture; });
    std::ranges::stable_sort(cells, {},
                             [](const TextCell& cell) { return OutputOrder(cell.zone); });
    for (const TextCell& cell : cells) zones_.push_back(cell.zone);
  }

  // The zones share the places that they had.
  void Apply() const {
    EngineVector<int32_t> places;
    for (const int zone : zones_) places.push_back(OutputOrder(zone));
    std::ranges::sort(places);
    for (size_t i = 0; i < zones_.size(); ++i) {
      ZoneSetInt(zones_[i], ZoneProperty::kOutputOrder, places[i]);
    }
  }

 private:
  // Blocks that begin together, below a blank line, as the cards of a catalogue do.
  static bool IsNewRowOfBlocks(const TextCells& row, int32_t gap) {
    const auto [first, last] =
        std::ranges::minmax(row, {}, [](const TextCell& cell) { return cell.box.top; });
    const int32_t size = LetterSize(row);
    return gap > size && 2 * (last.box.top - first.box.top) <= size;
  }

  // The end of a column follows closely. What stands below all columns keeps its distance.
  static bool IsOneSection(const TextSection& section, const TextCells& row) {
    if (FindGutters(section.cells()).empty() || !section.GoesOnWith(row)) return false;
    const int32_t gap = row[0].box.top - section.bottom();
    if (!FindGutters(row).empty()) return !IsNewRowOfBlocks(row, gap);
    TextSection both = section;
    both.Add(row);
    return PartsBetweenGutters(both.cells()).size() ==
               PartsBetweenGutters(section.cells()).size() &&
           2 * gap <= 3 * std::min(LetterSize(row), LetterSize(section.cells()));
  }

  EngineVector<int> zones_;
};

bool IsProse(int zone, const TextCells& all) {
  TextCells cells;
  std::ranges::copy_if(all, std::back_inserter(cells),
                       [zone](const TextCell& cell) { return cell.zone == zone; });
  if (cells.size() < 3) return false;
  const TextColumn text(std::move(cells));
  return text.is_running || text.runs_on;
}

// Of the columns' width, how much the cells take up.
bool FillMostOf(const Rect& columns, const TextCells& cells) {
  int32_t width = BoundsOf(cells).Width();
  for (const Gutter& gutter : FindGutters(cells)) width -= gutter.right - gutter.left + 1;
  return 4 * width >= 3 * columns.Width();
}

// A picture as wide as the columns ends them, even one that was found in pieces. Answers the rows
// where the text above such pictures ends.
EngineVector<int32_t> RowsAboveWidePictures(TextCells zones) {
  const TextCells cells = FindTextCells();
  const auto others = std::ranges::partition(
      zones, [&cells](const TextCell& zone) { return IsProse(zone.zone, cells); });
  const std::span<TextCell> prose(zones.begin(), others.begin());
  std::ranges::sort(prose, {}, [](const TextCell& zone) { return zone.box.top; });
  Rect columns;
  for (const TextCell& zone : prose) BoxUnion(columns, zone.box);
  EngineVector<int32_t> rows;
  int32_t bottom = columns.bottom;
  for (const TextCell& zone : prose) {
    TextCells between;
    std::ranges::copy_if(others, std::back_inserter(between), [&](const TextCell& other) {
      return other.box.top > bottom && other.box.bottom < zone.box.top;
    });
    if (!between.empty() && FillMostOf(columns, between)) rows.push_back(bottom);
    bottom = &zone == prose.data() ? zone.box.bottom : std::max(bottom, zone.box.bottom);
  }
  return rows;
}

// What stands on one line on both sides may have become one zone.
void PartZonesAt(const Gutter& gutter) {
  for (const int zone : ZoneIdsSnapshot(ZonesOf(ZoneClass::kText))) {
    const Rect box = ZoneGetBox(zone);
    if (box.left >= gutter.left || box.right <= gutter.right) continue;
    PartZone(zone, {box.left, box.top, gutter.right, box.bottom},
             {gutter.left, box.top, box.right, box.bottom});
  }
}

// The shadow between two pages may have become text. A zone without cells is none: it's of another
// kind, as text in a frame is.
void RemoveShadow(const Gutter& gutter, const TextCells& cells) {
  for (const TextCell& cell : cells) {
    const Rect box = ZoneGetBox(cell.zone);
    if (!box.IsEmpty() && box.left >= gutter.left && box.right <= gutter.right) {
      ZoneRemove(cell.zone);
    }
  }
}

// Pages or lists between gutters that go all the way down.
void AddSideBySide(const EngineVector<Gutter>& gutters, ZoneOrder& order) {
  for (const Gutter& gutter : gutters) PartZonesAt(gutter);
  for (const TextCells& part : PartsBetween(gutters, FindTextCells())) PartHeadings(part);
  for (const TextCells& part : PartsBetween(gutters, ZonesAsCells())) order.Add(part);
}

// Where captions and insets are known, so are the columns around them.
bool HasColumnsWithCaptions() {
  bool has_captions = false;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    has_captions |= ZoneGetType(zone) == ZoneType::kCaption;
  }
  return has_captions && FindTextBeside().columns;
}

void AddColumnsWithCaptions(ZoneOrder& order) {
  TextCells below = ZonesAsCells();
  for (const int32_t row : RowsAboveWidePictures(below)) {
    const auto rest =
        std::ranges::partition(below, [row](const TextCell& zone) { return zone.box.top < row; });
    order.AddAsKnown({below.begin(), rest.begin()});
    below.erase(below.begin(), rest.begin());
  }
  order.AddAsKnown(std::move(below));
}

}  // namespace

void ZonesOrderBySections() {
  ZoneOrder order;
  const TextCells cells = FindTextCells();
  if (const std::optional<Gutter> gutter = FindBookGutter(cells, CurrentPage())) {
    RemoveShadow(*gutter, cells);
    AddSideBySide({*gutter}, order);
  } else if (const EngineVector<Gutter> gutters = FindListGutters(cells); !gutters.empty()) {
    AddSideBySide(gutters, order);
  } else if (HasColumnsWithCaptions()) {
    AddColumnsWithCaptions(order);
  } else {
    PartHeadings(cells);
    PartBelowColumns(FindTextCells());
    PartFootOfPage();
    order.Add(ZonesAsCells());
  }
  order.Apply();
}

}  // namespace dorvane
