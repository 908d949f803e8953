// What is left of a rule above or below a line's letters: dashes, and the crumbs of one that was
// taken out. They would fill the gaps between words, and be read with the letters beside them.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_RULE_CRUMBS_H_
#define DORVANE_ENGINE_WORDS_BUILDING_RULE_CRUMBS_H_

#include "engine/lines/blob.h"
#include "engine/lines/level_shift.h"

namespace dorvane {

// Takes them out of the blobs of a line, which are sorted by left edge, and returns the others.
// `level` is what the line was moved by.
Blob* DropRuleCrumbs(Blob* line, const LevelShift& level);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_RULE_CRUMBS_H_
