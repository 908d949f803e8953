// Zones of white text on black. The text is read from the white of the page, but only within the
// dark block: that becomes the zone's shape.
#ifndef DORVANE_ENGINE_PREP_INVERTED_ZONES_H_
#define DORVANE_ENGINE_PREP_INVERTED_ZONES_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// Decides for zones that may be inverted (ZoneInversion::kToBeTested) whether they are. `blocks`
// are the page's dark blocks and `page` its ink, both of the label map's size. The blocks lose
// those that have become zones: what is left is to be inverted in the page itself.
void InvertedZonesDetect(Bitmap& blocks, const Bitmap& page);

// Inverts the page below inverted zones, which then are normal ones: before zones are looked for
// again.
void InvertedZonesRestore();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_INVERTED_ZONES_H_
