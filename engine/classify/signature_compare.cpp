#include "engine/classify/signature_compare.h"

// Plain arrays and no templates of the standard library: this file is compiled again for other
// processors, and nothing of that may get into the rest of the program.
//
// What pixels differ costs most of the time, so they are looked up in groups that are as large as a
// register's tables allow: 2 x 2 pixels, half a byte, or with AVX-512 2 x 3 pixels. There the first
// columns are left over, and those of three bytes form one more group. What differing neighbours of
// different groups cost comes later, for the few signatures that are near without it.

namespace dorvane {
namespace {

#ifdef __AVX512VBMI__
constexpr size_t kLanes = 64;
constexpr unsigned kTableSize = 64;
constexpr int kBorder = 4;  // groups of a byte meet at this bit
#else
#ifdef __AVX2__
constexpr size_t kLanes = 32;
#else
constexpr size_t kLanes = 16;
#endif
constexpr unsigned kTableSize = 16;
constexpr int kBorder = 2;
#endif
constexpr size_t kParts = kBlockSize / kLanes;
using Lanes = uint8_t __attribute__((vector_size(kLanes), may_alias));

Lanes Load(const uint8_t* bytes) {
  return *reinterpret_cast<const Lanes*>(bytes);
}

// What the table holds at each of the places. With AVX-512 bits above its size don't matter.
Lanes Look(Lanes table, Lanes places) {
#ifdef __SSSE3__
  using Chars = char __attribute__((vector_size(kLanes)));
  const auto from = reinterpret_cast<Chars>(table);
  const auto at = reinterpret_cast<Chars>(places);
#endif
#if defined(__AVX512VBMI__)
  return reinterpret_cast<Lanes>(__builtin_ia32_permvarqi512_mask(from, at, Chars{}, ~0ull));
#elif defined(__AVX2__)
  return reinterpret_cast<Lanes>(__builtin_ia32_pshufb256(from, at));
#elif defined(__SSSE3__)
  return reinterpret_cast<Lanes>(__builtin_ia32_pshufb128(from, at));
#else
  return __builtin_shuffle(table, places);
#endif
}

Lanes AddCapped(Lanes a, Lanes b) {
  const Lanes room = ~a;
  return a + (b < room ? b : room);
}

// A bit for each lane that isn't 0; the others must have all bits set.
uint64_t Bits(Lanes mask) {
#ifdef __SSE2__
  using Chars = char __attribute__((vector_size(kLanes)));
  const auto chars = reinterpret_cast<Chars>(mask);
#endif
#if defined(__AVX512VBMI__)
  return __builtin_ia32_cvtb2mask512(chars);
#elif defined(__AVX2__)
  return static_cast<uint32_t>(__builtin_ia32_pmovmskb256(chars));
#elif defined(__SSE2__)
  return static_cast<uint32_t>(__builtin_ia32_pmovmskb128(chars));
#else
  uint64_t bits = 0;
  for (size_t lane = 0; lane < kLanes; ++lane) bits |= uint64_t{mask[lane] & 1u} << lane;
  return bits;
#endif
}

// Fills a register, however often that takes it.
struct alignas(64) Table {
  uint8_t entries[64];
};

template <typename Entry>
constexpr Table TableOf(Entry entry) {
  Table table{};
  for (unsigned i = 0; i < 64; ++i) table.entries[i] = static_cast<uint8_t>(entry(i % kTableSize));
  return table;
}

constexpr unsigned Count(unsigned pixels) {
  return static_cast<unsigned>(__builtin_popcount(pixels));
}
constexpr unsigned ColumnCost(unsigned differing) {
  return Count(differing) + Count(differing & differing >> 1 & 0x55);
}

constexpr Table kPlaces = TableOf([](unsigned place) { return place; });
constexpr Table kInk = TableOf(Count);
constexpr Table kColumnCosts = TableOf(ColumnCost);  // of columns that aren't neighbours
constexpr Table kCosts = TableOf(
    [](unsigned differing) { return ColumnCost(differing) + Count(differing & differing >> 2); });

// By the pixels of a signature's group: what their difference from the glyph's costs.
Lanes CostsFor(Lanes glyph_pixels, const Table& costs) {
  return Look(Load(costs.entries), (Load(kPlaces.entries) ^ glyph_pixels) & (kTableSize - 1));
}

// Most signatures that are far from a glyph are so by these alone. What they cost fits into a byte.
constexpr size_t kFirstBytes = 12;

// Looks up the cost within each group.
class CostWithinGroups {
 public:
#ifdef __AVX512VBMI__
  explicit CostWithinGroups(const ComparedGlyph& glyph) {
    const auto pixels = [&](size_t i) { return Lanes{} + glyph.pixels[i]; };
    for (size_t i = 0; i < kPixelBytes; ++i) right_[i] = CostsFor(pixels(i), kCosts);
    for (size_t i = 0; i < kPixelBytes; i += 3) {
      const Lanes columns = FirstColumns(pixels(i), pixels(i + 1), pixels(i + 2));
      left_[i / 3] = CostsFor(columns, kColumnCosts);
    }
  }

