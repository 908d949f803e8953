// The first pass over a word: its blobs become letters, and the letters get their readings.
#ifndef DORVANE_ENGINE_WORDS_CUT_WORD_RECOGNITION_H_
#define DORVANE_ENGINE_WORDS_CUT_WORD_RECOGNITION_H_

#include "engine/classify/word.h"

namespace dorvane {

void WordRecognizeStage(WordChunk*& word, RunMode mode);

void SegmentWord(WordChunk& word, RunMode mode);      // new letters from the blobs
void RerecognizeWord(WordChunk& word, RunMode mode);  // the letters that ask for it

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_WORD_RECOGNITION_H_
