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

// Each zone as one cell, as far as its text reaches. Pictures fill their places in the columns, but
// aren't read.
constexpr int kPicture = 0;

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
      std::erase_if(cells, [](const TextCell& cell) { return cell.zone == kPicture; });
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
    return PartsBetweenGutters(both.cells()).size() ==
               PartsBetweenGutters(section.cells()).size() &&
           2 * gap <= 3 * LetterSize(row);
  }

  EngineVector<int> zones_;
};

}  // namespace

void ZonesOrderBySections() {
  // Where captions and insets are known, so are the columns around them.
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneGetType(zone) == ZoneType::kCaption) return;
  }
  ZoneOrder order;
  order.Add(ZonesAsCells());
  order.Apply();
}

}  // namespace dorvane
