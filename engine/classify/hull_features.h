// How deep a glyph is hollowed: the distance from its convex hull to its ink, along the hull.
//
// The way round the hull begins at the top right corner and goes down. It's told in 18 stretches,
// nine up to the bottom left corner and nine back, so that the same hollows of a letter fall into
// the same stretches in every font: c opens in the first ones, n in the middle.
#ifndef DORVANE_ENGINE_CLASSIFY_HULL_FEATURES_H_
#define DORVANE_ENGINE_CLASSIFY_HULL_FEATURES_H_

#include <array>

#include "engine/bitmap/byte_map.h"

namespace dorvane {

// The mean depths, as parts of half the glyph's diagonal; 0 where the hull is ink.
using HullDepths = std::array<float, 18>;

// The glyph must have pixels.
HullDepths NnHullFeatures(const ByteMap& glyph);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_HULL_FEATURES_H_
