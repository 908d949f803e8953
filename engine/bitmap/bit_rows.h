// One row of pixels in engine order: where ink begins and ends, and writing spans. These are the
// inner loops of run filters, fills and component extraction.
//
//   int x = 0;
//   while (BitRowNextSet(row, x, width) >= 0) {
//     const int first = x;
//     const int last = BitRowBlackRunEnd(row, x, width);  // x moves behind the run
//   }
//
// A row is the address of its first byte, its first pixel the highest bit there; 1 is ink.
// Columns count from there, and a search ends before column `end`. Nothing is read beyond the byte
// that holds the last column searched.
#ifndef DORVANE_ENGINE_BITMAP_BIT_ROWS_H_
#define DORVANE_ENGINE_BITMAP_BIT_ROWS_H_

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

#include "ipcore/ip_row_scan.h"

namespace dorvane {
namespace bit_rows {

// The 64 pixels from a byte on, first pixel on top; those of the wanted colour are 1, and so is
// nothing behind the last byte.
template <bool kInk>
inline uint64_t Load(const uint8_t* row, int byte, int byte_count) {
  uint64_t pixels = 0;
  const int available = byte_count - byte;
  if (available >= 8) {
    std::memcpy(&pixels, row + byte, 8);
    pixels = __builtin_bswap64(pixels);
    return kInk ? pixels : ~pixels;
  }
  for (int i = 0; i < available; ++i) pixels |= uint64_t{row[byte + i]} << (56 - 8 * i);
  return kInk ? pixels : ~pixels & ~(~uint64_t{0} >> 8 * available);
}

// The first pixel of the colour from column x on. Without one, the first column of the byte behind
// the last; the answer may also lie behind `end` inside that last byte.
template <bool kInk>
inline int Find(const uint8_t* row, int x, int end) {
  if (x >= end) return x;
  const int byte_count = (end + 7) / 8;
  int byte = x / 8;
  uint64_t pixels = Load<kInk>(row, byte, byte_count) & ~uint64_t{0} >> x % 8;
  while (pixels == 0) {
    byte += 8;
    if (byte >= byte_count) return 8 * byte_count;
    pixels = Load<kInk>(row, byte, byte_count);
  }
  return 8 * byte + std::countl_zero(pixels);
}

}  // namespace bit_rows

// The first pixel of ink, or of background, at or after x, which moves there; -1 when there is
// none, with x then at or behind `end`.
inline int BitRowNextSet(const uint8_t* row, int& x, int end) {
  x = bit_rows::Find<true>(row, x, end);
  return x < end ? x : -1;
}
inline int BitRowNextClear(const uint8_t* row, int& x, int end) {
  x = bit_rows::Find<false>(row, x, end);
  return x < end ? x : -1;
}

// The last pixel of the run that x stands in, which moves behind it. When x does not stand in such
// a run, it stays, and the answer is x - 1.
inline int BitRowBlackRunEnd(const uint8_t* row, int& x, int end) {
  x = bit_rows::Find<false>(row, x, end);
  return std::min(x, end) - 1;
}
inline int BitRowWhiteRunEnd(const uint8_t* row, int& x, int end) {
  x = bit_rows::Find<true>(row, x, end);
  return std::min(x, end) - 1;
}

// Calls visit(first, last) for every black run from column x on, cut at both ends.
template <typename Visit>
inline void BitRowVisitRuns(const uint8_t* row, int x, int end, Visit visit) {
  const int byte_count = (end + 7) / 8;
  IpVisitLoadedRuns([=](int32_t word) { return bit_rows::Load<true>(row, 4 * word, byte_count); },
                    {x, end - 1}, true, [&](IpRun run) { visit(run.first, run.last); });
}

// Eight pixels in the other direction: some images have their first pixel in the lowest bit.
constexpr uint8_t ReverseBits(uint8_t byte) {
  unsigned bits = byte;
  bits = (bits >> 4 & 0x0F) | (bits & 0x0F) << 4;
  bits = (bits >> 2 & 0x33) | (bits & 0x33) << 2;
  bits = (bits >> 1 & 0x55) | (bits & 0x55) << 1;
  return static_cast<uint8_t>(bits);
}

inline bool BitRowTest(const uint8_t* row, int x) {
  return (row[x / 8] & 0x80 >> x % 8) != 0;
}

// The pixels of ink in whole words, in either order.
inline int64_t BitCountInk(std::span<const uint32_t> words) {
  int64_t ink = 0;
  size_t i = 0;
  for (uint64_t two = 0; i + 2 <= words.size(); i += 2) {
    std::memcpy(&two, &words[i], sizeof two);
    ink += std::popcount(two);
  }
  return i < words.size() ? ink + std::popcount(words[i]) : ink;
}

// Columns `first` to `last`, both included; nothing when last < first.
void BitSpanSet(uint8_t* row, int first, int last);
void BitSpanClear(uint8_t* row, int first, int last);

// Copies columns `first` to `last` of one row into another that is blank there, from column x on.
void BitSpanAdd(const uint8_t* source, int first, int last, uint8_t* row, int x);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BIT_ROWS_H_
