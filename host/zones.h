// Gives the engine a zone for every zone of the page that it is to read.
#ifndef DORVANE_HOST_ZONES_H_
#define DORVANE_HOST_ZONES_H_

#include "hostkit/host_api.h"

namespace dorvane {

// Text zones for this engine; all others stay with the host.
inline bool IsReadHere(const CZone& zone) {
  return zone.type != kZoneTypePicture && zone.engine == kZoneEngineDorvane &&
         zone.content != kZoneContentNone;
}

// kNoTextZones when the page has none. After a refusal the zones made so far are still there.
HostResult SetRegionIntoDorvane(PageHandle handle, const CPage& page);

// Whether a letter may be read as this character: its zone may allow only some. Their filters end
// with the page.
bool ZoneAllows(const CPage& page, const LETTER& letter, char16_t character);
void FreeZoneFilters();

// The engine has ended, and its filters with it.
void ForgetZoneFilters();

}  // namespace dorvane

#endif  // DORVANE_HOST_ZONES_H_
