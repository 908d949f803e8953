#include "engine/classify/signature_scan.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <random>
#include <vector>

namespace dorvane {
namespace {

GlyphSignature RandomSignature(std::mt19937& random) {
  std::array<uint8_t, kSignatureBytes> bytes;
  for (uint8_t& byte : bytes) byte = random() & 0xFF;
  return GlyphSignature::OfBytes(bytes);
}

TEST(SignatureScan, NamesExactlyTheNearOnesOfOfferedCodes) {
  std::mt19937 random(3);
  for (int round = 0; round < 60; ++round) {
    // From equal to as different as can be, with radii up to the most that a byte holds.
    const GlyphSignature glyph = RandomSignature(random);
    std::vector<std::pair<GlyphSignature, uint8_t>> templates;
    const auto code = [round](int i) { return i / (round + 1); };
    constexpr bool kOffered[] = {true, false, true};
    SignatureScan scan;
    for (int i = 0; i < 3 * round; ++i) {
      GlyphSignature other = RandomSignature(random);
      for (size_t word = 0; word < other.words.size(); ++word) {
        const uint64_t mask = i % 3 == 0 ? 0 : i % 3 == 1 ? random() * 0x1'0000'0000ull : ~0ull;
        other.words[word] = glyph.words[word] ^ (i % 7 == 0 ? mask : other.words[word] & mask);
      }
      other.words[2] &= uint64_t{0xFFFF} << 48;
      templates.push_back({other, random() % 4 == 0 ? 255 : random() % 160});
      scan.Add(other, templates.back().second, code(i));
    }
    for (const int margin : {0, 22}) {
      for (const bool wide : {false, true}) {
        std::vector<int> expected;
        for (size_t i = 0; i < templates.size(); ++i) {
          if (!kOffered[code(static_cast<int>(i))]) continue;
          int reach = std::min(templates[i].second + margin, 255);
          if (wide) reach += reach / 2;
          // Beyond what a byte holds all are near.
          if (reach >= 255 || SignatureDistance(glyph, templates[i].first) <= reach) {
            expected.push_back(static_cast<int>(i));
          }
        }
        const auto near = scan.Near(glyph, margin, wide, kOffered);
        ASSERT_EQ(std::vector<int>(near.begin(), near.end()), expected) << margin << wide;
      }
    }
  }
}

#ifdef __x86_64__
TEST(SignatureScan, EveryProcessorFindsTheSame) {
  if (!__builtin_cpu_supports("avx2")) GTEST_SKIP() << "this one has no AVX2";
  std::mt19937 random(4);
  for (int round = 0; round < 1000; ++round) {
    SignatureBlock block;
    for (auto& bytes : block.bytes) std::ranges::generate(bytes, random);
    std::ranges::generate(block.radii, [&] { return 60 + random() % 120; });
    ComparedGlyph glyph;
    for (auto& costs : glyph.row_costs) {
      for (size_t i = 0; i < kBlockSize; ++i) costs[i] = i < 16 ? random() % 8 : costs[i - 16];
    }
    std::ranges::generate(glyph.nibbles, [&] { return random() % 16; });
    glyph.margin = random() % 8;
    glyph.wide = random() % 2 != 0;
    EXPECT_EQ(SignaturesNear(block, glyph), SignaturesNearAvx2(block, glyph));
  }
}
#endif

}  // namespace
}  // namespace dorvane
