/*
 * Draws pictures of printed sheets, boxes and screens and checks where a sheet is found and where
 * none is. SheetWithText draws a sheet, OnTable lays it on an even table through a map of its four
 * corners, and the tests then paint over table or sheet, mostly knowing them by their exact grey.
 * That's why grain that covers the whole picture is added last. FindSheet gives the corners in
 * pixels of the photograph; MakePageScan gives the straightened scan, whose to_file leads back to
 * the photograph. Corners go clockwise from the sheet's upper left.
 */
#include "pagescan/sheet.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <string>
#include <utility>

#include "pagescan/page_scan.h"
#include "pagescan/sheet_squares.h"
#include "pictures/pix_parts.h"
#include "testkit/text_page.h"

namespace dorvane {
namespace {

constexpr int32_t kWidth = 900, kHeight = 1200;  // of the sheet
// A sheet laid at {100, 100} has 100 pixels of table on each side. The askew one leaves 60 at the
// left and 90 at the right.
constexpr int32_t kTableWidth = 1100, kTableHeight = 1400;
constexpr int32_t kLines = 16;   // of its text
constexpr int32_t kSquare = 80;  // a side of what stands on it
// Below the text and off the middle, so a scan that is turned or mirrored has it elsewhere.
// HasADarkPanelWithLightLetters counts the ink of the last lines down to this row.
constexpr PicturePoint kSquareCorner = {700, 1000};
// Exact values matter: tests replace the table where a pixel equals kTableGrey and take kInkGrey
// for a letter. A new grey on the sheet that equals the table's would be replaced with it.
constexpr uint32_t kPaperGrey = 220, kTableGrey = 120, kInkGrey = 30;

// An 8-bit sheet with sixteen equal lines from its upper left corner and a dark square below them.
PixPointer SheetWithText() {
  std::string text;
  for (int line = 0; line < kLines; ++line) text += "The letters of a line tell\n";
  const testkit::PageImage image = testkit::DrawText(text).image;
  PixPointer sheet = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(sheet.get(), kPaperGrey);
  // The size of the drawn text is its own, so only what it shares with the sheet is copied.
  for (int32_t y = 0; y < std::min(image.height, kHeight); ++y) {
    for (int32_t x = 0; x < std::min(image.width, kWidth); ++x) {
      if (image.Get(x, y)) pixSetPixel(sheet.get(), x, y, kInkGrey);
    }
  }
  const auto [x, y] = kSquareCorner;
  const PixPointer square = Checked(pixCreate(kSquare, kSquare, 8));
  pixSetAllArbitrary(square.get(), kInkGrey);
  pixRasterop(sheet.get(), static_cast<int32_t>(x), static_cast<int32_t>(y), kSquare, kSquare,
              PIX_SRC, square.get(), 0, 0);
  return sheet;
}

// Asks for each pixel of the table which pixel of the sheet lies there. The other way round, a
// sheet that is enlarged would get holes. The nearest pixel is taken without blending, so the
// greys stay exact and can be told apart later.
PixPointer OnTable(Pix* sheet, const PictureCorners& corners) {
  const PictureMap to_sheet = PictureMap::OfCorners(kWidth, kHeight, corners).Back();
  PixPointer table = Checked(pixCreate(kTableWidth, kTableHeight, 8));
  for (int32_t y = 0; y < kTableHeight; ++y) {
    for (int32_t x = 0; x < kTableWidth; ++x) {
      const auto [sheet_x, sheet_y] = to_sheet({1.0 * x, 1.0 * y});
      l_uint32 grey = kTableGrey;
      // Tested before the cast, which rounds towards zero and would take -0.5 for column 0.
      if (sheet_x >= 0 && sheet_y >= 0) {
        pixGetPixel(sheet, static_cast<int32_t>(sheet_x), static_cast<int32_t>(sheet_y), &grey);
      }
      // Beyond the right or lower edge pixGetPixel has failed and set grey to 0, so those pixels
      // need the table's grey again.
      const bool is_sheet = sheet_x >= 0 && sheet_y >= 0 && sheet_x < kWidth && sheet_y < kHeight;
      pixSetPixel(table.get(), x, y, is_sheet ? grey : kTableGrey);
    }
  }
  return table;
}

// Replaces the even table by grain around a grey of 150. The noise goes into a picture of its own
// and is copied where the photograph has exactly kTableGrey, so the sheet itself stays without
// grain.
PixPointer OnStone(Pix* sheet, const PictureCorners& corners) {
  constexpr uint32_t kStoneGrey = 150;
  constexpr float kGrain = 14;
  PixPointer photograph = OnTable(sheet, corners);
  PixPointer stone = Checked(pixCreateTemplate(photograph.get()));
  pixSetAllArbitrary(stone.get(), kStoneGrey);
  std::srand(5);  // the same stone whatever other tests have run
  // Leptonica takes this noise from rand(), so the seed has to be set before it.
  stone = Checked(pixAddGaussianNoise(stone.get(), kGrain));
  const PixRows rows(photograph.get()), of_stone(stone.get());
  for (int32_t y = 0; y < kTableHeight; ++y) {
    for (int32_t x = 0; x < kTableWidth; ++x) {
      if (GET_DATA_BYTE(rows[y], x) != kTableGrey) continue;
      SET_DATA_BYTE(rows[y], x, GET_DATA_BYTE(of_stone[y], x));
    }
  }
  return photograph;
}

// Corners are compared by their index, so the right outline in a turned order fails too.
// ASSERT_TRUE leaves this function but not the test that calls it; callers have nothing after it
// that needs a sheet.
void ExpectSheetAt(const PictureCorners& corners, Pix* photograph) {
  const std::optional<PictureCorners> found = FindSheet(photograph);
  ASSERT_TRUE(found);
  for (size_t i = 0; i < corners.size(); ++i) {
    EXPECT_NEAR((*found)[i].x, corners[i].x, 11);
    EXPECT_NEAR((*found)[i].y, corners[i].y, 11);
  }
}

// Checks the outline first, by taking the corners of the scan back to the photograph, then the
// content, by counting ink where the square must be.
TEST(Sheet, IsCutOutOfAPhotographAndStraightened) {
  const PixPointer sheet = SheetWithText();
  // From below, the upper side is 800 pixels long and the lower one 900. On its corner, the sheet
  // is turned by 45 degrees at 0.7 of its size: its upper side goes 446 right and 446 down, about
  // 631 pixels for 900.
  const struct {
    const char* name;
    PictureCorners corners;
  } kCases[] = {
      {"from above", {{{100, 100}, {1000, 100}, {1000, 1300}, {100, 1300}}}},
      {"a little askew", {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}}},
      {"from below", {{{150, 100}, {950, 100}, {1000, 1300}, {100, 1300}}}},
      {"from aside", {{{100, 160}, {1000, 100}, {1000, 1300}, {100, 1240}}}},
      {"on its corner", {{{624, 180}, {1070, 626}, {476, 1220}, {30, 774}}}},
  };
  for (const auto& [name, corners] : kCases) {
    SCOPED_TRACE(name);
    const PageScan scan = MakePageScan(OnTable(sheet.get(), corners));
    ASSERT_TRUE(scan.place);
    // The scan may have another resolution than the straightened sheet. Divided by the scale, its
    // size is in the units that to_file takes.
    const double right = scan.width / scan.x_scale, bottom = scan.height / scan.y_scale;
    const PicturePoint found[] = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
    for (size_t i = 0; i < corners.size(); ++i) {
      const auto [x, y] = scan.place->to_file(found[i]);
      EXPECT_NEAR(x, corners[i].x, 11);
      EXPECT_NEAR(y, corners[i].y, 11);
    }

    // What stands on it lies where the photograph shows it.
    const auto on_scan = [&](PicturePoint point) {
      // The opposite way to the one above: from the photograph back to the straightened sheet,
      // then by the scale to pixels of the scan.
      const auto [x, y] = scan.place->to_file.Back()(point);
      return std::pair(static_cast<int32_t>(x * scan.x_scale),
                       static_cast<int32_t>(y * scan.y_scale));
    };
    const auto [x, y] = kSquareCorner;
    const PictureMap to_photograph = PictureMap::OfCorners(kWidth, kHeight, corners);
    const auto [left, top] = on_scan(to_photograph({x, y}));
    const auto [end_x, end_y] = on_scan(to_photograph({x + kSquare, y + kSquare}));
    int64_t ink = 0;
    for (int32_t row = top; row < end_y; ++row) {
      for (int32_t column = left; column < end_x; ++column) {
        // Eight pixels to a byte, the leftmost in the highest bit: column 10 is in byte 1, shifted
        // right by 5. A set bit is ink.
        const size_t byte = static_cast<size_t>(row * scan.row_bytes + column / 8);
        ink += scan.bits[byte] >> (7 - column % 8) & 1;
      }
    }
    // More than 80 percent has to be ink, which leaves room for edges that are a few pixels off.
    // Of 80 by 80 pixels, that is more than 5120.
    EXPECT_GT(10 * ink, 8 * int64_t{end_x - left} * (end_y - top));
  }
}

TEST(Sheet, IsAllThatIsLeftOfAScanInBlackAndWhite) {
  const PixPointer sheet = SheetWithText();
  const PictureCorners corners = {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}};
  // Sets what is darker than the threshold. With 121 the table's 120 becomes black like the ink,
  // and the paper's 220 white, so the sheet lies in a black surround.
  const auto ink = [](Pix* grey) { return Checked(pixThresholdToBinary(grey, kTableGrey + 1)); };
  const PixPointer scan = ink(OnTable(sheet.get(), corners).get());
  ClearAroundSheet(scan.get());
  const int32_t print = CountPixels(ink(sheet.get()).get());
  // These corners turn the sheet by about 2.5 degrees but hardly change its size, 901 by 1201
  // pixels for 900 by 1200. So the black pixels left must be as many as on the sheet itself,
  // within 2 percent.
  EXPECT_NEAR(CountPixels(scan.get()), print, print / 50);
}

