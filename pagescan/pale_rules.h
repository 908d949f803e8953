// On a screen, the cells of a spreadsheet have pale lines between them, and those of other tables
// frames with pale sides. Half of them would become ink, and break up the rows of the text. Those
// of scans are thicker and slope; table_rules.h tells of them.
#ifndef DORVANE_PAGESCAN_PALE_RULES_H_
#define DORVANE_PAGESCAN_PALE_RULES_H_

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `grey` has 8 bits a pixel. Thin lines across and down that are far paler than print get the grey
// of the ground beside them, and so do the dark sides of frames that look carved.
void RemovePaleRules(Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_PALE_RULES_H_
