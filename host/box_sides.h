// Sides of boxes that recognition has not kept as rules, as they are short: tick boxes, the boxes
// of a form on a skewed scan, bars of a chart. Text is full of strokes like these, but they join to
// boxes. Whoever makes a document of the page misses them.
#ifndef DORVANE_HOST_BOX_SIDES_H_
#define DORVANE_HOST_BOX_SIDES_H_

#include <vector>

#include "engine/document/document_records.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Adds them to the page's rules, but for those in `pictures`, which are places on its image. What
// was read in them leaves the page, and text above one isn't underlined.
void AddBoxSides(DocPage& page, const std::vector<Rect>& pictures);

}  // namespace dorvane

#endif  // DORVANE_HOST_BOX_SIDES_H_
