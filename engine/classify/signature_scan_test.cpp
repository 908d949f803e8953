/*
 * Checks searches against a plain loop over the same signatures, and the variants for newer
 * processors against the basic one. The first test goes through SignatureScan, with its blocks,
 * aspects and remembered answers; the second hands random blocks straight to the comparing
 * functions. Fixed seeds make each run use the same numbers.
 */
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

TEST(SignatureScan, NamesAllNearOnesThatAreWorthIt) {
  std::mt19937 random(3);
  for (int round = 0; round < 60; ++round) {
    // From equal to as different as can be, with radii up to the most that a byte holds.
    const SignatureGlyph glyph = {.signature = RandomSignature(random), .aspect = 5 << 4};
    struct Template {
      GlyphSignature signature;
      uint8_t radius;
      uint16_t aspects;
    };
    std::vector<Template> templates;
    // Odd numbers, so that a place can't be mistaken for an index; halving one gives the index
    // back.
    const auto place = [](size_t i) { return static_cast<uint16_t>(2 * i + 1); };
    SignatureScan scan;
    for (int i = 0; i < 3 * round; ++i) {
      GlyphSignature other = RandomSignature(random);
      for (size_t word = 0; word < other.words.size(); ++word) {
        // An empty mask leaves the glyph's own pixels and a full one lets all of them change.
        // Where i is also a multiple of 7, the masked pixels are inverted: number 14 is the
        // glyph's exact opposite.
        const uint64_t mask = i % 3 == 0 ? 0 : i % 3 == 1 ? random() * 0x1'0000'0000ull : ~0ull;
        other.words[word] =
            glyph.signature.words[word] ^ (i % 7 == 0 ? mask : other.words[word] & mask);
      }
      // Only 16 of this word's bits are pixels.
      other.words[2] &= uint64_t{0xFFFF} << 48;
      // The glyph is of class 5. In even rounds the last third fits class 6 alone: of 174
      // signatures, those from 116 on. Block 1 is then mixed, while block 2 can be left out whole.
      const uint16_t aspects = i >= 2 * round && round % 2 == 0 ? 1 << 6 : 3 << 5;
      const auto radius = static_cast<uint8_t>(random() % 4 == 0 ? 255 : random() % 160);
      templates.push_back({other, radius, aspects});
      scan.Add(other, radius, place(static_cast<size_t>(i)), aspects);
    }
    // One scan answers all four questions, so an answer remembered for another margin or width
    // would show up here.
    for (const int margin : {0, 22}) {
      for (const bool wide : {false, true}) {
        std::vector<SignatureScan::Neighbour> expected;
        const auto is_worth_it = [&](size_t i) { return (templates[i].aspects >> 5 & 1) != 0; };
        for (size_t i = 0; i < templates.size(); ++i) {
          const auto& [signature, radius, aspects] = templates[i];
          if (!is_worth_it(i)) continue;
          // Radius 100 and margin 22 reach 122, or 183 when wide. The sum stops at 255 before the
          // half is added.
          int reach = std::min(radius + margin, 255);
          if (wide) reach += reach / 2;
          const int distance = std::min(SignatureDistance(glyph.signature, signature), 255);
          if (distance <= reach) {
            expected.push_back({place(i), static_cast<uint8_t>(distance)});
          }
        }
        std::vector<SignatureScan::Neighbour> near;
        // Blocks are compared whole, so near signatures of other aspects may come along; they
        // don't count here.
        for (const auto& neighbour : scan.Near(glyph, margin, wide)) {
          if (is_worth_it(neighbour.place / 2)) near.push_back(neighbour);
        }
        ASSERT_EQ(near.size(), expected.size());
        ASSERT_TRUE(std::ranges::equal(near, expected)) << margin << wide;
      }
    }
  }
}

#ifdef __x86_64__
TEST(SignatureScan, EveryProcessorFindsTheSame) {
  std::vector<decltype(&SignaturesNear)> others;
  if (__builtin_cpu_supports("avx2")) others.push_back(SignaturesNearAvx2);
  if (__builtin_cpu_supports("avx512vbmi")) others.push_back(SignaturesNearAvx512);
  if (others.empty()) GTEST_SKIP() << "this one knows nothing but SSE";
  std::mt19937 random(4);
  std::vector<SignatureBlock> blocks(1000);
  std::vector<uint16_t> places;
  for (SignatureBlock& block : blocks) {
    for (auto& pixels : block.pixels) std::ranges::generate(pixels, [&] { return random() % 256; });
    // Random signatures are 126 apart on average, 72 pixels and 54 touching pairs, so these radii
    // leave some lanes in and others out.
    std::ranges::generate(block.radii, [&] { return 60 + random() % 70; });
    // Backwards, so that a variant which ignores the list and takes the blocks in their own order
    // is found out.
    places.push_back(static_cast<uint16_t>(blocks.size() - 1 - places.size()));
  }
  for (const bool wide : {false, true}) {
    ComparedGlyph glyph;
    std::ranges::generate(glyph.pixels, [&] { return random() % 256; });
    glyph.margin = random() % 8;
    glyph.wide = wide;
    std::vector<NearSignatures> near(places.size()), other_near(places.size());
    const size_t found =
        SignaturesNear(blocks.data(), places.data(), places.size(), glyph, near.data());
    ASSERT_GT(found, 0u);
    for (const auto other : others) {
      ASSERT_EQ(other(blocks.data(), places.data(), places.size(), glyph, other_near.data()),
                found);
      for (size_t i = 0; i < found; ++i) {
        ASSERT_EQ(near[i].lanes, other_near[i].lanes);
        ASSERT_EQ(near[i].block, other_near[i].block);
        for (size_t lane = 0; lane < kBlockSize; ++lane) {
          // Distances count only in lanes that are reported as near.
          if ((near[i].lanes >> lane & 1) == 0) continue;
          ASSERT_EQ(near[i].distances[lane], other_near[i].distances[lane]);
        }
      }
    }
  }
}
#endif

}  // namespace
}  // namespace dorvane
