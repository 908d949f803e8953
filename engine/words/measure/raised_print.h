// Small print that stands raised in its line: "1871[1]", "10-5 m", "21st". It has lines of its own,
// closer together. So those of its word say nothing about it, nor does it about them.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_RAISED_PRINT_H_
#define DORVANE_ENGINE_WORDS_MEASURE_RAISED_PRINT_H_

#include "engine/classify/word.h"

namespace dorvane {

// Whether the box, that of a letter or of a piece of one, lies in several raised characters. One by
// itself, as in "m2", may as well be a mark of the line.
bool IsInRaisedPrint(const WordChunk& word, const Rect& box);

// Whether a point is level with the foot of the raised pence behind it, as in "£4.99".
bool IsPointOfRaised(const Rect& point, const Rect& pence);

// Whether a figure is raised behind a character, as pence, the number of a note or a power. It may
// begin higher, too.
bool IsRaisedBehind(const Letter& before, const Letter& letter);

// An old-style 9 hangs below the line, and what stands on it seems to be raised: "91", "96". There,
// 0, 1 and 2 are as low as an x, and more than half as high as the 9; 6 and 8 are nearly as high.
bool MayStandBesideHanging(const Letter& hanging, const Letter& figure);

// Whether the letter stands as low as the index of another does, in "T_max = 4-7 °C". Marks may.
bool IsInIndex(const WordChunk& word, const Letter& letter);

// Whether the letter is a raised figure that its word begins with, as the numbers of verses stand
// before theirs.
bool IsVerseNumber(const WordChunk& word, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_RAISED_PRINT_H_
