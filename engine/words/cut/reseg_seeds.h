// The chunks that a search for other cuts (resegmentation.h) begins with.
#ifndef DORVANE_ENGINE_WORDS_CUT_RESEG_SEEDS_H_
#define DORVANE_ENGINE_WORDS_CUT_RESEG_SEEDS_H_

#include "engine/words/cut/reseg_context.h"

namespace dorvane {

// Makes a chunk of every span between two cuts that may be a letter. Letters that read well keep
// their cuts, unless they look like the parts of one.
void ResegSeedChunks(ResegContext& context);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_RESEG_SEEDS_H_
