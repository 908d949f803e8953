// Decisions between look-alikes that take a whole word.
#ifndef DORVANE_ENGINE_WORDS_LOOK_ALIKE_WORDS_H_
#define DORVANE_ENGINE_WORDS_LOOK_ALIKE_WORDS_H_

#include "engine/classify/word.h"

namespace dorvane {

void VyConfusionPass(WordChunk& word);
void GreekMapInnerLetters(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_LOOK_ALIKE_WORDS_H_
