/*
 * Holds the engine's zones in one global table, as records of an outline and property slots, and
 * keeps in step what depends on them. ZoneUpdate makes and changes zones and Delete takes them
 * away; both mark walk lists and shapes as out of date and keep the longest outline current.
 * ZonesFor makes the lists again when a ZoneWalk asks. Number 0 is the defaults record, from which
 * new zones are copied. ZoneTableInit comes first; before it is called again, ZonesRemoveAll must
 * free the zones, as it only forgets them.
 */
#include "engine/zones/zone_table.h"

#include <algorithm>
#include <bitset>
#include <cassert>
#include <memory>

#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"
#include "engine/runtime/settings.h"
#include "engine/runtime/status.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

constexpr int kNoZone = Result(EngineError::kNoSuchZone);
constexpr EngineState kUnlocked = EngineState::kNone;
constexpr EngineState kLocked = EngineState::kRecognizing | EngineState::kZoneRecheck;

constexpr PropertyDescriptor Integer(ZoneProperty id, int32_t default_value) {
  return {static_cast<uint32_t>(id), PropertyType::kInteger, default_value, kLocked};
}
constexpr PropertyDescriptor Text(ZoneProperty id) {
  return {static_cast<uint32_t>(id), PropertyType::kString, 0, kLocked};
}
constexpr PropertyDescriptor Record(ZoneProperty id, PropertyType type, EngineState lock) {
  return {static_cast<uint32_t>(id), type, 0, lock};
}

using Id = ZoneProperty;
// Each descriptor has a slot in ZoneRecord, so a new entry here widens the records, too. The table
// in g_table is a copy, and ZoneSetReleaseCallback works on that.
constexpr std::array kProperties = {
    Integer(Id::kClass, static_cast<int32_t>(ZoneClass::kText)),
    Integer(Id::kType, 0),
    Integer(Id::kDrawingOrder, 1),
    Integer(Id::kReserved4, 0),
    Integer(Id::kLexiconSet, 1),
    Integer(Id::kWordChecking, 1),
    Integer(Id::kReserved7, 102),
    Integer(Id::kPictureCompression, 1),
    Integer(Id::kInversion, 0),
    Integer(Id::kOutputOrder, 1),
    Integer(Id::kPictureScale, 100),
    Integer(Id::kPictureXResolution, -1),
    Integer(Id::kPictureYResolution, -1),
    Integer(Id::kPictureDepth, 1),
    Integer(Id::kPictureStripRows, 64),
    Text(Id::kName),
    Text(Id::kBeginMark),
    Text(Id::kEndMark),
    Integer(Id::kFromPicture, 0),
    Integer(Id::kMarginSide, -1),
    Integer(Id::kTable, -1),
    Record(Id::kRecognitionData, PropertyType::kRecognitionPointer, kLocked),
    Record(Id::kPictureRecord, PropertyType::kPicturePointer, kLocked),
    Record(Id::kTextLines, PropertyType::kRecognitionPointer, kUnlocked),
    Integer(Id::kFlags, 0),
    Integer(Id::kNextInChain, 0),
    Record(Id::kImageStats, PropertyType::kPointer, kUnlocked),
    Record(Id::kOutlineShape, PropertyType::kPointer, kUnlocked),
    Record(Id::kLayoutInfo, PropertyType::kPointer, kUnlocked),
    Record(Id::kLayoutTable, PropertyType::kPointer, kUnlocked),
    Integer(Id::kShapeForm, 0),
    Record(Id::kLineList, PropertyType::kPointer, kUnlocked),
    Record(Id::kRegionQuery, PropertyType::kPointer, kUnlocked),
};

struct ZoneRecord {
  ZoneOutline outline;
  std::array<PropertySlot, kProperties.size()> properties;

  int32_t& Int(ZoneProperty property);
  // Shares the lookup above. The value is returned as a copy, so a const record isn't changed
  // through it.
  int32_t Int(ZoneProperty property) const { return const_cast<ZoneRecord*>(this)->Int(property); }
  ZoneClass Class() const { return static_cast<ZoneClass>(Int(Id::kClass)); }
  bool HasFlags(ZoneFlag flags) const { return (Int(Id::kFlags) & static_cast<int>(flags)) != 0; }
};

