/*
 * Draws pages of text, or bare blocks in place of letters, adds dust, grain, blur or uneven light,
 * and checks what cleaning makes of them. Some tests call one step by itself, such as RemoveDust,
 * DarkenStops or Thicken, with ink of one bit and, where the step takes it, a grey picture of the
 * same size. Others run all of MakePageScan and unpack its bits. The usual measure is the number
 * of shapes: dust and broken letters raise it, while letters that touch lower it. Specks and grain
 * come from a fixed seed.
 */
#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "pagescan/even_light.h"
#include "pagescan/faint_print.h"
#include "pagescan/page_scan.h"
#include "pagescan/print_size.h"
#include "pagescan/specks.h"
#include "testkit/pix.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::ToPix;

testkit::TextPage DrawLetter(const testkit::TextStyle& style) {
  std::string text;
  for (int line = 0; line < 12; ++line) text += "When it is very late, few people wait here.\n";
  return testkit::DrawPage({.width = 300, .height = 250, .margin = 30},
                           {{.runs = {{text, style}}}});
}

// Squares with any of these sides lie on so many eighths of its width.
PageImage Dusty(PageImage page, unsigned specks, const std::vector<int>& sides, int eighths = 8) {
  // The standard lays down the numbers of this generator, but not those of its distributions. With
  // a plain remainder, the specks are the same with every library.
  std::mt19937 random(1);
  const auto below = [&random](int end) {
    return static_cast<int>(random() % static_cast<unsigned>(end));
  };
  for (unsigned i = 0; i < specks; ++i) {
    // A side that is listed several times is drawn more often: of {1, 1, 1, 2}, three specks in
    // four have one pixel.
    const int side = sides[random() % sides.size()];
    // Taking off the side keeps the whole square on the page. With 5 eighths, a page 800 wide has
    // specks only in its left 500 columns, which crowds them and leaves the rest clean.
    const int x = below(page.width * eighths / 8 - side), y = below(page.height - side);
    page.Fill({x, y, x + side - 1, y + side - 1});
  }
  return page;
}

TEST(WornScan, DustGoes) {
  constexpr unsigned kSpecks = 2000;
  const testkit::TextPage page = DrawLetter({.points = 11});
  const size_t letters = ShapeBoxes(ToPix(page.image).get()).size();
  struct Case {
    std::vector<int> sides;  // any of these
    int eighths = 8;         // of the page's width
  };
  for (const auto& [sides, eighths] : {Case{{4}}, {{1, 2}}, {{1, 1, 1, 2}, 5}}) {
    const PixPointer ink = ToPix(Dusty(page.image, kSpecks, sides, eighths));
    std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
    // Specks that fall on letters or on each other don't count as shapes of their own. At least
    // half must, or there would be little to remove.
    ASSERT_GT(shapes.size(), letters + kSpecks / 2);
    RemoveDust(shapes, ink.get());
    EXPECT_LT(shapes.size(), letters + kSpecks / 5) << sides.size();  // some cling together
    // RemoveDust has to keep the list and the ink in step, as later steps look up shapes of the
    // one in the other.
    EXPECT_EQ(ShapeBoxes(ink.get()).size(), shapes.size());
  }
}

// They are no larger than the dust.
TEST(WornScan, StopsAndDotsStayInDust) {
  constexpr unsigned kSpecks = 500;
  const testkit::TextPage page = DrawLetter({.points = 8});
  const PixPointer ink = ToPix(Dusty(page.image, kSpecks, {4}));
  std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  const size_t count = shapes.size();
  RemoveDust(shapes, ink.get());
  // Shows that dust was removed at all; otherwise the dots below would be there just because
  // nothing was done.
  ASSERT_LT(shapes.size(), count - kSpecks / 2);
  int marks = 0, left = 0;
  for (const testkit::TrueChar& letter : page.chars) {
    if (letter.code != '.' && letter.code != 'i') continue;
    const auto& [x, top, right, bottom] = letter.box;
    l_uint32 is_there = 0;
    // Looks in the middle column, one row below the top of the character's box. For an i that is
    // its dot and not its stem.
    pixGetPixel(ink.get(), (x + right) / 2, top + 1, &is_there);
    ++marks;
    left += static_cast<int>(is_there);
  }
  // A few may be lost, but fewer than one in ten: of 48 marks 44 must be left, as 10 * 43 is less
  // than 9 * 48.
  EXPECT_GT(10 * left, 9 * marks);
}

