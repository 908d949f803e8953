// Numbers as image files hold them.
#ifndef DORVANE_PICTURES_FILE_NUMBERS_H_
#define DORVANE_PICTURES_FILE_NUMBERS_H_

#include <cstddef>
#include <cstdint>
#include <span>

namespace dorvane {

enum class ByteOrder { kLowFirst, kHighFirst };

// Of up to 4 bytes; 0 where the file ends before.
inline uint32_t NumberAt(std::span<const uint8_t> bytes, size_t place, size_t size,
                         ByteOrder order) {
  if (place > bytes.size() || size > bytes.size() - place) return 0;
  uint32_t number = 0;
  for (size_t i = 0; i < size; ++i) {
    number = number << 8 | bytes[place + (order == ByteOrder::kHighFirst ? i : size - 1 - i)];
  }
  return number;
}

}  // namespace dorvane

#endif  // DORVANE_PICTURES_FILE_NUMBERS_H_
