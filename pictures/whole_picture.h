// Pictures that Leptonica decodes from the whole file, which takes memory for all of their colours.
// It knows every kind of file here, so it also reads what others leave to it.
#ifndef DORVANE_PICTURES_WHOLE_PICTURE_H_
#define DORVANE_PICTURES_WHOLE_PICTURE_H_

#include <cstdint>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"

#pragma GCC visibility push(default)

namespace dorvane {

// As picture_formats.h wants them.
StatedSize SizeOfWhole(PictureSource& source);
PixPointer ReadWhole(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_WHOLE_PICTURE_H_
