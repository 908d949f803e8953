// The ink of what may be a figure, for the comparison of all figures of the page (page_digits.h).
#ifndef DORVANE_ENGINE_WORDS_PAGE_FIGURE_INK_H_
#define DORVANE_ENGINE_WORDS_PAGE_FIGURE_INK_H_

#include <optional>

#include "engine/classify/letter.h"
#include "engine/classify/word.h"
#include "engine/classify/worn_glyph.h"
#include "engine/words/page/letter_shade.h"

namespace dorvane {

struct FigureInk {
  LetterShade shade;
  DigitVotes votes;  // of the network and of what it was read as
};

// Nothing for what is neither a figure nor a currency before one.
std::optional<FigureInk> FigureInkOf(const WordChunk& word, const Letter& letter);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_FIGURE_INK_H_
