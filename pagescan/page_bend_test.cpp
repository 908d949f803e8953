/*
 * Checks FindBend() and the maps of PageBend against bends that are known beforehand. The letter
 * boxes of a drawn page, or boxes made by hand, are moved down by a formula. Where a bend must be
 * found, points are then sent through ToFlat() and ToBent(); where lines are straight or merely
 * uneven, nothing may be found. The last test bends pixels instead and goes through
 * MakePageScan(), so that it also covers the way between the file and the flat scan.
 */
#include "pagescan/page_bend.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>
#include <string>
#include <string_view>
#include <utility>

#include "pagescan/page_scan.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

using Bend = std::function<double(double, double)>;  // how low a point is; both sides count from -1

// Both blocks of Receipt() have this many lines, and a line number's remainder by it tells the
// row, so the two must change together.
constexpr int kRows = 14;

// Articles, and their prices beside them.
testkit::TextPage Receipt() {
  std::string articles, prices;
  for (int row = 0; row < kRows; ++row) {
    articles += row % 3 == 0 ? "Sparkling water\n" : row % 3 == 1 ? "Apples, loose\n" : "Honey\n";
    prices += std::to_string(10 + row * 7) + ".50\n";
  }
  return testkit::DrawPage(
      {.width = 250, .height = 260},
      {{.runs = {{articles}}, .width = 110}, {.runs = {{prices}}, .left = 170, .width = 44}});
}

// Turns pixels into the range that a Bend takes: x = 0 becomes -1, half the width 0. The answer is
// in pixels, downwards.
double Below(const Bend& bend, const testkit::PageImage& image, double x, double y) {
  return bend(2 * x / image.width - 1, 2 * y / image.height - 1);
}

TEST(PageBend, IsThatOfAllLinesTogether) {
  const struct {
    const char* name;
    Bend bend;
    bool is_found = true;
  } kCases[] = {
      {"sags", [](double x, double) { return 20 * x * x; }},
      {"has a wave", [](double x, double) { return 15 * std::sin(2.5 * x + 1); }},
      {"is folded", [](double x, double) { return 60 * std::abs(x - 0.1); }},
      {"spreads", [](double x, double y) { return 25 * x * y; }},
      {"lies flat", [](double, double) { return 0.0; }, false},
      {"only slopes", [](double x, double) { return 25 * x; }, false},
  };
  for (const auto& [name, bend, is_found] : kCases) {
    SCOPED_TRACE(name);
    const testkit::TextPage page = Receipt();
    std::vector<ShapeBox> shapes;
    for (const testkit::TrueChar& letter : page.chars) {
      const Rect& box = letter.box;
      // A letter moves as a whole, by the bend at the middle of its lower edge, so its box keeps
      // its size.
      const double below = Below(bend, page.image, (box.left + box.right) / 2.0, box.bottom);
      shapes.push_back({box.left, box.top + static_cast<int32_t>(std::lround(below)), box.Width(),
                        box.Height()});
    }
    const std::optional<PageBend> found = FindBend(shapes);
    ASSERT_EQ(found.has_value(), is_found);
    if (!found) continue;
    for (int row = 0; row < kRows; ++row) {
      // They start at the wrong ends, so that the first letter sets both.
      double highest = page.image.height, lowest = 0;
      for (const testkit::TrueChar& letter : page.chars) {
        if (letter.line % kRows != row) continue;
        const double x = (letter.box.left + letter.box.right) / 2.0;
        // The baseline is the same for letters that reach below the line, so it shows the bend
        // better than the lower edge of a box.
        const double y = letter.baseline + Below(bend, page.image, x, letter.baseline);
        const PicturePoint flat = found->ToFlat({x, y});
        EXPECT_NEAR(found->ToBent(flat).y, y, 0.5);
        highest = std::min(highest, flat.y);
        lowest = std::max(lowest, flat.y);
      }
      EXPECT_LT(lowest - highest, 6) << "row " << row;  // of letters with 30 pixels
    }
  }
}

// No smooth curve meets all its letters, but far more stand on one than on a straight line.
TEST(PageBend, IsThatOfAPageWhichRisesSteeplyToItsSpine) {
  // The reach counts in halves of the width, as x runs from 0 to 2 below: beyond 35 percent of the
  // width the page is flat. At x = 0 it's 60 pixels higher, at 0.35 still 60 * 0.5 * 0.5 = 15.
  constexpr double kReach = 0.7, kHeight = 60;
  const auto above = [](double x) { return kHeight * std::pow(std::max(1 - x / kReach, 0.0), 2); };
  const testkit::TextPage page = Receipt();
  std::vector<ShapeBox> shapes;
  for (const testkit::TrueChar& letter : page.chars) {
    const Rect& box = letter.box;
    const double x = 1.0 * (box.left + box.right) / page.image.width;
    shapes.push_back({box.left, box.top + static_cast<int32_t>(std::lround(kHeight - above(x))),
                      box.Width(), box.Height()});
  }
  const std::optional<PageBend> found = FindBend(shapes);
  ASSERT_TRUE(found);
  // Two points that are level on the bent page. The left one belongs to a line that was lifted
  // there, so once flat it must be lower than the other by that lift.
  const PicturePoint first = found->first, last = {found->last.x, first.y};
  const double rise = above(2 * first.x / page.image.width);
  EXPECT_NEAR(found->ToFlat(first).y - found->ToFlat(last).y, rise, rise / 3);
}

