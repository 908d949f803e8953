// Old-style figures stand in the line as small letters do: 0 1 2 are as high as an x, 3 4 5 7 9
// hang below the baseline, and 6 8 rise to the capitals. The numbers of a page show whether it has
// them.
#ifndef DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
#define DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_

#include "engine/classify/word.h"

namespace dorvane {

void NoteFigureStyle(const WordChunk& word);  // looks at its digits

// Whether most numbers so far stand like that. CharExtentGet() answers accordingly.
bool FiguresAreOldStyle();
int OldStyleExtent(int digit);  // of a digit's code

void FigureStyleReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