// Zones by number, in one of their orders.
class ZoneList {
 public:
  void Clear() { count_ = 0; }
  // Doesn't check for room: ZonesFor clears the list first and adds a number at most once, so
  // kLastZone entries are enough.
  void Add(int zone) { zones_[count_++] = static_cast<uint16_t>(zone); }
  std::span<uint16_t> Zones() { return {zones_.data(), count_}; }

 private:
  std::array<uint16_t, kLastZone> zones_{};
  size_t count_ = 0;
};

struct ZoneTable {
  std::array<PropertyDescriptor, kProperties.size()> properties = kProperties;
  ZoneRecord defaults;
  std::array<ZoneRecord*, kLastZone + 1> records{};  // null for a free number
  ZoneHooks hooks;
  bool shapes_are_valid = true;  // see ZoningLabelsValidGet

  // Made again after changes, when somebody asks for them.
  bool lists_are_valid = false;
  ZoneList by_number, text_in_output_order, in_drawing_order;
};

Pool<ZoneRecord> g_pool("region", kPageLifetime, 10);
constinit ZoneTable g_table;

Pool<OutlineShape> g_shapes("zone shape", kPageLifetime, 16);
constexpr ZoneAttachment<OutlineShape> kOutlineShape(ZoneProperty::kOutlineShape);

void OutlineShapeFree(OutlineShape* shape) {
  g_shapes.Free(shape);
}

// The address is used without a test for null, so the property has to be one of kProperties.
int32_t& ZoneRecord::Int(ZoneProperty property) {
  return PropertyFieldAddress(static_cast<uint32_t>(property), g_table.properties, properties)
      ->number;
}

// Number 0 gives the defaults record; RealZone is for callers that need an actual zone.
ZoneRecord* RecordOf(int zone) {
  if (zone < 0 || zone > kLastZone) return nullptr;
  return zone == 0 ? &g_table.defaults : g_table.records[static_cast<size_t>(zone)];
}
ZoneRecord* RealZone(int zone) {
  return zone > 0 ? RecordOf(zone) : nullptr;
}

// A selector beside the three named ones is taken as the number of a class.
bool BelongsTo(int selector, const ZoneRecord& record) {
  if (selector == kEveryZone || selector == kZonesInDrawingOrder) return true;
  if (selector == kTextZonesInOutputOrder) return record.Class() == ZoneClass::kText;
  return record.Class() == static_cast<ZoneClass>(selector);
}

bool IsHidden(int zone, ZoneView view) {
  const ZoneRecord* record = RealZone(zone);
  return view == ZoneView::kHost && record != nullptr && record->Class() == ZoneClass::kParked;
}

void SortBy(ZoneProperty order, std::span<uint16_t> zones) {
  // Equal orders go by number, which fixes the result although std::sort isn't stable: zones 1, 2,
  // 3 with orders 2, 1, 1 come out as 2, 3, 1.
  std::sort(zones.begin(), zones.end(), [order](uint16_t a, uint16_t b) {
    return std::pair(RecordOf(a)->Int(order), a) < std::pair(RecordOf(b)->Int(order), b);
  });
}

// Needed after a zone is made or deleted, or changes its class or an order; otherwise later walks
// would follow the old lists.
void ListsChanged() {
  g_table.lists_are_valid = false;
}

// The spans point into g_table and the next rebuild overwrites them, so ZoneWalk copies what it
// gets. For a class the answer is the list by number, from which ZoneWalk::Next picks.
std::span<const uint16_t> ZonesFor(int selector) {
  ZoneTable& table = g_table;
  if (!table.lists_are_valid) {
    table.by_number.Clear();
    table.text_in_output_order.Clear();
    table.in_drawing_order.Clear();
    for (int zone = 1; zone <= kLastZone; ++zone) {
      const ZoneRecord* record = RecordOf(zone);
      if (record == nullptr) continue;
      table.by_number.Add(zone);
      table.in_drawing_order.Add(zone);
      if (record->Class() == ZoneClass::kText) table.text_in_output_order.Add(zone);
    }
    SortBy(Id::kOutputOrder, table.text_in_output_order.Zones());
    SortBy(Id::kDrawingOrder, table.in_drawing_order.Zones());
    table.lists_are_valid = true;
  }
  if (selector == kTextZonesInOutputOrder) return table.text_in_output_order.Zones();
  if (selector == kZonesInDrawingOrder) return table.in_drawing_order.Zones();
  return table.by_number.Zones();
}