TEST(Sheet, IsFoundBesideAReflectionOnTheTable) {
  constexpr int32_t kLeft = 100, kTop = 100, kReflected = 480;  // of the left side
  constexpr float kGrain = 2;                                   // a screen has none
  const PictureCorners corners = {{{kLeft, kTop}, {1000, 100}, {1000, 1300}, {100, 1300}}};
  PixPointer photograph = OnTable(SheetWithText().get(), corners);
  const PixPointer reflection = Checked(pixCreate(kLeft, kReflected, 8));
  // Touches the sheet and is only 10 darker than its paper. For 480 of its 1200 rows, the left
  // side is a step of 10 instead of 100.
  pixSetAllArbitrary(reflection.get(), kPaperGrey - 10);
  pixRasterop(photograph.get(), 0, kTop, kLeft, kReflected, PIX_SRC, reflection.get(), 0, 0);
  photograph = Checked(pixAddGaussianNoise(photograph.get(), kGrain));
  EXPECT_TRUE(MakePageScan(std::move(photograph)).place);
}

TEST(Sheet, IsFoundOnAnyTable) {
  const struct {
    const char* name;
    // Gives the table's grey at a pixel of the photograph. It must stay within 0 to 255, as one
    // byte of it is stored.
    uint32_t (*grey)(int32_t x, int32_t y);
  } kCases[] = {
      {"dark grain", [](int32_t x, int32_t y) { return 4U + 7U * ((x + y) / 16 % 3); }},
      {"streaks as strong as print",
       [](int32_t x, int32_t y) { return 60U + 7U * ((x / 40 * 5 + y / 2 * 7) % 11); }},
      {"cloth as light as the sheet",
       [](int32_t x, int32_t y) { return 200U + 5U * ((x * 7 + y * 11) % 9); }},
      {"lit from behind, beside something darker",
       [](int32_t x, int32_t y) {
         // Falls from 190 in the first row to 121 in the last, with a strip of 100 at the lower
         // right, beyond the sheet's right side.
         return x > 1050 && y > 700 ? 100U : 190U - 70U * y / kTableHeight;
       }},
      {"nearly as light and as smooth as itself",
       [](int32_t x, int32_t y) { return 200U + (x * 5 + y * 3) % 12U; }},
      {"checked cloth",
       [](int32_t x, int32_t y) {
         // Checks of 60 to 90 and of 190 to 220, so the lightest threads are just as light as the
         // paper.
         return ((x / 50 + y / 50) % 2 == 0 ? 60U : 190U) + 10U * ((x + 2 * y) % 4);
       }},
      {"smooth checks, some as light as the sheet",
       [](int32_t x, int32_t y) {
         // Squares start from 222, 198 or 174, and the fine pattern takes up to 9 off. The
         // lightest, 213 to 222, lie around the paper's 220.
         return 222U - 24U * (x / 100 % 2 + y / 100 % 2) - 3U * ((x + 2 * y) % 4);
       }},
      {"newspaper",
       [](int32_t x, int32_t y) {
         // Dark in 5 of 12 columns and 12 of 20 rows, a quarter of the table, as if it were
         // printed all over.
         return (x % 12 < 5 && y % 20 < 12 ? 60U : 190U) + 4U * ((x + 2 * y) % 4);
       }},
  };
  const PictureCorners corners = {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}};
  const PixPointer plain = OnTable(SheetWithText().get(), corners);
  for (const auto& [name, grey] : kCases) {
    SCOPED_TRACE(name);
    // A clone would share its pixels with the plain photograph, and the first table would leave no
    // kTableGrey for the next case to replace.
    const PixPointer photograph = Checked(pixCopy(nullptr, plain.get()));
    for (int32_t y = 0; y < kTableHeight; ++y) {
      uint32_t* const row = PixRow(photograph.get(), y);
      for (int32_t x = 0; x < kTableWidth; ++x) {
        if (GET_DATA_BYTE(row, x) == kTableGrey) SET_DATA_BYTE(row, x, grey(x, y));
      }
    }
    const std::optional<PictureCorners> found = FindSheet(photograph.get());
    ASSERT_TRUE(found);
    for (size_t i = 0; i < corners.size(); ++i) {
      EXPECT_NEAR((*found)[i].x, corners[i].x, 11);
      EXPECT_NEAR((*found)[i].y, corners[i].y, 11);
    }
  }
}

