// Asks whoever decodes a kind of file how large its picture is.
#ifndef DORVANE_PICTURES_STATED_SIZE_H_
#define DORVANE_PICTURES_STATED_SIZE_H_

#include <cstdint>
#include <span>

#include "pictures/picture_size.h"

#pragma GCC visibility push(default)

namespace dorvane {

// TIFFs (tiff_pages.h) and plain pixels (plain_pixels.h) are asked without all of their content.
StatedSize StatedSizeOf(std::span<const uint8_t> content);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_STATED_SIZE_H_
