#include "engine/classify/signature_scan.h"

#include <array>
#include <bit>
#include <cstring>

namespace dorvane {
namespace {

// By nibble of the glyph, then of a signature, twice in a row: each pixel that differs counts 1,
// and 1 more for a differing neighbour to its right.
constexpr auto kRowCosts = [] {
  std::array<std::array<uint8_t, kBlockSize>, 16> costs{};
  for (unsigned glyph = 0; glyph < 16; ++glyph) {
    for (unsigned i = 0; i < kBlockSize; ++i) {
      const unsigned difference = glyph ^ i % 16;
      costs[glyph][i] = static_cast<uint8_t>(std::popcount(difference) +
                                             std::popcount(difference & difference >> 1));
    }
  }
  return costs;
}();

ComparedGlyph Compared(const GlyphSignature& signature, int margin, bool wide) {
  ComparedGlyph glyph;
  for (size_t i = 0; i < kSignatureNibbles; ++i) {
    const uint8_t byte = signature.Byte(static_cast<int>(i / 2));
    glyph.nibbles[i] = i % 2 == 0 ? byte >> 4 : byte & 15;
    std::memcpy(glyph.row_costs[i], kRowCosts[glyph.nibbles[i]].data(), kBlockSize);
  }
  glyph.margin = static_cast<uint8_t>(margin);
  glyph.wide = wide;
  return glyph;
}

const auto g_signatures_near = [] {
#ifdef __x86_64__
  if (__builtin_cpu_supports("avx2")) return SignaturesNearAvx2;
#endif
  return SignaturesNear;
}();

}  // namespace

void SignatureScan::Add(const GlyphSignature& signature, uint8_t radius, int code) {
  if (members_.empty() || members_.back().count == kBlockSize || members_.back().code != code) {
    blocks_.emplace_back();
    members_.push_back({.code = code, .first = count_, .count = 0});
  }
  SignatureBlock& block = blocks_.back();
  const uint32_t lane = members_.back().count++;
#pragma GCC unroll 18
  for (int i = 0; i < kSignatureBytes; ++i) block.bytes[i][lane] = signature.Byte(i);
  block.radii[lane] = radius;
  ++count_;
}

EngineVector<uint16_t> SignatureScan::Near(const GlyphSignature& signature, int margin, bool wide,
                                           std::span<const bool> offered) const {
  const ComparedGlyph glyph = Compared(signature, margin, wide);
  EngineVector<uint16_t> near;
  near.reserve(2 * kBlockSize);  // enough for most glyphs
  for (size_t i = 0; i < blocks_.size(); ++i) {
    const Members& members = members_[i];
    if (!offered[static_cast<size_t>(members.code)]) continue;
    for (uint32_t left = g_signatures_near(blocks_[i], glyph); left != 0; left &= left - 1) {
      const auto lane = static_cast<uint32_t>(std::countr_zero(left));
      if (lane < members.count) near.push_back(static_cast<uint16_t>(members.first + lane));
    }
  }
  return near;
}

}  // namespace dorvane
