// What only a whole line can tell: dashes, quotes, percent signs, hyphens at its end, underlines.
#ifndef DORVANE_ENGINE_WORDS_DASH_PERCENT_H_
#define DORVANE_ENGINE_WORDS_DASH_PERCENT_H_

#include "engine/classify/word.h"

namespace dorvane {

void DashPercentPass(TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_DASH_PERCENT_H_
