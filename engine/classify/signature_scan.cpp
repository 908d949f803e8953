#include "engine/classify/signature_scan.h"

#include <bit>

namespace dorvane {
namespace {

using Lanes = uint8_t __attribute__((vector_size(16)));
using GlyphLanes = std::array<Lanes, kSignatureBytes>;  // each byte of the glyph in all lanes

// A glyph is far from most templates, which shows once so many bytes have been compared.
constexpr size_t kFirstLook = kSignatureBytes * 2 / 3;

// By four pixels of a row: how many differ, without and with their neighbours to the right.
constexpr Lanes kInk = {0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4};
constexpr Lanes kInkAndPairs = {0, 1, 1, 3, 1, 2, 3, 5, 1, 2, 2, 4, 3, 4, 5, 7};

Lanes AddCapped(Lanes a, Lanes b) {
  const Lanes room = ~a;
  return a + (b < room ? b : room);
}

bool Any(Lanes mask) {
  using Halves = uint64_t __attribute__((vector_size(16)));
  const auto halves = std::bit_cast<Halves>(mask);
  return (halves[0] | halves[1]) != 0;
}

// A glyph and a block of signatures. What their differences cost is summed up in loops that stay
// loops: unrolled, they run out of registers. The shuffles look at the low four bits only.
template <typename Bytes>
struct Comparison {
  const Bytes& bytes;
  const GlyphLanes& glyph;

  Lanes Difference(size_t i) const { return std::bit_cast<Lanes>(bytes[i]) ^ glyph[i]; }

  // Within the two rows of each byte.
  Lanes CostWithinRows(size_t first, size_t end) const {
    Lanes cost{};
#pragma GCC unroll 1
    for (size_t i = first; i < end; ++i) {
      const Lanes rows = Difference(i);
      cost += __builtin_shuffle(kInkAndPairs, rows >> 4) + __builtin_shuffle(kInkAndPairs, rows);
    }
    return cost;
  }

  // Between the four rows of each tile.
  Lanes CostBetweenRows() const {
    Lanes cost{};
#pragma GCC unroll 1
    for (size_t i = 0; i < kSignatureBytes; i += 2) {
      const Lanes upper = Difference(i);
      const Lanes lower = Difference(i + 1);
      cost += __builtin_shuffle(kInk, upper >> 4 & upper) +
              __builtin_shuffle(kInk, lower >> 4 & upper) +
              __builtin_shuffle(kInk, lower >> 4 & lower);
    }
    return cost;
  }

  // Which of the signatures are within reach. Neither kind of cost exceeds a byte.
  Lanes Near(Lanes reach) const {
    Lanes distance = CostWithinRows(0, kFirstLook);
    if (!Any(distance <= reach)) return Lanes{};
    distance += CostWithinRows(kFirstLook, kSignatureBytes);
    if (!Any(distance <= reach)) return Lanes{};
    return AddCapped(distance, CostBetweenRows()) <= reach;
  }
};

}  // namespace

void SignatureScan::Add(const GlyphSignature& signature, uint8_t radius, int code) {
  if (blocks_.empty() || blocks_.back().count == kLanes || blocks_.back().code != code) {
    blocks_.emplace_back();
    blocks_.back().code = code;
    blocks_.back().first = count_;
  }
  Block& block = blocks_.back();
  for (int i = 0; i < kSignatureBytes; ++i) {
    block.bytes[static_cast<size_t>(i)][block.count] = signature.Byte(i);
  }
  block.radii[block.count++] = radius;
  ++count_;
}

EngineVector<uint16_t> SignatureScan::Near(const GlyphSignature& glyph, int margin, bool wide,
                                           std::span<const bool> offered) const {
  GlyphLanes glyph_lanes;
  for (int i = 0; i < kSignatureBytes; ++i) {
    glyph_lanes[static_cast<size_t>(i)] = Lanes{} + glyph.Byte(i);
  }
  const Lanes margins = Lanes{} + static_cast<uint8_t>(margin);

  EngineVector<uint16_t> near;
  for (const Block& block : blocks_) {
    if (!offered[static_cast<size_t>(block.code)]) continue;
    Lanes reach = AddCapped(std::bit_cast<Lanes>(block.radii), margins);
    if (wide) reach = AddCapped(reach, reach >> 1);
    const Lanes is_near = Comparison{block.bytes, glyph_lanes}.Near(reach);
    if (!Any(is_near)) continue;
    for (size_t lane = 0; lane < block.count; ++lane) {
      if (is_near[lane] != 0) near.push_back(static_cast<uint16_t>(block.first + lane));
    }
  }
  return near;
}

}  // namespace dorvane
