// Where the reference lines of a word's text lie: ranges of page rows, from the word's own letters
// or from what its line knows.
#ifndef DORVANE_ENGINE_WORDS_REFERENCE_BANDS_H_
#define DORVANE_ENGINE_WORDS_REFERENCE_BANDS_H_

#include <cstdint>

#include "engine/classify/word.h"

namespace dorvane {

// The rows at which tops or bottoms of one kind were seen. Readings of that kind are accepted
// between the two limits; beyond them they lose confidence, all of it at `tolerance` rows.
struct RefBand {
  int32_t value = 0;  // the middle
  int32_t min = 32'767;
  int32_t max = 0;
  int32_t lower_limit = 0;
  int32_t upper_limit = 32'767;
  int32_t tolerance = 1;
  int32_t size = 0;          // a letter's height
  int32_t count = 0;         // of letters; 0: there is no such band
  bool is_excluded = false;  // the word has no letters of this kind
};

struct ReferenceBands {
  RefBand top;  // of all letters
  RefBand cap;
  RefBand x;
  RefBand base;
  RefBand descender;
  RefBand bottom;  // of all letters
  RefBand letter_top;
};

// From the word's estimate. False when it says too little.
bool ReferenceBandsFromEstimate(WordChunk& word, ReferenceBands& bands);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_REFERENCE_BANDS_H_
