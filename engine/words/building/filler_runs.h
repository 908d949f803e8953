// Rows of dots, dashes and the like, which lead the eye or fill a line.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_FILLER_RUNS_H_
#define DORVANE_ENGINE_WORDS_BUILDING_FILLER_RUNS_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// The best reading that leaders consist of; null when the letter has none.
Guess* LeaderReading(const Letter& letter);

// Whether the neighbour goes on with a filler on that side, by the letters that face each other.
// Then the count grows by one.
enum class WordSide { kLeft, kRight };
bool FillerNeighbourTest(const WordChunk& word, const WordChunk* neighbour, WordSide side,
                         int& count);

// Makes a word of three fillers or more a finished one, whose letters all read the same. False
// when it is none.
bool FillerRunCheck(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_FILLER_RUNS_H_
