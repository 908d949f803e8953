// Small raised letters that stand behind a number or an abbreviation: "2.º", "Nº", and the Russian
// "№", which is one character.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_ORDINALS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_ORDINALS_H_

#include "engine/classify/word.h"

namespace dorvane {

// For finished words. Tells a raised o from a degree sign, which looks the same in many typefaces,
// and joins the parts of "№". Languages without these signs stay as they were read.
void SettleOrdinals(WordChunk& word);

// The raised letters behind a number, which are too small to be told by their shape alone: "21st"
// and no "2151". The number says which ones they are.
void ReadRaisedEnding(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_ORDINALS_H_
