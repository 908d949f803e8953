// The Cyrillic letters that print almost alike, told apart by a small network of the program's own:
// those for i, n and p, from each other and from the Latin u and n.
#ifndef DORVANE_ENGINE_CLASSIFY_CONFUSABLE_NET_H_
#define DORVANE_ENGINE_CLASSIFY_CONFUSABLE_NET_H_

#include "engine/classify/letter.h"
#include "engine/classify/neural_net.h"

namespace dorvane {

// For pages in code page 1251. Changes nothing unless the first reading is one of these letters.
void ConfusableLetterNet(Letter& letter);
void ConfusableNetFree();

// What the net sees: the glyph, made upright when it's italic, as the density of its ink in a grid
// of 9 x 9 cells.
void ConfusableDeslant(ByteMap& glyph);
NnValues ConfusableGridInput(const ByteMap& glyph);

// What its outputs stand for, in code page 1251; 0 for any other letter.
inline constexpr uint8_t kConfusableCodes[] = {232, 237, 239, 'u', 'n', 0};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_CONFUSABLE_NET_H_