// Takes the lowest, so numbers of deleted zones are used again: with 1 and 3 taken, the next is 2.
// When none is free, -1 makes ZoneUpdate answer kNoZone.
int FirstFreeNumber(int last) {
  for (int zone = 1; zone <= last; ++zone) {
    if (RecordOf(zone) == nullptr) return zone;
  }
  return -1;
}

// The record's number, for kNewZone a free one; -1 for what the caller doesn't see.
int NumberOf(int zone, ZoneView view) {
  const int last = view == ZoneView::kHost ? kLastHostZone : kLastZone;
  if (zone == kNewZone) return FirstFreeNumber(last);
  // A free number passes as well: ZoneUpdate makes a zone there, while other callers find no
  // record for it.
  return zone >= 0 && zone <= last && !IsHidden(zone, view) ? zone : -1;
}

// The shapes themselves stay with their zones; ZonePaint stops using them until
// ZoningLabelsMarkValid.
void ShapesChanged() {
  g_table.shapes_are_valid = false;
  if (g_table.hooks.outlines_changed != nullptr) g_table.hooks.outlines_changed();
}

int32_t PointsOf(const ZoneOutline& outline) {
  return static_cast<int32_t>(outline.polygon.size() + 2 * outline.boxes.size());
}

// Zoning changes outlines by the hundred: all of them are looked at only when the longest may have
// gone.
void OutlineChanged(int32_t points_before, int32_t points) {
  // Runs after the table has changed. If the longest is 12 and that zone shrinks to 4, the records
  // are counted anew, perhaps to 8. A zone that goes from 6 to 4 leaves 12 as it is, and one that
  // grows to 15 raises it in the last line.
  int32_t most = StatusGet(StatusWord::kLongestOutline);
  if (points_before == most) {
    most = 0;
    for (const ZoneRecord* record : g_table.records) {
      if (record != nullptr) most = std::max(most, PointsOf(record->outline));
    }
  }
  StatusSet(StatusWord::kLongestOutline, std::max(most, points));
}

// Attachments of type kPointer, such as the outline shape, aren't touched here; Delete releases
// those itself.
void ReleaseRecognition(ZoneRecord& record) {
  record.Int(Id::kFlags) &= ~static_cast<int>(ZoneFlag::kWordsPrepared | ZoneFlag::kFinished);
  PropertyReleaseType(g_table.properties, PropertyType::kRecognitionPointer, record.properties);
  PropertyReleaseType(g_table.properties, PropertyType::kPicturePointer, record.properties);
}

ZoneRecord* NewRecord(int zone) {
  ZoneRecord* record = g_pool.New();
  // The copy may need memory for text and throw, and at this point nobody else owns the pool's
  // record.
  try {
    record->properties = g_table.defaults.properties;
  } catch (...) {
    g_pool.Free(record);
    throw;
  }
  for (PropertySlot& slot : record->properties) slot.pointer = nullptr;  // each zone has its own
  // Set before ZoneUpdate applies the requests, so that orders given by the caller win.
  record->Int(Id::kDrawingOrder) = zone;
  record->Int(Id::kOutputOrder) = zone;
  return record;
}

// Calls visit(zone) for the zones chained behind a record until it answers true, and answers that
// zone, or 0. A chain that bites its own tail ends, too.
template <typename Visit>
int FindInChain(const ZoneRecord& head, Visit visit) {
  int zone = head.Int(Id::kNextInChain);
  // No chain of different zones has more than kLastZone steps, so the limit cuts off only one that
  // goes round. A number without a zone ends the chain, too.
  for (int steps = 0; steps < kLastZone && RealZone(zone) != nullptr; ++steps) {
    if (visit(zone)) return zone;
    zone = RecordOf(zone)->Int(Id::kNextInChain);
  }
  return 0;
}

