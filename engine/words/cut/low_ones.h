// The 1 of old-style figures: a bar with serifs, as low as an x. Anywhere but in a number, such a
// bar is a part of a letter that fell apart.
#ifndef DORVANE_ENGINE_WORDS_CUT_LOW_ONES_H_
#define DORVANE_ENGINE_WORDS_CUT_LOW_ONES_H_

#include "engine/classify/letter.h"

namespace dorvane {

// Whether the letters of a word, as far as they're clear, are those of a number.
bool MayHaveLowOnes(const Letter* letters);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_LOW_ONES_H_