// The upper one stands where no full stop does.
TEST(WornScan, ColonsKeepBothDots) {
  constexpr int kText = 30;
  PageImage page(400, 400);
  for (int y = 20; y < 350; y += 60) {
    for (int x = 20; x < 380; x += 30) page.Fill({x, y, x + 15, y + kText - 1});
    // Both dots have 3 by 3 pixels and stand in the gap between the blocks that end at column 95
    // and begin at 110. The lower one ends on the blocks' last row, y + 29, and the upper one ends
    // 15 rows higher.
    for (const int row : {y + 12, y + kText - 3}) page.Fill({98, row, 100, row + 2});
  }
  const PixPointer ink = ToPix(page);
  const PixPointer even = Checked(pixCreate(page.width, page.height, 8));
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  RemoveSpecks(shapes, kText, ink.get(), even.get());
  EXPECT_EQ(ShapeBoxes(ink.get()).size(), shapes.size());
}

// One at a letter's foot is a full stop, unless there is ink above it. Noise is as often halfway
// up.
TEST(WornScan, PaleStopsGetAsDarkAsLetters) {
  constexpr int kText = 12, kTop = 20, kFoot = kTop + kText - 1, kPale = 160;
  for (const int halfway : {1, 4}) {
    PageImage page(200, 60);
    for (int x = 20; x < 200; x += 30) page.Fill({x, kTop, x + 5, kFoot});
    // This ink lies above the first gap only, so the pale pixel at column 29 has ink over it and
    // must stay pale.
    page.Fill({28, kTop, 32, kTop + 1});
    const PixPointer ink = ToPix(page);
    const PixPointer even = Checked(pixConvert1To8(nullptr, ink.get(), 200, 40));
    for (int x = 29; x < 200; x += 30) pixSetPixel(even.get(), x, kFoot, kPale);
    // All six gaps have a pale pixel at the foot. With one more halfway up, those at the foot
    // stand out as stops; with four, pale pixels are nearly as common there, so they count as
    // noise and none is darkened.
    for (int i = 1; i <= halfway; ++i) pixSetPixel(even.get(), 29 + 30 * i, kTop + 4, kPale);
    DarkenStops(ShapeBoxes(ink.get()), kText, ink.get(), even.get());
    std::vector<l_uint32> greys;
    for (const auto& [x, y] : {std::pair(29, kFoot), {59, kFoot}, {59, kTop + 4}}) {
      pixGetPixel(even.get(), x, y, &greys.emplace_back());
    }
    // Only the stop at column 59 depends on the noise. The pixel below ink and the one halfway up
    // keep their grey in both cases.
    const l_uint32 stop = halfway == 1 ? kPaper / 4 : kPale;
    EXPECT_EQ(greys, std::vector<l_uint32>({kPale, stop, kPale}));
  }
}

// Enlarged, only their heads would be left. Blurred full stops are lower.
TEST(WornScan, CommasOfFewPixelsKeepTheirPaleTails) {
  constexpr int kText = 8, kTop = 20, kFoot = kTop + kText - 1, kPale = 150;
  for (const bool is_comma : {true, false}) {
    PageImage page(60, 60);
    page.Fill({20, kTop, 25, kFoot});
    const PixPointer ink = ToPix(page);
    const PixPointer even = Checked(pixConvert1To8(nullptr, ink.get(), kPaper, 40));
    // The mark is in the grey picture alone, as the ink was made before it. Its dark pixel lies on
    // the foot, row 27, with pale ones in rows 26 and 28. A comma has a further pale one in row
    // 29, and just that makes row 28 dark.
    for (const int y : {kFoot - 1, kFoot + 1}) pixSetPixel(even.get(), 27, y, kPale);
    pixSetPixel(even.get(), 27, kFoot, 50);
    if (is_comma) pixSetPixel(even.get(), 27, kFoot + 2, kPale);
    DarkenStops(ShapeBoxes(ink.get()), kText, ink.get(), even.get());
    l_uint32 below = 0;
    pixGetPixel(even.get(), 27, kFoot + 1, &below);
    EXPECT_EQ(below, is_comma ? kPaper / 4 : kPale);
  }
}

