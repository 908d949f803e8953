// Where words begin and end, looked at again now that their letters are known: a word may be cut,
// or joined with its neighbours or with its other half in the next line. What is no text at all
// leaves the passes here.
#ifndef DORVANE_ENGINE_WORDS_RUN_WORD_BOUNDARIES_H_
#define DORVANE_ENGINE_WORDS_RUN_WORD_BOUNDARIES_H_

#include "engine/classify/word.h"

namespace dorvane {

// May take neighbours into the word, but never frees the word itself.
void WordLetterPass(WordChunk*& word, RunMode mode);

// In a finished line: words are one where the white between them comes from a 1, which is narrower
// than its place, or from a slanted apostrophe: "No.1", "log10", "don't"; and where lexicons know
// no part of a loosely set word, but the whole: "wa s".
void JoinWordsWithoutBlank(TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RUN_WORD_BOUNDARIES_H_
