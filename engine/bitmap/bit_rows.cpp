/*
 * Sets, clears and copies spans of pixels in packed rows, working on whole bytes and masking those
 * at the two ends so that neighbouring pixels keep their values.
 */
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
  // For columns 3 to 12 the masks are 0x1F in the first byte and 0xF8 in the second; within a
  // single byte both apply at once.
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

// Byte by byte of the destination, each from the two source bytes that its pixels lie in.
void BitSpanAdd(const uint8_t* source, int first, int last, uint8_t* row, int x) {
  if (last < first) return;
  const int last_byte = last / 8;
  for (int to = x - x % 8; to <= x + last - first; to += 8) {
    const int from = to - x + first;  // of the byte's first pixel
    // In front of the source the byte is -1, which reads as blank: first = 0 and x = 5 give from =
    // -5 and shift source[0] right by 5.
    const int byte = from >= 0 ? from / 8 : -1;
    const int high = byte >= 0 ? source[byte] : 0;
    const int low = byte < last_byte ? source[byte + 1] : 0;
    int pixels = (high << 8 | low) >> (8 - (from - 8 * byte)) & 0xFF;
    if (to < x) pixels &= 0xFF >> (x - to);
    if (from + 7 > last) pixels &= 0xFF << (from + 7 - last);
    row[to / 8] |= static_cast<uint8_t>(pixels);
  }
}

}  // namespace dorvane