using ZoneSet = std::bitset<kLastZone + 1>;

// Other zones will get the numbers, so no chain may lead to them any more.
void Delete(const ZoneSet& doomed) {
  // With nothing doomed both loops are skipped, but the changes are still announced at the end.
  const int last = doomed.any() ? kLastZone : 0;
  for (int zone = 1; zone <= last; ++zone) {
    ZoneRecord* record = RecordOf(zone);
    if (record == nullptr || doomed[static_cast<size_t>(zone)]) continue;
    const auto stays = [&doomed](int chained) { return !doomed[static_cast<size_t>(chained)]; };
    int32_t& next = record->Int(Id::kNextInChain);
    // Done while the doomed records are still there, as the way leads through them. In the chain
    // 1, 2, 3, 4 without 2 and 3, zone 1 gets 4 as its next; if nothing behind it stays, it gets
    // 0.
    if (RealZone(next) != nullptr && !stays(next)) next = FindInChain(*record, stays);
  }
  int32_t most_points = 0;
  for (int zone = 1; zone <= last; ++zone) {
    if (!doomed[static_cast<size_t>(zone)]) continue;
    // Out of the table first, so that a release function can't reach the zone by its number any
    // more.
    ZoneRecord* record = std::exchange(g_table.records[static_cast<size_t>(zone)], nullptr);
    most_points = std::max(most_points, PointsOf(record->outline));
    ReleaseRecognition(*record);
    PropertyReleaseType(g_table.properties, PropertyType::kPointer, record->properties);
    g_pool.Free(record);
  }
  ListsChanged();
  // The records have left the table, so a new count sees only those that stay.
  OutlineChanged(most_points, 0);
  ShapesChanged();
}

template <typename Matches>
void DeleteWhere(Matches matches) {
  // Collected first and deleted together, so chains are mended and the hook is called once, not
  // for each zone.
  ZoneSet doomed;
  for (int zone = 1; zone <= kLastZone; ++zone) {
    const ZoneRecord* record = RecordOf(zone);
    if (record != nullptr && matches(*record)) doomed.set(static_cast<size_t>(zone));
  }
  Delete(doomed);
}

// What walks depend on, besides the class.
auto PlaceOf(const ZoneRecord& record) {
  return std::array{record.Int(Id::kDrawingOrder), record.Int(Id::kOutputOrder),
                    record.Int(Id::kTable)};
}

bool IsTableCell(const ZoneRecord& record) {
  return record.Int(Id::kType) == static_cast<int32_t>(ZoneType::kTableCell);
}

}  // namespace

// The box has to be declared ahead of the boxes: members are made in that order, and the list must
// be measured before it is moved away.
ZoneOutline::ZoneOutline(RectList list) : box(RectListBounds(list)), boxes(std::move(list)) {}

ZoneOutline::ZoneOutline(EngineVector<Point> corners) : polygon(std::move(corners)) {
  // A corner counts as a box of one pixel, so the polygon's box includes its outermost corners.
  for (const Point& corner : polygon) BoxUnion(box, {corner.x, corner.y, corner.x, corner.y});
}

// --- Making and deleting zones ---

