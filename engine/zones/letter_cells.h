// Forms have rows of small boxes to write one letter into each: combs. How far their letters stand
// apart says nothing about words; which boxes are empty does.
//
// Preprocessing finds them among the frames that it takes out of the page, and the building of
// words asks here before it measures white.
#ifndef DORVANE_ENGINE_ZONES_LETTER_CELLS_H_
#define DORVANE_ENGINE_ZONES_LETTER_CELLS_H_

#include <optional>
#include <span>

#include "engine/bitmap/bitmap.h"
#include "engine/runtime/rect.h"

namespace dorvane {

// Keeps those of the page's boxes that stand in such rows, in place of all that were known. The
// insides of boxes are given, and the page without their frames. Tables of single figures have more
// than one row, and are none. Three boxes are a row where a longer one has boxes of their size.
void LetterCellsFind(std::span<const Rect> boxes, const Bitmap& page);
void LetterCellsFree();

// Whether a blank parts two neighbours of a line. Nothing when they don't stand in one row of
// cells.
std::optional<bool> LetterCellsPart(const Rect& left, const Rect& right);

// Keeps the small boxes that hold a tick, if anything: those that stand in no row of cells.
void TickBoxesKeep(std::span<const Rect> boxes);
bool StandsInTickBox(const Rect& mark);

// Turns all of them by half a turn, together with the page.
void LetterCellsRotate180();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_LETTER_CELLS_H_