// The paper hardly shows it, but two figures stand behind it, and nothing else is there. Noise is
// thinner, and in words such a place is a blank.
TEST(WornScan, AmountsKeepPointsThatAreHardlyThere) {
  constexpr int kText = 20, kTop = 20, kFoot = kTop + kText - 1, kPale = 182, kEdge = 191;
  struct Case {
    int figures;  // behind the point
    int reach;    // pixels around its darkest one that are nearly as dark
    bool has_noise;
    bool is_dark;
  };
  for (const auto& [figures, reach, has_noise, is_dark] :
       {Case{2, 1, false, true}, Case{3, 1, false, false}, Case{2, 0, false, false},
        Case{2, 1, true, false}}) {
    PageImage page(140, 60);
    page.Fill({10, kTop, 21, kFoot});
    for (int i = 0; i < figures; ++i) page.Fill({34 + 15 * i, kTop, 45 + 15 * i, kFoot});
    const PixPointer ink = ToPix(page);
    const PixPointer even = Checked(pixConvert1To8(nullptr, ink.get(), kPaper, 40));
    const int x = 27, y = kFoot - 1;
    // A reach of 1 makes a square of 3 by 3 pixels in the gap between columns 21 and 34, with its
    // last row on the foot. A reach of 0 leaves a single pixel, too thin for a point.
    for (int i = -reach; i <= reach; ++i) {
      for (int j = -reach; j <= reach; ++j) pixSetPixel(even.get(), x + i, y + j, kEdge);
    }
    // Has to follow the loops, which also give the middle pixel the grey of the edge.
    pixSetPixel(even.get(), x, y, kPale);
    if (has_noise) pixSetPixel(even.get(), x, kTop + 5, kEdge);
    DarkenStops(ShapeBoxes(ink.get()), kText, ink.get(), even.get());
    l_uint32 grey = 0;
    pixGetPixel(even.get(), x, y, &grey);
    EXPECT_EQ(grey, is_dark ? kPaper / 4 : kPale) << figures << ' ' << reach << ' ' << has_noise;
  }
}

TEST(WornScan, DotsOfOnePixelStayAboveTheirStems) {
  constexpr int kText = 12;
  PageImage page(400, 400);
  // Each row has 36 stems but a single dot, one pixel in size and two blank rows above the stem at
  // column 100. Neither its size nor the number of its like speaks for it, only its place.
  for (int y = 20; y < 380; y += 24) {
    for (int x = 20; x < 380; x += 10) page.Fill({x, y + 3, x + 1, y + kText - 1});
    page.Fill({100, y, 100, y});
  }
  const PixPointer ink = ToPix(page);
  const PixPointer even = Checked(pixCreate(page.width, page.height, 8));
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  RemoveSpecks(shapes, kText, ink.get(), even.get());
  EXPECT_EQ(ShapeBoxes(ink.get()).size(), shapes.size());
}

// At 200 dpi letters are hardly larger than the dust of other pages, and hairlines fall out of
// small ones.
TEST(WornScan, CleanPagesStay) {
  std::string text;
  for (int line = 0; line < 60; ++line) text += "in an object-relational system it is as easy, ";
  const testkit::TextStyle plain,
      hairlines = {.font = testkit::InstalledFont("CMU Serif"), .points = 7};
  for (const testkit::TextStyle& style : {plain, hairlines}) {
    for (const int dpi : {100, 150, 200, 300}) {
      SCOPED_TRACE(style.points);
      const testkit::TextPage page =
          testkit::DrawPage({.width = 595, .height = 500, .margin = 5, .dpi = dpi},
                            {{.runs = {{text + text, style}}}});
      const PixPointer ink = ToPix(page.image);
      std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
      const size_t count = shapes.size();
      RemoveDust(shapes, ink.get());
      // Unlike on dusty pages, there is no allowance here: not one shape may go.
      EXPECT_EQ(shapes.size(), count) << dpi;
    }
  }
}

// The dots of a table of contents are as many, and those between all rows of a price list lie all
// over the page. They stand in lines.
TEST(WornScan, RowsOfDotsStay) {
  const PageImage letter = DrawLetter({.points = 11}).image;
  const Rect kDotted[] = {{500, 300, 1000, 900}, {0, 5, letter.width - 5, letter.height - 5}};
  for (const Rect& dotted : kDotted) {
    PageImage page = letter;
    // The dots are 4 pixels wide, like the dust of the first case in DustGoes, and the first area
    // alone holds 50 * 30 = 1500 of them. Size and number can't tell them from dust, so their
    // order must.
    for (int y = dotted.top; y < dotted.bottom; y += 20) {
      for (int x = dotted.left; x < dotted.right; x += 10) page.Fill({x, y, x + 3, y + 3});
    }
    const PixPointer ink = ToPix(page);
    std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
    const size_t count = shapes.size();
    RemoveDust(shapes, ink.get());
    EXPECT_EQ(shapes.size(), count) << dotted.left;
  }
}

