// WebPs too large to be decoded as they are: what decodes them makes them smaller at once.
#ifndef DORVANE_PICTURES_SMALL_WEBP_H_
#define DORVANE_PICTURES_SMALL_WEBP_H_

#include <cstdint>
#include <span>

#include "pictures/picture_source.h"
#include "pictures/pix_parts.h"
#include "pictures/stored_picture.h"

#pragma GCC visibility push(default)

namespace dorvane {

// As picture_formats.h wants them.
StatedSize SizeOfWebp(PictureSource& source);
StoredPicture StoredWebp(PictureSource& source);  // has to be decoded
PixPointer ReadWebp(PictureSource& source, Colours colours, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_SMALL_WEBP_H_
