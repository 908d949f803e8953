#include "ipcore/ip_context.h"

#include <gtest/gtest.h>

#include <array>

namespace dorvane {
namespace {

TEST(IpContext, RefusesWhatIsMissing) {
  EXPECT_EQ(IpContextInit(nullptr, {}), kIpNoContext);
  EXPECT_EQ(IpContextSetOption(nullptr, true), kIpNoContext);
  EXPECT_EQ(IpCtxAlloc(nullptr, 8), nullptr);
}

TEST(IpContext, WideWordsNeedTheOptionAndFourAlignedValues) {
  IpContext context;
  ASSERT_EQ(IpContextInit(&context, {}), kIpOk);
  alignas(8) std::array<uint32_t, 4> words{};
  EXPECT_EQ(IpQueryWordSize(&context, &words[0], 16, &words[2], 8), 8u);
  EXPECT_EQ(IpQueryWordSize(&context, &words[1], 16, &words[2], 8), 4u);
  EXPECT_EQ(IpQueryWordSize(&context, &words[0], 12, &words[2], 8), 4u);
  EXPECT_EQ(IpQueryWordSize(&context, &words[0], 16, &words[2], 4), 4u);
  IpContextSetOption(&context, false);
  EXPECT_EQ(IpQueryWordSize(&context, &words[0], 16, &words[2], 8), 4u);
}

TEST(IpContext, TheFirstPixelOfAByteRowIsTheTopBitOfItsWord) {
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
