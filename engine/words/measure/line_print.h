// Tells print that nobody can read from dirt, by the well-read letters beside it.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_LINE_PRINT_H_
#define DORVANE_ENGINE_WORDS_MEASURE_LINE_PRINT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Whether most of the word's ink is in pieces as large as the letters of the line's other words,
// that stand in the same row; or several letters in pieces do.
bool IsPrint(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_LINE_PRINT_H_
