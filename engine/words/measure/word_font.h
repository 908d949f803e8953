// Finds the font that a word is printed in, with the fonts of the words around it.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_WORD_FONT_H_
#define DORVANE_ENGINE_WORDS_MEASURE_WORD_FONT_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

void InheritWordFont(WordChunk*& word, RunMode mode);

// Looks at a word once more when its line is finished.
void LineFontPass(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_WORD_FONT_H_
