// How large a file says that its picture is. A few bytes may claim any size, so this is asked
// before anything makes room for it.
#ifndef DORVANE_PICTURES_STATED_SIZE_H_
#define DORVANE_PICTURES_STATED_SIZE_H_

#include <cstddef>
#include <cstdint>
#include <span>

#pragma GCC visibility push(default)

namespace dorvane {

struct StatedSize {
  int32_t width = 0, height = 0;  // 0 when that can't be told
  bool has_grey_rows = false;     // it can become grey row by row
  int32_t bits = 0;               // of memory for each pixel while the whole picture is decoded
  int32_t least_bits = 0;         // while one that is made smaller is
  size_t least_bytes = 0;         // that the file has when nothing of it is missing; 0: any number
};

// Asks whoever decodes the kind of file. TIFFs (tiff_pages.h) and plain pixels (plain_pixels.h) are
// asked without all of their content.
StatedSize StatedSizeOf(std::span<const uint8_t> content);

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_STATED_SIZE_H_
