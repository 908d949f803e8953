// What the letter networks see of a glyph: 91 bytes, whatever its size.
//
// They count the directions of its contours in each of nine zones, and measure how deep it is
// hollowed at 18 stretches of its outline. Networks only understand the features that they were
// trained on, so these must never change by a bit.
#ifndef DORVANE_ENGINE_CLASSIFY_NET_FEATURES_H_
#define DORVANE_ENGINE_CLASSIFY_NET_FEATURES_H_

#include <array>
#include <cstdint>

#include "engine/bitmap/byte_map.h"
#include "engine/classify/neural_net.h"

namespace dorvane {

inline constexpr int kNnContourFeatures = 73;
inline constexpr int kNnHullFeatures = 18;
inline constexpr int kNnFeatures = kNnContourFeatures + kNnHullFeatures;

using NnFeatures = std::array<uint8_t, kNnFeatures>;

// False for a glyph without a contour worth the name, or with 25 and more.
bool NnFeatureVector(const ByteMap& glyph, NnFeatures& features);

// The features as a letter network takes them. False when the glyph has none.
bool NnGlyphInput(const ByteMap& glyph, NnValues& input);

// Runs a letter network on a glyph. False when the glyph has no features.
bool NnForwardGlyph(const NeuralNet& net, const ByteMap& glyph, NnValues& outputs);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_NET_FEATURES_H_
