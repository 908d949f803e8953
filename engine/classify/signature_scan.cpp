/*
 * Packs signatures into blocks as they are added and later tells which of them lie near a glyph. A
 * search first looks for its question in a table of answers. Failing that, it compares the glyph
 * with the blocks of fitting aspects and appends what it finds to one list that all answers share.
 * Searches write to this memory although they are const, so two threads must not search one scan
 * at a time.
 */
#include "engine/classify/signature_scan.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

namespace dorvane {
namespace {

// Orders the pixels as they are compared: two rows at a time, column by column.
GlyphSignature ByColumns(GlyphSignature signature) {
  // Two swaps inside each byte turn the bit order 76543210 into 73625140, each upper pixel before
  // the one below it. A full upper row, 0xF0, becomes 0xAA.
  for (uint64_t& word : signature.words) {
    uint64_t swapped = (word ^ word >> 2) & 0x0C0C'0C0C'0C0C'0C0C;
    word ^= swapped ^ swapped << 2;
    swapped = (word ^ word >> 1) & 0x2222'2222'2222'2222;
    word ^= swapped ^ swapped << 1;
  }
  return signature;
}

ComparedGlyph Compared(const GlyphSignature& signature, int margin, bool wide) {
  ComparedGlyph glyph;
  const GlyphSignature pixels = ByColumns(signature);
  for (size_t i = 0; i < kPixelBytes; ++i) glyph.pixels[i] = pixels.Byte(static_cast<int>(i));
  glyph.margin = static_cast<uint8_t>(margin);
  glyph.wide = wide;
  return glyph;
}

// Of a hash table.
size_t PlaceOf(const std::array<uint64_t, 3>& question, size_t places) {
  uint64_t hash = 0;
  for (const uint64_t word : question) {
    hash = (hash ^ word) * 0x9E37'79B9'7F4A'7C15;
    // Products carry only upwards: without this, a word's high bits would never reach the low ones
    // that choose among 4096 places.
    hash ^= hash >> 32;
  }
  return hash % places;
}

const auto g_signatures_near = [] {
#ifdef __x86_64__
  if (__builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vbmi")) {
    return SignaturesNearAvx512;
  }
  if (__builtin_cpu_supports("avx2")) return SignaturesNearAvx2;
#endif
  return SignaturesNear;
}();

}  // namespace

void SignatureScan::Reserve(size_t signatures) {
  blocks_.reserve((signatures + kBlockSize - 1) / kBlockSize);
  places_.reserve(signatures);
}

void SignatureScan::Add(const GlyphSignature& signature, uint8_t radius, uint16_t place,
                        uint16_t aspects) {
  const size_t lane = places_.size() % kBlockSize;
  if (lane == 0) {
    blocks_.emplace_back();
    aspects_.push_back(0);
  }
  SignatureBlock& block = blocks_.back();
  const GlyphSignature pixels = ByColumns(signature);
#pragma GCC unroll 18
  for (size_t i = 0; i < kPixelBytes; ++i) {
    block.pixels[i][lane] = pixels.Byte(static_cast<int>(i));
  }
  block.radii[lane] = radius;
  aspects_.back() |= aspects;
  places_.push_back(place);
}

const EngineVector<uint16_t>& SignatureScan::BlocksWorthIt(int aspect_class) const {
  EngineVector<uint16_t>& blocks = memory_.worth_it[static_cast<size_t>(aspect_class)];
  if (!blocks.empty()) return blocks;
  for (size_t i = 0; i < blocks_.size(); ++i) {
    if ((aspects_[i] >> aspect_class & 1) != 0) blocks.push_back(static_cast<uint16_t>(i));
  }
  return blocks;
}

void SignatureScan::Forget() const {
  constexpr size_t kAnswers = 1 << 12;
  // Answers are ranges of the neighbours, so both go together. A blank question matches none, as
  // real ones have their last bit set.
  memory_.answers.assign(kAnswers, {});
  memory_.neighbours.clear();
}

std::span<const SignatureScan::Neighbour> SignatureScan::Near(const SignatureGlyph& glyph,
                                                              int margin, bool wide) const {
  constexpr size_t kMostNeighbours = 1 << 20;
  if (memory_.answers.empty() || memory_.neighbours.size() > kMostNeighbours) Forget();
  Question question = glyph.signature.words;  // whose last bits are free
  // Margin 22, class 5 and a wide search add 5632 + 20 + 2 + 1 = 5655.
  question.back() |=
      static_cast<uint64_t>(margin << 8 | glyph.AspectClass() << 2 | int{wide} << 1 | 1);
  Answer& answer = memory_.answers[PlaceOf(question, memory_.answers.size())];
  // Where two questions share a place, the later one overwrites the earlier, which is then
  // searched for afresh.
  if (answer.question == question) return Neighbours(answer);

  const EngineVector<uint16_t>& blocks = BlocksWorthIt(glyph.AspectClass());
  memory_.near.resize(blocks_.size());
  const size_t found =
      g_signatures_near(blocks_.data(), blocks.data(), blocks.size(),
                        Compared(glyph.signature, margin, wide), memory_.near.data());
  answer = {question, static_cast<uint32_t>(memory_.neighbours.size())};
  for (const NearSignatures& near : std::span(memory_.near).first(found)) {
    // near.block counts within the list of blocks worth it: with blocks 0 and 3 listed, 1 means
    // block 3, whose signatures start at 192.
    const size_t first = blocks[near.block] * kBlockSize;
    for (uint64_t left = near.lanes; left != 0; left &= left - 1) {
      const auto lane = static_cast<size_t>(std::countr_zero(left));
      // The last block may be partly filled: of 70 signatures it holds six, so lane 6 and those
      // after it name nothing.
      if (first + lane >= places_.size()) break;
      memory_.neighbours.push_back({places_[first + lane], near.distances[lane]});
    }
  }
  answer.count = static_cast<uint32_t>(memory_.neighbours.size()) - answer.first;
  return Neighbours(answer);
}

}  // namespace dorvane
