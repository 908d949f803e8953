#include "engine/prep/zone_order.h"

#include <algorithm>

#include "engine/lines/zone_lines.h"
#include "engine/prep/text_sections.h"
#include "engine/runtime/median.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

int32_t OutputOrder(int zone) {
  return ZoneGetInt(zone, ZoneProperty::kOutputOrder);
}

// Each zone as one cell, as far as its text reaches.
TextCells ZonesAsCells() {
  TextCells cells;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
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
      const EngineVector<TextCells> parts = section.PartsBetweenGutters();
      if (sections.size() > 1 || parts.size() > 1) {
        for (const TextCells& part : parts) Add(part);
        continue;
      }
      std::ranges::stable_sort(cells, {},
                               [](const TextCell& cell) { return OutputOrder(cell.zone); });
      for (const TextCell& cell : cells) zones_.push_back(cell.zone);
    }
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
    return both.PartsBetweenGutters().size() == section.PartsBetweenGutters().size() &&
           2 * gap <= 3 * LetterSize(row);
  }

  EngineVector<int> zones_;
};

}  // namespace

void ZonesOrderBySections() {
  ZoneOrder order;
  order.Add(ZonesAsCells());
  order.Apply();
}

}  // namespace dorvane
