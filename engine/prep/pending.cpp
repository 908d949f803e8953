#include <algorithm>
#include <utility>

#include "engine/prep/box_zones.h"
#include "engine/prep/layout_hooks.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

struct Place {
  int zone;
  Rect box;
  bool is_read = false;
};

// Skewed columns overlap a little.
bool ShareColumn(const Rect& a, const Rect& b) {
  const int32_t common = std::min(a.right, b.right) - std::max(a.left, b.left) + 1;
  return 3 * common > std::min(a.Width(), b.Width());
}

// Columns have long lines, unlike those of a table, and some of them stand side by side.
bool HasColumns(const EngineVector<Place>& places) {
  const PageRecord& page = CurrentPage();
  const auto has_long_lines = [&page](const Place& place) {
    const ZoneImageStats* const stats = ZoneImageStatsOf(place.zone);
    return stats != nullptr && stats->line_count > 1 &&
           int64_t{place.box.Width()} * page.y_resolution >
               int64_t{13} * stats->line_height * page.x_resolution;
  };
  int lines = 0;
  for (const Place& a : places) {
    const bool has_neighbour = std::ranges::any_of(places, [&](const Place& b) {
      return a.zone != b.zone && !ShareColumn(a.box, b.box) && a.box.top <= b.box.bottom &&
             b.box.top <= a.box.bottom && has_long_lines(b);
    });
    if (has_neighbour && has_long_lines(a)) lines += ZoneImageStatsOf(a.zone)->line_count;
  }
  constexpr int kFew = 6;
  return lines > kFew;
}

// Wide gaps between lines or words tear apart what is one column. Pictures, tables and the like
// must not end up in the middle of it.
void MergeSingleColumn(const EngineVector<Place>& places) {
  const auto is_plain = [](const Place& place) {
    const ZoneType type = ZoneGetType(place.zone);
    return (type == ZoneType::kPlain || type == ZoneType::kList) &&
           ZoneGetInt(place.zone, ZoneProperty::kInversion) == 0;
  };
  if (ZoneClassCount(ZoneClass::kPicture) > 0 || !std::ranges::all_of(places, is_plain)) return;
  EngineVector<int> zones;
  for (const Place& place : places) zones.push_back(place.zone);
  ZonesMerge(zones, {});
}

EngineVector<Place> TextPlaces() {
  EngineVector<Place> places;
  for (const int zone : ZoneWalk(ZoneClass::kText)) places.push_back({zone, ZoneGetBox(zone)});
  return places;
}

}  // namespace

// Layout analysis will group zones and find the order in which they are read. Meanwhile a page
// without columns is one zone. Else a zone comes after those above it in its column, and after
// those on its left unless something wide lies in between.
void ZonesOrderByColumns() {
  constexpr size_t kMost = 250;
  EngineVector<Place> places = TextPlaces();
  if (!HasColumns(places)) {
    MergeSingleColumn(places);
    places = TextPlaces();
  }
  if (places.size() > kMost) return;
  const auto comes_first = [&places](const Rect& a, const Rect& b) {
    if (ShareColumn(a, b)) return a.top + a.bottom < b.top + b.bottom;
    return a.left < b.left && std::ranges::none_of(places, [&](const Place& wide) {
             return wide.box.top > std::min(a.top, b.top) &&
                    wide.box.bottom < std::max(a.bottom, b.bottom) && b.bottom < wide.box.top &&
                    ShareColumn(wide.box, a) && ShareColumn(wide.box, b);
           });
  };
  for (size_t order = 1; order <= places.size(); ++order) {
    const auto is_free = [&](const Place& place) {
      return !place.is_read && std::ranges::none_of(places, [&](const Place& other) {
        return !other.is_read && other.zone != place.zone && comes_first(other.box, place.box);
      });
    };
    auto next = std::ranges::find_if(places, is_free);
    if (next == places.end()) {
      next = std::ranges::min_element(places, {}, [](const Place& place) {
        return std::pair(place.is_read, place.box.left + place.box.top);
      });
    }
    next->is_read = true;
    ZoneSetInt(next->zone, ZoneProperty::kOutputOrder, order);
  }
}

}  // namespace dorvane