int ZoneUpdate(int zone, PropertyRequests requests, ZoneOutline outline, ZoneView view) {
  zone = NumberOf(zone, view);
  if (zone < 0) return kNoZone;
  // Comes before anything is made or changed, so a bad outline leaves the table as it was.
  if (!RectListIsValid(outline.boxes)) return Result(EngineError::kBadOutline);

  // A new zone enters the table once nothing can fail any more.
  ZoneRecord* record = RecordOf(zone);
  const auto free_unused = [](ZoneRecord* unused) { g_pool.Free(unused); };
  // Owns a new record until it enters the table, so an error or an exception gives it back to the
  // pool.
  std::unique_ptr<ZoneRecord, decltype(free_unused)> made(
      record == nullptr ? NewRecord(zone) : nullptr, free_unused);
  if (made) record = made.get();

  // Noted before the requests are applied, to tell afterwards whether lists and recognition data
  // are out of date.
  const ZoneClass old_class = record->Class();
  const auto old_place = PlaceOf(*record);
  const int error = PropertySetAll(requests, g_table.properties, record->properties);
  // A new zone is dropped on an error. An existing one may have taken some requests already, so
  // the work below is still done for it and the error is returned at the end.
  if (error != 0 && made) return error;

  // An empty outline means that the zone keeps the one it has.
  const bool has_new_outline = !outline.IsEmpty();
  const int32_t points_before = PointsOf(record->outline);
  if (has_new_outline) record->outline = std::move(outline);
  if (!record->outline.IsEmpty()) {
    const bool has_boxes = record->outline.polygon.empty();
    // Follows the outline, whatever was requested. Without an outline the slot keeps its value,
    // which for a new zone first comes from the defaults.
    record->Int(Id::kShapeForm) =
        static_cast<int32_t>(has_boxes ? ZoneShapeForm::kBoxes : ZoneShapeForm::kPolygon);
  }
  const bool has_new_class = made != nullptr || record->Class() != old_class;
  if (made) g_table.records[static_cast<size_t>(zone)] = made.release();
  // Results from another class don't hold any more. In a new zone this clears the flags that came
  // with the copied defaults.
  if (has_new_class) ReleaseRecognition(*record);
  if (has_new_class || PlaceOf(*record) != old_place) ListsChanged();
  if (has_new_outline) OutlineChanged(points_before, PointsOf(record->outline));
  // ZoneGetRunShape gives table cells no shape, and they take nothing from other zones, so their
  // outlines make no shape out of date.
  if (has_new_outline && !IsTableCell(*record)) ShapesChanged();
  return error != 0 ? error : zone;
}

int ZoneRemove(int zone, ZoneView view) {
  const ZoneRecord* record = RealZone(NumberOf(zone, view));
  if (record == nullptr) return kNoZone;
  // A cell that has a layout table attached stays, and its number is returned as after a removal.
  if (IsTableCell(*record) && ZoneGetProperty(zone, Id::kLayoutTable) != nullptr) return zone;

  ZoneSet doomed;
  doomed.set(static_cast<size_t>(zone));
  // With a positive kTable the zone goes alone, and Delete links the chain past it. Otherwise the
  // zones behind it go too: in the chain 4, 5, 6, removing 4 removes all three.
  if (record->Int(Id::kTable) <= 0) {
    FindInChain(*record, [&doomed](int chained) {
      doomed.set(static_cast<size_t>(chained));
      return false;
    });
  }
  Delete(doomed);
  return zone;
}

void ZoneDeleteClass(ZoneClass zone_class) {
  DeleteWhere([=](const ZoneRecord& record) { return record.Class() == zone_class; });
}

void ZonesRemoveImageZones(ZoneClass zone_class) {
  DeleteWhere([=](const ZoneRecord& record) {
    return record.Class() == zone_class && record.HasFlags(ZoneFlag::kWholeImage);
  });
}

void ZonesRemoveAll() {
  DeleteWhere([](const ZoneRecord&) { return true; });
}

// --- Properties ---

int ZoneCheck(int zone, ZoneView view) {
  // The defaults record answers 0, so a test for an actual zone must ask for more than 0. kNewZone
  // gives kNoZone, because the number found for it is still free.
  return RecordOf(NumberOf(zone, view)) != nullptr ? zone : kNoZone;
}

// Values and errors share the result: a negative one may be an error or a value such as -1, the
// default of kTable. Zone 0 reads the defaults.
int32_t ZoneGetInt(int zone, ZoneProperty property) {
  PropertyRequest request(property);
  const int result = ZoneFetch(zone, {&request, 1});
  return result < 0 ? result : request.value;
}

const char* ZoneGetString(int zone, ZoneProperty property) {
  ZoneRecord* record = RealZone(zone);
  if (record == nullptr) return nullptr;
  const PropertySlot* slot =
      PropertyFieldAddress(static_cast<uint32_t>(property), g_table.properties, record->properties);
  // The text stays in the slot, so the pointer is good only until the property is changed or the
  // zone goes.
  return slot != nullptr && slot->text ? slot->text->c_str() : nullptr;
}

