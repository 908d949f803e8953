// Decides which of the fonts that were met before a word is printed in, or that it is a new one.
#ifndef DORVANE_ENGINE_WORDS_MEASURE_FONT_CHOICE_H_
#define DORVANE_ENGINE_WORDS_MEASURE_FONT_CHOICE_H_

#include "engine/classify/font_table.h"
#include "engine/classify/word.h"

namespace dorvane {

// Scores go from kFontMatch for the same look down to its negative.
inline constexpr int kFontMatch = 200;

// How well the heights agree. 0 when they have nothing in common.
int FontMatchScore(const FontRecord& a, const FontRecord& b, bool is_tolerant);

// How well the stroke widths of a word and of a font agree; 0 when that can't be said. `is_last`
// when the word gets a font in any case.
int FontWeightScore(const RunningAverage& word, const RunningAverage& font, int characters,
                    bool is_last);

// What is known of a word when it gets its font.
struct FontQuestion {
  const WordChunk& word;
  const FontRecord& measured;
  int neighbour_font = 0;          // of the words beside it, 0 for none
  int likely_font = 0;             // the same or, without them, that of the line before
  int usable_letters = 0;          // neither raised nor lowered
  int characters = 0;              // letters and digits
  bool takes_all_letters = false;  // even doubtful readings count
  bool has_sure_heights = true;    // else they may differ more
  bool is_last = false;            // it must be answered
};

// 0: not yet.
int FontChoose(const FontQuestion& question);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_MEASURE_FONT_CHOICE_H_
