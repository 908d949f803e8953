/*
 * Compares the code page conversions with iconv, byte by byte and back again, and checks that
 * characters without a byte are refused. The system's iconv must know the six code pages by the
 * names given here.
 */
#include <gtest/gtest.h>
#include <iconv.h>

#include <optional>

#include "hostkit/host_api.h"

namespace dorvane {
namespace {

// Empty when iconv has no character for the byte. Naming the byte order in UTF-16LE keeps iconv
// from writing a byte order mark first, for which the two bytes of `out` would have no room.
std::optional<char16_t> SystemConversion(iconv_t conversion, uint8_t byte) {
  char in = static_cast<char>(byte);
  char16_t out = 0;
  char* in_position = &in;
  char* out_position = reinterpret_cast<char*>(&out);
  size_t in_left = 1, out_left = sizeof out;
  // Back to the initial state, as one descriptor serves all 256 bytes.
  iconv(conversion, nullptr, nullptr, nullptr, nullptr);
  if (iconv(conversion, &in_position, &in_left, &out_position, &out_left) != 0) return {};
  return out;
}

TEST(CodePages, EveryByteIsWhatTheSystemSaysAndComesBack) {
  const std::pair<HostCodePage, const char*> pages[] = {
      {HostCodePage::k1250, "CP1250"}, {HostCodePage::k1251, "CP1251"},
      {HostCodePage::k1252, "CP1252"}, {HostCodePage::k1253, "CP1253"},
      {HostCodePage::k1254, "CP1254"}, {HostCodePage::k1257, "CP1257"}};
  for (const auto& [page, name] : pages) {
    const iconv_t conversion = iconv_open("UTF-16LE", name);
    ASSERT_NE(conversion, reinterpret_cast<iconv_t>(-1)) << name;
    for (int byte = 0; byte < 256; ++byte) {
      SCOPED_TRACE(std::string(name) + " byte " + std::to_string(byte));
      const auto expected = SystemConversion(conversion, static_cast<uint8_t>(byte));
      char16_t character = 0;
      const uint32_t result = ChrConvCP2Unicode(page, static_cast<uint8_t>(byte), &character);
      ASSERT_EQ(result == 0, expected.has_value());
      if (!expected) continue;
      EXPECT_EQ(character, *expected);
      uint8_t back = 0;
      // The way back finds the first match in the table, so this also shows that no character
      // stands twice in a page.
      EXPECT_EQ(ChrConvUnicode2CP(character, page, &back), 0u);
      EXPECT_EQ(back, byte);
    }
    iconv_close(conversion);
  }
}

// The 7 must survive the three refused calls: a failed conversion leaves its target alone.
TEST(CodePages, WhatHasNoByteIsRefused) {
  uint8_t byte = 7;
  EXPECT_NE(ChrConvUnicode2CP(u'я', HostCodePage::k1252, &byte), 0u);
  EXPECT_NE(ChrConvUnicode2CP(0xFFFD, HostCodePage::k1251, &byte), 0u);
  EXPECT_NE(ChrConvUnicode2CP(u'a', HostCodePage{3}, &byte), 0u);
  EXPECT_EQ(byte, 7);
  EXPECT_EQ(U2I(u'é'), 0xE9);
  EXPECT_EQ(U2I(u'я'), 0);
}

}  // namespace
}  // namespace dorvane
