// From the blobs of text lines to words: a line is cut wherever a gap is too wide for one word.
//
// Lines are built when somebody asks for the next word, and wait, the upper ones first, until
// LinePrepare hands out their words one by one.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_WORD_BUILDING_H_
#define DORVANE_ENGINE_WORDS_BUILDING_WORD_BUILDING_H_

#include <cstdint>
#include <span>

#include "engine/classify/word.h"

namespace dorvane {

struct BlobLine;

// What a source of words has: a word, or the reason why there is none.
enum class WordResult : int {
  kWord = 0,
  kNothingYet = -1,  // ask again
  kLineEnd = -3,
  kInputEnd = -4,  // of a zone; ask again
  kZoneEnd = -5,
  kPageEnd = -6,  // or cancelled
};

// The next word that nobody has recognised yet: kWord; otherwise kNothingYet, kInputEnd at the end
// of each zone, and kPageEnd.
WordResult LinePrepare(WordChunk*& word);

// Whether words of the zone that begin above `row` may still come.
bool LinePreparationPending(int zone, int32_t row);

int PreparedLineCount();
int32_t LowestPreparedRow();  // 0 after the end of the input

// Makes a line with its words and files it among those that wait.
void LineWordsBuild(const BlobLine& line);

// Cuts the line's blobs into words, whatever words it had before.
void GroupBlobsIntoWords(TextLineRec& line);

// --- Joining words ---
//
// The second word's letters and blobs go to the first, and the second is freed.

// Splices the letters alone. Returns the last letter of the left word, where the join can be
// undone; null when one of the words had none: then neither has any left.
Letter* WordJoinLetters(WordChunk& a, WordChunk& b);

// Completes joins: the others hand over their blobs and are freed; their slots become null.
void WordAbsorb(WordChunk& word, std::span<WordChunk*> others);
void WordAbsorbDropFont(WordChunk& word, std::span<WordChunk*> others);

// Frees one of its letters.
void WordRemoveLetter(WordChunk& word, Letter* letter);

void WordJoinNext(WordChunk& a, WordChunk*& b);
void WordJoinKeepFont(WordChunk& a, WordChunk*& b);

// --- Resets ---

void WordBuildSelectContext();  // when the recognition resolution changes
void WordReleaseCurrent(const WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_WORD_BUILDING_H_
