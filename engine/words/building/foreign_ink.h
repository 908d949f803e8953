// Ink that lies around a line's letters without being of them: what is left of a rule above or
// below, pieces of frames, strokes of a pen or a logo. It would fill the gaps between words, and be
// read with the letters beside it.
#ifndef DORVANE_ENGINE_WORDS_BUILDING_FOREIGN_INK_H_
#define DORVANE_ENGINE_WORDS_BUILDING_FOREIGN_INK_H_

#include "engine/lines/blob.h"
#include "engine/lines/level_shift.h"

namespace dorvane {

// Takes them out of the blobs of a line, which are sorted by left edge, and returns the others.
// `level` is what the line was moved by.
Blob* DropForeignInk(Blob* line, const LevelShift& level);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_BUILDING_FOREIGN_INK_H_
