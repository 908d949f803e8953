/*
 * Checks how the direction of lines is told from shapes and how steep pages are straightened. Some
 * tests draw whole pages and send them through MakePageScan; others hand boxes to
 * DirectionOfLines, often a second time with x and y swapped, which makes lines run down the page.
 * The black square above the text ties a scan to its file: SquareIn finds it in the scan, and the
 * scan's map leads back to it.
 */
#include "pagescan/steep_page.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <cmath>
#include <cstdint>
#include <optional>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "pagescan/page_scan.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int kSide = 60;  // of a black square above the text

PixPointer PictureOf(const testkit::PageImage& image) {
  PixPointer picture(pixCreate(image.width, image.height, 8));
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      pixSetPixel(picture.get(), x, y, image.Get(x, y) ? 0 : 255);
    }
  }
  pixSetResolution(picture.get(), 300, 300);
  return picture;
}

// Two empty lines at the top leave room for the square, which has to stay clear of the text for
// SquareIn to find it.
PixPointer PageWithSquare(const testkit::TextStyle& style = {}, int lines = 12) {
  std::string text = "\n\n";
  for (int line = 0; line < lines; ++line) text += "The letters of a line tell how it slopes\n";
  testkit::PageImage image = testkit::DrawText(text, style).image;
  image.Fill({300, 20, 300 + kSide - 1, 20 + kSide - 1});
  return PictureOf(image);
}

// Where the engine finds the square: it's the first ink from above.
Rect SquareIn(const PageScan& scan) {
  testkit::PageImage image(scan.width, scan.height);
  image.bytes = scan.bits;
  const int top = image.InkBox().top;
  return image.InkBox({0, top, image.width - 1, top + kSide - 1});
}

// How far it lies clockwise from where it was in its file, in radians.
double TurnOf(const PageScan& scan) {
  if (!scan.place) return 0;
  // Follows a step to the right in the scan back into the file. Rows grow downwards, so after a
  // clockwise turn that step points upwards in the file and its angle is negative, hence the
  // minus.
  const PicturePoint first = scan.place->to_file({0, 0}), second = scan.place->to_file({1, 0});
  return -std::atan2(second.y - first.y, second.x - first.x);
}

TEST(SteepPage, IsTurnedAndItsPointsLieInTheFile) {
  const PixPointer level = PageWithSquare();
  for (const bool is_grey : {true, false}) {
    for (const double degrees : {-44, -13, 0, 5, 17, 30}) {
      SCOPED_TRACE(testing::Message() << degrees << (is_grey ? ", grey" : ", black and white"));
      // A positive angle turns clockwise here, so the page is laid askew the other way and
      // `degrees` is what straightens it. With the width and height given, the result grows to
      // hold the corners.
      PixPointer picture(pixRotate(level.get(), static_cast<float>(-degrees * kDegree),
                                   L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, pixGetWidth(level.get()),
                                   pixGetHeight(level.get())));
      // Kept as the file's own ink, in which the square is looked up after the picture has been
      // moved away.
      const PixPointer ink(pixThresholdToBinary(picture.get(), 128));
      if (!is_grey) picture.reset(pixClone(ink.get()));
      const PageScan scan = MakePageScan(std::move(picture));
      const bool is_steep = std::abs(degrees) > 12;
      EXPECT_NEAR(TurnOf(scan) / kDegree, is_steep ? degrees : 0, 0.4);
      // A steep page isn't called level even after it was turned, though the slope that is left is
      // near 0.
      EXPECT_EQ(scan.is_level, degrees == 0);
      EXPECT_NEAR(scan.slope / kDegree, is_steep ? 0 : degrees, 0.4);
      if (!is_steep) continue;
      const Rect square = SquareIn(scan);
      // Left at 13 degrees, the square would have a box about 72 pixels wide, not 60.
      EXPECT_NEAR(square.Width(), kSide, 3);
      const PicturePoint middle = {(square.left + square.right) / 2.0 / scan.x_scale,
                                   (square.top + square.bottom) / 2.0 / scan.y_scale};
      const auto [x, y] = scan.place->to_file(middle);
      // A window of 120 pixels holds the whole square at any angle, as its diagonal is 85. A point
      // that is far off would cut some of its 3600 black pixels away.
      const PixPointer found = Clipped(ink.get(), static_cast<int32_t>(x) - kSide,
                                       static_cast<int32_t>(y) - kSide, 2 * kSide, 2 * kSide);
      EXPECT_NEAR(CountPixels(found.get()), kSide * kSide, kSide * 3);
    }
  }
}

