// Typewriters give each character a place of one width, and the places of a line stand side by side
// from its first character to its last. So where letters touch or have fallen apart, their places
// tell where one ends.
//
// The centres of typed characters keep one distance. Those of ordinary print, taken by any
// distance, fall everywhere.
#ifndef DORVANE_ENGINE_LINES_TYPED_PLACES_H_
#define DORVANE_ENGINE_LINES_TYPED_PLACES_H_

#include "engine/lines/line_record.h"

namespace dorvane {

// The places of each line; none for lines that aren't typed. `page_pitch` is the width of a place
// where the page is known to be typed, 0 before: a few short lines alone don't prove it.
EngineVector<TypedPlaces> TypedPlacesOf(const ZoneLineList& lines, double& page_pitch);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_TYPED_PLACES_H_