// What lies beyond the spine of a book was made black, and has no grain as the stone has.
TEST(Sheet, IsFoundOnStoneBesideWhatWasTakenAway) {
  constexpr int32_t kSpine = 940;
  const PictureCorners corners = {{{60, 120}, {kSpine, 120}, {kSpine, 1280}, {60, 1280}}};
  const PixPointer photograph = OnStone(SheetWithText().get(), corners);
  // PIX_CLR needs no source and makes 8-bit pixels 0. Done after the stone is laid, it leaves 160
  // even black columns that touch the sheet's right side.
  pixRasterop(photograph.get(), kSpine, 0, kTableWidth - kSpine, kTableHeight, PIX_CLR, nullptr, 0,
              0);
  ExpectSheetAt(corners, photograph.get());
}

TEST(Sheet, IsFoundOnATableOfBoards) {
  constexpr int32_t kBoard = 210, kJoint = 2;
  const PictureCorners corners = {{{100, 100}, {1000, 100}, {1000, 1300}, {100, 1300}}};
  const PixPointer boards = OnTable(SheetWithText().get(), corners);
  // Joints start at rows 52, 262 and so on to 1312. The last one runs just 12 rows below the
  // sheet's lower edge, a long straight line that competes with it.
  for (int32_t y = kBoard / 4; y < kTableHeight; y += kBoard) {
    for (int32_t x = 0; x < kTableWidth; ++x) {
      // Joints end at the sheet, which lies on top of the boards.
      const bool is_table = x < 100 || x >= 1000 || y < 100 || y >= 1300;
      for (int32_t i = 0; is_table && i < kJoint; ++i) pixSetPixel(boards.get(), x, y + i, 0);
    }
  }
  EXPECT_TRUE(MakePageScan(Checked(pixClone(boards.get()))).place);
}

