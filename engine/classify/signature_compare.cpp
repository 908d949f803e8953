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

// A bit for each lane that isn't 0; the others must have all bits set.
uint32_t Bits(Lanes mask) {
#if defined(__AVX2__)
  using Chars = char __attribute__((vector_size(kLanes)));
  return static_cast<uint32_t>(__builtin_ia32_pmovmskb256(reinterpret_cast<Chars>(mask)));
#elif defined(__SSE2__)
  using Chars = char __attribute__((vector_size(kLanes)));
  return static_cast<uint32_t>(__builtin_ia32_pmovmskb128(reinterpret_cast<Chars>(mask)));
#else
  uint32_t bits = 0;
  for (size_t lane = 0; lane < kLanes; ++lane) bits |= (mask[lane] & 1u) << lane;
  return bits;
#endif
}

// A glyph is far from most signatures, which shows once so many nibbles have been compared.
constexpr size_t kFirstLook = kSignatureNibbles * 2 / 3;

// Some lanes of a block, from `first` on. No cost exceeds a byte.
struct Comparison {
  const SignatureBlock& block;
  const ComparedGlyph& glyph;
  size_t first;

  template <size_t kFrom, size_t kEnd>
  Lanes Cost() const {
    Lanes cost{};
#pragma GCC unroll 36
    for (size_t i = kFrom; i < kEnd; ++i) {
      cost += Look(Load(glyph.row_costs[i]), Load(block.nibbles[i] + first));
    }
    return cost;
  }

  Lanes Near() const {
    Lanes reach = AddCapped(Load(block.radii + first), Lanes{} + glyph.margin);
    if (glyph.wide) reach = AddCapped(reach, reach >> 1);
    const Lanes cost = Cost<0, kFirstLook>();
    if (Bits(cost <= reach) == 0) return Lanes{};
    return cost + Cost<kFirstLook, kSignatureNibbles>() <= reach;
  }
};

}  // namespace

void SignaturesNear(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                    const ComparedGlyph& glyph, uint32_t* near) {
  for (size_t i = 0; i < count; ++i) {
    near[i] = 0;
    for (size_t first = 0; first < kBlockSize; first += kLanes) {
      near[i] |= Bits(Comparison{blocks[places[i]], glyph, first}.Near()) << first;
    }
  }
}

}  // namespace dorvane
