// Tells an m from an r and an n that touch. The stems of an m stand evenly, while an r keeps the n
// behind it farther off, at least in most types with serifs, whose letters touch most. In others
// the arm of the r still ends before the n.
#ifndef DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_
#define DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_

#include "engine/classify/letter.h"

namespace dorvane {

// Puts that of both first which the ink shows, if the letter reads as one of them. In italics,
// whose stems stand less evenly, they prove an m alone.
void TellMFromRn(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_STEMS_OF_M_H_
