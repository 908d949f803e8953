// Between a letter and its dot or accent, small print on a screen has only a paler pixel.
#ifndef DORVANE_HOSTKIT_ACCENT_GAPS_H_
#define DORVANE_HOSTKIT_ACCENT_GAPS_H_

#include "hostkit/pix_pointer.h"

namespace dorvane {

// Makes these pixels of a picture of 8 bits a pixel paler.
void OpenAccentGaps(Pix* grey);

}  // namespace dorvane

#endif  // DORVANE_HOSTKIT_ACCENT_GAPS_H_
