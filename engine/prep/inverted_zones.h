// Zones of white text on black. Their part of the page is inverted, so that all text is read alike.
#ifndef DORVANE_ENGINE_PREP_INVERTED_ZONES_H_
#define DORVANE_ENGINE_PREP_INVERTED_ZONES_H_

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// Decides for zones that may be inverted whether they are. `blocks` are the page's dark blocks and
// `page` its ink, both of the label map's size.
void InvertedZonesDetect(const Bitmap& blocks, const Bitmap& page);

// Turns the page back below inverted zones, before zones are looked for again.
void InvertedZonesRestore();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_INVERTED_ZONES_H_
