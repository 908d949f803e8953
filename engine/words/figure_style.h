// Old-style figures stand in the line as small letters do: 0 1 2 are as high as an x, 3 4 5 7 9
// hang below the baseline, and 6 8 rise to the capitals. The numbers of a page show whether it has
// them.
#ifndef DORVANE_ENGINE_WORDS_FIGURE_STYLE_H_
#define DORVANE_ENGINE_WORDS_FIGURE_STYLE_H_

#include "engine/classify/word.h"

namespace dorvane {

// Looks at the word's digits. From then on CharExtentGet() answers as most numbers seen so far
// stand.
void NoteFigureStyle(const WordChunk& word);

void FigureStyleReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_FIGURE_STYLE_H_
