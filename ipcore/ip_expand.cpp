/*
 * Enlarges packed images by table lookup: a source byte selects the words that its repeated pixels
 * fill. The public functions fix the factor and IpForDepth the depth, so each pair has a table and
 * loops of its own, built at compile time. A source row is expanded once into the destination, and
 * that finished row is then copied to the rows below it. No state is kept between calls.
 */
#include "ipcore/ip_expand.h"

#include <algorithm>
#include <array>

#include "ipcore/ip_depth.h"

namespace dorvane {
namespace {

// What every source byte becomes: its pixels repeated, first pixel in the most significant bits.
// Doubling needs only the low half of its word.
template <int kFactor>
using ExpandedByte = std::array < uint32_t,
      kFactor<4 ? 1 : kFactor / 4>;

// Walks the output bits and finds the source bit behind each. A pixel's bits repeat as a group: at
// factor 2 and depth 2, output bit 5 lies in pixel 1 and takes source bit 3.
template <int kFactor, int kDepth>
constexpr auto MakeExpansion() {
  std::array<ExpandedByte<kFactor>, 256> table{};
  constexpr int kUsedBits = 8 * kFactor;
  // 16 for factor 2, otherwise 0. So byte 0x80 at depth 1 becomes 0xC000 when doubled.
  constexpr int kSkippedBits = static_cast<int>(sizeof(ExpandedByte<kFactor>)) * 8 - kUsedBits;
  for (uint32_t byte = 0; byte < 256; ++byte) {
    for (int bit = 0; bit < kUsedBits; ++bit) {
      const int pixel = bit / (kDepth * kFactor);
      const int source_bit = pixel * kDepth + bit % kDepth;
      const int target_bit = kSkippedBits + bit;
      const uint32_t value = byte >> (7 - source_bit) & 1;
      table[byte][static_cast<size_t>(target_bit / 32)] |= value << (31 - target_bit % 32);
    }
  }
  return table;
}

template <int kFactor, int kDepth>
constexpr auto kExpansion = MakeExpansion<kFactor, kDepth>();

// Writes the kFactor words that a source word becomes.
template <int kFactor, int kDepth>
void ExpandWord(uint32_t word, uint32_t* destination) {
  const auto& table = kExpansion<kFactor, kDepth>;
  // A doubled byte fills half a word, so two lookups are joined; larger factors give 1, 2 or 4
  // whole words a byte.
  if constexpr (kFactor == 2) {
    destination[0] = table[word >> 24][0] << 16 | table[word >> 16 & 255][0];
    destination[1] = table[word >> 8 & 255][0] << 16 | table[word & 255][0];
  } else {
    for (int shift = 24; shift >= 0; shift -= 8) {
      const auto& words = table[word >> shift & 255];
      destination = std::copy(words.begin(), words.end(), destination);
    }
  }
}

template <int kFactor, int kDepth>
void ExpandRow(const uint32_t* source, uint32_t* destination, int64_t word_count) {
  const int64_t whole = word_count / kFactor;
  for (int64_t i = 0; i < whole; ++i) {
    ExpandWord<kFactor, kDepth>(source[i], destination + i * kFactor);
  }
  if (word_count % kFactor == 0) return;
  // The last source word may expand beyond the row: 5 pixels by 4 at depth 1 need one word, but
  // the expansion has four. The surplus stays in this buffer instead of overwriting what follows
  // in the destination.
  std::array<uint32_t, kFactor> last;
  ExpandWord<kFactor, kDepth>(source[whole], last.data());
  std::copy_n(last.data(), word_count % kFactor, destination + whole * kFactor);
}

template <int kFactor>
IpStatus Expand(IpRows destination, IpSourceRows source, int32_t full_width, int32_t full_height,
                int depth) {
  // The depth arrives as a type, so its value can be a template argument. An unsupported depth is
  // answered before the sizes are looked at.
  return IpForDepth(depth, [&](auto kDepth) -> IpStatus {
    // Widened before subtracting, as INT32_MIN less the margins would overflow 32 bits.
    const int64_t width = int64_t{full_width} - 2 * kIpMargin;
    const int64_t height = int64_t{full_height} - 2 * kIpMargin;
    if (width < 1 || height < 1 || !source.Hold(width, kDepth) ||
        !destination.Hold(width * kFactor, kDepth)) {
      return kIpBadArgument;
    }
    const IpRows target = destination.Inside(kDepth);
    const IpSourceRows image = source.Inside(kDepth);
    const int64_t word_count = IpRowWords(width * kFactor, kDepth);
    for (int64_t y = 0; y < height; ++y) {
      const uint32_t* expanded = target[y * kFactor];
      ExpandRow<kFactor, kDepth>(image[y], target[y * kFactor], word_count);
      for (int copy = 1; copy < kFactor; ++copy) {
        std::copy_n(expanded, word_count, target[y * kFactor + copy]);
      }
    }
    return kIpOk;
  });
}

}  // namespace

IpStatus IpExpand2(IpContext*, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth) {
  return Expand<2>(destination, source, width, height, depth);
}

IpStatus IpExpand4(IpContext*, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth) {
  return Expand<4>(destination, source, width, height, depth);
}

IpStatus IpExpand8(IpContext*, IpRows destination, IpSourceRows source, int32_t width,
                   int32_t height, int depth) {
  return Expand<8>(destination, source, width, height, depth);
}

IpStatus IpExpand16(IpContext*, IpRows destination, IpSourceRows source, int32_t width,
                    int32_t height, int depth) {
  return Expand<16>(destination, source, width, height, depth);
}

}  // namespace dorvane
