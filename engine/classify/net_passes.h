// Second thoughts on a letter that has its readings: networks look at it once more and may reorder
// them. A gate tells whether a pass is worth its time; a pass leaves alone what it can't judge.
#ifndef DORVANE_ENGINE_CLASSIFY_NET_PASSES_H_
#define DORVANE_ENGINE_CLASSIFY_NET_PASSES_H_

#include "engine/classify/letter.h"

namespace dorvane {

// The confidence that a network's output stands for: from 101 to 774.
int NnOutputToConfidence(int output);

// Tells the accent of a letter that has several: e é è ê.
bool NnPass1Gate(const Letter& letter);
void NnPass1(Letter& letter);

// Reads a weak digit again.
bool DigitNetGate(const Letter& letter);
void DigitNetPass(Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NET_PASSES_H_
