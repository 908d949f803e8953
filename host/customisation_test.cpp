/*
 * Checks that the flags follow changes to the host's configuration while the program runs, and
 * that file-name patterns give exact names.
 */
#include "host/customisation.h"

#include <gtest/gtest.h>

#include "hostkit/host_setup.h"

namespace dorvane {
namespace {

TEST(CustomisationTest, FlagsFollowTheConfiguration) {
  EXPECT_EQ(dvn_fix_cyrillic, 1);
  EXPECT_FALSE(dvn_save_veld.IsSet());
  SetHostFlag("dvn_fix_cyrillic", "0");
  SetHostFlag("dvn_save_veld", "text");
  EXPECT_EQ(dvn_fix_cyrillic, 0);
  EXPECT_STREQ(dvn_save_veld.text(), "text");
  // The flags are global, so values left set would reach other tests.
  ClearHostFlag("dvn_fix_cyrillic");
  ClearHostFlag("dvn_save_veld");
  EXPECT_EQ(dvn_fix_cyrillic, 1);
}

// Text between slashes precedes the number, and both vanish for page 0. A huge addend stops at
// 2147483647, so page 1 gives 2147483648, padded to twenty digits.
TEST(CustomisationTest, FileNamePatterns) {
  const struct {
    const char* pattern;
    int32_t page;
    const char* expected;
  } cases[] = {
      {"*_%===%.txt", 7, "inv_007.txt"},
      {"*_%3%.txt", 7, "inv_10.txt"},
      {"*/*.*", 7, "/scans/inv.tif"},
      {"p%/-/1%.txt", 2, "p-3.txt"},
      {"p%/-/%.txt", 0, "p.txt"},
      {"p%/-/%.txt", 4, "p-4.txt"},
      {"%=====*%", 4, "00inv"},
      {"100%", 4, "100%"},
      {"%=x", 4, "%=x"},
      {"%99999999999999999999%", 1, "00000000002147483648"},
      {"", 1, ""},
  };
  for (const auto& [pattern, page, expected] : cases) {
    EXPECT_EQ(ExpandFileNamePattern("/scans/inv.tif", page, pattern), expected) << pattern;
  }
  // With "+", the number is this counter, not the page, and expanding moves it on.
  Glob::AutoNum = 41;
  EXPECT_EQ(ExpandFileNamePattern("inv", 1, "*%=+%.*"), "inv41.");
  EXPECT_EQ(Glob::AutoNum, 42);
}

}  // namespace
}  // namespace dorvane
