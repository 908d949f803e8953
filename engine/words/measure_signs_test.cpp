/*
 * Draws lines with ±, ÷ and µ in three typefaces and reads them back, so that the signs and the +,
 * 4 and p near them must all stay themselves.
 */
#include "engine/words/measure_signs.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(MeasureSigns, AreToldFromWhatLooksLikeThem) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::string text = "keep at 20 ± 2 kg\n12 ÷ 4 + 6 is nine\n50 µg, pixel pipes";
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
    // The text lacks the last line break, which the reader adds.
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11})),
              text + '\n')
        << family;
  }
}

}  // namespace
}  // namespace dorvane
