#include "engine/words/settle/measure_signs.h"

#include <gtest/gtest.h>

#include <string>

#include "testkit/text_page.h"
#include "testkit/word_reader.h"

namespace dorvane {
namespace {

TEST(MeasureSigns, AreToldFromWhatLooksLikeThem) {
  testkit::WordReader reader;
  const std::string text = "keep at 20 ± 2 kg\n12 ÷ 4 + 6 is nine\n50 µg, pixel pipes";
  for (const char* family : {"Liberation Sans", "Liberation Serif", "DejaVu Sans"}) {
    EXPECT_EQ(reader.ReadTrueLines(
                  testkit::DrawText(text, {.font = testkit::InstalledFont(family), .points = 11})),
              text + '\n')
        << family;
  }
}

// Small print runs together, and then no classifier knows it at all.
TEST(MeasureSigns, ThePlusMayTouchItsBar) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("± 2 degrees", {.points = 11});
  const Rect& sign = page.chars[0].box;
  page.image.Fill({sign.MiddleX() - 1, sign.MiddleY(), sign.MiddleX() + 1, sign.bottom});
  EXPECT_EQ(reader.ReadTrueLines(page), "± 2 degrees\n");
}

// Its bowl may have lost the top.
TEST(MeasureSigns, AWornPWithinAWordIsNoMicro) {
  testkit::WordReader reader;
  testkit::TextPage page = testkit::DrawText("Fishponds 13", {.points = 11});
  const Rect& p = page.chars[4].box;
  page.image.Fill({p.left + p.Width() * 2 / 5, p.top, p.left + p.Width() / 2 + 1, p.MiddleY()},
                  false);
  EXPECT_EQ(reader.ReadTrueLines(page), "Fishponds 13\n");
}

}  // namespace
}  // namespace dorvane