int ZoneFetch(int zone, std::span<PropertyRequest> requests, ZoneView view) {
  ZoneRecord* record = RecordOf(NumberOf(zone, view));
  if (record == nullptr) return kNoZone;
  const int error = PropertyGetAll(requests, g_table.properties, record->properties);
  return error != 0 ? error : zone;
}

// Points into the record, so it must not be kept past the zone's removal. Number 0 gives null,
// although the defaults have a record.
const ZoneOutline* ZoneGetOutline(int zone) {
  const ZoneRecord* record = RealZone(zone);
  return record != nullptr ? &record->outline : nullptr;
}

Rect ZoneGetBox(int zone) {
  const ZoneRecord* record = RealZone(zone);
  return record != nullptr ? record->outline.box : Rect{};
}

bool ZoneTestFlags(int zone, ZoneFlag flags) {
  const ZoneRecord* record = RealZone(zone);
  return record != nullptr && record->HasFlags(flags);
}
void ZoneSetFlags(int zone, ZoneFlag flags) {
  if (ZoneRecord* record = RealZone(zone)) record->Int(Id::kFlags) |= static_cast<int>(flags);
}

// --- What other modules hang on zones ---

void* ZoneGetProperty(int zone, ZoneProperty property) {
  ZoneRecord* record = RealZone(zone);
  if (record == nullptr) return nullptr;
  const PropertySlot* slot =
      PropertyFieldAddress(static_cast<uint32_t>(property), g_table.properties, record->properties);
  return slot != nullptr ? slot->pointer : nullptr;
}

int ZoneSetProperty(int zone, ZoneProperty property, void* attached) {
  ZoneRecord* record = RealZone(zone);
  if (record == nullptr) return kNoZone;
  return PropertySet({property, attached}, g_table.properties, record->properties);
}

int ZoneSetReleaseCallback(ZoneProperty property, void (*release)(void* record)) {
  return PropertySetRelease(static_cast<uint32_t>(property), g_table.properties, release);
}

void ZoneReleaseLexiconData(int zone) {
  if (ZoneRecord* record = RealZone(zone)) ReleaseRecognition(*record);
}

void ZonesReleaseLexiconData() {
  for (int zone = 1; zone <= kLastZone; ++zone) ZoneReleaseLexiconData(zone);
}

// --- Outline shapes ---

const OutlineShape* ZoneGetOutlineShape(int zone) {
  return kOutlineShape.Get(zone);
}

void ZoneSetOutlineShape(int zone, OutlineShape outline) {
  // Asked first, so that no shape is taken from the pool without a zone to own it. The defaults,
  // number 0, get none either.
  if (ZoneCheck(zone) > 0) kOutlineShape.Set(zone, g_shapes.New(std::move(outline)));
}

void ZoneClearOutlineShape(int zone) {
  kOutlineShape.Set(zone, nullptr);
}

void ZoneOutlinesClear() {
  for (const int zone : ZoneWalk(kEveryZone)) {
    if (ZoneGetClass(zone) != ZoneClass::kParked) ZoneClearOutlineShape(zone);
  }
}

// One answer for the whole table: a single changed outline or a deletion makes it false until
// ZoningLabelsMarkValid.
bool ZoningLabelsValidGet() {
  return g_table.shapes_are_valid;
}
void ZoningLabelsMarkValid() {
  g_table.shapes_are_valid = true;
}

// --- Walks ---

ZoneWalk::ZoneWalk(int selector) : selector_(selector) {
  assert(selector >= kEveryZone && selector <= kZonesInDrawingOrder);
  const std::span<const uint16_t> zones = ZonesFor(selector);
  // A copy, so zones may be made and removed while the walk goes on.
  zones_.assign(zones.begin(), zones.end());
}

