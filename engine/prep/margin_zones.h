// Ink that text zones have taken in from the page's margins: the edge of the sheet, punched holes,
// bits of the facing page.
#ifndef DORVANE_ENGINE_PREP_MARGIN_ZONES_H_
#define DORVANE_ENGINE_PREP_MARGIN_ZONES_H_

#include <cstdint>

namespace dorvane {

// Looks at every text zone that reaches into the left or right margin. Where the ink there is a
// column of marks along the edge rather than text, the zone becomes a blank one and
// ZoneProperty::kMarginSide says why. `angle` is the page's rotation (StatusWord::kPageRotation),
// the margin's width is in pixels.
void MarginZonesReclassify(int32_t angle, int32_t margin);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_MARGIN_ZONES_H_
