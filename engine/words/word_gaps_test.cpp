/*
 * Each case draws a text at 11 points in a font of its own, reads the picture back and compares
 * the result with the text, so a blank lost or added fails the case. One reader serves all cases
 * in turn. The failure message names only the font, which several cases share.
 */
#include "engine/words/word_gaps.h"

#include <gtest/gtest.h>

#include <algorithm>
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
      {"Caladea", "65 471 may 18 11 281 come +1 413 367 8119 5:44\n"},
      {"Caladea", "drives the van 14 61 101 -10.2\n"},
      {"DejaVu Serif", "Ann Miller in the shop      901      54 117      +11.2\n"},
  };
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  for (const auto& test : cases) {
    const testkit::TextPage page =
        testkit::DrawText(test.text, {.font = testkit::InstalledFont(test.family), .points = 11});
    // A run of blanks is expected to read as one: "shop      901" becomes "shop 901". Line ends
    // are no blanks and stay.
    std::string words = test.text;  // whatever the blanks between them are
    const auto is_blank_behind = [](char a, char b) { return a == ' ' && b == ' '; };
    words.erase(std::unique(words.begin(), words.end(), is_blank_behind), words.end());
    EXPECT_EQ(reader.ReadTrueLines(page), words) << test.family;
  }
}

}  // namespace
}  // namespace dorvane
