// Some characters have the shape of others, and only the place between the reference lines tells
// them: a raised comma is an apostrophe, and a raised o an ordinal or a degree sign.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_PLACE_READINGS_H_
#define DORVANE_ENGINE_WORDS_MEASURE_PLACE_READINGS_H_

#include <cstdint>

#include "engine/classify/word.h"
#include "engine/runtime/rect.h"
#include "engine/words/measure/reference_bands.h"

namespace dorvane {

// The end of a serif looks like an apostrophe, but hangs from the mean line. Those rise above small
// letters.
bool IsEndOfSerif(const Rect& mark, int32_t mean_line, int32_t baseline);

// Adds what the letter is at its place, ahead of what it looks like.
void OfferReadingsByPlace(const WordChunk& word, const ReferenceBands& bands, Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_PLACE_READINGS_H_
