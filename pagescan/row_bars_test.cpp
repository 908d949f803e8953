/*
 * Draws a small page with four lines of text in two columns and bars of several kinds between
 * them, then checks whether RemoveRowBars wipes the bars out or leaves the page as it was. Each
 * case sets the grey, size, number and place of its bars. Both the ink and the grey picture are
 * compared with what is expected.
 */
#include "pagescan/row_bars.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

// Bars 40 high in rows of 50 leave 10 pixels between them, more than the 7 that are bridged at
// this text height, so they aren't joined into one.
constexpr int32_t kTextHeight = 14, kRow = 50, kDark = 30;

TEST(RowBars, PaleOnesBelowOneAnotherGo) {
  const struct {
    const char* what;
    int32_t grey, height;
    bool go;
    int32_t dash = 40, gap = 0, rows = 4, left = 200, width = 2;
  } kCases[] = {
      {"solid", 120, 40, true},
      {"dashed", 120, 40, true, 6, 4},
      {"of two rows", 120, 40, true, 40, 0, 2},
      {"typed with the text", kDark, 40, false},
      {"pale figures", 120, 20, false},
      {"a single one", 120, 40, false, 40, 0, 1},
      {"close to a letter", 120, 40, false, 40, 0, 4, 99},
      {"thick", 120, 40, true, 40, 0, 4, 200, 8},
      {"thick and dark", kDark, 40, true, 40, 0, 4, 200, 8},
      {"two that are thick and dark", kDark, 40, false, 40, 0, 2, 200, 8},
      {"large capitals on the line", 120, 24, false, 24, 0, 4, 200, 8},
      {"large dark ones", kDark, 24, false, 24, 0, 4, 200, 8},
  };
  for (const auto& [what, grey, height, go, dash, gap, rows, left, width] : kCases) {
    SCOPED_TRACE(what);
    const PixPointer even = Checked(pixCreate(400, 300, 8));
    pixSetAllArbitrary(even.get(), kPaper);
    for (int32_t row = 0; row < 4; ++row) {
      for (const int32_t word : {40, 240}) {
        for (int32_t x = word; x < word + 60; x += 12) {
          FillBox(even.get(), {x, 50 + kRow * row, 9, kTextHeight}, kDark);
        }
      }
    }
    // Taken before the bars are drawn, so this is what must be left once they go.
    const PixPointer text = DarkerThan(even.get(), kPaper - 1);
    for (int32_t row = 0; row < rows; ++row) {
      for (int32_t y = 0; y < height; y += dash + gap) {
        FillBox(even.get(), {left, 40 + kRow * row + y, width, std::min(dash, height - y)},
                static_cast<uint32_t>(grey));
      }
    }
    const PixPointer ink = DarkerThan(even.get(), kPaper - 1);
    // A copy, because the call below changes the ink in place.
    const PixPointer before = Checked(pixCopy(nullptr, ink.get()));
    RemoveRowBars(ShapeBoxes(ink.get()), kTextHeight, ink.get(), even.get());
    Pix* const expected = go ? text.get() : before.get();
    l_int32 is_same = 0, is_same_in_grey = 0;
    pixEqual(ink.get(), expected, &is_same);
    // Uses the same limit as for the ink, so a bar left over in the grey picture shows up.
    pixEqual(DarkerThan(even.get(), kPaper - 1).get(), expected, &is_same_in_grey);
    EXPECT_TRUE(is_same != 0);
    EXPECT_TRUE(is_same_in_grey != 0);
  }
}

}  // namespace
}  // namespace dorvane