// Where it is as dark as the table, its other sides tell enough.
TEST(Sheet, MayHaveAPictureAtItsUpperEdge) {
  constexpr int32_t kPictureWidth = 540;
  const PixPointer sheet = SheetWithText();
  // A triangle in the upper left corner, as grey as the table. It hides 540 of the 900 pixels of
  // the upper side and 540 of the 1200 of the left one.
  for (int32_t x = 0; x < kPictureWidth; ++x) {
    for (int32_t y = 0; y < kPictureWidth - x; ++y) pixSetPixel(sheet.get(), x, y, kTableGrey);
  }
  const PictureCorners corners = {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}};
  const PageScan scan = MakePageScan(OnTable(sheet.get(), corners));
  ASSERT_TRUE(scan.place);
  // This is the hidden corner itself, which can be told only from where the two sides show further
  // on.
  const auto [x, y] = scan.place->to_file({0, 0});
  EXPECT_NEAR(x, corners[0].x, 11);
  EXPECT_NEAR(y, corners[0].y, 11);
}

TEST(Sheet, MayGoOnBeyondThePicture) {
  constexpr int32_t kSeen = 1000;  // pixels from above
  const PictureCorners corners = {{{100, 100}, {1000, 100}, {1000, 1300}, {100, 1300}}};
  const PixPointer photograph = OnTable(SheetWithText().get(), corners);
  // Cuts the photograph off at row 1000, while the sheet would end at row 1300.
  const PageScan scan = MakePageScan(Clipped(photograph.get(), 0, 0, kTableWidth, kSeen));
  ASSERT_TRUE(scan.place);
  const auto [right, bottom] =
      scan.place->to_file({scan.width / scan.x_scale, scan.height / scan.y_scale});
  // The right side is an edge to be found, but the foot is the end of the picture, so it has less
  // play.
  EXPECT_NEAR(right, corners[1].x, 10);
  EXPECT_NEAR(bottom, kSeen, 4);
}

