#include "engine/prep/page_frames.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/bitmap/shape_drawing.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

TEST(PageFrames, LettersOfLargeTypeAreNone) {
  for (const char* weight : {"Light", "Regular", "Black"}) {
    for (const double points : {12, 36, 72}) {
      SCOPED_TRACE(std::string(weight) + ' ' + std::to_string(points));
      const testkit::TextStyle style = {.font = testkit::InstalledFont("Lato", weight),
                                        .points = points};
      const testkit::ZonedPage page(testkit::DrawText("WHERE TO DO IT 80% OFF", style).image);
      EXPECT_TRUE(FindPageFrames().empty());
    }
  }
}

TEST(PageFrames, SquareLettersAreNone) {
  Bitmap page(200, 200);
  constexpr Rect kO = {40, 80, 67, 109}, kD = {120, 80, 147, 109};
  for (const Rect& letter : {kO, kD}) {
    RowsFillBox(page, letter);
    RowsClearBox(page, {letter.left + 4, letter.top + 4, letter.right - 4, letter.bottom - 4});
  }
  for (const int32_t x : {kO.left, kO.right - 2, kD.right - 2}) {
    for (const int32_t y : {kO.top, kO.bottom - 2}) RowsClearBox(page, {x, y, x + 2, y + 2});
  }
  const testkit::ZonedPage zoned(std::move(page));
  EXPECT_TRUE(FindPageFrames().empty());
}

}  // namespace
}  // namespace dorvane
