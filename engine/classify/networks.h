// The neural networks of the recognition data, each with its task.
//
// Two weigh the confidence of letters and are always there. The others take a letter's features
// (net_features.h) and give a second opinion; data without them leaves the first one standing.
#ifndef DORVANE_ENGINE_CLASSIFY_NETWORKS_H_
#define DORVANE_ENGINE_CLASSIFY_NETWORKS_H_

#include "engine/classify/neural_net.h"

namespace dorvane {

// The inputs of a confidence net: features of the letter, then of its word.
inline constexpr int kNnLetterInputs = 33;
inline constexpr int kNnWordInputs = 28;

// Section 'n': 0, kBadDataFile or kMalformedData. A broken section changes nothing, and neither
// does a second one: it's only read past.
int NnModelLoad(EngineStream& stream);
void NnModelFree();

// Null where the data has no such net.
const NeuralNet* NnConfidenceNet(bool low_resolution);
const NeuralNet* NnPassOneNet();  // tells accents from the upper part of a letter
const NeuralNet* NnDigitNet();

// The net for letters like this one; the general one serves all letters, small print above all.
const NeuralNet* NnNetForCode(int code, bool general);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NETWORKS_H_
