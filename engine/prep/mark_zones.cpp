#include "engine/prep/mark_zones.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <ranges>
#include <span>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/rect_list.h"
#include "engine/lines/mark_lines.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/box_zones.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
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

// The text above and below that is higher than the marks, the nearest first.
EngineVector<TextZone*> FindTextAround(const Rect& marks, TextZones& zones) {
  const int32_t furthest = CurrentPage().y_resolution / 2;
  EngineVector<TextZone*> found;
  for (TextZone& text : zones) {
    const bool is_there = ZoneCheck(text.zone) > 0;  // others may have joined their text
    if (text.DistanceTo(marks) <= furthest && is_there && text.SharesColumnsWith(marks) &&
        text.box.Height() > marks.Height()) {
      found.push_back(&text);
    }
  }
  std::ranges::stable_sort(found, {},
                           [&marks](const TextZone* text) { return text->DistanceTo(marks); });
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

// Other zones may stand between the marks and the nearest text.
void JoinText(const TextZone& marks, TextZones& zones) {
  for (TextZone* const text : FindTextAround(marks.box, zones)) {
    const ZoneLineList& lines = BuildZoneLines(text->zone);
    if (lines.empty()) continue;  // marks as well
    if (!StandsOverLetter(marks.box, lines)) {
      const MarkLine line = ZoneFindMarkLine(marks.zone, lines);
      if (line.box.IsEmpty() || !(line.is_dash || AreAlone(marks, *text, zones))) return;
      ZoneUpdate(marks.zone, {}, RectList{line.box});
    }
    if (ZonesMerge(std::array{text->zone, marks.zone}, {.must_be_connected = true}) <= 0) continue;
    text->box = ZoneGetBox(text->zone);
    return;
  }
}

// Whether ink of the text goes on in the mark's zone: the border between both may run through the
// tail of a comma.
bool IsCutOffFrom(const TextZone& text, const Rect& mark) {
  const PageRecord& page = CurrentPage();
  const std::span<const Rect> boxes = ZoneRectList(text.zone);
  const auto goes_on = [&](int32_t inside, int32_t outside) {
    if (std::min(inside, outside) < 0 || std::max(inside, outside) >= page.height) return false;
    for (int32_t x = std::max(mark.left, 0); x <= std::min(mark.right, page.width - 1); ++x) {
      if (BitRowTest(page.Row(inside), x) && BitRowTest(page.Row(outside), x) &&
          RectListOverlapsRect(boxes, {x, outside, x, outside})) {
        return true;
      }
    }
    return false;
  };
  return goes_on(mark.top, mark.top - 1) || goes_on(mark.bottom, mark.bottom + 1);
}

// Whether it's part of a row of the text: its comma, or the point of its amount.
bool IsStopIn(const TextZone& text, const TextZone& mark) {
  return text.zone != mark.zone &&
         (IsCutOffFrom(text, mark.box) || ZoneIsStopOf(text.zone, mark.zone));
}

}  // namespace

// A column of a table may have several dashes between its figures. The next one only has text near
// it once the last one has joined that, from above or from below.
void MarkZonesJoinText() {
  const int32_t highest_mark = CurrentPage().y_resolution / 8;
  TextZones zones = FindTextZones();
  TextZones marks;
  std::ranges::copy_if(zones, std::back_inserter(marks), [highest_mark](const TextZone& zone) {
    return zone.box.Height() <= highest_mark;
  });
  std::ranges::sort(marks, {}, [](const TextZone& zone) { return zone.box.top; });
  const auto join = [&zones](const TextZone& zone) {
    if (ZoneCheck(zone.zone) > 0) JoinText(zone, zones);
  };
  std::ranges::for_each(marks, join);
  std::ranges::for_each(marks | std::views::reverse, join);
}

void StopZonesJoinText() {
  const int32_t largest = CurrentPage().y_resolution / 3;  // of print as high as a headline
  TextZones zones = FindTextZones();
  for (const TextZone& mark : TextZones(zones)) {
    if (std::max(mark.box.Width(), mark.box.Height()) > largest) continue;
    // The figures before it may be a zone of their own, too, and end where it begins.
    const Rect with_gap = RectGrown(mark.box, largest / 2, 0);
    for (const TextZone* const text : FindTextAround(with_gap, zones)) {
      if (!IsStopIn(*text, mark)) continue;
      ZonesMerge(std::array{text->zone, mark.zone}, {.must_be_connected = true});
      break;
    }
  }
}

}  // namespace dorvane
