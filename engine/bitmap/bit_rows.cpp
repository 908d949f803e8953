#include "engine/bitmap/bit_rows.h"

namespace dorvane {
namespace {

template <bool kInk>
void FillSpan(uint8_t* row, int first, int last) {
  if (last < first) return;
  const auto fill = [](uint8_t& byte, int mask) {
    byte = static_cast<uint8_t>(kInk ? byte | mask : byte & ~mask);
  };
  uint8_t* const first_byte = row + first / 8;
  uint8_t* const last_byte = row + last / 8;
  const int from_first = 0xFF >> first % 8;
  const int to_last = 0xFF00 >> (last % 8 + 1) & 0xFF;
  if (first_byte == last_byte) {
    fill(*first_byte, from_first & to_last);
    return;
  }
  fill(*first_byte, from_first);
  std::fill(first_byte + 1, last_byte, uint8_t{kInk ? 0xFF : 0});
  fill(*last_byte, to_last);
}

}  // namespace

void BitSpanSet(uint8_t* row, int first, int last) {
  FillSpan<true>(row, first, last);
}

void BitSpanClear(uint8_t* row, int first, int last) {
  FillSpan<false>(row, first, last);
}

}  // namespace dorvane
