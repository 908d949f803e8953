// How large a file says that its picture is. A few bytes may claim any size, so this is asked
// before anything makes room for it.
#ifndef DORVANE_PICTURES_PICTURE_SIZE_H_
#define DORVANE_PICTURES_PICTURE_SIZE_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

struct StatedSize {
  int32_t width = 0, height = 0;  // 0 when that can't be told
  bool has_grey_rows = false;     // it can become grey row by row
  int32_t bits = 0;               // of memory for each pixel while the whole picture is decoded
  int32_t least_bits = 0;         // while one that is made smaller is
  size_t least_bytes = 0;         // that the file has when nothing of it is missing; 0: any number
};

}  // namespace dorvane

#endif  // DORVANE_PICTURES_PICTURE_SIZE_H_
