// Marks that only a whole line can tell: percent signs in pieces, quotes, hyphens and dashes,
// underlines.
#ifndef DORVANE_ENGINE_WORDS_SETTLE_LINE_MARKS_H_
#define DORVANE_ENGINE_WORDS_SETTLE_LINE_MARKS_H_

#include "engine/classify/word.h"

namespace dorvane {

void DashPercentPass(TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_SETTLE_LINE_MARKS_H_
