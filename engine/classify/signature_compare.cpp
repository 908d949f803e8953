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

void Store(Lanes lanes, uint8_t* bytes) {
  *reinterpret_cast<LanesInMemory*>(bytes) = lanes;
}

#ifdef __AVX512BW__
using LanePairs = char __attribute__((vector_size(2 * kLanes)));
using Quads = uint64_t __attribute__((vector_size(2 * kLanes)));

LanePairs LoadPairs(const uint8_t* bytes) {
  return *reinterpret_cast<const LanePairs*>(bytes);
}
#endif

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

// How many pixels are ink, by nibble.
constexpr uint8_t kInk[32] = {0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4,
                              0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4};

constexpr size_t kTileRows = 4;

// Some lanes of a block, from `first` on. Neither the cost within rows nor that between them
// exceeds a byte.
struct Comparison {
  const SignatureBlock& block;
  const ComparedGlyph& glyph;
  size_t first;

  Lanes Nibbles(size_t i) const { return Load(block.nibbles[i] + first); }

  template <size_t kFrom, size_t kEnd>
  Lanes CostWithinRows() const {
#ifdef __AVX512BW__
    // Two nibbles of each signature at a time.
    LanePairs costs{};
#pragma GCC unroll 18
    for (size_t i = kFrom; i < kEnd; i += 2) {
      costs += __builtin_ia32_pshufb512_mask(LoadPairs(glyph.row_costs[i]),
                                             LoadPairs(block.nibbles[i]), LanePairs{}, ~0ull);
    }
    const auto quads = reinterpret_cast<Quads>(costs);
    return reinterpret_cast<Lanes>(__builtin_shufflevector(quads, quads, 0, 1, 2, 3)) +
           reinterpret_cast<Lanes>(__builtin_shufflevector(quads, quads, 4, 5, 6, 7));
#else
    Lanes cost{};
#pragma GCC unroll 36
    for (size_t i = kFrom; i < kEnd; ++i) cost += Look(Load(glyph.row_costs[i]), Nibbles(i));
    return cost;
#endif
  }

  Lanes CostBetweenRows() const {
    const Lanes ink = Load(kInk);
    Lanes cost{};
    for (size_t tile = 0; tile < kSignatureNibbles; tile += kTileRows) {
      Lanes above = Nibbles(tile) ^ glyph.nibbles[tile];
#pragma GCC unroll 4
      for (size_t i = tile + 1; i < tile + kTileRows; ++i) {
        const Lanes row = Nibbles(i) ^ glyph.nibbles[i];
        cost += Look(ink, above & row);
        above = row;
      }
    }
    return cost;
  }

  uint32_t Near(Lanes cost) const {
    Lanes reach = AddCapped(Load(block.radii + first), Lanes{} + glyph.margin);
    if (glyph.wide) reach = AddCapped(reach, reach >> 1);
    return Bits(cost <= reach);
  }
};

// A glyph is far from most signatures, which shows once so many nibbles have been compared. Whether
// it does is hard to foresee for a processor. So no branch depends on it: all blocks are looked at,
// and each takes the place of the one before if that had no near signature.
constexpr size_t kFirstLook = kSignatureNibbles * 7 / 9;

}  // namespace

size_t SignaturesNear(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                      const ComparedGlyph& compared, NearSignatures* near) {
  // As nothing else leads to this one, it can stay in registers.
  const ComparedGlyph glyph = compared;
  // Keeps the blocks that are still near at this cost.
  const auto look = [&](size_t looked_at, auto block_of, auto cost_of) {
    size_t kept = 0;
    for (size_t i = 0; i < looked_at; ++i) {
      const uint16_t block = block_of(i);
      NearSignatures& here = near[kept];
      uint32_t lanes = 0;
      for (size_t first = 0; first < kBlockSize; first += kLanes) {
        const Comparison comparison{blocks[places[block]], glyph, first};
        const Lanes cost = cost_of(comparison, Load(near[i].distances + first));
        Store(cost, here.distances + first);
        lanes |= comparison.Near(cost) << first;
      }
      here.block = block;
      here.lanes = lanes;
      kept += lanes != 0;
    }
    return kept;
  };
  const auto noted_block = [&](size_t i) { return near[i].block; };
  count = look(
      count, [](size_t i) { return static_cast<uint16_t>(i); },
      [](const Comparison& comparison, Lanes) {
        return comparison.CostWithinRows<0, kFirstLook>();
      });
  count = look(count, noted_block, [](const Comparison& comparison, Lanes cost) {
    return cost + comparison.CostWithinRows<kFirstLook, kSignatureNibbles>();
  });
  return look(count, noted_block, [](const Comparison& comparison, Lanes cost) {
    return AddCapped(cost, comparison.CostBetweenRows());
  });
}

}  // namespace dorvane