// The two belong together: the first ten of the sixteen lines stand within these rows, and the
// other six below them.
constexpr int32_t kPanelHeight = 580, kPanelLines = 10;

// Its upper lines are light, on a panel of this grey.
PixPointer SheetWithPanel(uint32_t panel, int32_t height = kPanelHeight) {
  PixPointer sheet = SheetWithText();
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      // Each pixel is read before it is written and not again, so the panel may even have the grey
      // of ink.
      const bool is_letter = GET_DATA_BYTE(PixRow(sheet.get(), y), x) == kInkGrey;
      pixSetPixel(sheet.get(), x, y, is_letter ? kPaperGrey : panel);
    }
  }
  return sheet;
}

TEST(Sheet, HasADarkPanelToItsEdge) {
  // This is 30, far darker than the table's 120. The sheet must begin at row 100, not at row 680,
  // where its light paper does.
  constexpr uint32_t kPanelGrey = kTableGrey / 4;
  const PictureCorners corners = {{{100, 100}, {1000, 100}, {1000, 1300}, {100, 1300}}};
  const PageScan scan = MakePageScan(OnTable(SheetWithPanel(kPanelGrey).get(), corners));
  ASSERT_TRUE(scan.place);
  EXPECT_NEAR(scan.place->to_file({0, 0}).y, corners[0].y, 11);
}

