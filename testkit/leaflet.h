// Small pages made by chance, crowded as a shop's leaflet: words, numbers and marks of many sizes
// and fonts on shared lines, with rules, frames, discs and grey areas across them, some worn, some
// askew or turned. No reader could make sense of them all, but none may upset the engine.
//
// The same seed always draws the same page.
#ifndef DORVANE_TESTKIT_LEAFLET_H_
#define DORVANE_TESTKIT_LEAFLET_H_

#include "testkit/page_image.h"

namespace dorvane::testkit {

struct Leaflet {
  PageImage image;
  int dpi = 0;
};

Leaflet DrawLeaflet(unsigned seed);

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_LEAFLET_H_
