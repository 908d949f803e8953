#include "engine/classify/signature_compare.h"

// Plain arrays and no templates of the standard library: this file is compiled a second time for
// other processors, and nothing of that may get into the rest of the program.

namespace dorvane {
namespace {

#ifdef __AVX2__
constexpr size_t kLanes = 32;
#else
constexpr size_t kLanes = 16;
#endif
using Lanes = uint8_t __attribute__((vector_size(kLanes)));
using LanesInMemory = uint8_t __attribute__((vector_size(kLanes), aligned(1), may_alias));

Lanes Load(const uint8_t* bytes) {
  return *reinterpret_cast<const LanesInMemory*>(bytes);
}

Lanes High(Lanes bytes) {
  using Pairs = uint16_t __attribute__((vector_size(kLanes)));
  return reinterpret_cast<Lanes>(reinterpret_cast<Pairs>(bytes) >> 4) & 15;
}

// What stands in the table, which has sixteen places, for each of the nibbles.
Lanes Look(Lanes table, Lanes nibbles) {
#if defined(__SSSE3__)
  using Chars = char __attribute__((vector_size(kLanes)));
  const auto chars = reinterpret_cast<Chars>(table);
  const auto places = reinterpret_cast<Chars>(nibbles);
#ifdef __AVX2__
  return reinterpret_cast<Lanes>(__builtin_ia32_pshufb256(chars, places));
#else
  return reinterpret_cast<Lanes>(__builtin_ia32_pshufb128(chars, places));
#endif
#else
  return __builtin_shuffle(table, nibbles);
#endif
}

Lanes AddCapped(Lanes a, Lanes b) {
  const Lanes room = ~a;
  return a + (b < room ? b : room);
}

bool Any(Lanes mask) {
  using Words = uint64_t __attribute__((vector_size(kLanes)));
  const auto words = reinterpret_cast<Words>(mask);
  uint64_t any = 0;
  for (size_t i = 0; i < kLanes / 8; ++i) any |= words[i];
  return any != 0;
}

// A glyph is far from most signatures, which shows once so many nibbles have been compared.
constexpr size_t kFirstLook = kSignatureNibbles * 2 / 3;

// Some lanes of a block, from `first` on. Neither kind of cost exceeds a byte.
struct Comparison {
  const SignatureBlock& block;
  const ComparedGlyph& glyph;
  size_t first;

  Lanes Nibbles(size_t i) const {
    const Lanes bytes = Load(block.bytes[i / 2] + first);
    return i % 2 == 0 ? High(bytes) : bytes & 15;
  }

  template <size_t kFrom, size_t kEnd>
  Lanes CostWithinRows() const {
    Lanes cost{};
#pragma GCC unroll 36
    for (size_t i = kFrom; i < kEnd; ++i) cost += Look(Load(glyph.row_costs[i]), Nibbles(i));
    return cost;
  }

  // Rarely needed. Inline it would make the compiler keep all nibbles at hand.
  [[gnu::noinline]] Lanes CostBetweenRows() const {
    constexpr size_t kTileRows = 4;
    constexpr uint8_t kInk[kBlockSize] = {0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4,
                                          0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4};
    Lanes cost{};
    for (size_t tile = 0; tile < kSignatureNibbles; tile += kTileRows) {
      Lanes above = Nibbles(tile) ^ glyph.nibbles[tile];
      for (size_t i = tile + 1; i < tile + kTileRows; ++i) {
        const Lanes row = Nibbles(i) ^ glyph.nibbles[i];
        cost += Look(Load(kInk), above & row);
        above = row;
      }
    }
    return cost;
  }

  Lanes Near() const {
    Lanes reach = AddCapped(Load(block.radii + first), Lanes{} + glyph.margin);
    if (glyph.wide) reach = AddCapped(reach, reach >> 1);
    Lanes distance = CostWithinRows<0, kFirstLook>();
    if (!Any(distance <= reach)) return Lanes{};
    distance += CostWithinRows<kFirstLook, kSignatureNibbles>();
    if (!Any(distance <= reach)) return Lanes{};
    return AddCapped(distance, CostBetweenRows()) <= reach;
  }
};

}  // namespace

uint32_t SignaturesNear(const SignatureBlock& block, const ComparedGlyph& glyph) {
  uint32_t near = 0;
  for (size_t first = 0; first < kBlockSize; first += kLanes) {
    const Lanes is_near = Comparison{block, glyph, first}.Near();
    if (!Any(is_near)) continue;
    for (size_t lane = 0; lane < kLanes; ++lane) near |= (is_near[lane] & 1u) << (first + lane);
  }
  return near;
}

}  // namespace dorvane
