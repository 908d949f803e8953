#include "engine/prep/mark_zones.h"

#include <algorithm>
#include <array>

#include "engine/lines/mark_lines.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/box_zones.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

struct TextZone {
  int32_t DistanceTo(const Rect& other) const {
    return std::max(other.top - box.bottom, box.top - other.bottom);
  }
  bool SharesColumnsWith(const Rect& other) const {
    return other.left <= box.right && box.left <= other.right;
  }

  int zone;
  Rect box;
};
using TextZones = EngineVector<TextZone>;

TextZones FindTextZones() {
  TextZones zones;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (ZoneIsInvertedFlag(zone) || ZoneIsOfHost(zone)) continue;
    zones.push_back({zone, ZoneGetBox(zone)});
  }
  return zones;
}

// The nearest text above or below that is higher than the marks; null without one.
const TextZone* FindTextAround(const Rect& marks, const TextZones& zones) {
  int32_t nearest = CurrentPage().y_resolution / 2;
  const TextZone* found = nullptr;
  for (const TextZone& text : zones) {
    const int32_t distance = text.DistanceTo(marks);
    const bool is_there = ZoneCheck(text.zone) > 0;  // others may have joined their text
    if (distance > nearest || !is_there || !text.SharesColumnsWith(marks) ||
        text.box.Height() <= marks.Height()) {
      continue;
    }
    nearest = distance;
    found = &text;
  }
  return found;
}

// Whether none of the text's column stands beside the marks. They would be leaders between words.
bool AreAlone(const TextZone& marks, const TextZone& text, const TextZones& zones) {
  return std::ranges::none_of(zones, [&](const TextZone& other) {
    return other.zone != marks.zone && other.DistanceTo(marks.box) <= 0 &&
           other.SharesColumnsWith(text.box);
  });
}

// The dot of an i, or an accent.
bool StandsOverLetter(const Rect& mark, const ZoneLineList& lines) {
  const int32_t column = mark.MiddleX();
  return std::ranges::any_of(lines, [&](const LineRecord& line) {
    return std::ranges::any_of(line.main, [&](const SmartFragmentPointer& fragment) {
      const Rect& letter = fragment->box;
      const int32_t half_height = letter.Height() / 2;
      return letter.left <= column && column <= letter.right && mark.bottom <= letter.top &&
             letter.top - mark.bottom <= half_height && mark.Height() <= half_height;
    });
  });
}

}  // namespace

void MarkZonesJoinText() {
  const int32_t highest_mark = CurrentPage().y_resolution / 8;
  const TextZones zones = FindTextZones();
  for (const TextZone& marks : zones) {
    if (marks.box.Height() > highest_mark) continue;
    const TextZone* const text = FindTextAround(marks.box, zones);
    if (text == nullptr) continue;
    const ZoneLineList& lines = BuildZoneLines(text->zone);
    if (!StandsOverLetter(marks.box, lines)) {
      const Rect line =
          AreAlone(marks, *text, zones) ? ZoneFindMarkLine(marks.zone, lines) : Rect();
      if (line.IsEmpty()) continue;
      ZoneUpdate(marks.zone, {}, RectList{line});
    }
    ZonesMerge(std::array{text->zone, marks.zone}, {.must_be_connected = true});
  }
}

}  // namespace dorvane
