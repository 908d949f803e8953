// Numbers some of whose figures read as letters: "6S,336" is 65,336, "i86o" 1860 and "20u" 2011.
//
// This is decided for a whole word, with its marks, when it's read. Whether a stroke or a ring in
// other words is a figure, the page tells in the end (look_alike_judge.h).
#ifndef DORVANE_ENGINE_WORDS_SETTLE_NUMBERS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_NUMBERS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Where the word is a number, all of its letters become figures, but for its unit, as in "35p" and
// "10d". Codes and the like stay: "B12", "12S", "4a".
void ReadNumbers(WordChunk& word);

// Figures and capitals that were read as each other, or as other figures, although their ink
// clearly shows what they are: the word, its line and the page have outweighed that. No lexicon
// knows which number is right, nor which code.
void ReadFiguresAsShown(WordChunk& word);

// "21}05/2018": a slash of some types reads as a bracket or a z.
void ReadSlashesOfDate(WordChunk& word);

// A frame around a table, or what is left of it, may read as one more figure: "1100447", "300.001".
void DropRulesBesideNumber(WordChunk& word);

// In thin type a 1 looks like a bracket: "6],50". Brackets are higher than the figures beside them.
void PreferOnesToBrackets(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_NUMBERS_H_