  void Add(const SignatureBlock& block, size_t first, size_t end, Lanes (&costs)[kParts]) const {
#pragma GCC unroll 6
    for (size_t i = first; i < end; i += 3) {
      const Lanes a = LoadOnce(block.pixels[i]);
      const Lanes b = LoadOnce(block.pixels[i + 1]);
      const Lanes c = LoadOnce(block.pixels[i + 2]);
      costs[0] += Look(right_[i], a) + Look(right_[i + 1], b) + Look(right_[i + 2], c);
      costs[0] += Look(left_[i / 3], FirstColumns(a, b, c));
    }
  }

 private:
  // Compilers would read them again for each use, which takes longer than all else here.
  static Lanes LoadOnce(const uint8_t* bytes) {
    Lanes lanes = Load(bytes);
    asm("" : "+v"(lanes));
    return lanes;
  }

  static Lanes FirstColumns(Lanes a, Lanes b, Lanes c) {
    return (a >> 2 & 0x30) | (b >> 4 & 0x0C) | c >> 6;
  }

  Lanes left_[kPixelBytes / 3];
#else
  explicit CostWithinGroups(const ComparedGlyph& glyph) {
    for (size_t i = 0; i < kPixelBytes; ++i) {
      const Lanes pixels = Lanes{} + glyph.pixels[i];
      left_[i] = CostsFor(pixels >> 4, kCosts);
      right_[i] = CostsFor(pixels, kCosts);
    }
  }

  void Add(const SignatureBlock& block, size_t first, size_t end, Lanes (&costs)[kParts]) const {
#pragma GCC unroll 2  // with more, it runs out of registers
    for (size_t i = first; i < end; ++i) {
#pragma GCC unroll 4
      for (size_t part = 0; part < kParts; ++part) {
        const Lanes pixels = Load(block.pixels[i] + part * kLanes);
        costs[part] += Look(left_[i], pixels >> 4) + Look(right_[i], pixels & 15);
      }
    }
  }

 private:
  Lanes left_[kPixelBytes];
#endif
  Lanes right_[kPixelBytes];
};

Lanes CostBetweenGroups(const SignatureBlock& block, size_t first, const ComparedGlyph& glyph) {
  constexpr uint8_t kAtBorder = 3 << kBorder;
  const auto differing = [&](size_t i) { return Load(block.pixels[i] + first) ^ glyph.pixels[i]; };
  const Lanes ink = Load(kInk.entries);
  Lanes cost{};
  for (size_t i = 0; i < kPixelBytes; i += 2) {
    const Lanes upper = differing(i), lower = differing(i + 1);
    const Lanes beside_above = upper & (upper >> 2 & kAtBorder);
    const Lanes beside_below = lower & (lower >> 2 & kAtBorder);
    const Lanes below = upper & (lower >> 1 & 0x55);
    cost += Look(ink, beside_above >> kBorder | beside_below >> (kBorder - 2));
    cost += Look(ink, (below | below >> 3) & 15);
  }
  return cost;
}

}  // namespace

size_t SignaturesNear(const SignatureBlock* blocks, const uint16_t* places, size_t count,
                      const ComparedGlyph& compared, NearSignatures* near) {
  // As nothing else leads to these, they can stay in registers.
  const ComparedGlyph glyph = compared;
  const CostWithinGroups cost_within_groups(glyph);

  // A glyph is far from most signatures, but from which is hard to foresee for a processor. So no
  // branch depends on it: all blocks are noted, and each takes the place of the one before if that
  // had no near signature.
  size_t noted = 0;
  const auto note = [&](uint16_t place, const Lanes(&distances)[kParts]) {
    const SignatureBlock& block = blocks[places[place]];
    NearSignatures& here = near[noted];
    here.block = place;
    here.lanes = 0;
    for (size_t part = 0; part < kParts; ++part) {
      const size_t first = part * kLanes;
      Lanes reach = AddCapped(Load(block.radii + first), Lanes{} + glyph.margin);
      if (glyph.wide) reach = AddCapped(reach, reach >> 1);
      here.lanes |= Bits(distances[part] <= reach) << first;
      *reinterpret_cast<Lanes*>(here.distances + first) = distances[part];
    }
    noted += here.lanes != 0;
  };
  for (size_t i = 0; i < count; ++i) {
    Lanes costs[kParts] = {};
    cost_within_groups.Add(blocks[places[i]], 0, kFirstBytes, costs);
    note(static_cast<uint16_t>(i), costs);
  }

  // The fewer are left, the more is compared.
  const auto add = [&](auto add_costs) {
    const size_t left = noted;
    noted = 0;
    for (size_t i = 0; i < left; ++i) {
      const uint16_t place = near[i].block;
      Lanes costs[kParts] = {};
      add_costs(blocks[places[place]], costs);
      for (size_t part = 0; part < kParts; ++part) {
        costs[part] = AddCapped(costs[part], Load(near[i].distances + part * kLanes));
      }
      note(place, costs);
    }
  };
  add([&](const SignatureBlock& block, Lanes(&costs)[kParts]) {
    cost_within_groups.Add(block, kFirstBytes, kPixelBytes, costs);
  });
  add([&](const SignatureBlock& block, Lanes(&costs)[kParts]) {
    for (size_t part = 0; part < kParts; ++part) {
      costs[part] = CostBetweenGroups(block, part * kLanes, glyph);
    }
  });
  return noted;
}

}  // namespace dorvane
