// Where the reference lines of a word or a line run: learnt from recognised letters whose readings
// agree on how high they reach.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_ESTIMATE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_ESTIMATE_H_

#include <cstdint>
#include <optional>

#include "engine/classify/letter.h"
#include "engine/classify/word.h"
#include "engine/words/records/estimate_record.h"

namespace dorvane {

// An estimate from the word's letters and from what its line knows at column `x`. There always is
// one, if only from the word's box; the caller frees it.
Estimate* EstimateForWord(WordChunk& word, int32_t x);

// A recognised word teaches its line.
void EstimateAddLetter(WordChunk& word, Letter& letter, Estimate& estimate);
void EstimateAddWordBox(WordChunk& word, Estimate& estimate);
void EstimateAddNeighbours(const WordChunk& word, Estimate& estimate);
void LetterStatsAdd(const Letter& letter, const Guess& guess, Estimate& estimate);

// Notes that the line has the slope of another one.
void LineEstimateMark(TextLineRec& line, const Estimate& source);

// The reference row, or gap, at a column. Weight 0: the list is empty.
struct ReferenceValue {
  int32_t value = 0;
  int32_t weight = 0;
};
ReferenceValue EstimateValueAt(ReferenceList list, const Estimate& estimate, int32_t x);

// The row of the baseline at a letter, as far as the line knows it. A line of marks alone has it
// from the letters of the line beside it.
std::optional<int32_t> BaselineUnder(const TextLineRec& line, const Letter& letter);

// Whether the letter ends where its line's baseline runs, as a full stop does and a bullet doesn't.
// False when the line doesn't know.
bool StandsOnBaseline(const TextLineRec& line, const Letter& letter);

int32_t EstimateBodyHeight(const Estimate& estimate);  // from the top line to the baseline

// Moves a row by `dx` columns along the slope.
int32_t EstimateSlopeShift(const Estimate& estimate, int32_t dx, int32_t row);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_ESTIMATE_H_
