#include "ipcore/ip_run_maps.h"

#include <algorithm>
#include <cstring>

#include "ipcore/ip_row_scan.h"

namespace dorvane {
namespace {

constexpr int kMapDepth = 8;
constexpr int kGreyDepth = 4;
constexpr int kLongestRun = 255;

// The size of the image inside a border.
struct InnerSize {
  InnerSize(int32_t full_width, int32_t full_height)
      : width(full_width - 2 * kIpMargin), height(full_height - 2 * kIpMargin) {}
  bool IsEmpty() const { return width < 1 || height < 1; }

  int32_t width, height;
};

// Turns the first four pixels of a word into four bytes of 0 or 255.
uint32_t SpreadPixels(uint32_t word) {
  return ((word >> 28) * 0x00204081 & 0x01010101) * 0xFF;
}

// Lengths so far become one more than those above them; white stays 0, and black comes as 255.
void CountOn(const uint8_t* __restrict above, uint8_t* __restrict lengths, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    lengths[i] &= static_cast<uint8_t>(above[i] + (above[i] < kLongestRun));
  }
}

// Lengths so far become those of the whole runs, which the row below has already.
void TakeOver(const uint8_t* __restrict below, uint8_t* __restrict lengths, int64_t count) {
  for (int64_t i = 0; i < count; ++i) {
    const uint8_t length = lengths[i], of_below = below[i];
    const uint8_t whole = length == 0 ? 0 : of_below;
    lengths[i] = length > whole ? length : whole;
  }
}

// The pixels of one word, black where black(first[x], second[x]) holds for the bytes of two maps.
template <typename Black>
uint32_t ComparePixels(const uint8_t* first, const uint8_t* second, int32_t bytes, Black black) {
  alignas(uint32_t) uint8_t answers[32] = {};
  if (bytes == 32) {
    for (int i = 0; i < 32; ++i) answers[i] = black(first[i], second[i]);
  } else {
    for (int32_t i = 0; i < bytes; ++i) answers[i] = black(first[i], second[i]);
  }
  uint32_t four_answers[8];
  std::memcpy(four_answers, answers, sizeof(answers));
  uint32_t pixels = 0;
  for (const uint32_t four : four_answers) pixels = pixels << 4 | (four * 0x01020408 >> 24 & 0xF);
  return pixels;
}

// Grey pixels are made from a word of blocks at a time: the white pixels of all its blocks are
// counted at once, each block in a field of its own.

// Fifteen sixteenths of every byte, rounded down.
uint32_t FifteenSixteenths(uint32_t bytes) {
  return bytes - ((bytes + 0x0F0F0F0F) >> 4 & 0x0F0F0F0F);
}

uint32_t WhiteInNibbles(uint32_t word) {
  const uint32_t pairs = (~word & 0x55555555) + (~word >> 1 & 0x55555555);
  return (pairs & 0x33333333) + (pairs >> 2 & 0x33333333);
}

// Fifteen quarters of every field of four bits, rounded down. 16 white quarters less one make 15:
// what a field lacks room for is gone in the end.
uint32_t FifteenQuarters(uint32_t fields) {
  return (fields << 2) - ((fields + 0x33333333) >> 2 & 0x11111111);
}

// From abcdefgh to aebfcgdh, letters being four bits.
uint32_t InterleaveHalves(uint32_t fields) {
  uint32_t changes = (fields ^ fields >> 8) & 0x0000FF00;
  fields ^= changes ^ changes << 8;
  changes = (fields ^ fields >> 4) & 0x00F000F0;
  return fields ^ changes ^ changes << 4;
}

// Two words of pixels from each word of the two lines. Every other block is counted apart, to have
// room for the sum.
void GreyFrom2(const uint32_t* __restrict upper, const uint32_t* __restrict lower,
               uint32_t* __restrict grey, int64_t word_count) {
  for (int64_t i = 0; i < word_count; ++i) {
    const uint32_t above = ~upper[i], below = ~lower[i];
    const uint32_t white_above = (above & 0x55555555) + (above >> 1 & 0x55555555);
    const uint32_t white_below = (below & 0x55555555) + (below >> 1 & 0x55555555);
    const uint32_t even =
        FifteenQuarters((white_above >> 2 & 0x33333333) + (white_below >> 2 & 0x33333333));
    const uint32_t odd = FifteenQuarters((white_above & 0x33333333) + (white_below & 0x33333333));
    grey[2 * i] = InterleaveHalves((even & 0xFFFF0000) | odd >> 16);
    grey[2 * i + 1] = InterleaveHalves(even << 16 | (odd & 0x0000FFFF));
  }
}

uint32_t GreyFrom4(const uint32_t* blocks, int64_t pitch) {
  uint32_t left = 0, right = 0;  // of every pair of blocks
  for (int line = 0; line < 4; ++line) {
    const uint32_t white = WhiteInNibbles(blocks[line * pitch]);
    left += white >> 4 & 0x0F0F0F0F;
    right += white & 0x0F0F0F0F;
  }
  return FifteenSixteenths(left) << 4 | FifteenSixteenths(right);
}

// Four pixels, in the lower half of the result.
uint32_t GreyFrom8(const uint32_t* blocks, int64_t pitch) {
  uint32_t white = 0;
  for (int line = 0; line < 8; ++line) {
    const uint32_t nibbles = WhiteInNibbles(blocks[line * pitch]);
    white += (nibbles & 0x0F0F0F0F) + (nibbles >> 4 & 0x0F0F0F0F);
  }
  uint32_t grey = FifteenSixteenths(white) >> 2 & 0x0F0F0F0F;
  grey = (grey | grey >> 4) & 0x00FF00FF;
  return (grey | grey >> 8) & 0x0000FFFF;
}

template <int kFactor>
IpStatus ReduceToGrey(IpRows destination, InnerSize size, IpSourceRows source) {
  if (size.IsEmpty()) return kIpOk;
  const int64_t source_width = int64_t{size.width} * kFactor;
  if (!destination.Hold(size.width, kGreyDepth) || !source.Hold(source_width)) {
    return kIpBadArgument;
  }
  const int64_t words = IpRowWords(size.width, kGreyDepth), pitch = source.stride / 4;
  for (int32_t y = 0; y < size.height; ++y) {
    const uint32_t* blocks = source.Inside()[int64_t{y} * kFactor];
    uint32_t* row = destination.Inside(kGreyDepth)[y];
    if constexpr (kFactor == 2) {
      GreyFrom2(blocks, blocks + pitch, row, words / 2);
      if (words % 2 != 0) {
        const int64_t last = words / 2;
        uint32_t grey[2];
        GreyFrom2(blocks + last, blocks + pitch + last, grey, 1);
        row[words - 1] = grey[0];
      }
    }
    if constexpr (kFactor == 4) {
      for (int64_t i = 0; i < words; ++i) row[i] = GreyFrom4(blocks + i, pitch);
    }
    if constexpr (kFactor == 8) {
      const int64_t source_words = IpRowWords(source_width), pairs = source_words / 2;
      for (int64_t i = 0; i < pairs; ++i) {
        row[i] = GreyFrom8(blocks + 2 * i, pitch) << 16 | GreyFrom8(blocks + 2 * i + 1, pitch);
      }
      if (source_words % 2 != 0) row[pairs] = GreyFrom8(blocks + 2 * pairs, pitch) << 16;
    }
    row[words - 1] &= IpLastWordMask(size.width, kGreyDepth);
  }
  return kIpOk;
}

}  // namespace

