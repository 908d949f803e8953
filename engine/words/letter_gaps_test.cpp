#include "engine/words/letter_gaps.h"

#include <gtest/gtest.h>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// The foot of an italic f fills most of the space before it.
TEST(LetterGaps, WordsPartBeforeAnItalicF) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::string text =
      "reviewing the facts about\nsummer in Oklahoma, for instance, and\nfascination for editors\n";
  const testkit::TextPage page =
      testkit::DrawText(text, {.font = testkit::InstalledFont("Caladea", "Italic"), .points = 11});
  EXPECT_EQ(reader.ReadTrueLines(page), text);
}

}  // namespace
}  // namespace dorvane
