#include "pagescan/scaling.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

// The palest grey that a stroke of such rows on white paper has between its ends when the picture
// is enlarged.
int PalestOnceEnlarged(const std::vector<int>& rows, int width) {
  constexpr int kTimes = 3, kColumn = 4, kTop = 3;
  const int pixels = static_cast<int>(rows.size());
  PixPointer picture = Checked(pixCreate(2 * kColumn, pixels + 2 * kTop, 8));
  pixSetAll(picture.get());
  for (int i = 0; i < pixels; ++i) {
    for (int x = kColumn; x < kColumn + width; ++x) {
      SET_DATA_BYTE(PixRow(picture.get(), kTop + i), x, rows[static_cast<size_t>(i)]);
    }
  }
  const PixPointer enlarged = Scaled(std::move(picture), kTimes, kTimes);
  int palest = 0;
  for (int y = kTop * kTimes; y <= (kTop + pixels - 1) * kTimes; ++y) {
    palest = std::max<int>(palest, GET_DATA_BYTE(PixRow(enlarged.get(), y), kColumn * kTimes));
  }
  return palest;
}

TEST(Scaling, DotsOfSmallLettersStayApart) {
  constexpr int kInk = 170;  // is darker
  for (const int width : {1, 2}) {
    EXPECT_GT(PalestOnceEnlarged({74, 157, 57, 57, 57, 57}, width), kInk) << "an i";
    EXPECT_LT(PalestOnceEnlarged({74, 105, 74, 57, 90, 57}, width), kInk) << "a worn stroke";
  }
}

}  // namespace
}  // namespace dorvane
