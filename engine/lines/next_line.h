// The way from text lines to words: the word stage takes the lines of the page one by one, as
// blobs.
//
//   ZoneLineIterStart(ZoneSourceTextZones());
//   BlobLine line;
//   while (NextLineBlobs(false, line) != NextLine::kNoMoreZones) ...
#ifndef DORVANE_ENGINE_LINES_NEXT_LINE_H_
#define DORVANE_ENGINE_LINES_NEXT_LINE_H_

#include <cstdint>

#include "engine/lines/blob.h"
#include "engine/lines/line_record.h"

namespace dorvane {

class ZoneSource;  // zone_row_scan.h

enum class NextLine : int {
  kLine = 0,      // `line` holds the next one
  kNotNow = -1,   // memory is short: finish the words that wait, or stop if cancelled
  kZoneEnd = -4,  // the zone has no more lines
  kNoMoreZones = -6,
};

struct BlobLine {
  Blob* blobs =
      nullptr;  // from left to right; they now belong to the caller. Null: nothing to read
  int zone_id = 0;
  LineReferences references;
};

// For each recognition run. The lines of a zone are found when its first one is asked for.
void ZoneLineIterStart(ZoneSource zones);
void ZoneLineIterEnd();

// `words_are_queued`: there are words whose end would free memory.
NextLine NextLineBlobs(bool words_are_queued, BlobLine& line);

// How much of the text zones has been handed out: from 0 to 1, which it also is while nobody takes
// lines.
double ShareOfTextTaken();

// True while lines of the zone may still come that reach below the row.
bool ZoneLinesPendingBelow(int zone, int32_t row);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_NEXT_LINE_H_
