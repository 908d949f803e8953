// The zone table: the regions of the page that are read, and those that are kept apart.
//
// The host and automatic zoning make zones; text lines, recognition and the writers walk them. A
// zone is a number from 1 up, and what is known of it stands in its properties
// (engine/runtime/zone_property.h):
//
//   const int zone = ZoneUpdate(kNewZone, {{ZoneProperty::kType, ZoneType::kCaption}}, boxes);
//   for (const int text_zone : ZoneWalk(ZoneClass::kText)) {
//     if (ZoneGetType(text_zone) == ZoneType::kCaption) ...
//   }
//
// Zone 0 is the record of defaults that new zones start from. Without a zone, answers are
// kNoSuchZone, functions that answer a pointer say null, and boxes are empty.
//
// Only tests call ZoneChainLength and ZonesDifferInLexiconSet so far.
#ifndef DORVANE_ENGINE_ZONES_ZONE_TABLE_H_
#define DORVANE_ENGINE_ZONES_ZONE_TABLE_H_

#include <cstdint>
#include <iterator>
#include <span>
#include <utility>

#include "engine/bitmap/polygon.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/run_shape.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/property.h"
#include "engine/runtime/rect.h"
#include "engine/runtime/zone_property.h"

namespace dorvane {

inline constexpr int kLastZone = 2510;
inline constexpr int kLastHostZone = 2500;  // the others are the engine's own

// What page preparation has found: places where rules cross, text that lies over pictures, and
// solid regions.
inline constexpr int kRuleCrossingsZone = 2501;
inline constexpr int kPictureTextZone = 2502;
inline constexpr int kSolidRegionsZone = 2503;

// Hosts see neither parked zones nor the engine's own.
enum class ZoneView { kEngine, kHost };

// What a zone covers: boxes, which may overlap, or the inside of a polygon.
struct ZoneOutline {
  ZoneOutline() = default;
  ZoneOutline(RectList list);
  ZoneOutline(EngineVector<Point> corners);

  bool IsEmpty() const { return boxes.empty() && polygon.empty(); }

  Rect box;  // around all of it
  RectList boxes;
  EngineVector<Point> polygon;
};

// --- Making and deleting zones ---

// Changes a zone, or makes one where there is none; kNewZone finds a free number. Returns its
// number, or an error: then there is no new zone, and a known one keeps the changes before the
// refused one. An empty outline changes nothing; another one also sets kShapeForm.
int ZoneUpdate(int zone, PropertyRequests requests, ZoneOutline outline = {},
               ZoneView view = ZoneView::kEngine);

// Deletes a zone, and with the head of a compound zone all the others. A table cell that layout
// analysis still holds stays. Returns the zone's number.
int ZoneRemove(int zone, ZoneView view = ZoneView::kEngine);

void ZoneDeleteClass(ZoneClass zone_class);
void ZonesRemoveImageZones(ZoneClass zone_class);  // those that cover the whole image
void ZonesRemoveAll();

// --- Properties ---

// The zone's number, or kNoSuchZone.
int ZoneCheck(int zone, ZoneView view = ZoneView::kEngine);

// Values are kNoSuchZone or kNoSuchProperty where there are none; text is null.
int32_t ZoneGetInt(int zone, ZoneProperty property);
const char* ZoneGetString(int zone, ZoneProperty property);
inline ZoneClass ZoneGetClass(int zone) {
  return static_cast<ZoneClass>(ZoneGetInt(zone, ZoneProperty::kClass));
}
inline ZoneType ZoneGetType(int zone) {
  return static_cast<ZoneType>(ZoneGetInt(zone, ZoneProperty::kType));
}

// Returns the zone's number. kNotAllowed for properties that are locked during recognition.
template <PropertyNumber Number>
int ZoneSetInt(int zone, ZoneProperty property, Number value) {
  return ZoneUpdate(zone, {{property, value}});
}

// Reads several properties at once. Returns the zone's number.
int ZoneFetch(int zone, std::span<PropertyRequest> requests, ZoneView view = ZoneView::kEngine);

const ZoneOutline* ZoneGetOutline(int zone);
Rect ZoneGetBox(int zone);

// Flags are never locked.
bool ZoneTestFlags(int zone, ZoneFlag flags);  // any of them
void ZoneSetFlags(int zone, ZoneFlag flags);

// --- What other modules hang on zones ---

void* ZoneGetProperty(int zone, ZoneProperty property);
int ZoneSetProperty(int zone, ZoneProperty property, void* record);  // 0 or an error
int ZoneSetReleaseCallback(ZoneProperty property, void (*release)(void* record));

// The same with its type, for the module that owns the records:
//
//   inline constexpr ZoneAttachment<ZoneInk> kZoneInk(ZoneProperty::kRegionQuery);
//
//   kZoneInk.ReleaseWith<ZoneInkFree>();  // once, at start-up
//   kZoneInk.Set(zone, ink);
//
// A record that was set belongs to the zone. It is released when another takes its place, when the
// zone is deleted, and with ZoneReleaseLexiconData if recognition has made it.
template <typename Record>
class ZoneAttachment {
 public:
  explicit constexpr ZoneAttachment(ZoneProperty property) : property_(property) {}

