// Bars and slashes look like the strokes of letters and figures: an l, an I and a 1 stand on their
// line, while a bar hangs below it, and a slash leans where letters don't.
#ifndef DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_MARKS_H_
#define DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_MARKS_H_

#include <cstddef>

#include "engine/runtime/engine_vector.h"
#include "engine/words/page/page_words.h"

namespace dorvane {

// A bar or a slash where the ink of a character and its place among its neighbours show one; 0 for
// a letter or a figure. The words must be sorted, the language of this one selected, and the
// character needs its profile.
char MarkShownAt(const EngineVector<PageWord>& words, size_t word, size_t place);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_PAGE_LOOK_ALIKE_MARKS_H_
