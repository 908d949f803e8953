// What the words around a mark tell: whether a comma or a full stop stands there, a semicolon or a
// colon.
#ifndef DORVANE_ENGINE_WORDS_PAGE_MARK_CONTEXT_H_
#define DORVANE_ENGINE_WORDS_PAGE_MARK_CONTEXT_H_

#include <string>

#include "engine/classify/word.h"

namespace dorvane {

// Quotation marks and brackets that may stand behind the mark of a word.
bool IsClosingBehindMark(int code);

// How likely the mark at the end of the word, behind `text`, has a tail, as commas and semicolons
// do. These odds are logarithms: above 0 it's likely. `is_double`: it's a colon or a semicolon.
double TailOddsByWords(const WordChunk& word, const std::string& text, bool is_double);

// The same for that of "13:37".
inline constexpr double kTailOddsInTime = 0.7;

// What a comma or a full stop does in a number like "1,150.00", or in "24.12.2020".
enum class InNumber { kNone, kEndsThousands, kBeginsDecimals, kPartsDate };
InNumber PlaceInNumber(const WordChunk& word, const Letter& mark);

// For one that does any of these: such odds again.
double TailOddsInNumber(const WordChunk& word, InNumber place);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_MARK_CONTEXT_H_