  Record* Get(int zone) const { return static_cast<Record*>(ZoneGetProperty(zone, property_)); }
  int Set(int zone, Record* record) const { return ZoneSetProperty(zone, property_, record); }

  template <void (*Release)(Record*)>
  void ReleaseWith() const {
    ZoneSetReleaseCallback(property_, [](void* record) { Release(static_cast<Record*>(record)); });
  }

 private:
  ZoneProperty property_;
};

// Forgets what recognition and picture output have found out about a zone, or about all of them.
void ZoneReleaseLexiconData(int zone);
void ZonesReleaseLexiconData();

// --- Outline shapes ---

// The pixels that a zone owns, as zoning has found them (zoning_labels.h).
// Columns are those of the page; a row stands for 2^row_shift rows of the page.
struct OutlineShape {
  RunShape shape;
  int row_shift = 0;
};

const OutlineShape* ZoneGetOutlineShape(int zone);  // null without one
void ZoneSetOutlineShape(int zone, OutlineShape outline);
void ZoneClearOutlineShape(int zone);
void ZoneOutlinesClear();  // but for those of parked zones

// True while the zones' outline shapes are what they own now. Every change of zones ends that.
bool ZoningLabelsValidGet();
void ZoningLabelsMarkValid();

// --- Walks ---

// Goes through the zones of a class, through kEveryZone, or in one of the two orders. Whatever
// happens to the table meanwhile, the walk goes on with what there was at its beginning; it leaves
// out zones that have been deleted or changed their class.
class ZoneWalk {
 public:
  explicit ZoneWalk(int selector);
  explicit ZoneWalk(ZoneClass zone_class) : ZoneWalk(ZonesOf(zone_class)) {}

  int Next();  // 0 at the end

  class Iterator {
   public:
    explicit Iterator(ZoneWalk& walk) : walk_(walk), zone_(walk.Next()) {}
    int operator*() const { return zone_; }
    void operator++() { zone_ = walk_.Next(); }
    bool operator==(std::default_sentinel_t) const { return zone_ == 0; }

   private:
    ZoneWalk& walk_;
    int zone_;
  };
  Iterator begin() { return Iterator(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  int selector_;
  size_t position_ = 0;
  EngineVector<uint16_t> zones_;
};

int ZoneClassCount(ZoneClass zone_class);

// --- Compound zones ---

bool ZoneTypeIsCompound(int zone);

// The zones chained behind a zone that heads a table; 0 behind all others.
int ZoneChainLength(int zone);

// The first zone in the chain that covers all of the box, or 0.
int ZoneChainFindOverlap(int zone, const Rect& box);

// 1 or 0, or kNoSuchZone.
int ZonesDifferInLexiconSet(int a, int b);

// --- The table as a whole ---

// What depends on zones in the folders above.
struct ZoneHooks {
  void (*outlines_changed)() = nullptr;
};
void SetZoneHooks(const ZoneHooks& hooks);

// An empty table with the defaults of the start-up properties.
void ZoneTableInit();

// Turns all zones by half a turn, together with the page.
void ZonesRotate180();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONE_TABLE_H_