int ZoneWalk::Next() {
  while (position_ < zones_.size()) {
    const int zone = zones_[position_++];
    const ZoneRecord* record = RecordOf(zone);
    // Passes over zones that have gone or left the selected class since the walk began. A zone
    // made since turns up only if it took over a number that is still ahead in the copy.
    if (record != nullptr && BelongsTo(selector_, *record)) return zone;
  }
  return 0;
}

int ZoneClassCount(ZoneClass zone_class) {
  // Slot 0 is always null, because the defaults live apart, so the count holds zones only.
  return static_cast<int>(std::ranges::count_if(g_table.records, [=](const ZoneRecord* record) {
    return record != nullptr && record->Class() == zone_class;
  }));
}

// --- Compound zones ---

bool ZoneTypeIsCompound(int zone) {
  const ZoneType type = ZoneGetType(zone);
  return type == ZoneType::kFramed || type == ZoneType::kFramedCaption || type == ZoneType::kTable;
}

int ZoneChainLength(int zone) {
  const ZoneRecord* record = RealZone(zone);
  // Only a kTable of 0 marks a head whose chain is counted; the default, -1, gives 0. The head
  // itself isn't part of the length.
  if (record == nullptr || record->Int(Id::kTable) != 0) return 0;
  int length = 0;
  FindInChain(*record, [&length](int) {
    ++length;
    return false;
  });
  return length;
}

int ZoneChainFindOverlap(int zone, const Rect& box) {
  const ZoneRecord* record = RealZone(zone);
  if (record == nullptr) return 0;
  return FindInChain(*record, [&box](int chained) {
    const Rect& around = RecordOf(chained)->outline.box;
    // The chained zone has to hold the whole box, edges included: {0, 0, 99, 49} answers for {10,
    // 10, 20, 20}, but not for {90, 10, 110, 20}.
    return around.top <= box.top && around.bottom >= box.bottom && around.left <= box.left &&
           around.right >= box.right;
  });
}

int ZonesDifferInLexiconSet(int a, int b) {
  if (ZoneCheck(a) < 0 || ZoneCheck(b) < 0) return kNoZone;
  return ZoneGetInt(a, Id::kLexiconSet) != ZoneGetInt(b, Id::kLexiconSet) ? 1 : 0;
}

// --- The table as a whole ---

void SetZoneHooks(const ZoneHooks& hooks) {
  g_table.hooks = hooks;
}

void ZoneTableInit() {
  g_table.records = {};
  ListsChanged();
  PropertyDefaults(g_table.properties, g_table.defaults.properties);
  // Comes after PropertyDefaults, which would put the 0 of kProperties back.
  g_table.defaults.Int(Id::kShapeForm) = StartupPropertyGet(StartupProperty::kZoneShapeForm);
  // Names the function that gives shapes back to g_shapes, before any zone can have one.
  kOutlineShape.ReleaseWith<OutlineShapeFree>();
}

void ZonesRotate180() {
  const PageRecord& page = CurrentPage();
  const int32_t right = page.width - 1, bottom = page.height - 1;
  const auto turn = [=](Rect& box) {
    // Left and right change places, as do top and bottom: on a width of 90, columns 5 to 60 become
    // 89 - 60 = 29 to 89 - 5 = 84. The four values are worked out before the box is overwritten.
    box = {right - box.right, bottom - box.bottom, right - box.left, bottom - box.top};
  };
  for (const uint16_t zone : ZonesFor(kEveryZone)) {
    ZoneOutline& outline = RecordOf(zone)->outline;
    // Without an outline the box is only the default one and marks no place on the page.
    if (!outline.IsEmpty()) turn(outline.box);
    for (Rect& box : outline.boxes) turn(box);
    for (Point& corner : outline.polygon) corner = {right - corner.x, bottom - corner.y};
    if (OutlineShape* shape = kOutlineShape.Get(zone)) {
      // Shapes turn along with the outlines, so they stay as valid as they were. The height is in
      // shape rows, rounded up: 41 page rows at a shift of 3 are (40 >> 3) + 1 = 6.
      RunShapeRotate180(shape->shape, page.width, ((page.height - 1) >> shape->row_shift) + 1);
    }
  }
}

}  // namespace dorvane
