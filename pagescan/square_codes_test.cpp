/*
 * Draws three corners with and without modules between them, has the code removed, and counts the
 * black pixels that remain.
 */
#include "pagescan/square_codes.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <vector>

#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kModule = 4, kModules = 25, kCorner = 7;

void Fill(Pix* ink, int32_t column, int32_t row, int32_t size, int operation) {
  pixRasterop(ink, 100 + kModule * column, 100 + kModule * row, kModule * size, kModule * size,
              operation, nullptr, 0, 0);
}

// Three corners, as of a code. Returns how much ink is left beside a letter of 100 pixels.
int64_t InkLeft(bool is_filled) {
  const PixPointer ink = Checked(pixCreate(400, 400, 1));
  for (int32_t i = 0; is_filled && i < kModules * kModules; ++i) {
    if (i % 3 != 0 && i % 7 != 0) Fill(ink.get(), i % kModules, i / kModules, 1, PIX_SET);
  }
  constexpr int32_t kFar = kModules - kCorner;
  for (const auto& [column, row] : {std::pair{0, 0}, {kFar, 0}, {0, kFar}}) {
    // Clears a rim one module wide, so that the frame touches no module beside it and stays a
    // shape of its own.
    Fill(ink.get(), column - 1, row - 1, kCorner + 2, PIX_CLR);
    Fill(ink.get(), column, row, kCorner, PIX_SET);
    Fill(ink.get(), column + 1, row + 1, kCorner - 2, PIX_CLR);
    Fill(ink.get(), column + 2, row + 2, kCorner - 4, PIX_SET);
  }
  // The code ends at pixel 200, so this letter lies outside it and has to survive.
  pixRasterop(ink.get(), 220, 150, 10, 10, PIX_SET, nullptr, 0, 0);
  RemoveSquareCodes(ShapeBoxes(ink.get()), ink.get(), ink.get());
  return CountPixels(ink.get()) - 100;
}

TEST(SquareCodes, GoAndButtonsStay) {
  EXPECT_EQ(InkLeft(true), 0);
  // Each corner keeps 33 modules of 16 pixels. All three have 1584 of the 10000 pixels around
  // them, fewer than the 3000 that IsFilled asks for.
  EXPECT_EQ(InkLeft(false), 3 * (49 - 25 + 9) * kModule * kModule);
}

}  // namespace
}  // namespace dorvane
