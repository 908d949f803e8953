// Tells the characters apart that are little more than one stroke: 1 I i l and ?.
//
// Two lines are fitted to the sides of the stem. Where the ink reaches beyond them, at the top and
// at the bottom, on the left and on the right, there are serifs, flags and feet, and these rule out
// some of the characters.
#ifndef DORVANE_ENGINE_CLASSIFY_STROKE_LETTER_H_
#define DORVANE_ENGINE_CLASSIFY_STROKE_LETTER_H_

#include <optional>
#include <string_view>

#include "engine/classify/letter.h"

namespace dorvane {

// The characters that the letter's shape speaks against; none when it has no clear stem.
std::optional<std::string_view> StrokeLetterAnswer(const Letter& letter);
bool IsRuledOut(char stroke, const Letter& letter);  // one of them

// Puts what the shape speaks against behind the other readings of this kind. Does nothing where
// there are no 1 and I to be told apart.
void CheckStrokeLetter(Letter& letter, bool without_lexicons);

// Where there is a dotless i, a stem without a foot is one, or when it is higher than an x, an l.
// Some fonts give both a flag, and then they look like 1 and ].
void ReadFootlessStem(Letter& letter, int x_height);

// A stem or a J with a dot above is an i or a j, even if the dot touches it.
void ReadDottedStem(Letter& letter);

// Heavy print makes an i of a t, but gives it no dot.
void ReadDotlessT(Letter& letter);

// The l of many fonts turns to the right at its foot, and looks like an L or a t. But an L is
// wider, and a t has a bar.
void ReadCurvedL(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_STROKE_LETTER_H_