TEST(WornScan, OnlyFaintPrintIsThickened) {
  const auto pieces_after = [](const testkit::TextStyle& style,
                               const testkit::Wear& wear = testkit::kThinned) {
    const PixPointer ink = ToPix(testkit::Worn(DrawLetter(style), wear, 1).image);
    const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
    const PrintSizes print = MeasurePrint(shapes, ink.get());
    if (IsFaint(shapes, print.text, ink.get())) Thicken(ink.get());
    // Exactly 1 where the ink was left alone, and less where thicker strokes joined pieces: 600
    // shapes that become 400 give 0.67.
    return 1.0 * static_cast<double>(ShapeBoxes(ink.get()).size()) /
           static_cast<double>(shapes.size());
  };
  EXPECT_LT(pieces_after({.points = 10, .weight = -0.23}), 0.7);
  EXPECT_EQ(pieces_after({.points = 10}), 1);
  EXPECT_EQ(pieces_after({.points = 7}, {}), 1);
}

TEST(WornScan, DotsOfLeadersMakeNoPrintFaint) {
  PageImage page = DrawLetter({.points = 10, .weight = -0.1}).image;
  // Ten rows of 119 dots make 1190 small shapes, which could outnumber the letters and pass for
  // pieces of them. The print itself is only a little thin.
  for (int y = 780; y < 980; y += 20) {
    for (int x = 150; x < 1100; x += 8) page.Fill({x, y, x + 1, y + 2});
  }
  const PixPointer ink = ToPix(page);
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  EXPECT_FALSE(IsFaint(shapes, MeasurePrint(shapes, ink.get()).text, ink.get()));
}

// Thin or not, and below large print, too. Black and white may come as two greys.
TEST(WornScan, SmallPrintIsRestored) {
  constexpr int kDpi = 300;
  const auto scan = [](const PageImage& page) {
    const PixPointer ink = ToPix(page);
    pixSetResolution(ink.get(), kDpi, kDpi);
    const size_t pieces = ShapeBoxes(ink.get()).size();
    // MakePageScan takes over the picture it's given, so it gets a copy; the ink is needed again
    // for the grey one, which must yield the very same bits.
    const PageScan made = MakePageScan(Checked(pixCopy(nullptr, ink.get())));
    EXPECT_EQ(MakePageScan(Checked(pixConvert1To8(nullptr, ink.get(), 255, 0))).bits, made.bits);
    PageImage read(made.width, made.height);
    for (int y = 0; y < made.height; ++y) {
      // Rows are copied one by one, since those of the scan may be padded. The width is rounded up
      // to whole bytes: 13 pixels take 2.
      std::copy_n(&made.bits[static_cast<size_t>(y * made.row_bytes)], (made.width + 7) / 8,
                  read.Row(y));
    }
    return std::pair(made.x_scale, 1.0 * static_cast<double>(ShapeBoxes(ToPix(read).get()).size()) /
                                       static_cast<double>(pieces));
  };
  const testkit::TextPage thin = DrawLetter({.points = 6, .weight = -0.15});
  const auto [scale, pieces] = scan(testkit::Worn(thin, testkit::kThinned, 1).image);
  EXPECT_EQ(scale, 2);
  EXPECT_LT(pieces, 1);
  EXPECT_EQ(scan(DrawLetter({.points = 5}).image).first, 2);
  EXPECT_EQ(scan(DrawLetter({.points = 10}).image), std::pair(1.0, 1.0));
  PageImage menu = DrawLetter({.points = 10}).image;
  const PageImage note = DrawLetter({.points = 4}).image;
  // The top quarter of the small print replaces the lowest quarter of the menu. Both pages are
  // drawn in the same size, so their rows are equally long and the quarter fits. This much small
  // print must be enough to enlarge the whole page.
  std::copy(note.Row(0), note.Row(note.height / 4), menu.Row(3 * menu.height / 4));
  EXPECT_EQ(scan(menu).first, 2);
}

// Those of a picture as it's read, for each one of the page that it shows.
double ShapesLeft(PixPointer picture, const PageImage& page) {
  pixSetResolution(picture.get(), 300, 300);
  const PageScan scan = MakePageScan(std::move(picture));
  PageImage read(scan.width, scan.height);
  for (int y = 0; y < scan.height; ++y) {
    std::copy_n(&scan.bits[static_cast<size_t>(y * scan.row_bytes)], (scan.width + 7) / 8,
                read.Row(y));
  }
  // Shapes are counted, not pixels, so the result holds for an enlarged scan, too. Near 1, letters
  // are about as whole and as separate as on the page; breaks and joins can cancel each other out,
  // though.
  return static_cast<double>(ShapeBoxes(ToPix(read).get()).size()) /
         static_cast<double>(ShapeBoxes(ToPix(page).get()).size());
}

