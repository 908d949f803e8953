// Rule lines under words and between them: underlines and blanks to be filled in.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_UNDERLINES_H_
#define DORVANE_ENGINE_WORDS_BUILDING_UNDERLINES_H_

#include "engine/classify/word.h"

namespace dorvane {

// Marks the words that a rule underlines, and makes words of underscores from rules in gaps.
void LineUnderlines(TextLineRec& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_UNDERLINES_H_
