// Print that falls into pieces where clean print ends: the dots of a till's printer, thermal paper
// that has paled, thin type in a small picture. Its ink takes in more of the strokes' edges, which
// would join the letters of clean print.
#ifndef DORVANE_PAGESCAN_WHOLE_LETTERS_H_
#define DORVANE_PAGESCAN_WHOLE_LETTERS_H_

#include <vector>

#include "pagescan/ink.h"
#include "pagescan/print_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Whether many letters are in pieces. `shapes` are those of a page's ink, and `print` is what they
// measure.
bool HasBrokenLetters(const std::vector<ShapeBox>& shapes, const PrintSizes& print);

// The limits with which Ink() leaves most letters of an evenly lit picture whole and apart.
InkLimits LimitsOfWholeLetters(Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_WHOLE_LETTERS_H_
