/*
 * Checks that a page whose text slopes steeply is turned level, and that boxes on it lead back to
 * their places in the file. The tests share a drawn page, whose black square is a landmark to find
 * in the scan and count again in the file. It is turned by slanting angles, then by quarters, and
 * at last covered with sloping dots that must not turn it.
 */
#include "hostkit/steep_page.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cmath>
#include <span>
#include <string>

#include "hostkit/host_page.h"
#include "hostkit/page_scan.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int kSide = 60;  // of a black square above the text

PixPointer PageWithSquare() {
  std::string text = "\n\n";
  for (int line = 0; line < 12; ++line) text += "The letters of a line tell how it slopes\n";
  testkit::PageImage image = testkit::DrawText(text).image;
  image.Fill({300, 20, 300 + kSide - 1, 20 + kSide - 1});
  PixPointer picture(pixCreate(image.width, image.height, 8));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      pixSetPixel(picture.get(), x, y, image.Get(x, y) ? 0 : 255);
    }
  }
  pixSetResolution(picture.get(), 300, 300);
  return picture;
}

// Where the engine finds the square: it's the first ink from above.
HostRect SquareIn(const PageScan& scan) {
  testkit::PageImage image(scan.info.width, scan.info.height);
  image.bytes = scan.bits;
  const int top = image.InkBox().top;
  // Only kSide rows are searched, or the text below would widen the box.
  const Rect box = image.InkBox({0, top, image.width - 1, top + kSide - 1});
  // InkBox counts its last pixels in, while a HostRect ends one behind them: 300 to 359 becomes
  // 300 to 360, 60 wide.
  return {box.left, box.top, box.right + 1, box.bottom + 1};
}

// How far it lies clockwise from where it was in its file, in radians.
double TurnOf(const PageScan& scan) {
  if (!scan.place) return 0;
  // The difference of two mapped points drops any shift. As y grows downwards, a step of (0.87,
  // -0.5) in the file means 30 degrees.
  const PicturePoint first = scan.place->to_file({0, 0}), second = scan.place->to_file({1, 0});
  return -std::atan2(second.y - first.y, second.x - first.x);
}

TEST(SteepPage, IsTurnedAndItsBoxesLieInTheFile) {
  const PixPointer level = PageWithSquare();
  for (const bool is_grey : {true, false}) {
    for (const double degrees : {-44, -13, 0, 5, 17, 30}) {
      SCOPED_TRACE(testing::Message() << degrees << (is_grey ? ", grey" : ", black and white"));
      // A positive angle turns clockwise in Leptonica, hence the minus. Given the width and
      // height, it enlarges the picture, so no corner is cut off.
      PixPointer picture(pixRotate(level.get(), static_cast<float>(-degrees * kDegree),
                                   L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, pixGetWidth(level.get()),
                                   pixGetHeight(level.get())));
      const PixPointer ink(pixThresholdToBinary(picture.get(), 128));
      // The scan takes the picture over, but the ink is counted again below, so it gets a
      // reference of its own.
      if (!is_grey) picture.reset(pixClone(ink.get()));
      PageScan scan = MakePageScan(std::move(picture));
      // Of these angles 0 and 5 are left unturned, though only 0 counts as level.
      const bool is_steep = std::abs(degrees) > 12;
      EXPECT_NEAR(TurnOf(scan) / kDegree, is_steep ? degrees : 0, 0.4);
      EXPECT_EQ(scan.is_level, degrees == 0);
      if (!is_steep) continue;
      const HostRect square = SquareIn(scan);
      EXPECT_NEAR(square.right - square.left, kSide, 3);
      HostPage page(std::move(scan));
      const HostRect in_file = page.ToFile(square);
      const PixPointer found = Clipped(ink.get(), in_file.left, in_file.top,
                                       in_file.right - in_file.left, in_file.bottom - in_file.top);
      // The upright box around a slanted square has white corners, so its ink is counted, not its
      // area: 3600 pixels, give or take 180.
      EXPECT_NEAR(CountPixels(found.get()), kSide * kSide, kSide * 3);

      // A zone has the same area on the turned page, and the square lies within.
      constexpr int kZone = 200;
      // At 44 degrees the square's box in the file is about 85 wide, so a zone of 200 from the
      // same corner holds it.
      const CZone* zone =
          page.AddZone({in_file.left, in_file.top, in_file.left + kZone, in_file.top + kZone});
      ASSERT_NE(zone, nullptr);
      int area = 0;
      for (const HostRect& part : std::span(zone->rectangles, zone->rectangle_count)) {
        area += (part.right - part.left) * (part.bottom - part.top);
      }
      EXPECT_NEAR(area, kZone * kZone, kZone * 8);
      EXPECT_GE(
          zone->PntInZone({(square.left + square.right) / 2, (square.top + square.bottom) / 2}), 0);
    }
  }
}

TEST(SteepPage, TellsRowsFromLinesThatRunDown) {
  const PixPointer page = PageWithSquare();
  for (const int32_t quarters : {0, 1, 2, 3}) {
    const PageScan scan = MakePageScan(Checked(pixRotateOrth(page.get(), quarters)));
    EXPECT_TRUE(scan.is_level);
    // After a half turn lines still run across; after one or three quarters they run down.
    EXPECT_EQ(scan.has_rows, quarters % 2 == 0) << quarters;
  }
}

// The dots of a printed picture stand in rows that slope.
TEST(SteepPage, PicturesMadeOfDotsTurnNoPage) {
  constexpr int kDot = 7, kApart = 12, kAcross = 100;
  const double sine = std::sin(30 * kDegree), cosine = std::cos(30 * kDegree);
  const PixPointer page = PageWithSquare();
  const PixPointer ink(pixThresholdToBinary(page.get(), 128));
  for (int row = -kAcross; row < kAcross; ++row) {
    for (int column = -kAcross; column < kAcross; ++column) {
      // Row 20, column 30 lands at (191, 387).
      const auto x = static_cast<int>(kApart * (column * cosine - row * sine));
      const auto y = static_cast<int>(kApart * (column * sine + row * cosine));
      // Dots beyond the edges are clipped by pixRasterop. The limit keeps them off the square,
      // which ends at row 79.
      if (y > 300) pixRasterop(ink.get(), x, y, kDot, kDot, PIX_SET, nullptr, 0, 0);
    }
  }
  EXPECT_EQ(TurnOf(MakePageScan(PixPointer(pixClone(ink.get())))), 0);
}

}  // namespace
}  // namespace dorvane
