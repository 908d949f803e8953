/*
 * Draws rings, words and rules as plain shapes and compares the ink on the page before and after
 * ErasePageRings. InkLeft does this on a page of its own for each drawing, so a test can add to a
 * drawing and try it again. Where all has to stay the counts must be equal; where rings have to
 * go, a tolerance allows for pixels at crossings.
 */
#include "engine/prep/page_rings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_strips.h"
#include "engine/zones/page_record.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// The word fits inside every ring drawn here. The rule is 40 pixels below the rings' centre and
// sticks out on both sides.
constexpr Rect kWord = {250, 280, 350, 320}, kRule = {50, 340, 550, 343};

// Fills each row between two ellipses around (300, 300). Above and below the inner one half_row
// gives -1, so both spans reach the centre column and close the ring.
void DrawRing(int32_t half_width, int32_t half_height, int32_t thickness, Bitmap& page) {
  const auto half_row = [](int32_t y, int32_t width, int32_t height) {
    return std::abs(y) > height
               ? -1
               : std::lround(width * std::sqrt(1.0 - 1.0 * y * y / height / height));
  };
  constexpr int32_t kX = 300, kY = 300;
  for (int32_t y = -half_height; y <= half_height; ++y) {
    const auto outer = static_cast<int32_t>(half_row(y, half_width, half_height));
    const auto inner =
        static_cast<int32_t>(half_row(y, half_width - thickness, half_height - thickness));
    BitSpanSet(page.Row(kY + y), kX - outer, kX - inner - 1);
    BitSpanSet(page.Row(kY + y), kX + inner + 1, kX + outer);
  }
}

int64_t InkLeft(const Bitmap& drawn) {
  const testkit::ZonedPage page(BitmapClone(drawn));
  ErasePageRings();
  return BitmapCountPixels(PageView(CurrentPage()));
}

TEST(PageRings, LeaveWhatTheyHoldAndCross) {
  Bitmap page(600, 600);
  RowsFillBox(page, kWord);
  RowsFillBox(page, kRule);
  const int64_t print = BitmapCountPixels(page);
  const auto left_of_ringed = [&page](std::initializer_list<std::pair<int32_t, int32_t>> rings) {
    Bitmap ringed = BitmapClone(page);
    for (const auto& [half_width, half_height] : rings)
      DrawRing(half_width, half_height, 6, ringed);
    return InkLeft(ringed);
  };
  // A 100 by 60 ring has about 2,900 pixels of ink, so one left standing would far exceed the
  // tolerance.
  EXPECT_NEAR(left_of_ringed({{100, 60}}), print, 100);
  EXPECT_NEAR(left_of_ringed({{150, 150}}), print, 100);
  EXPECT_NEAR(left_of_ringed({{110, 60}, {100, 70}}), print, 100) << "the pen went round twice";
}

TEST(PageRings, StayInZonesOfTheHost) {
  Bitmap ringed(600, 600);
  RowsFillBox(ringed, kWord);
  DrawRing(100, 60, 6, ringed);
  const int64_t ink = BitmapCountPixels(ringed);
  const testkit::ZonedPage page(std::move(ringed));
  // The zone begins at x = 250 and the ring at 200: touching a host's zone is enough to keep the
  // whole ring.
  ZoneSetFlags(page.AddZone({250, 200, 450, 400}), ZoneFlag::kMadeByHost);
  ErasePageRings();
  EXPECT_EQ(BitmapCountPixels(PageView(CurrentPage())), ink);
}

TEST(PageRings, StampsOverPrintLoseTheirInscription) {
  Bitmap stamp(600, 600);
  RowsFillBox(stamp, kWord);
  DrawRing(150, 150, 6, stamp);
  DrawRing(100, 100, 6, stamp);
  // Letters midway between the rims. At most two share a level, fewer than the four that
  // StandsInLine takes for a line of print.
  for (const auto& [x, y] : {std::pair(195, 235), {300, 175}, {405, 235}, {395, 380}}) {
    RowsFillBox(stamp, {x - 10, y - 10, x + 10, y + 10});
  }
  EXPECT_EQ(InkLeft(stamp), BitmapCountPixels(stamp)) << "a picture";

  // The rule runs past the outer rim, so the stamp no longer stands alone. A letter has 21 * 21 =
  // 441 pixels, so the tolerance of 200 doesn't let even one stay.
  RowsFillBox(stamp, kRule);
  EXPECT_NEAR(InkLeft(stamp), RectArea(kWord) + RectArea(kRule), 200);
}

TEST(PageRings, ThickOrEmptyOnesAndAskewBoxesStay) {
  Bitmap empty(600, 600), thick(600, 600), askew(600, 600);
  DrawRing(100, 100, 6, empty);
  RowsFillBox(thick, kWord);
  DrawRing(150, 150, 40, thick);
  RowsFillBox(askew, kWord);
  // The box sinks one pixel every 20 columns. Skewing leaves the measure in Hull::IsRound at a
  // box's 12, short of the 12.4 it asks for.
  for (int32_t x = 200; x <= 400; ++x) {
    const int32_t top = 240 + x / 20, bottom = top + 100;
    RowsFillBox(askew, {x, top, x, top + 6});
    RowsFillBox(askew, {x, bottom, x, bottom + 6});
    if (x < 206 || x > 394) RowsFillBox(askew, {x, top, x, bottom});
  }
  for (const Bitmap* const page : {&empty, &thick, &askew}) {
    EXPECT_EQ(InkLeft(*page), BitmapCountPixels(*page));
  }
}

}  // namespace
}  // namespace dorvane
