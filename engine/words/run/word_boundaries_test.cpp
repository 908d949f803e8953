#include "engine/words/run/word_boundaries.h"

#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// What stands beside slashes and a 1 is white that their shapes leave free.
TEST(WordBoundaries, AddressesAndNumbersHaveNoBlanks) {
  const std::pair<const char*, std::string> kCases[] = {
      {"Caladea", "it is on https://www.debian.org for all to read\n"},
      {"Liberation Serif", "the house No.1 and the house No. 1 are the same\n"}};
  for (const auto& [family, text] : kCases) {
    testkit::WordReader reader;
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11})),
              text);
  }
}

}  // namespace
}  // namespace dorvane
