/*
 * Draws codes, a formula-like CO2 and an address in three fonts and reads them back; each 0 and
 * each O must come out as it was drawn, whatever the family.
 */
#include "engine/words/zero_width.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(ZeroWidth, TellsCodesFromFormulas) {
  testkit::WordReader reader(DORVANE_SOURCE_DIR "/data");
  const std::string codes = "A03 B07 F05 CO2 SO2 FLO-2\n1011 Hill Road, Apt. 0B";
  for (const char* family : {"Liberation Sans", "Lato", "DejaVu Serif"}) {
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(codes, {.font = testkit::InstalledFont(family), .points = 11})),
              codes + '\n')
        << family;
  }
}

}  // namespace
}  // namespace dorvane
