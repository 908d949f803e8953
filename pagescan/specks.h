// Dust on scans in grey. The engine drops specks, too, but not those that enlarging has made as
// large as the dot of an i.
#ifndef DORVANE_PAGESCAN_SPECKS_H_
#define DORVANE_PAGESCAN_SPECKS_H_

#include <vector>

#include "pagescan/print_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// `shapes` are those of `ink`, and `text_height` is that of its text, in pixels, or 0. Dust that is
// smaller than any dot of the letters around it becomes paper there and in the evenly lit picture.
void RemoveSpecks(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even);

// The full stops and decimal points of small print, which a lens leaves hardly darker than paper,
// become as dark as its letters in the evenly lit picture.
void DarkenStops(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink, Pix* even);

// Takes the dust out of a scan in black and white, and out of its shapes, but leaves what may be a
// full stop or the dot of a letter. It only shows there where it covers the page, or half of it.
// True when there was any.
bool RemoveDust(std::vector<ShapeBox>& shapes, Pix* ink);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PAGESCAN_SPECKS_H_
