// The upper part of a letter, where most accents are: what stands above a gap or a neck in its
// upper half. The network that tells accents sees nothing else of the letter.
#ifndef DORVANE_ENGINE_CLASSIFY_GLYPH_TOP_H_
#define DORVANE_ENGINE_CLASSIFY_GLYPH_TOP_H_

#include "engine/bitmap/byte_map.h"

namespace dorvane {

// Cropped to its ink; empty for a letter that has neither gap nor neck. Letters with a horn at
// their right are parted above it.
ByteMap NnGlyphTopCrop(const ByteMap& glyph, bool has_horn);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_CLASSIFY_GLYPH_TOP_H_
