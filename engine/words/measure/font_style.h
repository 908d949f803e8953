// Measures how a word is printed: heavy or light, upright or italic, with serifs or without.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_FONT_STYLE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_FONT_STYLE_H_

#include "engine/classify/font_table.h"
#include "engine/classify/word.h"

namespace dorvane {

// Readings from this confidence on say something of their letter's font.
inline constexpr int kConfidentForFont = 240;

// Adds the word's votes and stroke widths to its measures, which have its heights already. The
// number of letters is that of those that may vote.
void FontStyleEstimate(const WordChunk& word, int letters, int tallest, FontRecord& measured);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_FONT_STYLE_H_
