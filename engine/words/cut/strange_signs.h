// Signs that few character sets have, and what they look like.
#ifndef DORVANE_ENGINE_WORDS_CUT_STRANGE_SIGNS_H_
#define DORVANE_ENGINE_WORDS_CUT_STRANGE_SIGNS_H_

#include "engine/classify/letter.h"

namespace dorvane {

// An Ω, which looks like an O, and a ≈ are left unread, and a dash that leans is no "~".
void SettleStrangeSigns(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_STRANGE_SIGNS_H_
