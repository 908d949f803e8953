// Pictures whose pixels stand in the file as they are: PGM, PPM and BMP. They become grey row by
// row without the rest of the file, which may be larger than there is room for.
#ifndef DORVANE_PICTURES_PLAIN_PIXELS_H_
#define DORVANE_PICTURES_PLAIN_PIXELS_H_

#include <cstdint>
#include <cstdio>

#include "pictures/picture_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

// Without a width for any other kind of file, and when the pixels don't have 8 or 16 bits for each
// of their colours.
StatedSize SizeOfPlainPixels(std::FILE* file);

// Null for those, too, and when something is missing.
PixPointer GreyOfPlainPixels(std::FILE* file, int32_t times_smaller = 1);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PLAIN_PIXELS_H_
