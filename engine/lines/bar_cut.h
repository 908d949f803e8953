// Cuts bars, such as underlines and rules, out of the text that they touch or run through, and
// leaves whole letters.
#ifndef DORVANE_ENGINE_LINES_BAR_CUT_H_
#define DORVANE_ENGINE_LINES_BAR_CUT_H_

#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/fragments/fragment_containers.h"
#include "engine/fragments/region_query.h"
#include "engine/lines/letter_feet.h"
#include "engine/lines/line_builder.h"

namespace dorvane {

// The ink of a fragment without its bars, in a bitmap of the fragment's box. Letters whose feet
// they cover go on to where those beside them end.
Bitmap CutBarsOut(Fragment& fragment, const FragmentVector& bars, const LetterFeet& feet);

// What is left of the fragment then, in pieces that are at least so wide. `owner` describes its
// zone.
FragmentVector TextWithoutBars(Fragment& fragment, const FragmentVector& bars,
                               const LetterFeet& feet, const RegionQuery& owner,
                               int32_t least_width);

// Notes the bar as a rule of the zone, which words may be underlined by.
void NoteAsRule(const Fragment& bar, LineBuilder& builder);
void ForgetAsRule(const Fragment& bar, LineBuilder& builder);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_BAR_CUT_H_
