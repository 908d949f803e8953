// Pictures whose pixels stand in the file as they are: PBM, PGM, PPM and BMP. Most become grey row
// by row without the rest of the file, which may be larger than there is room for.
#ifndef DORVANE_PICTURES_PLAIN_PIXELS_H_
#define DORVANE_PICTURES_PLAIN_PIXELS_H_

#include <cstdint>
#include <cstdio>

#include "pictures/picture_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Without a width for any other kind of file.
StatedSize SizeOfPlainPixels(std::FILE* file);

// Null for those, too, when something is missing, and without `has_grey_rows`.
PixPointer GreyOfPlainPixels(std::FILE* file, int32_t times_smaller = 1);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PLAIN_PIXELS_H_
