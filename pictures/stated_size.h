// Asks whoever decodes a kind of file how large its picture is. TIFFs are asked page by page.
#ifndef DORVANE_PICTURES_STATED_SIZE_H_
#define DORVANE_PICTURES_STATED_SIZE_H_

#include <cstdint>
#include <span>

#include "pictures/picture_size.h"

#pragma GCC visibility push(default)

namespace dorvane {

StatedSize StatedSizeOf(std::span<const uint8_t> content);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_STATED_SIZE_H_