TEST(PageBend, IsntMadeUpForColumnsThatDontAgree) {
  std::string text;
  for (int i = 0; i < 12; ++i)
    text += "The lines of a column stand where they like beside others. ";
  // Text and width are the same for both columns, so their lines break alike and just the 5 by
  // which the right one starts lower sets them apart. Each is straight by itself.
  const auto column = [&](double left, double top) {
    return testkit::TextBlock{.runs = {{text}}, .left = left, .top = top, .width = 200};
  };
  const testkit::TextPage page = testkit::DrawPage(testkit::kA4, {column(0, 0), column(230, 5)});
  std::vector<ShapeBox> shapes;
  for (const auto& [left, top, right, bottom] :
       page.chars | std::views::transform(&testkit::TrueChar::box)) {
    shapes.push_back({left, top, right - left + 1, bottom - top + 1});
  }
  EXPECT_FALSE(FindBend(shapes));
}

// Old-style ones reach below the line, each price in other places.
TEST(PageBend, IsntMadeUpForFigures) {
  const testkit::TextPage page = Receipt();
  std::vector<ShapeBox> shapes;
  for (const testkit::TrueChar& letter : page.chars) {
    const auto& [left, top, right, bottom] = letter.box;
    const int32_t below =
        std::u32string_view(U"34579").find(letter.code) != std::u32string_view::npos
            ? (bottom - top) / 4
            : 0;
    // Only the height grows and the top stays: with 30 from top to bottom, the box ends 7 pixels
    // lower.
    shapes.push_back({left, top, right - left + 1, bottom - top + 1 + below});
  }
  EXPECT_FALSE(FindBend(shapes));
}

// The prices on a list of a shop, in larger type than what they are for, all end higher than they
// begin.
TEST(PageBend, IsntMadeUpForRaisedPence) {
  constexpr int32_t kFewest = 6, kLetter = 20, kFigure = 44, kPence = 29;
  std::vector<ShapeBox> shapes;
  for (int32_t row = 0; row < kRows; ++row) {
    // Letters end at `line` and the large figures 11 below it. The pence share the top of the
    // figures, so they end at 29 - 33, which is 4 above it: each price rises by 15 pixels, in all
    // rows alike.
    const int32_t line = 100 * (row + 1), top = line + 11 - kFigure;
    for (int32_t i = 0; i < kFewest + row % 5; ++i) {
      shapes.push_back({200 + 20 * i, line - kLetter, 16, kLetter});
    }
    int32_t left = 470;
    for (int32_t i = 0; i < 2 + row % 2; ++i, left += 30) {
      shapes.push_back({left, top, 23, kFigure});
    }
    for (int32_t i = 0; i < 2; ++i, left += 18) shapes.push_back({left, top, 15, kPence});
  }
  EXPECT_FALSE(FindBend(shapes));
}

TEST(PageBend, IsTakenOutOfThePageAndKnownInItsFile) {
  constexpr int kSide = 40;
  constexpr int kLeft = 500, kTop = 300;  // of a square between articles and prices
  const Bend bend = [](double x, double) { return 30 * x * x; };
  testkit::PageImage image = Receipt().image;
  image.Fill({kLeft, kTop, kLeft + kSide - 1, kTop + kSide - 1});
  PixPointer picture = Checked(pixCreate(image.width, image.height, 8));
  pixSetAllArbitrary(picture.get(), 255);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      // This bend depends on x alone, so a column moves as one piece and no gaps open in the ink.
      const int below = static_cast<int>(std::lround(Below(bend, image, x, y)));
      if (image.Get(x, y)) pixSetPixel(picture.get(), x, y + below, 0);
    }
  }
  pixSetResolution(picture.get(), 300, 300);
  const PageScan scan = MakePageScan(std::move(picture));
  ASSERT_TRUE(scan.place && scan.place->bend);
  testkit::PageImage flat(scan.width, scan.height);
  flat.bytes = scan.bits;
  const double x = kLeft + kSide / 2.0, y = kTop + kSide / 2.0 + Below(bend, image, kLeft, kTop);
  const PicturePoint middle = scan.place->FromFile({x, y});
  // The scales turn what FromFile() answers into pixels of the scan; half a side leads from the
  // middle to the corner.
  const int32_t left = static_cast<int32_t>(middle.x * scan.x_scale) - kSide / 2;
  const int32_t top = static_cast<int32_t>(middle.y * scan.y_scale) - kSide / 2;
  // There are five pixels of room around the square, so that one in a slightly wrong place shows
  // as a shifted box.
  const Rect square = flat.InkBox({left - 5, top - 5, left + kSide + 5, top + kSide + 5});
  EXPECT_NEAR(square.left, left, 2);
  EXPECT_NEAR(square.top, top, 3);
  const PicturePoint in_file = scan.place->ToFile(middle);
  EXPECT_NEAR(in_file.y, y, 0.5);
}

}  // namespace
}  // namespace dorvane
