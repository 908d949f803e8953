// Joins two text zones of a page into one, line by line: lines that stand side by side become one
// line, the others keep their order down the page.
#ifndef DORVANE_ENGINE_DOCUMENT_ZONE_JOIN_H_
#define DORVANE_ENGINE_DOCUMENT_ZONE_JOIN_H_

#include <cstdint>

namespace dorvane {

// The second zone ends in the first one. False when they can't be joined; nothing changes then.
bool JoinZones(int32_t id, int32_t joined_id);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_ZONE_JOIN_H_