// Typed letters stand in columns that are straighter than their lines.
TEST(SteepPage, TellsRowsFromLinesThatRunDown) {
  // Thinner letters would be restored first, which takes long.
  const testkit::TextStyle typed = {.font = testkit::InstalledFont("Liberation Mono"),
                                    .weight = 0.3};
  const PixPointer pages[] = {PageWithSquare(), PageWithSquare(typed, 40), PageWithSquare()};
  pixSetResolution(pages[2].get(), 204, 196);  // as faxes have
  for (const PixPointer& page : pages) {
    for (const int32_t quarters : {0, 1, 2, 3}) {
      const PageScan scan = MakePageScan(Checked(pixRotateOrth(page.get(), quarters)));
      EXPECT_TRUE(scan.is_level);
      // Odd quarters leave the lines running down the page. A page that is upside down still has
      // rows.
      EXPECT_EQ(scan.has_rows, quarters % 2 == 0) << quarters;
    }
  }
}

// They crowd nearly as much on slopes beside their own.
TEST(SteepPage, AFewShortLinesAreLevel) {
  const char text[] =
      "William Hill\nBill Hill\nLill Hall\nAll will fill\nJill\nI will\nIll | All | Will\n"
      "I | II | III | IV\nChapter III\nIII\nII\n11\nIllinois\nAll\nHull | Mill\nPart I\n";
  for (const char* family : {"Liberation Serif", "Carlito", "Roboto"}) {
    const testkit::TextStyle style = {.font = testkit::InstalledFont(family), .points = 11};
    EXPECT_TRUE(MakePageScan(PictureOf(testkit::DrawText(text, style).image)).is_level) << family;
  }
}

// Each line of a slip that was photographed from one side may have another slope.
TEST(SteepPage, FewLinesThatFanOutHaveADirection) {
  constexpr int32_t kLines = 12, kLetters = 16, kPitch = 26, kApart = 62;
  std::vector<ShapeBox> level, on_side;
  for (int32_t line = 0; line < kLines; ++line) {
    for (int32_t letter = 0; letter < kLetters; ++letter) {
      const int32_t x = 50 + kPitch * letter;
      // Slopes grow from 2 in 90 for the first line to 13 in 90 for the last, about 1 to 8
      // degrees. A bin is half of 27 pixels, so the next letter is 1.9 bins away and the next line
      // at least 4.6, beyond the 3 that AreAlong looks at.
      const int32_t y = 100 + kApart * line + x * (line + 2) / 90;
      level.push_back({x, y, 17, 27});
      on_side.push_back({y, x, 27, 17});
    }
  }
  for (const bool are_upright : {true, false}) {
    const std::optional<LineDirection> lines = DirectionOfLines(are_upright ? level : on_side);
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->are_upright, are_upright);
  }
}

// Faint ones of a till's printer break into an upper and a lower half.
TEST(SteepPage, PiecesOfLettersTurnNoSlip) {
  std::vector<ShapeBox> upright, on_side;
  for (int32_t line = 0; line < 14; ++line) {
    for (int32_t letter = 0; letter < 16; ++letter) {
      const int32_t x = 30 + 12 * letter, y = 40 + 25 * line;
      // With a usual length of 9, a bin is 4.5 pixels. The halves lie 1.3 bins apart, below the
      // 1.5 at which a neighbour counts, and the next letter lies 2.7 away.
      for (const int32_t top : {y, y + 6}) {
        upright.push_back({x, top, 9, 5});
        on_side.push_back({top, x, 5, 9});
      }
    }
  }
  const std::optional<LineDirection> lines = DirectionOfLines(upright);
  EXPECT_TRUE(lines && lines->are_upright);
  const std::optional<LineDirection> turned = DirectionOfLines(on_side);
  EXPECT_TRUE(turned && !turned->are_upright);
}

