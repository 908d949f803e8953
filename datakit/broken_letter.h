// A letter that broke apart where its strokes are thinnest, as light print leaves it.
#ifndef DORVANE_DATAKIT_BROKEN_LETTER_H_
#define DORVANE_DATAKIT_BROKEN_LETTER_H_

#include <optional>

#include "engine/bitmap/byte_map.h"

namespace dorvane::datakit {

struct LetterHalves {
  ByteMap left, right;  // cropped to their ink
};

// Nothing for letters that are too narrow, or have no thin stroke between two halves.
std::optional<LetterHalves> BreakLetter(const ByteMap& glyph);

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_BROKEN_LETTER_H_
