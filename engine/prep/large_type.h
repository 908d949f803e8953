// A line of large type may stand so close to a column of text that zoning takes both for one
// region: a quotation that reaches over from the next column. Here they part again.
#ifndef DORVANE_ENGINE_PREP_LARGE_TYPE_H_
#define DORVANE_ENGINE_PREP_LARGE_TYPE_H_

#include "engine/bitmap/bitmap.h"
#include "engine/zones/working_resolution.h"

namespace dorvane {

// Makes zones of the lines of large type that reach sideways out of the columns they are in. What
// is left of a column may be in pieces. `ink` is the page at a reduced scale.
void ZonesPartLargeType(const Bitmap& ink, const ReductionShifts& shifts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_LARGE_TYPE_H_
