// The way into layout analysis and back: the zones, pictures and rule lines of a page become its
// regions, and what the passes have found out about the regions becomes the layout of the zones.
#ifndef DORVANE_ENGINE_LAYOUT_ZONE_REGIONS_H_
#define DORVANE_ENGINE_LAYOUT_ZONE_REGIONS_H_

#include "engine/layout/layout_page.h"

namespace dorvane {

// With `read_kinds` the regions begin with what an earlier run has found out.
void ZoneToLaRegions(LaPage& page, LaCallbackTable& table, bool read_kinds);

enum class WriteBack {
  kAll,
  kKinds,  // only what kind of text a zone is
  kOrder,  // only the output order
};
void LaWriteBack(LaPage& page, LaCallbackTable& table, WriteBack what);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_ZONE_REGIONS_H_
