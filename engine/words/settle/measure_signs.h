// Signs of sums and measures that no classifier knows: "20 ± 2", "12 ÷ 4", "5 µg". Their ink tells
// them from the characters that they are read as. Vietnamese pages have none of them.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_MEASURE_SIGNS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_MEASURE_SIGNS_H_

#include "engine/classify/word.h"

namespace dorvane {

// A cross with a bar below it, or a bar between two dots.
void SettlePlusMinus(WordChunk& word);

// The p of "pg" is open at its top.
void SettleMicro(WordChunk& word);

// Raised figures are no part of the number before them, but a power, the number of a note or the
// pence of a price: "1066²". A blank parts those that have no sign, unless a price has its point.
// Behind letters, only powers get theirs: "12 m²" and "x²".
void SettleRaisedFigures(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_MEASURE_SIGNS_H_
