// JPEGs become grey row by row, as PNGs do.
#ifndef DORVANE_PICTURES_GREY_JPEG_H_
#define DORVANE_PICTURES_GREY_JPEG_H_

#include <cstdint>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// As picture_formats.h wants them. The picture is turned as cameras ask for it. What is missing of
// a file that was cut off is white.
StatedSize SizeOfJpeg(PictureSource& source);
PixPointer ReadJpeg(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_GREY_JPEG_H_
