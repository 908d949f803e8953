// A 0 and an O have the same shape in many fonts. Their widths tell them apart: all figures of a
// font are equally wide, but an O is as wide as a round capital.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_ZERO_WIDTH_H_
#define DORVANE_ENGINE_WORDS_SETTLE_ZERO_WIDTH_H_

#include "engine/classify/word.h"

namespace dorvane {

// Takes from each letter of the word that could be both the reading that it has not the width of.
// Without other figures of its size in its line, it keeps both.
void TellZerosByWidth(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_ZERO_WIDTH_H_