// Its ground can't be told from the table, and in the shade its letters are no brighter than that.
TEST(Sheet, HasADarkPanelWithLightLetters) {
  constexpr uint32_t kPanelGrey = 70;
  constexpr float kShade = 0.35f;
  const PictureCorners corners = {{{100, 100}, {1000, 100}, {1000, 1300}, {100, 1300}}};
  PixPointer photograph = OnTable(SheetWithPanel(kPanelGrey).get(), corners);
  // Darkens in place: paper and light letters go from 220 to about 77, the table from 120 to 42,
  // the panel from 70 to about 24.
  pixMultConstantGray(photograph.get(), kShade);
  const PageScan scan = MakePageScan(std::move(photograph));
  ASSERT_TRUE(scan.place);
  const auto rows_from = [&scan](int32_t row) {
    // Takes a row of the sheet, which starts at row 100 of the photograph, to the first byte of
    // that row in the scan. The sheet lies straight, so one column near its middle will do for
    // all.
    const auto y = static_cast<int32_t>(scan.place->to_file.Back()({500, 100.0 + row}).y);
    // If the edge was found a little too low, row 0 lies above the scan. Without the limit, a
    // negative row would turn into a huge index.
    return static_cast<size_t>(std::max(static_cast<int32_t>(y * scan.y_scale), 0)) *
           static_cast<size_t>(scan.row_bytes);
  };
  const auto ink = [&](int32_t first, int32_t end) {
    int64_t pixels = 0;
    for (size_t i = rows_from(first); i < rows_from(end); ++i) {
      pixels += __builtin_popcount(scan.bits[i]);
    }
    return static_cast<double>(pixels);
  };
  // All lines have the same words, so a line on the panel must come out with as much ink as one on
  // paper, within 20 percent. A panel left black, or letters lost in it, would change that ratio.
  // The dark lines are counted down to the square, which would add to them.
  const double light = ink(0, kPanelHeight) / kPanelLines;
  const double dark =
      ink(kPanelHeight, static_cast<int32_t>(kSquareCorner.y)) / (kLines - kPanelLines);
  EXPECT_NEAR(light / dark, 1, 0.2);

  constexpr double kClear = 7;  // pixels of the photograph above the first line
  // The index of the first byte with ink, divided by the bytes in a row, is its row. Nothing dark
  // may be left of the table or the panel's edge above the text.
  const auto first_ink = std::ranges::find_if(scan.bits, [](uint8_t byte) { return byte != 0; });
  EXPECT_GE((first_ink - scan.bits.begin()) / scan.row_bytes, kClear * scan.y_scale);
}

// Only its outline tells it there, which has the edge of the panel within.
TEST(Sheet, HasAPanelOnATableAsLightAsItself) {
  // The panel's lower edge is a step of 70 from the paper, while paper and table differ by 9 to
  // 20. So the strongest line across is not a side of the sheet.
  constexpr uint32_t kPanelGrey = 150;
  const PictureCorners corners = {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}};
  const PixPointer photograph = OnTable(SheetWithPanel(kPanelGrey).get(), corners);
  for (int32_t y = 0; y < kTableHeight; ++y) {
    uint32_t* const row = PixRow(photograph.get(), y);
    for (int32_t x = 0; x < kTableWidth; ++x) {
      if (GET_DATA_BYTE(row, x) == kTableGrey) SET_DATA_BYTE(row, x, 200 + (x * 5 + y * 3) % 12);
    }
  }
  ExpectSheetAt(corners, photograph.get());
}

// Its paper alone has edges all around, too.
TEST(Sheet, HasALowPanelOnStone) {
  constexpr uint32_t kPanelGrey = 60;
  // Taking the paper alone would put the upper corners about 90 pixels too low, far more than
  // ExpectSheetAt allows.
  constexpr int32_t kLow = 90;
  const PictureCorners corners = {{{60, 120}, {960, 80}, {1010, 1280}, {110, 1320}}};
  ExpectSheetAt(corners, OnStone(SheetWithPanel(kPanelGrey, kLow).get(), corners).get());
}

TEST(Sheet, IsNoBoxWithTextAroundIt) {
  const PixPointer sheet = SheetWithText();
  const PictureCorners corners = {{{100, 300}, {1000, 300}, {1000, 1300}, {100, 1300}}};
  // The title is joined to the table bit by bit: 120 with the paper's 220 gives 88, and with the
  // ink's 30 gives 24. So dark letters stand on a somewhat darker band, which ends 60 rows above
  // the box.
  PixPointer window = OnTable(sheet.get(), corners);
  // Its title, above the box.
  pixRasterop(window.get(), 100, 40, 800, 200, PIX_SRC & PIX_DST, sheet.get(), 0, 0);
  EXPECT_FALSE(MakePageScan(std::move(window)).place);
}

