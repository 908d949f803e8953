// Words that the end of a line cuts in two, with a hyphen behind the first half.
//
// While words are being read, neither half is looked up alone: the two wait for each other and get
// one verdict (hyphen_join.h). A hyphen that is left at the end of a finished line is decided by
// the verdicts on both sides: halves of one word get a soft hyphen, which joins them for the text's
// reader, and between two words it stays a plain one. LineEndsHyphenated
// (engine/document/document_queries.h) asks the finished text for it.
#ifndef DORVANE_ENGINE_WORDS_VERIFY_LINE_END_HYPHEN_H_
#define DORVANE_ENGINE_WORDS_VERIFY_LINE_END_HYPHEN_H_

#include "engine/classify/word.h"

namespace dorvane {

// Whether the word ends with a hyphen, or may do so: nothing is known of a letter without reading.
bool MayEndWithHyphen(const WordChunk& word);

// Whether the word is, or may be, one half of a word.
bool IsCutByLineEnd(const WordChunk& word);

// A hyphen that ends a finished line is soft, unless what stands on both sides are words.
void SoftHyphenMark(const TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_VERIFY_LINE_END_HYPHEN_H_
