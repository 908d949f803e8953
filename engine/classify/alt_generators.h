// Further readings for glyphs that the engine has learnt: the same stroke may be an l, an I or a 1
// elsewhere, so a learnt reading brings along what else the glyph could be. Which readings a
// character brings is a property of the character set (character_codes.h).
#ifndef DORVANE_ENGINE_CLASSIFY_ALT_GENERATORS_H_
#define DORVANE_ENGINE_CLASSIFY_ALT_GENERATORS_H_

#include "engine/classify/letter.h"

namespace dorvane {

// `guess` is the reading of a learnt glyph that has just been added to the letter, `confidence`
// what its match was worth and `floor` the lowest confidence of such matches.
void RunAltGenerators(Letter& letter, const Guess& guess, int confidence, int floor);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_ALT_GENERATORS_H_
