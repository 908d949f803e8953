// One way to cut a word: chunks that cover it from one end to the other. What its letters tell,
// before any lexicon is asked.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_ROW_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_ROW_H_

#include <string>

#include "engine/runtime/engine_vector.h"
#include "engine/words/cut/reseg_context.h"

namespace dorvane {

struct ResegRow {
  EngineVector<ResegChunk*> chunks;  // the last one first
  int average = 0;                   // what its letters are worth
  int lowest = 0;                    // the confidence of the worst one
};

// One that was chosen for what its letters read together, whatever each reads first.
struct ReadRow {
  EngineVector<ResegChunk*> chunks;    // the last one of the word first
  EngineVector<std::string> readings;  // how each of them reads there
};

// Letters below this confidence may be anything.
inline constexpr int kReadable = 400;

bool HasUnread(const ResegRow& row);

// Numbers are in no lexicon, and look like words: "100", and the 1 of "file-1".
bool HasNumber(const ResegRow& row);

// Any number counts as known, so "6450" proves nothing against the clear point of "64.50", which
// the best row has.
bool LosesPoint(const ResegRow& row, const ResegRow& best);

// Any name makes an address of mail, also the one that a bracket and a j make when they are read as
// one letter.
bool IsAddress(const ResegRow& row);

// Whether the row makes figures of a code's capitals. Any number fits its pattern, so that proves
// nothing: "G376" is no "13376".
bool LosesCapital(const ResegRow& row, const ResegRow& best);

// As numbers in Roman figures are.
bool IsOfStrokes(const ResegRow& row);

// Lexicons know few of them: "Professor Whitlow" is no "Window".
bool MayBeName(const WordChunk& word, const ResegRow& row);

// One whose letters are what they read as: no other row that makes a known word is better.
bool IsClearName(const WordChunk& word, const ResegRow& row);

// The chunks that may be cut wrongly: letters that aren't clear, and those beside them that may
// share their ink, as they touch or nobody could read what the cut left.
EngineVector<ResegChunk*> OpenChunks(const ResegContext& context, const ResegRow& row);

// What the row of a known word must be worth on average beside the best one, in percent of that.
// Where the best one may be a name whose letters are all fair, it must be nearly as good.
int LeastAverage(const WordChunk& word, const ResegRow& best, int percent);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_ROW_H_
