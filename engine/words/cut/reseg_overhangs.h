// What reaches over or under the next letter: the arm and the tail of an f, the dot of an i. A cut
// (reseg_cuts.h) leaves it with its letter.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_OVERHANGS_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_OVERHANGS_H_

#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// Dots in any print, and all ink above and below the small letters of italics.
EngineVector<Overhang> FindOverhangs(const ResegContext& context);

// Leads a cut around the overhangs, to the side away from their roots.
void LeadAroundOverhangs(const ResegContext& context, EngineVector<uint16_t>& path);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_OVERHANGS_H_
