/*
 * Draws small pages of bars and boxes, puts zones around the ink by hand and checks whether
 * StopZonesJoinText takes a mark's own zone into the text beside it. A join shows in two ways:
 * ZoneCheck answers 0 or less for the mark's zone, and the text zone's boxes contain the mark's
 * lower left pixel. Each round sets the zone shape form to boxes and resets the label table before
 * it adds zones, then frees the table and puts the form back to 0, so that the next one starts
 * afresh.
 */
#include "engine/prep/mark_zones.h"

#include <gtest/gtest.h>

#include <utility>

#include "engine/bitmap/shape_drawing.h"
#include "engine/runtime/status.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

// The first figures of two amounts stand in one zone, whose lower row ends before its point.
TEST(MarkZones, StopsJoinTheirRow) {
  constexpr int kLeft = 100, kFigures = 4, kStep = 30, kStroke = 8, kHeight = 50;
  constexpr int kUpper = 100, kLower = 200, kEnd = kLeft + kFigures * kStep;
  constexpr int kPoint = kEnd - kStep;  // in place of the lower row's last figure
  // The lower row covers y 200 to 249. The point ends right at that foot, and the comma starts
  // above it and ends 8 pixels below. The speck ends 27 pixels above the foot, and the last mark
  // starts 13 below it.
  const struct {
    const char* what;
    Rect mark;
    bool joins;
  } kCases[] = {{"a point", {kPoint, 242, kPoint + 7, 249}, true},
                {"a comma", {kPoint, 242, kPoint + 7, 257}, true},
                {"a speck above the foot", {kPoint, 215, kPoint + 7, 222}, false},
                {"one below the row", {kPoint, 262, kPoint + 7, 269}, false}};
  for (const auto& [what, mark, joins] : kCases) {
    Bitmap image(600, 400);
    for (int left = kLeft; left < kEnd; left += kStep) {
      RowsFillBox(image, {left, kUpper, left + kStroke - 1, kUpper + kHeight - 1});
      if (left == kPoint) continue;
      RowsFillBox(image, {left, kLower, left + kStroke - 1, kLower + kHeight - 1});
    }
    RowsFillBox(image, mark);
    const testkit::ZonedPage page(std::move(image));
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    const int text = page.AddZone({kLeft - 5, kUpper - 5, kEnd, kUpper + kHeight});
    // The lower box ends at x 180, ten pixels before the mark at 190, so the text zone has a notch
    // there and doesn't contain the mark until it is joined.
    ZoneUpdate(text, {},
               RectList{{kLeft - 5, kUpper - 5, kEnd, kUpper + kHeight},
                        {kLeft - 5, kUpper + kHeight, kPoint - 10, kLower + kHeight + 5}});
    const int stop = page.AddZone(RectGrown(mark, 2, 2));
    StopZonesJoinText();
    EXPECT_EQ(ZoneCheck(stop) <= 0, joins) << what;
    EXPECT_EQ(RectListContainsPoint(ZoneRectList(text), mark.left, mark.bottom), joins) << what;
    ZoningLabelTableFree();
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }
}

// Between figures of double height there's so much white that they are zones of their own.
TEST(MarkZones, StopsJoinFiguresThatEndBeforeThem) {
  // The comma starts 20 pixels to the right of the figures' last column, and 10 of its 30 rows,
  // 190 to 199, are level with them.
  constexpr Rect kFigures = {100, 100, 145, 199}, kComma = {165, 190, 174, 219};
  Bitmap image(600, 400);
  RowsFillBox(image, kFigures);
  RowsFillBox(image, kComma);
  const testkit::ZonedPage page(std::move(image));
  StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
  ASSERT_EQ(ZoningLabelTableReset(), 0);
  const int text = page.AddZone(RectGrown(kFigures, 2, 2));
  const int stop = page.AddZone(RectGrown(kComma, 2, 2));
  StopZonesJoinText();
  EXPECT_LE(ZoneCheck(stop), 0);
  EXPECT_TRUE(RectListContainsPoint(ZoneRectList(text), kComma.left, kComma.bottom));
  ZoningLabelTableFree();
  StatusSet(StatusWord::kZoneShapeForm, 0);
}

// The border between two zones may run through a comma, whose tail then belongs to neither letter.
TEST(MarkZones, TailsJoinTheirComma) {
  // The text zone ends at y 209. It holds rows 190 to 209 of the comma, and the tail's zone has
  // the other ten. The speck starts at 212, so the text zone holds nothing of it and there is no
  // comma to complete.
  constexpr Rect kFigures = {100, 100, 145, 199}, kText = {98, 98, 176, 209};
  const struct {
    const char* what;
    Rect mark;
    bool joins;
  } kCases[] = {{"a comma", {165, 190, 174, 219}, true}, {"a speck", {165, 212, 174, 219}, false}};
  for (const auto& [what, mark, joins] : kCases) {
    Bitmap image(600, 400);
    RowsFillBox(image, kFigures);
    RowsFillBox(image, mark);
    const testkit::ZonedPage page(std::move(image));
    StatusSet(StatusWord::kZoneShapeForm, static_cast<int32_t>(ZoneShapeForm::kBoxes));
    ASSERT_EQ(ZoningLabelTableReset(), 0);
    const int text = page.AddZone(kText);
    const int tail = page.AddZone({mark.left - 2, kText.bottom + 1, mark.right + 2, 221});
    StopZonesJoinText();
    EXPECT_EQ(ZoneCheck(tail) <= 0, joins) << what;
    EXPECT_EQ(RectListContainsPoint(ZoneRectList(text), mark.left, mark.bottom), joins) << what;
    ZoningLabelTableFree();
    StatusSet(StatusWord::kZoneShapeForm, 0);
  }
}

}  // namespace
}  // namespace dorvane
