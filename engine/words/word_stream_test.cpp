/*
 * Draws two lines of text and expects them back with their line ends, and no live records left in
 * the reader once they are read.
 */
#include "engine/words/word_stream.h"

#include <gtest/gtest.h>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

using testkit::DrawText;
using testkit::WordReader;

TEST(WordStream, ReadsDrawnLines) {
  WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::string text = "The quick brown fox jumps over\nthe lazy dog and runs away\n";
  EXPECT_EQ(reader.ReadTrueLines(DrawText(text)), text);
  EXPECT_EQ(reader.live_records(), 0);
}

}  // namespace
}  // namespace dorvane
