/*
 * Draws the word "in", finds its dot, and checks that FindOverhangs reports it while it lies
 * within the word's box, but not once the box starts a row lower.
 */
#include "engine/words/cut/reseg_overhangs.h"

#include <gtest/gtest.h>

#include "testkit/drawn_line.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// The word's image doesn't show it, and cuts have no rows there.
TEST(ResegOverhangs, ADotOutsideTheWordIsNone) {
  const testkit::WordReader reader;
  SetRecognitionResolution(300, 300);
  testkit::DrawnLine line(testkit::DrawText("in"));
  WordChunk& word = *line.word(0);
  LineReferences& references = line.record().references;
  references.x_height = word.box.Height() * 2 / 3;
  for (const int rows_outside : {0, 1}) {
    // The box isn't set back between rounds: it moves by 0 rows, then by 1, so only the second
    // round leaves the dot's top row outside.
    word.box.top += rows_outside;
    ResegContext context(word);
    context.bands.x.count = context.bands.base.count = 1;
    context.image.Reset(word.box.Width(), word.box.Height());
    context.dots = FindHangingDots(word);
    ASSERT_EQ(context.dots.size(), 1U);
    EXPECT_EQ(FindOverhangs(context).size(), 1U - static_cast<size_t>(rows_outside));
  }
}

}  // namespace
}  // namespace dorvane
