// The currencies before and behind amounts.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_AMOUNT_SIGNS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_AMOUNT_SIGNS_H_

#include "engine/classify/word.h"

namespace dorvane {

// What looks like an E, a C or a 6 behind an amount may be its currency: "12,50 €".
void SettleEuroSigns(WordChunk& word);

// In front of an amount it may look like an E, a C or a t.
void SettlePoundSigns(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_AMOUNT_SIGNS_H_
