// Words that are nearly a number.
//
// Letters may read surely from ink that isn't theirs: the comma and the 1 of "84,100" make a J, and
// the point and half of the next 4 in "90.44" an A. Lexicons take such a word for a code. So it's
// cut in all ways, and a number that reads nearly as well is taken.
#ifndef DORVANE_ENGINE_WORDS_CUT_NUMBER_ROW_H_
#define DORVANE_ENGINE_WORDS_CUT_NUMBER_ROW_H_

#include "engine/words/cut/reseg_context.h"
#include "engine/words/cut/reseg_row.h"

namespace dorvane {

enum class NumberKind {
  kNone,
  kFigures,  // nothing else; a worn word may read so, too: "DISC" as "0150"
  kSound,    // with a point or a sign of money
  kBroken,   // mostly figures, but with what no number has, or has there
};
NumberKind NumberKindOf(const ResegContext& context, const ResegRow& row);
NumberKind NumberKindOf(const Letter* letters);

// The chunks of a broken number that may be cut wrongly.
EngineVector<ResegChunk*> ChunksThatBreakNumber(const ResegContext& context, const ResegRow& row);

// The best row that reads as a number, perhaps with the letters that the given one has at its ends.
// Empty when it's worth much less than that. Cut-off serifs that it doesn't need are left out.
ReadRow FindNumberRow(const ResegContext& context, const ResegRow& best);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_WORDS_CUT_NUMBER_ROW_H_
