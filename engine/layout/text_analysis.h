// Text analysis: a second look at pages whose columns are in each other's way. The regions of a
// group are divided into strips in several ways; the best of these tells which regions are columns
// and which are set apart.
#ifndef DORVANE_ENGINE_LAYOUT_TEXT_ANALYSIS_H_
#define DORVANE_ENGINE_LAYOUT_TEXT_ANALYSIS_H_

#include "engine/layout/layout_page.h"

namespace dorvane {

// How many regions of an analysed page are in each other's way.
int32_t LaTextConflictQuery(const LaPage& page);

// Looks at the page again, when it has conflicts. It must be analysed anew afterwards: its groups
// and columns are forgotten.
void LaRun(LaPage& page);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_TEXT_ANALYSIS_H_