TEST(WornScan, DimLettersStayWholeInStrongGrain) {
  // Halfway between the two greys, at 125, each is 35 away, or 2.3 times the grain's deviation. A
  // plain threshold there would thus get about one pixel in a hundred wrong.
  constexpr int kPaperGrey = 160, kInkGrey = 90, kGrain = 15;
  const PageImage page = DrawLetter({.points = 14}).image;
  PixPointer dim = Checked(pixCreate(page.width, page.height, 8));
  std::mt19937 random(1);
  std::normal_distribution<> grain(0, kGrain);
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      const double grey = (page.Get(x, y) ? kInkGrey : kPaperGrey) + grain(random);
      // Clamped before the cast, as a negative number has no defined value as an unsigned one.
      pixSetPixel(dim.get(), x, y, static_cast<l_uint32>(std::clamp(grey, 0.0, 255.0)));
    }
  }
  EXPECT_NEAR(ShapesLeft(std::move(dim), page), 1, 0.1);
}

TEST(WornScan, BlurredLettersStayApart) {
  const struct {
    double points;
    int blur;      // pixels, twice
    double least;  // shapes for one of the page's
  } kCases[] = {{10, 2, 0.95}, {5.5, 1, 0.7}};
  for (const auto& [points, blur, least] : kCases) {
    const PageImage page = DrawLetter({.points = points}).image;
    const PixPointer grey = Checked(pixConvert1To8(nullptr, ToPix(page).get(), 255, 0));
    // A blur of 2 averages squares of 5 by 5 pixels, and doing so twice spreads ink up to 4 pixels
    // to each side. For the small type it's 1, which spreads it by 2.
    const PixPointer soft = Checked(pixBlockconvGray(grey.get(), nullptr, blur, blur));
    PixPointer blurred = Checked(pixBlockconvGray(soft.get(), nullptr, blur, blur));
    EXPECT_GT(ShapesLeft(std::move(blurred), page), least) << points;
  }
}

// Steps in it would become lines between blurred letters, as these are sharpened.
TEST(WornScan, LightThatFallsOffIsEvenedWithoutSteps) {
  constexpr int kWidth = 300, kHeight = 300, kDarkest = 120;
  const PixPointer paper = Checked(pixCreate(kWidth, kHeight, 8));
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      // Grey rises from 120 in one corner to 239 in the opposite one, and by no more than 1 from a
      // pixel to the next, so larger steps come from the evening itself.
      pixSetPixel(paper.get(), x, y, static_cast<l_uint32>(kDarkest + (x + y) / 5));
    }
  }
  const PixPointer even = EvenlyLit(paper.get(), LightOf(paper.get()), LightChange::kGradually);
  const PixRows rows(even.get());
  int largest_step = 0;
  // Begins at 1, as each pixel is compared with those to its left and above it.
  for (int y = 1; y < kHeight; ++y) {
    for (int x = 1; x < kWidth; ++x) {
      const int grey = GET_DATA_BYTE(rows[y], x);
      largest_step = std::max({largest_step, std::abs(grey - GET_DATA_BYTE(rows[y], x - 1)),
                               std::abs(grey - GET_DATA_BYTE(rows[y - 1], x))});
    }
  }
  EXPECT_LE(largest_step, 3);
}

TEST(WornScan, DotsOfAPictureAreNoPiecesOfLetters) {
  PageImage page = DrawLetter({.points = 11}).image;
  // These are 40 rows of 175 upright marks, each 1 by 3 pixels, with 3 blank columns and 2 blank
  // rows between them. The 7000 shapes far outnumber the letters, yet must not make their print
  // count as faint.
  for (int y = 750; y < 950; y += 5) {
    for (int x = 200; x < 900; x += 4) page.Fill({x, y, x, y + 2});
  }
  const PixPointer ink = ToPix(page);
  const std::vector<ShapeBox> shapes = ShapeBoxes(ink.get());
  EXPECT_FALSE(IsFaint(shapes, MeasurePrint(shapes, ink.get()).text, ink.get()));
}

}  // namespace
}  // namespace dorvane
