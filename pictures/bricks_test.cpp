/*
 * Compares the shapes made of ink and greys with those of Leptonica's own functions, pixel by
 * pixel. The pictures are random but start from fixed seeds, so a failure comes back on the next
 * run, and the trace names the sizes that caused it.
 */
#include "pictures/bricks.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <random>
#include <utility>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

bool AreSame(const PixPointer& a, const PixPointer& b) {
  // pixEqual() returns 0 when it could compare, and its answer comes through the pointer. A call
  // that fails thus counts as a difference.
  l_int32 are_same = 0;
  return pixEqual(a.get(), b.get(), &are_same) == 0 && are_same != 0;
}

TEST(Bricks, MakeOfInkWhatLeptonicaDoes) {
  std::minstd_rand random(7);
  for (const auto& [width, height] : {std::pair(1, 1), {31, 5}, {32, 40}, {100, 70}, {227, 90}}) {
    const PixPointer ink = Checked(pixCreate(width, height, 1));
    for (int i = 0; i < 12; ++i) {  // large shapes, of which something is left
      const auto place = [&random](int32_t side) { return static_cast<int32_t>(random()) % side; };
      FillBox(ink.get(), {place(width), place(height), 1 + place(width), 1 + place(height) / 3}, 1);
      FillBox(ink.get(), {place(width), place(height), 2, 2}, 0);
    }
    // 64 ends with a step of 32, a whole word without a shift. 40 and 300 end with steps of 8 and
    // 44 that overlap what is joined, and 300 is wider than each picture. Even sides show whether
    // the middle is on the right side.
    for (const auto& [across, down] :
         {std::pair(1, 1), {2, 2}, {3, 1}, {1, 4}, {11, 11}, {40, 1}, {1, 33}, {64, 7}, {300, 2}}) {
      SCOPED_TRACE(testing::Message()
                   << width << " x " << height << ", " << across << " x " << down);
      EXPECT_TRUE(AreSame(Dilated(ink.get(), across, down),
                          Checked(pixDilateBrick(nullptr, ink.get(), across, down))));
      EXPECT_TRUE(AreSame(Eroded(ink.get(), across, down),
                          Checked(pixErodeBrick(nullptr, ink.get(), across, down))));
      EXPECT_TRUE(AreSame(Opened(ink.get(), across, down),
                          Checked(pixOpenBrick(nullptr, ink.get(), across, down))));
    }
  }
}

TEST(Bricks, MakeOfGreysWhatLeptonicaDoes) {
  std::minstd_rand random(3);
  for (const auto& [width, height] : {std::pair(1, 1), {33, 7}, {101, 60}}) {
    const PixPointer grey = Checked(pixCreate(width, height, 8));
    for (int32_t y = 0; y < height; ++y) {
      for (int32_t x = 0; x < width; ++x) pixSetPixel(grey.get(), x, y, random() % 256);
    }
    // Sides are odd, as OpenedGrey() and ClosedGrey() want them. 41 is higher than the picture of
    // 7 rows, so the edges matter everywhere.
    for (const auto& [across, down] :
         {std::pair(1, 1), {3, 3}, {5, 1}, {1, 7}, {11, 11}, {31, 5}, {3, 41}}) {
      SCOPED_TRACE(testing::Message()
                   << width << " x " << height << ", " << across << " x " << down);
      EXPECT_TRUE(AreSame(OpenedGrey(grey.get(), across, down),
                          Checked(pixOpenGray(grey.get(), across, down))));
      EXPECT_TRUE(AreSame(ClosedGrey(grey.get(), across, down),
                          Checked(pixCloseGray(grey.get(), across, down))));
    }
  }
}

}  // namespace
}  // namespace dorvane
