// JPEG 2000s, which can be made smaller while they are decoded.
#ifndef DORVANE_PICTURES_JPEG2000_H_
#define DORVANE_PICTURES_JPEG2000_H_

#include <cstdint>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"
#include "pictures/stored_picture.h"

#pragma GCC visibility push(default)

namespace dorvane {

// As picture_formats.h wants them. Those whose colours have fewer pixels than their brightness are
// refused.
StatedSize SizeOfJpeg2000(PictureSource& source);
StoredPicture StoredJpeg2000(PictureSource& source);
PixPointer ReadJpeg2000(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_JPEG2000_H_
