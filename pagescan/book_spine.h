// A book that lies open on a scanner gets dark towards its spine, and shows a strip of the page
// beyond it. Words that are cut off there tell nothing.
#ifndef DORVANE_PAGESCAN_BOOK_SPINE_H_
#define DORVANE_PAGESCAN_BOOK_SPINE_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The side of the picture at which a spine stands, from which one goes away towards its middle.
struct SpineSide {
  bool is_upright;  // the left or right one
  bool is_first;    // the left or upper one
};

struct BookSpine {
  SpineSide side;     // where the strip is
  double begin, end;  // how wide it is at the side's upper or left end, and at its other one
  uint32_t paper;     // the grey of the page
  std::vector<double> light;  // how much of it is left, pixel after pixel away from the spine
};

// `grey` has 8 bits a pixel, and its light as it came. Nothing where two whole pages meet.
std::optional<BookSpine> FindSpine(Pix* grey);

// What stands in the shadow becomes as light as the rest of its page.
void LightenBeside(const BookSpine& spine, Pix* grey);

void FillBeyond(const BookSpine& spine, uint32_t with, Pix* grey);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_BOOK_SPINE_H_