IpStatus IpRowRunLengthMap(IpContext* context, IpSourceRows source, int32_t full_width,
                           int32_t full_height, IpRows map) {
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!source.Hold(size.width) || !map.Hold(size.width, kMapDepth)) return kIpBadArgument;
  const int64_t map_words = IpRowWords(size.width, kMapDepth);

  for (int32_t y = 0; y < size.height; ++y) {
    uint32_t* row = map.Inside(kMapDepth)[y];
    auto* bytes = reinterpret_cast<uint8_t*>(row);
    std::fill_n(row, map_words, 0);
    IpVisitRuns(source.Inside()[y], {0, size.width - 1}, true, [&](IpRun run) {
      std::memset(bytes + run.first, std::min(run.Length(), kLongestRun),
                  static_cast<size_t>(run.Length()));
    });
    IpConvertRows(context, row, static_cast<uint32_t>(4 * map_words), 1);
  }
  return kIpOk;
}

// Downwards, every black pixel counts the run so far; upwards, the count of the run's last pixel
// spreads over the run. Bytes are alike in either pass, so their order in a word does not matter.
IpStatus IpColumnRunLengthMap(IpContext*, IpSourceRows source, int32_t full_width,
                              int32_t full_height, IpRows map) {
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!source.Hold(size.width) || !map.Hold(size.width, kMapDepth)) return kIpBadArgument;
  const int64_t map_words = IpRowWords(size.width, kMapDepth);
  const auto lengths_of = [&](int32_t y) {
    return reinterpret_cast<uint8_t*>(map.Inside(kMapDepth)[y]);
  };

  for (int32_t y = 0; y < size.height; ++y) {
    const uint32_t* pixels = source.Inside()[y];
    uint32_t* row = map.Inside(kMapDepth)[y];
    for (int64_t i = 0; i < map_words; i += 8) {
      uint32_t word = pixels[i / 8];
      for (int64_t j = i; j < std::min(i + 8, map_words); ++j, word <<= 4) {
        row[j] = SpreadPixels(word);
      }
    }
    row[map_words - 1] &= IpLastWordMask(size.width, kMapDepth);

    if (y == 0) {
      for (int64_t i = 0; i < map_words; ++i) row[i] &= 0x01010101;
    } else {
      CountOn(lengths_of(y - 1), lengths_of(y), 4 * map_words);
    }
  }
  for (int32_t y = size.height - 2; y >= 0; --y) {
    TakeOver(lengths_of(y + 1), lengths_of(y), 4 * map_words);
  }
  return kIpOk;
}

