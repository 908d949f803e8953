// Cuts bars, such as underlines and rules, out of the text that they touch or run through, and
// leaves whole letters.
#ifndef DORVANE_ENGINE_LINES_BAR_CUT_H_
#define DORVANE_ENGINE_LINES_BAR_CUT_H_

#include "engine/bitmap/bitmap.h"
#include "engine/fragments/fragment_containers.h"

namespace dorvane {

// The ink of a fragment without its bars, in a bitmap of the fragment's box.
Bitmap CutBarsOut(Fragment& fragment, const FragmentVector& bars);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BAR_CUT_H_
