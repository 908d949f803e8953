// Pictures whose pixels stand in the file as they are: PBM, PGM, PPM and BMP. Most become grey row
// by row without the rest of the file, which may be larger than there is room for.
#ifndef DORVANE_PICTURES_PLAIN_PIXELS_H_
#define DORVANE_PICTURES_PLAIN_PIXELS_H_

#include <cstdint>
#include <cstdio>
#include <span>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The picture in grey. Null when something is missing, and for the few kinds that don't become grey
// row by row.
PixPointer GreyOfPlainPixels(std::FILE* file, int32_t times_smaller = 1);

// As picture_formats.h wants them.
uint64_t BytesOfPlainPixels(std::span<const uint8_t> start);  // not of those written out as text
StatedSize SizeOfPlainPixels(PictureSource& source);
PixPointer ReadPlainPixels(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PLAIN_PIXELS_H_
