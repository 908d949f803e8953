// A book that lies open on a scanner shows a strip of the page beyond its spine. Words that are cut
// off there tell nothing, and disturb the columns of the page that was scanned.
#ifndef DORVANE_PAGESCAN_BOOK_SPINE_H_
#define DORVANE_PAGESCAN_BOOK_SPINE_H_

#include <cstdint>
#include <optional>

#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

enum class PageSide : uint8_t { kLeft, kRight, kTop, kBottom };

struct BookSpine {
  PageSide side;  // of the picture, which the strip lies at
  double begin,
      end;  // so many pixels inside, at the side's upper or left end, and at its other one
};

// `grey` has 8 bits a pixel, and its light as it came: the shadow of a spine tells where it is.
// Nothing where the page beyond it is more than a strip.
std::optional<BookSpine> FindSpine(Pix* grey);

// The strip becomes paper in the evenly lit picture.
void ClearBeyondSpine(const BookSpine& spine, Pix* even);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_BOOK_SPINE_H_
