// Text zones that reach into the margins of the page hold noise there: the edge of the sheet,
// holes, the page behind.
#ifndef DORVANE_ENGINE_PREP_MARGIN_ZONES_H_
#define DORVANE_ENGINE_PREP_MARGIN_ZONES_H_

#include <cstdint>

namespace dorvane {

// Sets ZoneProperty::kMarginSide. `angle` is the page's rotation (StatusWord::kPageRotation), the
// margin's width is in pixels.
void MarginZonesReclassify(int32_t angle, int32_t margin);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MARGIN_ZONES_H_
