/*
 * Serves the host's calls that make, change, delete and read zones, and lays zones over the whole
 * image for host and engine. A host's call first passes ApiStateCheck, whose refusal is returned
 * as it is. CreateZone then checks its arguments, brings the outline into the form that zones have
 * on this page and passes it to ZoneUpdate. Zone numbers and errors share one int: what isn't
 * positive is no zone, and gets no flags.
 */
#include "engine/zones/zone_calls.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <utility>

#include "engine/bitmap/run_shape.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_shape.h"

namespace dorvane {
namespace {

constexpr int kNoZone = Result(EngineError::kNoSuchZone);

bool Asks(PropertyRequests requests, ZoneProperty property) {
  return std::ranges::any_of(requests, [property](const PropertyRequest& request) {
    return request.id == static_cast<uint32_t>(property);
  });
}

// Table types, from kTable on, and picture compression 2 can't be asked for by the host.
// CreateZone refuses the whole call for one such request, before anything has changed.
bool IsForTheEngineOnly(const PropertyRequest& request) {
  switch (static_cast<ZoneProperty>(request.id)) {
    case ZoneProperty::kType:
      return request.value >= static_cast<int32_t>(ZoneType::kTable);
    case ZoneProperty::kPictureCompression:
      return request.value == 2;
    default:
      return false;
  }
}

// Grey pictures are made by reducing the page: both its resolutions must be the same multiple of
// the wanted ones, and one that the reduction knows.
bool PictureCanBeMade(int zone) {
  const auto get = [zone](ZoneProperty property) { return ZoneGetInt(zone, property); };
  const PageRecord& page = CurrentPage();
  const int32_t x_resolution = get(ZoneProperty::kPictureXResolution);
  const int32_t y_resolution = get(ZoneProperty::kPictureYResolution);
  // On a page of 300 by 600, a picture of 75 by 150 can be made, by 4 both ways; 75 by 75 can't,
  // and neither can one at the page's own resolution. The factors are 64 bits wide, so large
  // requests don't overflow.
  return get(ZoneProperty::kPictureDepth) == 4 && get(ZoneProperty::kPictureScale) == 100 &&
         get(ZoneProperty::kPictureCompression) == 8 &&
         std::ranges::any_of(std::initializer_list<int64_t>{2, 4, 8}, [&](int64_t factor) {
           return x_resolution * factor == page.x_resolution &&
                  y_resolution * factor == page.y_resolution;
         });
}

// Outlines may reach beyond the page, but zones are measured, grown and scaled.
bool CanBeMeasured(const ZoneOutline& outline) {
  // The limit leaves room for later sums in 32 bits. An empty outline passes whatever its box
  // says.
  constexpr int32_t kFarthest = 1'000'000;
  const auto [left, top, right, bottom] = outline.box;
  return outline.IsEmpty() ||
         (left >= -kFarthest && top >= -kFarthest && right <= kFarthest && bottom <= kFarthest);
}

// The image's area, in the form that zones have on this page.
ZoneOutline ImageOutline() {
  const PageRecord& page = CurrentPage();
  // Boxes include their last pixel: an offset of 0 and a width of 100 give 0 to 99.
  const int32_t left = page.x_offset, right = left + page.width - 1;
  const int32_t top = page.y_offset, bottom = top + page.height - 1;
  if (ZonesHaveBoxes()) {
    return RectList{{left, top, right, bottom}};
  }
  return EngineVector<Point>{{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

// Both ways to an image zone meet here; `view` tells for whom it is made. Flags are set after
// ZoneUpdate has answered with a zone number.
int AddImageZone(ZoneClass zone_class, ZoneView view) {
  const int zone =
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, zone_class}, {ZoneProperty::kDrawingOrder, -1}},
                 ImageOutline(), view);
  if (zone > 0) ZoneSetFlags(zone, ZoneFlag::kWholeImage);
  return zone;
}

}  // namespace

int CreateZone(int zone, PropertyRequests requests, ZoneOutline outline) {
  if (const int refused = ApiStateCheck(ApiCall::kCreateZone)) return refused;
  if (std::ranges::any_of(requests, IsForTheEngineOnly)) return Result(EngineError::kBadArgument);
  if (!CanBeMeasured(outline)) return Result(EngineError::kBadOutline);
  // An outline, class, type or output order from the host ends the state of automatic zoning.
  // Other properties can be changed without that. The state is cleared before ZoneUpdate runs, so
  // it stays cleared if that fails.
  if (!outline.IsEmpty() || Asks(requests, ZoneProperty::kClass) ||
      Asks(requests, ZoneProperty::kType) || Asks(requests, ZoneProperty::kOutputOrder)) {
    StateClear(EngineState::kPageAutoZoned);
  }
  zone = CallResult([&] {
    if (ZonesHaveBoxes() && !outline.polygon.empty()) {
      // Where zones have boxes, a polygon is cut into them. If that yields none, the polygon
      // itself goes on to ZoneUpdate.
      if (RectList boxes = BoxesOfPolygon(outline.polygon); !boxes.empty()) {
        outline = std::move(boxes);
      }
    }
    return ZoneUpdate(zone, requests, std::move(outline), ZoneView::kHost);
  });
  if (zone <= 0) return zone;
  ZoneSetFlags(zone, ZoneFlag::kMadeByHost);

  // Any depth but 1 counts as grey. This can't be judged from the requests alone: PictureCanBeMade
  // reads resolution, scale and compression from the zone, which has them after the update.
  const bool wants_grey = std::ranges::any_of(requests, [](const PropertyRequest& request) {
    return request.id == static_cast<uint32_t>(ZoneProperty::kPictureDepth) && request.value != 1;
  });
  return wants_grey && !PictureCanBeMade(zone) ? kNoZone : zone;
}

int DeleteZone(int zone) {
  if (const int refused = ApiStateCheck(ApiCall::kDeleteZone)) return refused;
  // Cleared ahead of the checks below, so even a call that they refuse ends automatic zoning.
  StateClear(EngineState::kPageAutoZoned);
  if (zone == kAllZones) {
    ZonesRemoveAll();
    return 0;
  }
  // Cells of a table can't be deleted singly. The type is asked for after ZoneCheck has found the
  // zone.
  if (ZoneCheck(zone, ZoneView::kHost) > 0 && ZoneGetType(zone) == ZoneType::kTableCell) {
    return Result(EngineError::kZoneNotDeletable);
  }
  return ZoneRemove(zone, ZoneView::kHost);
}

int ZoneGetProperties(int zone, std::span<PropertyRequest> requests, Rect* box,
                      std::span<Point>* points) {
  if (const int refused = ApiStateCheck(ApiCall::kZoneGetProperties)) return refused;
  zone = ZoneFetch(zone, requests, ZoneView::kHost);
  // Without an outline there is nothing to copy, and the answer of ZoneFetch goes back with `box`
  // and `points` untouched.
  const ZoneOutline* outline = ZoneGetOutline(zone);
  if (outline == nullptr) return zone;
  if (box != nullptr) *box = outline->box;
  // The caller's span is both room and result: it is cut down to what was written. Points that
  // don't fit are dropped without an error. A box takes two, its upper left and lower right
  // corners, so two boxes in room for three points lose the last corner.
  if (points != nullptr) {
    size_t copied = 0;
    const auto copy = [&](Point point) {
      if (copied < points->size()) (*points)[copied++] = point;
    };
    std::ranges::for_each(outline->polygon, copy);
    for (const Rect& part : outline->boxes) {
      copy({part.left, part.top});
      copy({part.right, part.bottom});
    }
    *points = points->first(copied);
  }
  return zone;
}

// The host's way, with a check of the state. The engine's own, below, goes without the check and
// CallResult.
int CreateImageZone(ZoneClass zone_class) {
  if (const int refused = ApiStateCheck(ApiCall::kZoneArea)) return refused;
  return CallResult([=] { return AddImageZone(zone_class, ZoneView::kHost); });
}

int AddImageZone(ZoneClass zone_class) {
  return AddImageZone(zone_class, ZoneView::kEngine);
}

}  // namespace dorvane
