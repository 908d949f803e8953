// Tells an m from what has as many stems. Those of an m stand evenly, while an r that touches an n
// keeps it farther off, at least in most types with serifs, whose letters touch most. In others the
// arm of the r still ends before the n. Ones that touch have no arches, but feet.
#ifndef DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_
#define DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_

#include <cstdint>

#include "engine/classify/letter.h"

namespace dorvane {

// Puts that of both first which the ink shows, if the letter reads as one of them. In italics,
// whose stems stand less evenly, they prove an m alone.
void TellMFromRn(Letter& letter);

// Two or three ones whose feet touch are no u, U, n, H or m: drops these readings. An l looks the
// same in some types, so that others stay. So does a letter as low as an x, whose arches may be
// worn away, and any where the height of an x isn't known, but 0.
void DropLettersOfOnes(Letter& letter, int32_t x_height);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_
