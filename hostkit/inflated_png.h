// The pixels of a PNG, inflated all at once, which is far quicker than row by row but takes memory
// for all of them. Whatever isn't quite sound is left to those who know how to read it.
#ifndef DORVANE_HOSTKIT_INFLATED_PNG_H_
#define DORVANE_HOSTKIT_INFLATED_PNG_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#pragma GCC visibility push(default)

namespace dorvane {

class InflatedPng {
 public:
  // `chunks` is the file from the first pixels on, which have 8 bits in each of 1, 3 or 4 channels.
  InflatedPng(std::span<const uint8_t> chunks, size_t channels, size_t row_size, size_t height);

  // From the top down. Null when the file is damaged, or takes more memory than there is.
  const uint8_t* NextRow();

 private:
  size_t channels_, row_size_;
  std::unique_ptr<uint8_t[]> rows_;  // each behind a byte that tells how it is stored
  uint8_t* next_ = nullptr;          // that byte of the next row; null when there are none
};

}  // namespace dorvane

#pragma GCC visibility pop

#endif  // DORVANE_HOSTKIT_INFLATED_PNG_H_
