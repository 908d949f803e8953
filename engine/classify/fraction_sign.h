// ½, ¼ and ¾, told apart by their figures.
//
// As a whole they look alike: a stroke across fills most of each, and the small figures beside it
// differ by a few pixels. So each figure is cut out and read by itself.
#ifndef DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_
#define DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_

#include <string_view>

#include "engine/classify/letter.h"

namespace dorvane {

bool IsFractionSign(int code);              // in the current code page
int FractionSignOf(std::string_view text);  // of "3/4"; 0 where the code page has none

// For a letter that reads as one of them best, but for a percent sign.
void ReadFractionSign(Letter& letter);

// For a letter that reads weakly, if at all: formulas and recipes have a level bar between the
// figures, which then look like a 4 or a 6.
void ReadStackedFraction(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_
