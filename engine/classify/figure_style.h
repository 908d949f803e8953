// How the figures of a page are made, as its numbers show: whether they are old-style ones
// (FiguresAreOldStyle of character_codes.h tells), and how far they lie apart.
#ifndef DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
#define DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

void NoteFigureStyle(const WordChunk& word);  // looks at its digits, and selects its style

// Before passes over a word: its own style where its digits show one, or else that of most numbers.
void SelectFigureStyle(const WordChunk& word);

// What a digit's height would be if it were a 6 or an 8.
int FigureHeight(const Letter& digit);
int FigureHeight(const Letter& left, const Letter& right);  // of two in a number

// The raised pence of a price are much smaller than its pounds.
bool AreFiguresOfOneSize(const Letter& left, const Letter& right);

// Figures are cut for columns: all take places of one width, and a 1 leaves much of it free. Only
// some types, made for text, have a narrow place for it. Returns how far the middles of two digits
// lie apart in the page's numbers, as a part of the figures' height.
double FigureStep(int left, int right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_FIGURE_STYLE_H_
