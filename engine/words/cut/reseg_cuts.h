// Where a word may be cut into letters: at its ends, between the letters that it has, and inside
// letters that are wide enough for two. Typewritten words are cut where their places meet.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_CUTS_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_CUTS_H_

#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// Fills the context's cuts, from left to right. There are at least the two ends.
void ResegCutsBuild(ResegContext& context);

// The best new cuts between two others, from left to right, for a letter that reads badly: whatever
// its shape, it may be two.
EngineVector<ResegCut> ResegFindCuts(const ResegContext& context, const ResegCut& left,
                                     const ResegCut& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_CUTS_H_