// Rows that stand closer than columns aren't lines that run down the page.
TEST(SteepPage, ShortEntriesLayNoTableOnItsSide) {
  constexpr int32_t kRows = 24, kColumns = 6, kRowPitch = 34, kColumnPitch = 90, kPitch = 17;
  for (const int32_t names : {0, 6}) {  // letters of those in the first column
    std::vector<ShapeBox> upright, on_side;
    for (int32_t row = 0; row < kRows; ++row) {
      for (int32_t i = 0; i < names + kColumns; ++i) {
        const int32_t x = i < names ? kPitch * i : kColumnPitch * (i - names + 2);
        upright.push_back({x, kRowPitch * row, 12, 18});
        on_side.push_back({kRowPitch * row, x, 18, 12});
      }
    }
    for (const bool are_upright : {true, false}) {
      SCOPED_TRACE(testing::Message() << names << (are_upright ? ", upright" : ", on its side"));
      const std::optional<LineDirection> lines = DirectionOfLines(are_upright ? upright : on_side);
      // A bin is 9 pixels here. Rows are 3.8 bins apart and columns 10, so without names every
      // entry stands alone and there is no answer. Letters of a name are 1.9 apart, and these
      // neighbours settle it.
      EXPECT_EQ(lines.has_value(), names > 0);
      EXPECT_TRUE(!lines || lines->are_upright == are_upright);
    }
  }
}

// The next word of a line is farther away than the one above, where letters touch.
TEST(SteepPage, WordsOfOnePieceStandInLines) {
  constexpr int32_t kLines = 30, kWidth = 1500, kPitch = 48, kHeight = 30, kBlank = 12;
  std::minstd_rand random(1);
  std::vector<ShapeBox> upright, on_side;
  for (int32_t line = 0; line < kLines; ++line) {
    for (int32_t x = 0; x < kWidth; x += upright.back().width + kBlank) {
      // Words are 30 to 179 pixels long. LettersApart cuts those of 90 or more into pieces of 30,
      // which then lie 2 bins of 15 pixels apart, while the lines are 3.2 apart.
      const auto width = static_cast<int32_t>(kHeight + random() % (5 * kHeight));
      upright.push_back({x, kPitch * line, width, kHeight});
      on_side.push_back({kPitch * line, x, kHeight, width});
    }
  }
  for (const bool are_upright : {true, false}) {
    const std::optional<LineDirection> lines = DirectionOfLines(are_upright ? upright : on_side);
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->are_upright, are_upright);
  }
}

// "Phil Ellis", in bold: most letters are long and thin, as words of one piece are.
TEST(SteepPage, ThinLettersAreNoWords) {
  constexpr int32_t kLines = 12, kLetters = 12, kPitch = 100, kStroke = 9, kBlank = 5;
  std::vector<ShapeBox> names;
  for (int32_t line = 0; line < kLines; ++line) {
    for (int32_t letter = 0, x = 0; letter < kLetters; ++letter) {
      // About three in five are thin, so the upper quarter of thicknesses is 27. Twice 9 is less
      // than that, which keeps the thin ones from being cut as words.
      const bool is_thin = (letter + line) % 5 < 3;
      const int32_t width = is_thin ? kStroke : 3 * kStroke, height = is_thin ? 42 : 32;
      names.push_back({x, kPitch * line - height, width, height});
      x += width + kBlank;
    }
  }
  const std::optional<LineDirection> lines = DirectionOfLines(names);
  // No answer is fine, too; only lines that run down the page would be wrong.
  EXPECT_TRUE(!lines || lines->are_upright);
}

