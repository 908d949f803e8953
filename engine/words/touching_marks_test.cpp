#include "engine/words/touching_marks.h"

#include <gtest/gtest.h>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

// The tails of t, l and d run into the marks behind them.
TEST(TouchingMarks, StandBehindTheirLetters) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const testkit::TextStyle style = {
      .font = testkit::InstalledFont("Caladea", "Italic"), .points = 11, .tracking = -0.4};
  const std::string text = "at last, the mill, they said.\n";
  EXPECT_EQ(reader.ReadTrueLines(testkit::DrawText(text, style)), text);
  EXPECT_EQ(reader.live_records(), 0);
}

}  // namespace
}  // namespace dorvane
