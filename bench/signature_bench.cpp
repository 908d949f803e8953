// One scan of 5,000 templates for those near a glyph: 64 at a time, one by one, and one by one
// with a table of what each tile's difference costs.
#include <benchmark/benchmark.h>

#include <array>
#include <random>
#include <vector>

#include "engine/classify/signature_scan.h"

namespace dorvane {
namespace {

// Compares three ways to find the templates within kRadius of a glyph. All three use the same
// grouped signatures and take the next template as the glyph on each round, so the work is alike
// and the times can be set side by side. ScanManyAtATime fills a SignatureScan beforehand, while
// the other two share ScanOneByOne and differ only in the distance function they pass.
constexpr int kRadius = 40;
constexpr size_t kGroup = 60;

// In groups that differ little, as the templates of one character do.
std::vector<GlyphSignature> GroupedSignatures() {
  constexpr size_t kCount = 5000;
  // The fixed seed gives each benchmark, and each run, the same templates.
  std::mt19937 random(1);
  std::vector<GlyphSignature> signatures(kCount);
  for (size_t i = 0; i < kCount; ++i) {
    if (i % kGroup != 0) {
      // Starts from the first of its group: for i = 125 that is 125 - 5 = 120.
      signatures[i] = signatures[i - i % kGroup];
      for (int flip = 0; flip < 10; ++flip) {
        // A bit hit twice flips back, so a template differs from the first of its group in at most
        // 10 bits, all in the first two words.
        signatures[i].words[random() % 2] ^= uint64_t{1} << random() % 64;
      }
      continue;
    }
    std::array<uint8_t, kSignatureBytes> bytes;
    // A bit is set only if both draws have it, so about one in four is set.
    for (uint8_t& byte : bytes) byte = random() & random() & 0xFF;
    signatures[i] = GlyphSignature::OfBytes(bytes);
  }
  return signatures;
}

void ScanManyAtATime(benchmark::State& state) {
  const std::vector<GlyphSignature> templates = GroupedSignatures();
  SignatureScan scan;
  for (size_t i = 0; i < templates.size(); ++i) {
    scan.Add(templates[i], kRadius, static_cast<uint16_t>(i), 1);
  }
  size_t at = 0;
  for (auto _ : state) {
    const SignatureGlyph glyph = {.signature = templates[at++ % templates.size()]};
    benchmark::DoNotOptimize(scan.Near(glyph, 0, false).size());
  }
}

template <typename Distance>
void ScanOneByOne(benchmark::State& state, Distance distance) {
  const std::vector<GlyphSignature> templates = GroupedSignatures();
  size_t at = 0;
  for (auto _ : state) {
    const GlyphSignature& glyph = templates[at++ % templates.size()];
    int near = 0;
    for (const GlyphSignature& t : templates) near += distance(glyph, t) <= kRadius;
    benchmark::DoNotOptimize(near);
  }
}

void ScanByPopulationCounts(benchmark::State& state) {
  ScanOneByOne(state, SignatureDistance);
}

void ScanByCostTable(benchmark::State& state) {
  std::vector<uint8_t> costs(1 << 16);
  for (size_t tile = 0; tile < costs.size(); ++tile) {
    // Puts the tile in the top 16 bits of the first word and measures it against an empty
    // signature. One table for all nine places holds only if a tile costs the same wherever it
    // lies.
    costs[tile] =
        static_cast<uint8_t>(SignatureDistance({{uint64_t{tile} << 48, 0, 0}}, GlyphSignature()));
  }
  ScanOneByOne(state, [&costs](const GlyphSignature& a, const GlyphSignature& b) {
    int distance = 0;
    for (size_t tile = 0; tile < 9; ++tile) {
      // Four tiles to a word, highest first: tile 5 is in word 1, shifted by 48 - 16 = 32. Tile 8
      // takes the top 16 bits of word 2, whose other bits are not looked at.
      distance += costs[(a.words[tile / 4] ^ b.words[tile / 4]) >> (48 - tile % 4 * 16) & 0xFFFF];
    }
    return distance;
  });
}

BENCHMARK(ScanManyAtATime);
BENCHMARK(ScanByPopulationCounts);
BENCHMARK(ScanByCostTable);

}  // namespace
}  // namespace dorvane
