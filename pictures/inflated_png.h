// The pixels of a PNG, inflated all at once, which is far quicker than row by row but takes memory
// for all of them. Whatever isn't quite sound is left to those who know how to read it.
#ifndef DORVANE_PICTURES_INFLATED_PNG_H_
#define DORVANE_PICTURES_INFLATED_PNG_H_

#include <cstddef>
#include <cstdint>
#include <span>

#pragma GCC visibility push(default)

namespace dorvane {

class InflatedPng {
 public:
  // The bytes of memory that it takes.
  static size_t RoomFor(size_t row_size, size_t height);

  // `chunks` is the file from the first pixels on, which have 8 bits in each of 1, 3 or 4 channels.
  InflatedPng(std::span<const uint8_t> chunks, size_t channels, size_t row_size, size_t height,
              uint8_t* room);

  // From the top down. Null when the file is damaged. What becomes of a row may be written to the
  // beginning of the room, behind what became of those above, if it's hardly longer than the row.
  const uint8_t* NextRow();

 private:
  size_t channels_, row_size_;
  uint8_t* next_ = nullptr;  // a byte before the next row, which tells how that is stored
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_PICTURES_INFLATED_PNG_H_