// Tills print totals in it.
TEST(SteepPage, LettersOfDoubleHeightAreNoWords) {
  std::vector<ShapeBox> shapes;
  for (int32_t row = 0; row < 20; ++row) {
    for (int32_t letter = 0; letter < 10; ++letter) {
      const int32_t x = letter < 4 ? 30 + 19 * letter : 760 + 19 * letter;
      // Those 13 wide are more than three times as long, like words. But their lengths are 42 and
      // 43, and 4 * 43 is no more than 5 * 42, so LettersApart leaves them whole.
      shapes.push_back({x, 60 + 90 * row, letter % 3 == 0 ? 13 : 15, 42 + (row + letter) % 2});
    }
  }
  const std::optional<LineDirection> lines = DirectionOfLines(shapes);
  EXPECT_TRUE(!lines || lines->are_upright);
}

// Nor are the bars of a ticket's code, which a fax has parted.
TEST(SteepPage, BarsAreNoWords) {
  std::minstd_rand random(1);
  std::vector<ShapeBox> bars;
  for (int32_t left = 90; left < 1020; left += bars.back().width + 3) {
    const int32_t width = 3 * static_cast<int32_t>(1 + random() % 3);
    bars.push_back({left, 380, width, 45});
    // Each bar gives one piece of 45 and one of 54, so these are the lower and upper quarters of
    // the lengths. 4 * 54 = 216 is within 5 * 45 = 225, and nothing is cut.
    bars.push_back({left, 427, width, 54});
  }
  const std::optional<LineDirection> lines = DirectionOfLines(bars);
  EXPECT_TRUE(!lines || lines->are_upright);
}

// A menu has more dots than letters, and beside them an l looks like a word.
TEST(SteepPage, LeadersTurnNoMenu) {
  constexpr int32_t kLines = 12, kLetters = 24, kDots = 40;
  std::vector<ShapeBox> menu;
  for (int32_t line = 0; line < kLines; ++line) {
    const int32_t y = 60 * line;
    for (int32_t letter = 0; letter < kLetters; ++letter) {
      const bool is_thin = (letter + line) % 3 == 0;
      const int32_t height = letter % 2 == 0 ? 15 : 21;
      menu.push_back({15 * letter, y - height, is_thin ? 5 : 12, height});
    }
    for (int32_t dot = 0; dot < kDots; ++dot) {
      // The 480 dots make 6 the median length. The 288 letters are more than twice as long and
      // over a quarter of all shapes, so LengthOfLetters takes their median instead, and the dots
      // drop out as too small.
      menu.push_back({15 * kLetters + 11 * dot, y - 6, 6, 6});
    }
  }
  const std::optional<LineDirection> lines = DirectionOfLines(menu);
  ASSERT_TRUE(lines);
  EXPECT_TRUE(lines->are_upright);
}

// The strips to tear off below a notice have more letters than that.
TEST(SteepPage, StripsTurnNoNotice) {
  std::vector<ShapeBox> upright, on_side;
  const auto add = [&](int32_t x, int32_t y, int32_t width, int32_t height) {
    upright.push_back({x, y, width, height});
    on_side.push_back({y, x, height, width});
  };
  for (int32_t line = 0; line < 5; ++line) {
    for (int32_t letter = 0; letter < 30; ++letter) add(600 + 26 * letter, 200 + 90 * line, 18, 27);
  }
  for (int32_t strip = 0; strip < 20; ++strip) {
    for (int32_t letter = 0; letter < 16; ++letter) {
      // These 320 letters have their neighbours above them, against 150 beside each other in the
      // notice. But they take only about an eighth of the page's height, less than the 0.3 of
      // kLittle, so AreAlong goes by the notice.
      add(200 + 100 * strip, 2600 + 22 * letter, 27, 16);
    }
  }
  for (const bool are_upright : {true, false}) {
    const std::optional<LineDirection> lines = DirectionOfLines(are_upright ? upright : on_side);
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->are_upright, are_upright);
  }
}

