// Old-style figures stand in the line as small letters do: 0 1 2 are as high as an x, 3 4 5 7 9
// hang below the baseline, and 6 8 rise to the capitals. The numbers of a page show whether it has
// them.
#ifndef DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
#define DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

void NoteFigureStyle(const WordChunk& word);  // looks at its digits

// Whether most numbers so far stand like that. CharExtentGet() answers accordingly.
bool FiguresAreOldStyle();
int OldStyleExtent(int digit);  // of a digit's code

// What a digit's height would be if it were a 6 or an 8.
int FigureHeight(const Letter& digit);

// Figures are cut for columns: all take places of one width, and a 1 leaves much of it free. Only
// some types, made for text, have a narrow place for it. Returns how far the middles of two digits
// lie apart in the page's numbers, as a part of the figures' height.
double FigureStep(int left, int right);

void FigureStyleReset();  // before and after each run

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
