// Worn print leaves little of the dot of an i, but noise seldom falls right above a stem.
#ifndef DORVANE_ENGINE_LINES_WORN_DOT_H_
#define DORVANE_ENGINE_LINES_WORN_DOT_H_

#include <cstdint>

#include "engine/lines/letters_by_column.h"
#include "engine/lines/line_record.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct LetterInk {
  Rect box;
  int64_t pixels;
  int64_t runs;
};

// Whether the speck is the dot of a letter as high as an x, which may be the i of a typewriter: its
// stem stands on a foot as wide as other letters.
bool IsDotOfStem(const Rect& speck, const LetterInk& letter, int32_t x_height);

bool IsDotOfAny(const Fragment& speck, const LettersByColumn& letters, int32_t x_height);

// The ink that nearly every dot of an i has in these lines, and the full stops with them. Where few
// have one, half of what the points of amounts have; 0 without many of those.
int32_t LeastInkOfDots(const ZoneLineList& lines);

// Whether ink is too little for a full stop of the line, or for any other mark but a thin hyphen.
bool IsLessThanADot(const Rect& box, int64_t pixels, const LineReferences& line);

// Whether at least half a full stop is left of it, where one would be: close behind a letter, and
// at its foot.
bool IsWornFullStop(const Rect& box, int64_t pixels, const Rect& letter,
                    const LineReferences& line);

// Whether it's the point of "12.50": at the foot of its neighbours, which stand further apart than
// others. In small and light print it's hardly more than a speck.
bool PartsFigures(const Rect& point, int64_t pixels, const Rect& before, const Rect& behind,
                  const LineReferences& line);

// Whether it's the dot of "Home · About": halfway up, with as much white before it as behind. Often
// it is smaller than full stops. A bullet is larger.
bool PartsWords(const Rect& dot, int64_t pixels, const Rect& before, const Rect& behind,
                const LineReferences& line);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_WORN_DOT_H_
