// ½, ¼ and ¾, told apart by their figures.
//
// As a whole they look alike: a stroke across fills most of each, and the small figures beside it
// differ by a few pixels. So each figure is cut out and read by itself.
#ifndef DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_
#define DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_

#include "engine/classify/letter.h"

namespace dorvane {

bool IsFractionSign(int code);  // in the current code page

// For a letter that reads as one of them best, but for a percent sign.
void ReadFractionSign(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FRACTION_SIGN_H_
