// Pictures whose pixels stand in the file as they are: PBM, PGM, PPM and BMP. Most become grey row
// by row without the rest of the file, which may be larger than there is room for. Several may
// stand one behind the other, as programs write the pages of a document to a pipe.
#ifndef DORVANE_PICTURES_PLAIN_PIXELS_H_
#define DORVANE_PICTURES_PLAIN_PIXELS_H_

#include <cstdint>
#include <cstdio>
#include <vector>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The picture in grey. Null when something is missing, and for the few kinds that don't become grey
// row by row.
PixPointer GreyOfPlainPixels(const PictureSource& source, int32_t times_smaller = 1);

// As picture_formats.h wants them.
std::vector<uint64_t> PagesOfPlainPixels(std::FILE* file);
uint64_t EndOfPlainPixels(std::FILE* file, uint64_t place);
StatedSize SizeOfPlainPixels(PictureSource& source);
PixPointer ReadPlainPixels(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_PLAIN_PIXELS_H_
