// One scan of 5,000 templates: population counts against a table of what each tile's difference
// costs.
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "engine/classify/signature.h"

namespace dorvane {
namespace {

std::vector<GlyphSignature> RandomSignatures() {
  std::mt19937 random(1);
  std::vector<GlyphSignature> signatures(5000);
  for (GlyphSignature& signature : signatures) {
    for (int i = 0; i < kSignatureBytes; ++i) signature.SetByte(i, random() & random());
  }
  return signatures;
}

template <typename Distance>
void Scan(benchmark::State& state, Distance distance) {
  const std::vector<GlyphSignature> templates = RandomSignatures();
  size_t at = 0;
  for (auto _ : state) {
    const GlyphSignature& glyph = templates[at++ % templates.size()];
    int near = 0;
    for (const GlyphSignature& t : templates) near += distance(glyph, t) < 60;
    benchmark::DoNotOptimize(near);
  }
}

void ScanByPopulationCounts(benchmark::State& state) {
  Scan(state, SignatureDistance);
}

void ScanByCostTable(benchmark::State& state) {
  std::vector<uint8_t> costs(1 << 16);
  for (size_t tile = 0; tile < costs.size(); ++tile) {
    costs[tile] =
        static_cast<uint8_t>(SignatureDistance({{uint64_t{tile} << 48, 0, 0}}, GlyphSignature()));
  }
  Scan(state, [&costs](const GlyphSignature& a, const GlyphSignature& b) {
    int distance = 0;
    for (int tile = 0; tile < 9; ++tile) {
      distance += costs[(a.words[tile / 4] ^ b.words[tile / 4]) >> (48 - tile % 4 * 16) & 0xFFFF];
    }
    return distance;
  });
}

BENCHMARK(ScanByPopulationCounts);
BENCHMARK(ScanByCostTable);

}  // namespace
}  // namespace dorvane
