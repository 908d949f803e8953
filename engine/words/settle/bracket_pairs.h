// Brackets come in pairs. In small print one of "[1]" looks like a figure or a J, and the last one
// of
// "(3 GB)" like a ">": only the other one tells what it is.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_BRACKET_PAIRS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_BRACKET_PAIRS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Reads the first or last character of the word, or a bar within it, as the bracket that its line
// lacks, if it looks a little like one.
void SettleBrackets(WordChunk& word);

// The brackets of "1871[1]" are too small to tell from strokes by their shape. But they reach below
// the figures between them.
void MakeRaisedBrackets(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_BRACKET_PAIRS_H_
