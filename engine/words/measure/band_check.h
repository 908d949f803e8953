// Judges readings by where their letter stands between the reference lines of its word: an "o" is
// no "O", and a comma no apostrophe.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_BAND_CHECK_H_
#define DORVANE_ENGINE_WORDS_MEASURE_BAND_CHECK_H_

#include "engine/classify/word.h"
#include "engine/words/measure/reference_bands.h"

namespace dorvane {

constexpr int kLastBandFloor = 90;  // of the final run

// Lowers the readings that don't fit the bands, of the letter and of all behind it. Those that fall
// below the floor go. `is_close`: another word stands right before this one. `is_unmatched`: no
// lexicon knows the word.
void LetterBandCheck(WordChunk& word, Letter& first, int floor, const ReferenceBands& bands,
                     bool is_close, bool is_unmatched);

// For a word whose bands leave open what they are: only marks are judged.
void WordPartialBandCheck(WordChunk& word, int floor, const ReferenceBands& bands);

// The same for a letter that re-segmentation tries out, with bands from the word's estimate.
void LetterPositionCheck(const WordChunk& word, const ReferenceBands& bands, Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_BAND_CHECK_H_
