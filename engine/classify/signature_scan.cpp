#include "engine/classify/signature_scan.h"

#include <algorithm>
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

uint8_t Nibble(const GlyphSignature& signature, size_t i) {
  return static_cast<uint8_t>(signature.words[i / 16] >> (60 - i % 16 * 4) & 15);
}

ComparedGlyph Compared(const GlyphSignature& signature, int margin, bool wide) {
  ComparedGlyph glyph;
  for (size_t i = 0; i < kSignatureNibbles; ++i) {
    glyph.nibbles[i] = Nibble(signature, i);
    std::memcpy(glyph.row_costs[i], kRowCosts[glyph.nibbles[i]].data(), kBlockSize);
  }
  glyph.margin = static_cast<uint8_t>(margin);
  glyph.wide = wide;
  return glyph;
}

const auto g_signatures_near = [] {
#ifdef __x86_64__
  if (__builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vl")) {
    return SignaturesNearAvx512;
  }
  if (__builtin_cpu_supports("avx2")) return SignaturesNearAvx2;
#endif
  return SignaturesNear;
}();

}  // namespace

void SignatureScan::Reserve(size_t signatures, size_t characters) {
  const size_t blocks = signatures / kBlockSize + characters;
  blocks_.reserve(blocks);
  members_.reserve(blocks);
}

void SignatureScan::Add(const GlyphSignature& signature, uint8_t radius, int code,
                        uint16_t aspects) {
  if (members_.empty() || members_.back().count == kBlockSize || members_.back().code != code) {
    blocks_.emplace_back();
    members_.push_back({.code = code, .first = count_, .count = 0, .aspects = 0});
  }
  SignatureBlock& block = blocks_.back();
  const uint32_t lane = members_.back().count++;
#pragma GCC unroll 36
  for (size_t i = 0; i < kSignatureNibbles; ++i) block.nibbles[i][lane] = Nibble(signature, i);
  block.radii[lane] = radius;
  members_.back().aspects |= aspects;
  ++count_;
}

const EngineVector<uint16_t>& SignatureScan::BlocksWorthIt(int aspect_class,
                                                           std::span<const bool> offered) const {
  if (!std::ranges::equal(memory_.offered, offered)) {
    memory_.offered.assign(offered.begin(), offered.end());
    for (EngineVector<uint16_t>& blocks : memory_.worth_it) blocks.clear();
  }
  EngineVector<uint16_t>& blocks = memory_.worth_it[static_cast<size_t>(aspect_class)];
  if (!blocks.empty()) return blocks;
  for (size_t i = 0; i < members_.size(); ++i) {
    const Members& members = members_[i];
    const bool fits = (members.aspects >> aspect_class & 1) != 0;
    if (fits && offered[static_cast<size_t>(members.code)]) {
      blocks.push_back(static_cast<uint16_t>(i));
    }
  }
  return blocks;
}

std::span<const SignatureScan::Neighbour> SignatureScan::Near(const SignatureGlyph& glyph,
                                                              int margin, bool wide,
                                                              std::span<const bool> offered) const {
  const EngineVector<uint16_t>& blocks = BlocksWorthIt(glyph.AspectClass(), offered);
  memory_.near.resize(blocks_.size());
  const size_t found =
      g_signatures_near(blocks_.data(), blocks.data(), blocks.size(),
                        Compared(glyph.signature, margin, wide), memory_.near.data());
  memory_.neighbours.clear();
  for (const NearSignatures& near : std::span(memory_.near).first(found)) {
    const Members& members = members_[blocks[near.block]];
    for (uint32_t left = near.lanes; left != 0; left &= left - 1) {
      const auto lane = static_cast<uint32_t>(std::countr_zero(left));
      if (lane >= members.count) break;
      memory_.neighbours.push_back(
          {static_cast<uint16_t>(members.first + lane), near.distances[lane]});
    }
  }
  return memory_.neighbours;
}

}  // namespace dorvane
