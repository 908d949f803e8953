// The page's label map: a reduced image of the page in which each cell names the zone that owns it
// (engine/bitmap/label_map.h), and the scales that all of zoning shares.
//
// There is a map for each page that has been loaded. Automatic zoning works in it, and zones with
// polygons get their outline shapes from it. Zones of boxes need no labels.
#ifndef DORVANE_ENGINE_ZONES_ZONING_LABELS_H_
#define DORVANE_ENGINE_ZONES_ZONING_LABELS_H_

#include <cstdint>

#include "engine/bitmap/label_map.h"

namespace dorvane {

// Null while no page is loaded.
LabelEquivTable* ZoningLabelTable();

// Makes the map for the current page, and deletes the parked zones: what they say goes by the map
// before. 0 or kOutOfMemory.
int ZoningLabelTableReset();
void ZoningLabelTableFree();

// Zoning's images come in levels. Level 1 has the map's size, and each further one twice that in
// both directions; level 0 has half of it. The shifts lead there from the page.
int ZoningShiftX(int level);
int ZoningShiftY(int level);
int32_t ZoningMapWidthAt(int level);
int32_t ZoningMapHeightAt(int level);

// Settles who owns the pixels where zones overlap: the one that is drawn last, and nobody under
// blank zones. Afterwards each zone with a polygon has its outline shape; zones of boxes have none.
// 0 or an error.
int ZoningLabelsFromZones();

// Brings the zones' shapes up to date with a page that has been loaded. 0 or an error.
int ZonesRefreshAfterLoad();

// Takes the places where rules cross out of the label map.
void LabelMapClearRuleCrossings(LabelEquivTable& table);

// Gives each zone the cells of the label map that carry its number: as its outline shape, or as its
// boxes where the engine's zones have boxes. Text and picture zones without any cell are removed
// then. The map is gone until its next reset.
void ZoneShapesFromLabels(LabelEquivTable& table);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_ZONING_LABELS_H_
