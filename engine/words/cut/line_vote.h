// Lets a line vote on whether the page is upside down.
#ifndef DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_
#define DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_

#include "engine/classify/word.h"

namespace dorvane {

void LineVotePass(WordChunk*& word, RunMode mode);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_
