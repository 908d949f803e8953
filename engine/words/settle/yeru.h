// The Russian letter ы, whose soft sign and stem don't touch in print.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_YERU_H_
#define DORVANE_ENGINE_WORDS_SETTLE_YERU_H_

#include "engine/classify/word.h"

namespace dorvane {

// Makes one letter of each soft sign with a stem behind it. Other code pages have none.
void JoinYeru(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_YERU_H_