IpStatus IpCompareMapsRatio(IpContext*, IpSourceRows map_a, uint32_t term_a, IpSourceRows map_b,
                            uint32_t term_b, int32_t full_width, int32_t full_height, int depth,
                            IpRows destination) {
  if (depth != kMapDepth) return kIpBadDepth;
  if (term_a == 0 && term_b == 0) return kIpBadArgument;
  const InnerSize size(full_width, full_height);
  if (size.IsEmpty()) return kIpOk;
  if (!map_a.Hold(size.width, kMapDepth) || !map_b.Hold(size.width, kMapDepth) ||
      !destination.Hold(size.width)) {
    return kIpBadArgument;
  }
  // The map with the smaller term is scaled down to the other one's measure.
  const bool scale_a = term_a < term_b;
  const auto share =
      static_cast<uint32_t>((uint64_t{std::min(term_a, term_b)} << 16) / std::max(term_a, term_b));
  for (int32_t y = 0; y < size.height; ++y) {
    const auto* a = reinterpret_cast<const uint8_t*>(map_a.Inside(kMapDepth)[y]);
    const auto* b = reinterpret_cast<const uint8_t*>(map_b.Inside(kMapDepth)[y]);
    uint32_t* row = destination.Inside()[y];
    for (int32_t x = 0; x < size.width; x += 32) {
      const int32_t bytes = std::min<int32_t>(32, (size.width - x + 3) / 4 * 4);
      row[x / 32] = scale_a ? ComparePixels(b + x, a + x, bytes,
                                            [=](uint32_t of_b, uint32_t of_a) {
                                              return of_b < (of_a * share >> 16);
                                            })
                            : ComparePixels(b + x, a + x, bytes, [=](uint32_t of_b, uint32_t of_a) {
                                return (of_b * share >> 16) < of_a;
                              });
    }
    row[IpRowWords(size.width) - 1] &= IpLastWordMask(size.width);
  }
  return kIpOk;
}

IpStatus IpReduceToGrey2(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<2>(destination, InnerSize(full_width, full_height), source);
}

IpStatus IpReduceToGrey4(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<4>(destination, InnerSize(full_width, full_height), source);
}

IpStatus IpReduceToGrey8(IpContext*, IpRows destination, int32_t full_width, int32_t full_height,
                         IpSourceRows source) {
  return ReduceToGrey<8>(destination, InnerSize(full_width, full_height), source);
}

}  // namespace dorvane
