#include "engine/words/word_gaps.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// Lines whose words can't be told by one gap for all letters.
TEST(WordGaps, LinesReadWithTheirBlanks) {
  const struct {
    const char* family;
    const char* text;
  } cases[] = {
      {"Liberation Mono", "apt-get --help /etc/inetd.conf 00:10:DC:27 pxelinux.0\n"},
      {"Lato", "Tel. 01584 496 017 and 07700 900 123\n"},
      {"Liberation Serif", "a | b | c and x | y\n"},
      {"Lato", "Home | News | Contact\n"},
      {"Caladea", "N L Q\n"},
      {"Caladea", "1 2 3 4\n"},
      {"Caladea", "4 E 2 Q\n"},
      {"DejaVu Sans", "07/02/1988\n"},
      {"Lato", "The HAProxy server\n"},
  };
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  for (const auto& test : cases) {
    const testkit::TextPage page =
        testkit::DrawText(test.text, {.font = testkit::InstalledFont(test.family), .points = 11});
    EXPECT_EQ(reader.ReadTrueLines(page), test.text) << test.family;
  }
}

}  // namespace
}  // namespace dorvane
