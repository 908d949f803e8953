// JPEGs become grey row by row, as PNGs do.
#ifndef DORVANE_PICTURES_GREY_JPEG_H_
#define DORVANE_PICTURES_GREY_JPEG_H_

#include <cstdint>
#include <span>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// The picture in grey, as it's stored, or smaller by 2, 4 or 8 times. What is missing of a file
// that was cut off is white. Null for files of any other kind, for damaged ones, and for those in
// the colours of printers if they aren't made smaller.
PixPointer GreyOfJpeg(std::span<const uint8_t> content, int32_t times_smaller = 1);

// As picture_formats.h wants them. The picture is turned as cameras ask for it.
StatedSize SizeOfJpeg(PictureSource& source);
PixPointer ReadJpeg(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_GREY_JPEG_H_
