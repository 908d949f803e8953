/*
 * Paints a sheet on a table in greys, has OutlineOn() look for it, and compares the places it
 * finds with the painted rectangle, pixel by pixel, with some room along the edges. One test
 * compares corners from ToEndOfSides() instead, and one expects no place at all.
 */
#include "pagescan/sheet_outline.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 300, kHeight = 400;
constexpr int32_t kLeft = 60, kTop = 70, kRight = 250, kBottom = 330;  // of the sheet
constexpr int32_t kPaper = 200, kWhite = 255;

PixPointer Ground(int32_t (*grey)(int32_t x, int32_t y)) {
  PixPointer ground = Checked(pixCreate(kWidth, kHeight, 8));
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) SET_DATA_BYTE(PixRow(ground.get(), y), x, grey(x, y));
  }
  return ground;
}

constexpr int32_t kAround = 2 * (kRight - kLeft + kBottom - kTop);  // pixels along its edges

// How many are white beside the sheet, or aren't on it.
int32_t PixelsOffSheet(Pix* places) {
  int32_t off = 0;
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      const bool is_sheet = x >= kLeft && x < kRight && y >= kTop && y < kBottom;
      off += (GET_DATA_BYTE(PixRow(places, y), x) == kWhite) != is_sheet;
    }
  }
  return off;
}

// The faintest step here is 10 greys in 210, about 47 thousandths of the lighter one; NoteSteps()
// ignores up to 22.
TEST(SheetOutline, IsThatOfFaintButSharpEdges) {
  const struct {
    const char* name;
    int32_t (*table)(int32_t x, int32_t y);
  } kCases[] = {
      {"a little darker", [](int32_t, int32_t) { return kPaper - 10; }},
      {"a little lighter", [](int32_t, int32_t) { return kPaper + 10; }},
      {"with marks", [](int32_t x, int32_t y) { return x % 97 < 5 && y % 61 < 5 ? 90 : 190; }},
      {"with the shadow of the sheet",
       [](int32_t x, int32_t y) {
         // A band of six pixels to the right and below. Its outer step, 170 to 190, is noted as 53
         // and the inner one, 170 to 200, as 76, so FirstStep() has to go on from the weaker one
         // to the sheet.
         return x < kRight + 6 && y < kBottom + 6 && (x >= kRight || y >= kBottom) ? 170 : 190;
       }},
  };
  for (const auto& [name, table] : kCases) {
    SCOPED_TRACE(name);
    const PixPointer ground = Ground(table);
    for (int32_t y = kTop; y < kBottom; ++y) {
      for (int32_t x = kLeft; x < kRight; ++x) SET_DATA_BYTE(PixRow(ground.get(), y), x, kPaper);
    }
    const SheetOutline outline = OutlineOn(ground.get());
    EXPECT_LE(PixelsOffSheet(outline.within.get()), 2 * kAround);
  }
}

// Both the table around the sheet and folds in it are even, too.
TEST(SheetOutline, HoldsAnEvenPlace) {
  // The even table reaches the rim, where EvenPlaces() drops it. Checks of 22 pixels are too
  // narrow for its square of 31, though some are as light as the paper.
  const struct {
    const char* name;
    int32_t (*table)(int32_t x, int32_t y);
  } kCases[] = {
      {"on an even table", [](int32_t, int32_t) { return 170; }},
      {"on checks", [](int32_t x, int32_t y) { return kPaper - 30 * (x / 22 % 2 + y / 22 % 2); }},
  };
  for (const auto& [name, table] : kCases) {
    SCOPED_TRACE(name);
    const PixPointer ground = Ground(table);
    constexpr int32_t kFold = 200;
    for (int32_t y = kTop; y < kBottom; ++y) {
      const int32_t grey = y / 2 == kFold / 2 ? kPaper - 20 : kPaper;
      for (int32_t x = kLeft; x < kRight; ++x) SET_DATA_BYTE(PixRow(ground.get(), y), x, grey);
    }
    const SheetOutline outline = OutlineOn(ground.get());
    // Losing a half of the sheet to the fold would show: below rows 200 and 201 lie 128 rows of
    // 190 pixels, 24320, and only 2700 may be off.
    EXPECT_LE(PixelsOffSheet(outline.even.get()), 3 * kAround);
  }
}

// What lies below a picture across the sheet has edges all around, too, and so have the checks of a
// table, but their sides go on.
TEST(SheetOutline, GoesOnToTheEndOfItsSides) {
  constexpr int32_t kPictureTop = kTop + 20, kPictureBottom = kTop + 120, kMargin = 10;
  for (const bool is_sheet : {true, false}) {
    SCOPED_TRACE(is_sheet);
    const PixPointer ground = Ground([](int32_t, int32_t) { return 170; });
    const auto fill = [&](int32_t left, int32_t top, int32_t right, int32_t bottom, int32_t grey) {
      for (int32_t y = top; y < bottom; ++y) {
        for (int32_t x = left; x < right; ++x) SET_DATA_BYTE(PixRow(ground.get(), y), x, grey);
      }
    };
    // Without a sheet the stripe starts at row 0, so its sides run on past the top of the picture
    // and no edge joins them where they end. The corners then have to stay at row 190, but move up
    // to row 70 on a sheet.
    fill(kLeft, is_sheet ? kTop : 0, kRight, kBottom, kPaper);
    const int32_t margin = is_sheet ? kMargin : 0;
    fill(kLeft + margin, kPictureTop, kRight - margin, kPictureBottom, 90);
    const auto below = [](int32_t top) -> PictureCorners {
      return {{{kLeft, 1.0 * top}, {kRight, 1.0 * top}, {kRight, kBottom}, {kLeft, kBottom}}};
    };
    const PictureCorners whole = below(is_sheet ? kTop : kPictureBottom);
    const PictureCorners found =
        ToEndOfSides(OutlineOn(ground.get()).edges.get(), below(kPictureBottom));
    for (size_t i = 0; i < whole.size(); ++i) {
      EXPECT_NEAR(found[i].x, whole[i].x, 3);
      EXPECT_NEAR(found[i].y, whole[i].y, 3);
    }
  }
}

TEST(SheetOutline, IsNoneOfShadows) {
  const PixPointer ground = Ground([](int32_t x, int32_t y) {
    // From its edges inwards the sheet darkens by 4 a pixel, down to 120. The two pixels before a
    // place and the two behind differ by 24 in sum, less than the 40 between those five away on
    // either side, so NoteSteps() notes nothing.
    const int32_t inside = std::min({x - kLeft, kRight - x, y - kTop, kBottom - y, 20});
    return kPaper - 4 * std::max(inside, 0);
  });
  const SheetOutline outline = OutlineOn(ground.get());
  for (int32_t y = 0; y < kHeight; ++y) {
    const uint32_t* const row = PixRow(outline.within.get(), y);
    for (int32_t x = 0; x < kWidth; ++x) ASSERT_EQ(GET_DATA_BYTE(row, x), 0) << x << ", " << y;
  }
}

}  // namespace
}  // namespace dorvane
