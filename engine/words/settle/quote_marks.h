// Whether a mark is an apostrophe or a quotation mark, and which one, is decided here, when all
// words of a line are read. It gets those that the language has: which of two a stroke is depends
// on its place in the word, and two single ones side by side are a double one. That a stroke is a
// mark at all, its height has told before (engine/words/measure/place_readings.h).
#ifndef DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Marks less than `join_gap` columns apart may be one.
void QuoteMarksFix(WordChunk& word, int join_gap);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_
