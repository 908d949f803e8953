// Decisions between two characters that look alike, made on the letter's own ink: b or h, e or
// another round letter, comma or full stop. The winner takes the higher confidence of the two.
#ifndef DORVANE_ENGINE_CLASSIFY_INK_DECISIONS_H_
#define DORVANE_ENGINE_CLASSIFY_INK_DECISIONS_H_

#include "engine/classify/letter.h"

namespace dorvane {

// These act on a letter whose first guess is one of the two.
void BhDecision(Letter& letter);
void CommaPeriodDecision(Letter& letter);

// Acts for the e alone, and only when it is a guess: a bar tells it from a c or an o, but worn
// print may have lost the bar.
void EDecision(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_INK_DECISIONS_H_
