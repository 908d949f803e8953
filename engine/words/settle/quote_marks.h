// Quotation marks as the language has them: which of two marks a stroke is depends on its place in
// the word, and two single ones side by side are a double one.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_

#include "engine/classify/word.h"

namespace dorvane {

// Marks less than `join_gap` columns apart may be one.
void QuoteMarksFix(WordChunk& word, int join_gap);

// The quote of ".”" may hang over the full stop, which then reads as "!’".
void PartPointFromQuote(WordChunk& word);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_QUOTE_MARKS_H_
