// Lets a line vote on whether the page is upside down.
#ifndef DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_
#define DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_

#include "engine/classify/word.h"

namespace dorvane {

void LineVoteReset();
void LineVotePass(WordChunk*& word, RunMode mode);

// Of the page that was read last. Few words, or figures, may not be enough for the verdict.
bool LinesReadBetterUpsideDown();

// Of the same page: a lexicon knows words of its lines. Those of a page that lies on its side have
// none.
bool LinesHoldKnownWords();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_LINE_VOTE_H_
