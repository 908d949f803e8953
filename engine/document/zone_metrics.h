// Where the zones of the finished page lie: text boxes around their lines, the extents of the page,
// and which lines give way to a picture or to another zone.
//
// Until then lines stand in page coordinates; DocZonesRelativeLines moves each into its zone. That
// happens once for a page.
#ifndef DORVANE_ENGINE_DOCUMENT_ZONE_METRICS_H_
#define DORVANE_ENGINE_DOCUMENT_ZONE_METRICS_H_

#include "engine/document/page_document.h"

namespace dorvane {

// Puts a text box around the lines of each zone, which then also becomes the zone's own box. Where
// the document's layout matters, zones that follow each other in a column are joined.
void DocZoneMetricsFromLines(DocPage& page, bool copy_to_box);

// All the rest, in its order.
void DocZonesFinalizeMetrics(PageDocument& document);

// The vertical extent of each group of zones, told in all of them.
void DocZoneGroupSpans(DocPage& page);

// --- Steps of DocZonesFinalizeMetrics ---

void DocZoneObstacleMarks(DocPage& page);
void DocPageBandStats(PageDocument& document);
void DocZonesRelativeLines(DocPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_ZONE_METRICS_H_
