// Finds a straight stroke in a blob, an underline or a rule that touches text, and cuts it out.
#ifndef DORVANE_ENGINE_LINES_SEGMENT_LINE_H_
#define DORVANE_ENGINE_LINES_SEGMENT_LINE_H_

#include "engine/lines/blob.h"

namespace dorvane {

// True when there was a stroke: the blob is gone then, and what is left of it was put in front of
// `pieces`.
bool FitSegmentLine(Blob* blob, bool is_vertical, Blob*& pieces);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_SEGMENT_LINE_H_
