// Where a word may be cut into letters: at its ends, between the letters that it has, and inside
// letters that are wide enough for two.
#ifndef DORVANE_ENGINE_WORDS_RESEG_CUTS_H_
#define DORVANE_ENGINE_WORDS_RESEG_CUTS_H_

#include <optional>

#include "engine/words/reseg_context.h"

namespace dorvane {

// Fills the context's cuts, from left to right. There are at least the two ends.
void ResegCutsBuild(ResegContext& context);

// The best new cut between two others, if any is good enough.
std::optional<ResegCut> ResegFindCut(const ResegContext& context, const ResegCut& left,
                                     const ResegCut& right);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_RESEG_CUTS_H_
