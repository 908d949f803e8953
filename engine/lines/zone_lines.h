// The text lines of the page's zones.
#ifndef DORVANE_ENGINE_LINES_ZONE_LINES_H_
#define DORVANE_ENGINE_LINES_ZONE_LINES_H_

namespace dorvane {

// For a new image: the measures that lines are built by, and the memory that all lines share.
void PageLinesInit();

// Frees the lines of one zone or of all. They are found again when they are needed.
void ZoneLinesReset(int zone);
void ZoneLinesResetAll();

// While this is on, lines that have become words stay with their zone.
void KeepZoneLines(bool keep);

// Frees all lines, and then what all lines of the page share.
void PageLinesFree();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_ZONE_LINES_H_
