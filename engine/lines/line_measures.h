// What a finished line says about its letters.
#ifndef DORVANE_ENGINE_LINES_LINE_MEASURES_H_
#define DORVANE_ENGINE_LINES_LINE_MEASURES_H_

#include "engine/lines/line_record.h"

namespace dorvane {

// Whether a character is so much higher than one beside it, and begins as high, that this one is
// raised, as the pence of a price. A bar or a rule would begin above it.
bool IsRaisedBeside(const Rect& raised, const Rect& character);

// Measures line.box and line.references on the main fragments.
void LineComputeReferences(LineRecord& line);

// A line of figures and capitals doesn't tell how high an x is. There it's no lower than this.
bool TellsXHeight(const LineReferences& line);
int32_t LeastXHeight(const LineReferences& line);

// True when the fragment's strokes or gaps are much wider than those of the line.
bool FragmentStrokeOutlier(Fragment& fragment, LineRecord& line);

// Takes a fragment out of the text of the line; its words stay right.
void LineMoveFragmentToSecondary(LineRecord& line, FragmentList::iterator fragment);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_MEASURES_H_
