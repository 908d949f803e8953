// Letters from the blobs of a word: which neighbouring blobs can be one letter, and the joining of
// letters that turn out to be pieces.
//
// A letter takes blobs that follow each other in the word's chain. Mode 0 joins only what touches
// or stands above each other; the later runs of a word also join across gaps.
#ifndef DORVANE_ENGINE_WORDS_CUT_LETTER_BUILDING_H_
#define DORVANE_ENGINE_WORDS_CUT_LETTER_BUILDING_H_

#include "engine/classify/letter.h"
#include "engine/classify/word.h"

namespace dorvane {

// How far the blobs of one letter may lie apart, and how wide they may be together.
struct LetterLimits {
  RunMode mode = kFirstRun;
  int gap = 0;
  int width = 0;
};
LetterLimits LetterLimitsFor(const WordChunk& word, RunMode mode);

// A letter of up to `most` blobs from `first` on. The first `least` of them belong to it in any
// case.
LetterPointer LetterFromBlobs(const WordChunk& word, Blob& first, int most, int least,
                              const LetterLimits& limits);

// Gives the letter its readings and returns the confidence of the first one. Letters that are too
// wide for one character get only those that the document has taught.
int RecognizeBuiltLetter(const WordChunk& word, Letter& letter, const LetterLimits& limits);

// In a typewritten line, a letter in one place is one character.
void DropPairsInOnePlace(const WordChunk& word, Letter& letter);

int LetterCombCount(const Letter& letter);
Blob* LetterLastBlob(const Letter& letter);  // null for a letter without blobs

// Joins a letter of the word with the neighbour that its flags name, the previous one without
// flags. The joined letter takes their place when it can be read. Returns the letter that stands
// there now; the flag is cleared when nothing was joined.
Letter* LetterMergeApply(WordChunk& word, Letter* letter, const LetterLimits& limits);

// The same, until the result asks for no more.
Letter* LetterMergeRetry(WordChunk& word, Letter* letter, const LetterLimits& limits);

// "Burns" is no "Bums": an m breaks into strokes, hardly ever into an r and an n that stand as far
// apart as letters do.
bool AreRAndNApart(const WordChunk& word, const Letter& left, const Letter& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_LETTER_BUILDING_H_