// Paper has more grain than what is printed evenly on it, and print all over looks like a pattern.
TEST(Sheet, IsNoPictureOrPanelOnAPage) {
  constexpr float kGrain = 4;
  constexpr ShapeBox kPlace = {200, 330, 500, 400};
  constexpr int32_t kMargin = 60, kPadding = 100;
  const auto is_print = [](int32_t x, int32_t y) { return x % 12 < 5 && y % 30 < 14; };
  PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
  pixSetAllArbitrary(page.get(), kPaperGrey);
  for (int32_t y = kMargin; y < kHeight - kMargin; ++y) {
    for (int32_t x = kMargin; x < kWidth - kMargin; ++x) {
      if (is_print(x, y)) pixSetPixel(page.get(), x, y, kInkGrey);
    }
  }
  // Must come before the boxes are painted, as they are to stay perfectly even on grained paper.
  page = Checked(pixAddGaussianNoise(page.get(), kGrain));
  const auto& [left, top, width, height] = kPlace;
  // Each round paints the whole box again, so nothing is left of the round before.
  for (const uint32_t grey : {60U, 180U}) {
    for (const bool has_print : {false, true}) {
      SCOPED_TRACE(std::to_string(grey) + (has_print ? " with print" : ""));
      for (int32_t y = top; y < kPlace.Bottom(); ++y) {
        for (int32_t x = left; x < kPlace.Right(); ++x) {
          // Print within the box keeps more than 100 pixels from its sides, which leaves 299 by
          // 199 pixels in the middle.
          const bool is_inside = std::min(x - left, kPlace.Right() - x) > kPadding &&
                                 std::min(y - top, kPlace.Bottom() - y) > kPadding;
          const bool is_ink = has_print && is_inside && is_print(x, y);
          pixSetPixel(page.get(), x, y, is_ink ? kInkGrey : grey);
        }
      }
      EXPECT_FALSE(FindSheet(page.get()));
    }
  }
}

// Unlike the newspaper below a sheet, the text of a page ends before a box.
TEST(Sheet, IsNoFrameAmongText) {
  constexpr float kGrain = 4;
  constexpr int32_t kPadding = 60;
  constexpr ShapeBox kPlace = {150, 230, 600, 700};
  const auto has_print = [](int32_t x, int32_t y) { return x % 12 < 5 && y % 20 < 12; };
  for (const int32_t gap : {9, 20}) {
    SCOPED_TRACE(gap);
    PixPointer page = Checked(pixCreate(kWidth, kHeight, 8));
    pixSetAllArbitrary(page.get(), kPaperGrey);
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        // Distance to the nearest side of the frame, negative outside. Values 0 to 3 are the frame
        // itself; with a gap of 9, text outside starts again at -10, and inside it starts at 61.
        const int32_t within =
            std::min({x - kPlace.left, kPlace.Right() - x, y - kPlace.top, kPlace.Bottom() - y});
        const bool is_frame = within >= 0 && within < 4;
        const bool is_text = (within < -gap || within > kPadding) && has_print(x, y);
        if (is_frame || is_text) pixSetPixel(page.get(), x, y, kInkGrey);
      }
    }
    EXPECT_FALSE(FindSheet(Checked(pixAddGaussianNoise(page.get(), kGrain)).get()));
  }
}

// Both take little of the page.
TEST(Sheet, IsNoCopiedCardBelowALine) {
  constexpr float kGrain = 4;
  const PixPointer sheet = SheetWithText();
  const PictureCorners corners = {{{400, 500}, {760, 500}, {760, 740}, {400, 740}}};
  PixPointer page = Checked(pixAddGaussianNoise(OnTable(sheet.get(), corners).get(), kGrain));
  // The card alone counts as a sheet, so what is added below must be the reason why it no longer
  // does.
  EXPECT_TRUE(FindSheet(page.get()));
  constexpr ShapeBox kLine = {400, 300, 260, 140};
  const auto& [left, top, width, height] = kLine;
  const PixPointer words = Clipped(sheet.get(), 0, 0, width, height);
  const PixPointer ground = Clipped(page.get(), left, top, width, height);
  // The darker of both at each pixel: letters are kept, while the paper around them gives way to
  // the table with its grain.
  const PixPointer line = Checked(pixMinOrMax(nullptr, words.get(), ground.get(), L_CHOOSE_MIN));
  pixRasterop(page.get(), left, top, width, height, PIX_SRC, line.get(), 0, 0);
  EXPECT_FALSE(FindSheet(page.get()));
}

