// Look-alikes that are open on different sides.
#ifndef DORVANE_ENGINE_WORDS_CUT_LETTER_OPENING_H_
#define DORVANE_ENGINE_WORDS_CUT_LETTER_OPENING_H_

#include "engine/classify/letter.h"

namespace dorvane {

// A b that lost its foot looks like an h, a worn n like a u, and an italic a, too. What is left
// shows on which side they are open. An Ω, which looks like an O, and a ≈ are left unread, and a
// dash that leans is no "~".
void TellByOpening(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_LETTER_OPENING_H_
