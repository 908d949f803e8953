// The Russian letter ы, whose soft sign and stem don't touch in print.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_YERU_H_
#define DORVANE_ENGINE_WORDS_SETTLE_YERU_H_

#include "engine/classify/word.h"

namespace dorvane {

// Makes one letter of each soft sign with a stem behind it. Other code pages have none.
void JoinYeru(WordChunk& word);

// The foot of its stem may touch that of a д, and "ыд" looks like "ьщ" then. Those two stand only
// behind an л, as in "носильщик". For finished words, as these letters show no shapes to learn.
void PartYeruFromDe(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_YERU_H_
