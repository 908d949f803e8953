// Which zones of the page-text document are fragments of one block of text: pieces of a row that
// was cut apart side by side, or of a paragraph, one above the other.
#ifndef DORVANE_ENGINE_LAYOUT_ZONE_GRAPH_H_
#define DORVANE_ENGINE_LAYOUT_ZONE_GRAPH_H_

#include "engine/document/page_document.h"

namespace dorvane {

struct ZonePair {
  DocZone* first;  // takes in the second
  DocZone* second;
};

// The pairs to join, in this order: a zone that has taken in others stands for them.
EngineVector<ZonePair> ZoneGraphMerge(const DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_ZONE_GRAPH_H_
