#include "engine/classify/signature_scan.h"

#include <bit>

namespace dorvane {
namespace {

using Lanes = uint8_t __attribute__((vector_size(16)));
using GlyphLanes = std::array<Lanes, kSignatureBytes>;  // each byte of the glyph in all lanes

constexpr int kTiles = kSignatureBytes / 2;
// Most templates are too far away by then. Neither part's cost exceeds a byte.
constexpr int kTilesToGiveUp = 5;

// By four pixels of a row: how many differ, without and with their neighbours to the right.
constexpr Lanes kInk = {0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4};
constexpr Lanes kInkAndPairs = {0, 1, 1, 3, 1, 2, 3, 5, 1, 2, 2, 4, 3, 4, 5, 7};

Lanes AddCapped(Lanes a, Lanes b) {
  const Lanes room = ~a;
  return a + (b < room ? b : room);
}

bool Any(Lanes mask) {
  const auto halves = std::bit_cast<std::array<uint64_t, 2>>(mask);
  return (halves[0] | halves[1]) != 0;
}

// What the differences within these tiles cost. The shuffles look at the low four bits only.
template <typename Bytes>
inline Lanes TileCosts(const Bytes& bytes, const GlyphLanes& glyph, int first, int end) {
  Lanes cost{};
  for (int tile = first; tile < end; ++tile) {
    const size_t i = 2 * static_cast<size_t>(tile);
    const Lanes upper = std::bit_cast<Lanes>(bytes[i]) ^ glyph[i];
    const Lanes lower = std::bit_cast<Lanes>(bytes[i + 1]) ^ glyph[i + 1];
    const Lanes rows[] = {upper >> 4, upper, lower >> 4, lower};
    for (const Lanes row : rows) cost += __builtin_shuffle(kInkAndPairs, row);
    for (int y = 0; y < 3; ++y) cost += __builtin_shuffle(kInk, rows[y] & rows[y + 1]);
  }
  return cost;
}

}  // namespace

void SignatureScan::Add(const GlyphSignature& signature, uint8_t radius) {
  const size_t lane = count_++ % kLanes;
  if (lane == 0) blocks_.emplace_back();
  Block& block = blocks_.back();
  for (int i = 0; i < kSignatureBytes; ++i) {
    block.bytes[static_cast<size_t>(i)][lane] = signature.Byte(i);
  }
  block.radii[lane] = radius;
}

EngineVector<uint16_t> SignatureScan::Near(const GlyphSignature& glyph, int margin,
                                           bool wide) const {
  GlyphLanes glyph_lanes;
  for (int i = 0; i < kSignatureBytes; ++i) {
    glyph_lanes[static_cast<size_t>(i)] = Lanes{} + glyph.Byte(i);
  }
  const Lanes margins = Lanes{} + static_cast<uint8_t>(margin);

  EngineVector<uint16_t> near;
  for (size_t b = 0; b < blocks_.size(); ++b) {
    const Block& block = blocks_[b];
    Lanes reach = AddCapped(std::bit_cast<Lanes>(block.radii), margins);
    if (wide) reach = AddCapped(reach, reach >> 1);
    Lanes distance = TileCosts(block.bytes, glyph_lanes, 0, kTilesToGiveUp);
    if (!Any(distance <= reach)) continue;
    distance = AddCapped(distance, TileCosts(block.bytes, glyph_lanes, kTilesToGiveUp, kTiles));
    const Lanes is_near = distance <= reach;
    if (!Any(is_near)) continue;
    for (size_t lane = 0; lane < kLanes; ++lane) {
      const size_t place = b * kLanes + lane;
      if (is_near[lane] != 0 && place < count_) near.push_back(static_cast<uint16_t>(place));
    }
  }
  return near;
}

}  // namespace dorvane