// A stroke joins the letters of each row. All that is left of them are the dots above some.
TEST(SteepPage, RowsThatAreStruckThroughTurnNoPage) {
  constexpr int32_t kRows = 48, kDotsInRow = 2, kPitch = 84, kWidth = 1980;
  // Dots of 5 pixels are below the least length of print, so no letters are left. Those of 8
  // count, but only have neighbours within 12 pixels, and the rows are 84 apart. The rows
  // themselves are over ten times as long as thick and count as rules.
  for (const int32_t dot : {5, 8}) {
    std::minstd_rand random(1);
    std::vector<ShapeBox> shapes;
    for (int32_t row = 0; row < kRows; ++row) {
      shapes.push_back({250, 250 + kPitch * row, kWidth, 41});
      for (int32_t i = 0; i < kDotsInRow; ++i) {
        const auto x = static_cast<int32_t>(random() % kWidth);
        shapes.push_back({250 + x, 250 + kPitch * row, dot, dot});
      }
    }
    const std::optional<LineDirection> lines = DirectionOfLines(shapes);
    EXPECT_TRUE(!lines || lines->are_upright) << dot;
  }
}

// Every seventh bar stands in rows that slope, too.
TEST(SteepPage, EvenRowsTurnNoPage) {
  constexpr int kAcross = 156, kDown = 64;
  PixPointer ink(pixCreate(8 * kAcross, 28 * kDown, 1));
  for (int i = 0; i < kAcross * kDown; ++i) {
    // Bars are 7 pixels apart across and 25 down. Of all 9984, LettersAmong draws 1500 at random
    // to measure the slope.
    pixRasterop(ink.get(), 7 * (i % kAcross), 25 * (i / kAcross), 2, 15, PIX_SET, nullptr, 0, 0);
  }
  EXPECT_EQ(TurnOf(MakePageScan(std::move(ink))), 0);
}

TEST(SteepPage, NoiseAndBlankPagesHaveNoLines) {
  constexpr int kWidth = 2400, kHeight = 3300, kLargest = 14, kSquares = 8000;
  // Shows that text does have lines, or the two checks below would prove little.
  EXPECT_TRUE(MakePageScan(PageWithSquare()).has_lines);
  std::mt19937 random(1);
  const auto below = [&random](int end) {
    return static_cast<int>(random() % static_cast<unsigned>(end));
  };
  PixPointer noise(pixCreate(kWidth, kHeight, 1));
  pixSetResolution(noise.get(), 300, 300);
  for (int i = 0; i < kSquares; ++i) {
    // From 8 to 14 pixels. Squares that overlap become one shape, so there are fewer shapes than
    // squares; StandInNoLines asks for at least 3000.
    const int size = kLargest - below(kLargest / 2);
    pixRasterop(noise.get(), below(kWidth), below(kHeight), size, size, PIX_SET, nullptr, 0, 0);
  }
  EXPECT_FALSE(MakePageScan(std::move(noise)).has_lines);
  EXPECT_FALSE(MakePageScan(PixPointer(pixCreate(kWidth, kHeight, 1))).has_lines);
}

// The dots of a printed picture stand in rows that slope.
TEST(SteepPage, PicturesMadeOfDotsTurnNoPage) {
  constexpr int kDot = 7, kApart = 12, kAcross = 100;
  const double sine = std::sin(30 * kDegree), cosine = std::cos(30 * kDegree);
  const PixPointer page = PageWithSquare();
  const PixPointer ink(pixThresholdToBinary(page.get(), 128));
  for (int row = -kAcross; row < kAcross; ++row) {
    for (int column = -kAcross; column < kAcross; ++column) {
      const auto x = static_cast<int>(kApart * (column * cosine - row * sine));
      const auto y = static_cast<int>(kApart * (column * sine + row * cosine));
      // The grid reaches beyond the page on purpose: pixRasterop() clips what lies outside. Where
      // dots of 7 pixels set the usual length, neighbours 12 pixels away are 3.4 bins off, too far
      // for AreAlong to count.
      if (y > 300) pixRasterop(ink.get(), x, y, kDot, kDot, PIX_SET, nullptr, 0, 0);
    }
  }
  EXPECT_EQ(TurnOf(MakePageScan(PixPointer(pixClone(ink.get())))), 0);
}

}  // namespace
}  // namespace dorvane
