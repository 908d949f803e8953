// Tells the digits of bad print apart: filled in, broken, or touching their neighbours.
//
// Templates compare a digit with clean ones pixel by pixel, and a 3 with a flat top whose openings
// have filled in is nearer to a 5 than to any 3. A small network of the program's own has learnt
// which parts of a worn digit to look at.
#ifndef DORVANE_ENGINE_CLASSIFY_WORN_DIGIT_H_
#define DORVANE_ENGINE_CLASSIFY_WORN_DIGIT_H_

#include <array>

#include "engine/classify/letter.h"
#include "engine/classify/neural_net.h"

namespace dorvane {

// What speaks for each digit, and last for a sign that is none, from 0 to about 1000. The glyph
// must not be empty.
inline constexpr size_t kNoDigit = 10;
using DigitScores = std::array<int, kNoDigit + 1>;
DigitScores ScoreDigits(const ByteMap& glyph);

// A letter that was weakly read as a digit takes the one that it really shows.
void SettleWornDigit(Letter& letter);
void WornDigitNetFree();

// What the network sees: the density of the ink in a grid of cells, and the glyph's proportions.
inline constexpr int kWornDigitInputs = 10 * 14 + 1;
NnValues WornDigitInput(const ByteMap& glyph);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_WORN_DIGIT_H_