// In grain, the edges around a few letters look like those of a sheet.
TEST(Sheet, IsNotAsSmallAsAFewLetters) {
  constexpr float kGrain = 4;
  const PixPointer sheet = SheetWithText();
  // The smaller one takes 3.7 percent of the photograph and must not be found, the larger one
  // takes 15 percent and must be.
  for (const int32_t width : {240, 480}) {
    const double right = 400 + width, bottom = 500 + width;
    const PictureCorners corners = {{{400, 500}, {right, 500}, {right, bottom}, {400, bottom}}};
    const PixPointer page =
        Checked(pixAddGaussianNoise(OnTable(sheet.get(), corners).get(), kGrain));
    EXPECT_EQ(FindSheet(page.get()).has_value(), width == 480) << width;
  }
}

// The ground of a screen is perfectly even. A window that lies there may leave a single word of the
// menu in view.
TEST(Sheet, IsNoWindowOnAScreen) {
  const PixPointer sheet = SheetWithText();
  const PictureCorners corners = {{{100, 300}, {1000, 300}, {1000, 1300}, {100, 1300}}};
  PixPointer screen = OnTable(sheet.get(), corners);
  // Without the word, the same picture has a sheet. It is copied because the screen is drawn on
  // afterwards.
  EXPECT_TRUE(MakePageScan(Checked(pixCopy(nullptr, screen.get()))).place);
  pixRasterop(screen.get(), 100, 40, 160, 100, PIX_SRC & PIX_DST, sheet.get(), 0, 0);
  EXPECT_FALSE(MakePageScan(std::move(screen)).place);
}

// What is black all around is no table that was taken away.
TEST(Sheet, IsNoTextOnABlackScreen) {
  constexpr int32_t kWide = 3600, kHigh = 1200;  // four times the screen
  const testkit::PageImage words =
      testkit::DrawPage(
          {.width = kWide, .height = kHigh, .margin = 240, .dpi = 72},
          {{.runs = {{"Open gardens weekend\n\nSaturday 14 June, 7.50", {.points = 112}}}}})
          .image;
  const PixPointer ink = Checked(pixCreate(kWide, kHigh, 1));
  for (int32_t y = 0; y < kHigh; ++y) {
    for (int32_t x = 0; x < kWide; ++x) pixSetPixel(ink.get(), x, y, words.Get(x, y));
  }
  // Each 4 by 4 pixels become one grey, so the letters get soft edges on a picture of 900 by 300.
  // Inverting it then makes them light on black.
  const PixPointer page = Checked(pixScaleToGray4(ink.get()));
  EXPECT_FALSE(FindSheet(Checked(pixInvert(nullptr, page.get())).get()));
}

// A strip of a few pixels has no rim to look at.
TEST(Sheet, IsNotLookedForInAStrip) {
  for (const auto& [width, height] : {std::pair(500, 1), std::pair(1, 500), std::pair(4, 4)}) {
    EXPECT_FALSE(MakePageScan(Checked(pixCreate(width, height, 8))).place)
        << width << " x " << height;
  }
}

TEST(Sheet, MayBeASinglePixel) {
  const PixPointer pixel = Checked(pixCreate(1, 1, 8));
  pixSetAllArbitrary(pixel.get(), kPaperGrey);
  // The corners span 2 by 2 pixels, more than the picture has, so the rest must be filled with the
  // grey of its one pixel.
  const MovedPicture seen = SeenFromAbove(pixel.get(), {{{0, 0}, {2, 0}, {2, 2}, {0, 2}}});
  l_uint32 grey = 0;
  // Outside a picture this gives 0, so a result without a pixel at (1, 1) fails as well.
  pixGetPixel(seen.picture.get(), 1, 1, &grey);
  EXPECT_EQ(static_cast<int32_t>(grey), kPaperGrey);
}

}  // namespace
}  // namespace dorvane
