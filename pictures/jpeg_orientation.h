// How a camera was held. Cameras and phones store their pictures as the sensor sees them and leave
// a note in the file how to turn them.
#ifndef DORVANE_PICTURES_JPEG_ORIENTATION_H_
#define DORVANE_PICTURES_JPEG_ORIENTATION_H_

#include <cstdint>
#include <span>

#include "pictures/pix_pointer.h"

namespace dorvane {

// As EXIF counts: from 1, upright, to 8. What can't be made out is upright.
int JpegOrientation(std::span<const uint8_t> jpeg);

// The picture as it is to be shown. Null when there is no memory.
PixPointer TurnedUpright(PixPointer picture, int orientation);

}  // namespace dorvane

#endif  // DORVANE_PICTURES_JPEG_ORIENTATION_H_
