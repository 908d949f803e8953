/*
 * Keeps one layout record for a zone, made from a pool on first request, and fills in the flags
 * that the types of the page's text zones tell.
 */
#include "engine/document/zone_layout.h"

#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constinit Pool<ZoneLayout> g_layouts{"zone layout", kPageLifetime, 16};

void FreeLayout(ZoneLayout* layout) {
  g_layouts.Free(layout);
}

}  // namespace

void ZoneLayoutInit() {
  kZoneLayout.ReleaseWith<FreeLayout>();
}

ZoneLayout& ZoneLayoutOf(int zone) {
  ZoneLayout* layout = kZoneLayout.Get(zone);
  if (layout == nullptr) {
    // Attached to the zone at once, so later calls return this same record.
    layout = g_layouts.New();
    kZoneLayout.Set(zone, layout);
  }
  return *layout;
}

void ZoneLayoutsOfPage() {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    ZoneLayout& layout = ZoneLayoutOf(zone);
    const ZoneType type = ZoneGetType(zone);
    if (type == ZoneType::kTableCell) {
      // Flags are added, so those set earlier stay.
      layout.layout_flags |= kTableCell;
      layout.table_id = ZoneGetInt(zone, ZoneProperty::kTable);
    }
    if (type == ZoneType::kList) layout.layout_flags |= kListZone;
    if (ZoneTypeIsCompound(zone)) layout.layout_flags |= kTableZone;
  }
}

}  // namespace dorvane
