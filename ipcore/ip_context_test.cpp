/*
 * Checks that null contexts are refused and that byte rows convert to words with the leftmost
 * pixel on top.
 */
#include "ipcore/ip_context.h"

#include <gtest/gtest.h>

#include <array>

namespace dorvane {
namespace {

TEST(IpContext, RefusesWhatIsMissing) {
  EXPECT_EQ(IpContextInit(nullptr, {}), kIpNoContext);
  EXPECT_EQ(IpCtxAlloc(nullptr, 8), nullptr);
}

TEST(IpContext, TheFirstPixelOfAByteRowIsTheTopBitOfItsWord) {
  // The fourth byte's 0x01 is pixel 31, the lowest bit of word 0; the fifth byte's 0x80 opens word
  // 1.
  std::array<uint8_t, 8> row{0x80, 0, 0, 0x01, 0x80, 0, 0, 0};
  IpContext context;
  IpContextInit(&context, {});
  alignas(4) std::array<uint32_t, 2> words{};
  __builtin_memcpy(words.data(), row.data(), row.size());
  IpConvertRows(&context, words.data(), 8, 1);
  EXPECT_EQ(words, (std::array<uint32_t, 2>{0x80000001u, 0x80000000u}));
  IpConvertRows(&context, words.data(), 8, 0);
  EXPECT_EQ(words[0], 0x80000001u);
}

}  // namespace
}  // namespace dorvane
