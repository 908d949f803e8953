// A capital I and a small l are the same bar in most faces without serifs. Their heights tell them
// apart where small letters reach above capitals.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_BAR_HEIGHT_H_
#define DORVANE_ENGINE_WORDS_SETTLE_BAR_HEIGHT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Tells the judge of look-alikes, for a line whose words are finished. It hears nothing when the
// lines so far don't show how high letters of this type are.
void TellBarsByHeight(const TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_BAR_HEIGHT_H_
