// Splits a text zone of a page in two: between its lines, or down through all of them. What lies
// below or to the right goes into a new zone, which follows the old one.
#ifndef DORVANE_ENGINE_DOCUMENT_ZONE_SPLIT_H_
#define DORVANE_ENGINE_DOCUMENT_ZONE_SPLIT_H_

#include <cstdint>

#include "engine/document/document_records.h"

namespace dorvane {

enum class ZoneSplitMode : int32_t { kAtX = 0, kAtY = 1 };

// The id of the new zone; -1 when there is no such zone, or it can't be split there. Nothing
// changes then. The position is a place on the page.
int32_t DocZoneSplitById(int32_t id, ZoneSplitMode mode, int32_t position);

// The new zone, or null.
DocZone* DocZoneSplitAtY(DocPage& page, DocZone& zone, int32_t y);
DocZone* DocZoneSplitAtX(DocPage& page, DocZone& zone, int32_t x);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_ZONE_SPLIT_H_
