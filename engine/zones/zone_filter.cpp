/*
 * Answers yes-or-no questions about a zone from its class, type, inversion and flags, and puts
 * such a question to a walk over the zone table to count or paint. ZoneIdsSnapshot and
 * ZonesRemoveNew are a pair for one selector: the first notes what exists, the second removes what
 * has come since.
 */
#include "engine/zones/zone_filter.h"

#include <algorithm>

#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

bool HasInversion(int zone, ZoneInversion inversion) {
  return ZoneGetInt(zone, ZoneProperty::kInversion) == static_cast<int32_t>(inversion);
}

}  // namespace

bool ZoneIsInvertedFlag(int zone) {
  return HasInversion(zone, ZoneInversion::kWhiteOnBlack);
}

bool ZoneIsInversionCandidate(int zone) {
  return ZoneGetClass(zone) == ZoneClass::kText && HasInversion(zone, ZoneInversion::kToBeTested);
}

bool ZoneIsOfHost(int zone) {
  return ZoneTestFlags(zone, ZoneFlag::kMadeByHost);
}

bool ZoneIsHostPicture(int zone) {
  return ZoneGetClass(zone) == ZoneClass::kPicture && ZoneIsOfHost(zone);
}

bool ZoneIsCover(int zone) {
  switch (ZoneGetClass(zone)) {
    case ZoneClass::kText:
    case ZoneClass::kBlank:
      return true;
    case ZoneClass::kPicture:
      // A solid picture is neither cover nor content, since ZoneIsContent asks here too.
      return ZoneGetType(zone) != ZoneType::kSolidPicture;
    default:
      return false;
  }
}

bool ZoneIsContent(int zone) {
  const bool is_gap =
      ZoneGetClass(zone) == ZoneClass::kBlank && ZoneGetType(zone) == ZoneType::kPictureGap;
  return ZoneIsCover(zone) && !is_gap;
}

int ZonesCountFiltered(ZoneFilter filter) {
  int count = 0;
  for (const int zone : ZoneWalk(kEveryZone)) count += filter(zone);
  return count;
}

void ZonesPaintFiltered(Bitmap& bitmap, const PolygonPlace& place, ZoneFilter filter) {
  for (const int zone : ZoneWalk(kEveryZone)) {
    if (filter(zone)) ZonePaint(zone, bitmap, place);
  }
}

ZoneIds ZoneIdsSnapshot(int selector) {
  ZoneIds zones;
  for (const int zone : ZoneWalk(selector)) zones.push_back(static_cast<uint16_t>(zone));
  // Walks may go by output or drawing order, but the binary search in ZonesRemoveNew needs rising
  // numbers.
  std::ranges::sort(zones);
  return zones;
}

void ZonesRemoveNew(int selector, const ZoneIds& known) {
  // The walk has its own copy of the numbers, so zones can go while it runs.
  for (const int zone : ZoneWalk(selector)) {
    if (zone <= kLastHostZone && !std::ranges::binary_search(known, zone)) ZoneRemove(zone);
  }
}

}  // namespace dorvane
