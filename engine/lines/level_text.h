// Words are read by how high their letters stand. So where the lines of a zone are skewed or bend,
// they are handed on level: their letters are moved up or down, and on steep slopes each column of
// their ink. What leaves the word stage is moved back.
#ifndef DORVANE_ENGINE_LINES_LEVEL_TEXT_H_
#define DORVANE_ENGINE_LINES_LEVEL_TEXT_H_

#include "engine/lines/blob.h"
#include "engine/lines/line_record.h"

namespace dorvane {

// How each of the zone's lines is to be moved.
EngineVector<LevelShift> LevelShiftsOf(int zone, const ZoneLineList& lines);

void BlobMakeLevel(Blob& blob, const LevelShift& level);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LEVEL_TEXT_H_
