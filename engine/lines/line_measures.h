// The skew of a zone's text, and what a finished line says about its letters.
#ifndef DORVANE_ENGINE_LINES_LINE_MEASURES_H_
#define DORVANE_ENGINE_LINES_LINE_MEASURES_H_

#include <cstdint>

#include "engine/lines/line_record.h"

namespace dorvane {

double TangentOf(double degrees);

// In degrees, positive where the text rises to the right; 0 when the fragments don't tell.
double SkewAngleFromFragments(const FragmentVector& fragments);

// Gives every fragment its row offset. Returns the deskewed rows that they cover.
RowRange ApplySkewToFragments(FragmentList& fragments, double angle);

// Measures line.box and line.references on the main fragments.
void LineComputeReferences(LineRecord& line, double angle);

// Takes a fragment out of the text of the line; its words stay right.
void LineMoveFragmentToSecondary(LineRecord& line, FragmentList::iterator fragment);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_LINE_MEASURES_H_
