// WebPs too large to be decoded as they are: what decodes them makes them smaller at once.
#ifndef DORVANE_PICTURES_SMALL_WEBP_H_
#define DORVANE_PICTURES_SMALL_WEBP_H_

#include <cstdint>
#include <span>

#include "pictures/picture_size.h"
#include "pictures/pix_pointer.h"

#pragma GCC visibility push(default)

namespace dorvane {

StatedSize SizeOfWebp(std::span<const uint8_t> content);

// The picture in grey. Null for files of any other kind, and for damaged ones.
PixPointer SmallGreyOfWebp(std::span<const uint8_t> content, int32_t times_smaller);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_SMALL_WEBP_H_
