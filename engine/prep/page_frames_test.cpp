/*
 * Pages are drawn here from filled rectangles or typeset text, made the current page by a
 * testkit::ZonedPage, and searched for frames. FindPageFrames takes its pieces from that page, so
 * the ZonedPage has to live as long as the calls that follow. The frames then go to WithoutFrames,
 * which returns a new image, or to ErasePageFrames, which changes the page and its zones in place.
 * A drawing is moved into the ZonedPage, so whatever is compared later is cloned before.
 * Rectangles include their last column and row: 100 to 139 is 40 pixels.
 */
#include "engine/prep/page_frames.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/lines/zone_lines.h"
#include "engine/prep/page_strips.h"
#include "engine/zones/page_record.h"
#include "engine/zones/rule_lines.h"
#include "engine/zones/zone_table.h"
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
      // The text is rich in straight strokes and closed shapes, such as E, H, D, O and 8, which
      // come closest to a frame. From 12 to 72 points they grow sixfold, so that size alone cannot
      // tell them apart.
      const testkit::ZonedPage page(testkit::DrawText("WHERE TO DO IT 80% OFF", style).image);
      EXPECT_TRUE(FindPageFrames().empty());
    }
  }
}

TEST(PageFrames, StayInPictures) {
  Bitmap drawn(600, 300);
  RowsFillBox(drawn, {100, 100, 400, 200});
  RowsClearBox(drawn, {104, 104, 396, 196});
  const testkit::ZonedPage page(std::move(drawn));
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 1);
  // The frames are found before this zone exists, and the same list is erased twice. Only the zone
  // can therefore make the difference between the two results.
  const int picture = ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kPicture}},
                                 RectList{{50, 50, 500, 250}});
  // Asks for the current page at each call, and so sees what the last erasing did.
  const auto is_left = [] {
    return RectCountInk({100, 100, 400, 200}, PageView(CurrentPage())) > 0;
  };
  ErasePageFrames(frames);
  EXPECT_TRUE(is_left());
  ZoneRemove(picture);
  ErasePageFrames(frames);
  EXPECT_FALSE(is_left());
}

// The cells of a scanned table are narrow: figures touch the rules, which slope a little.
TEST(PageFrames, LeaveLettersThatTouchThem) {
  // The slope is one pixel in kStep columns: the level rules drop by one at x = 210 and again at x
  // = 320.
  constexpr int32_t kRowHeight = 45, kColumnWidth = 160, kStroke = 4, kStep = 110;
  // They touch the rules without covering them. The first ends at column 259 and the upright
  // begins at 260; the second ends at row 144 and a rule begins at 145; the third begins at 264,
  // behind the upright's last column, 263.
  constexpr Rect kLetters[] = {{240, 112, 259, 134}, {150, 120, 160, 144}, {264, 205, 280, 227}};
  Bitmap drawn(600, 400);
  for (int32_t x = 100; x < 420; ++x) {
    const int32_t slope = (x - 100) / kStep;
    for (int32_t row = 0; row <= 4; ++row) {
      const int32_t y = 100 + row * kRowHeight + slope;
      RowsFillBox(drawn, {x, y, x, y + kStroke - 1});
    }
  }
  for (int32_t column = 0; column <= 2; ++column) {
    const int32_t x = 100 + column * kColumnWidth;
    RowsFillBox(drawn, {x, 100, x + kStroke - 1, 100 + 4 * kRowHeight});
  }
  const Bitmap rules = BitmapClone(drawn);
  for (const Rect& letter : kLetters) RowsFillBox(drawn, letter);
  const Bitmap page = BitmapClone(drawn);
  const testkit::ZonedPage zoned(std::move(drawn));
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 1);
  const Bitmap rest = WithoutFrames(frames, page);
  for (const Rect& letter : kLetters) {
    // Ink shared with the rules would not count as the letter's own. Here none is shared: the
    // first letter has 20 * 23 = 460 pixels, and more than 368 of them must stay.
    const int64_t own = RectArea(letter) - RectCountInk(letter, rules);
    EXPECT_GT(RectCountInk(letter, rest), own * 8 / 10) << letter.left;
  }
  // No letter stands in these columns, but the step of the rules at x = 210 does. The rules must
  // be gone on both of its levels.
  EXPECT_EQ(RectCountInk({180, 90, 225, 300}, rest), 0);
}

// The serifs of a worn m run together, and leave more than straight strokes.
TEST(PageFrames, LettersWithFourSidesAreNone) {
  // Two bars and three uprights alone would be a frame with two cells. The last two rectangles, 6
  // pixels square, fill the upper left corner of each hollow, and are the ink that no rule
  // accounts for.
  constexpr Rect kStrokes[] = {{100, 100, 144, 102}, {100, 128, 144, 130}, {102, 100, 107, 130},
                               {119, 100, 124, 130}, {136, 100, 141, 130}, {108, 103, 113, 108},
                               {125, 103, 130, 108}};
  Bitmap drawn(300, 300);
  for (const Rect& stroke : kStrokes) RowsFillBox(drawn, stroke);
  const testkit::ZonedPage page(std::move(drawn));
  EXPECT_TRUE(FindPageFrames().empty());
}

// An empty box that is wider than high may be a letter, unless there are more.
TEST(PageFrames, EmptyBoxesStandInLine) {
  for (const auto& [across, down] : {std::pair(80, 0), {0, 75}}) {
    Bitmap drawn(400, 400);
    for (int32_t i = 0; i < 3; ++i) {
      // Each box is 50 by 37 pixels. They start at 100, 180 and 260 across, or at 100, 175 and 250
      // down, so they never touch and each has to be found as a frame of its own. A single empty
      // box of this size is none, as AroundAFigureAreNoLetter shows.
      const Rect box = {100 + i * across, 100 + i * down, 149 + i * across, 136 + i * down};
      RowsFillBox(drawn, box);
      RowsClearBox(drawn, {box.left + 3, box.top + 3, box.right - 3, box.bottom - 3});
    }
    const testkit::ZonedPage page(std::move(drawn));
    EXPECT_EQ(FindPageFrames().size(), 3) << across;
  }
}

// Touching boxes in a row, with words that leave much white on their right.
Bitmap BoxesInARow() {
  Bitmap drawn(900, 300);
  // Neighbours share a column, 200 or 320, so their sides merge into uprights of five pixels. The
  // middle box is four pixels shorter at the top and at the bottom, so the outline is no plain
  // rectangle.
  for (const Rect& box : {Rect{100, 100, 200, 140}, {200, 104, 320, 136}, {320, 100, 420, 140}}) {
    RowsFillBox(drawn, box);
    RowsClearBox(drawn, {box.left + 3, box.top + 3, box.right - 3, box.bottom - 3});
    // Nine white pixels remain between the left side and the word, and 57 between the word and the
    // right side.
    RowsFillBox(drawn, {box.left + 12, 112, box.right - 60, 128});
  }
  return drawn;
}

TEST(PageFrames, OfCellsPartThem) {
  const testkit::ZonedPage page(BoxesInARow());
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 1);
  // One frame spans all three boxes. That it has uprights means that it parts the text of its
  // cells.
  EXPECT_EQ(frames[0].ink.box, (Rect{100, 100, 420, 140}));
  EXPECT_FALSE(frames[0].uprights.IsEmpty());
}

// Tables often have a rule behind each column, but none before the first.
TEST(PageFrames, OfCellsMayBeOpenOnOneSide) {
  constexpr Rect kGrid = {100, 100, 600, 252};
  Bitmap drawn(700, 400);
  for (const int32_t y : {100, 150, 200, 250}) {
    RowsFillBox(drawn, {kGrid.left, y, kGrid.right, y + 2});
  }
  // The last upright covers 598 to 600 and closes the grid on the right. None stands at 100, yet
  // the frame's box must begin there, where the level rules do.
  for (const int32_t x : {300, 450, 598}) RowsFillBox(drawn, {x, kGrid.top, x + 2, kGrid.bottom});
  const testkit::ZonedPage page(std::move(drawn));
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 1);
  EXPECT_EQ(frames[0].ink.box, kGrid);
}

// Forms have rows of boxes that are open at the top. Letters stand closer, and rulers have other
// distances.
TEST(PageFrames, OfBoxesMayBeOpenAtTheTop) {
  constexpr int32_t kLeft = 100, kTop = 100, kBottom = 170, kStroke = 3;
  // All are 71 pixels high and stand on one rule. The boxes are 60 apart, the strokes only 15, and
  // the uneven ones 30, 90, 40 and 80, although these span the same 240 as the boxes.
  const struct {
    const char* name;
    std::vector<int32_t> sides;
    bool is_frame;
  } kCases[] = {{"boxes", {0, 60, 120, 180, 240}, true},
                {"strokes", {0, 15, 30, 45, 60, 75, 90, 105, 120}, false},
                {"uneven", {0, 30, 120, 160, 240}, false}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    Bitmap drawn(500, 300);
    for (const int32_t x : c.sides) {
      RowsFillBox(drawn, {kLeft + x, kTop, kLeft + x + kStroke - 1, kBottom});
    }
    RowsFillBox(drawn, {kLeft, kBottom - kStroke + 1, kLeft + c.sides.back(), kBottom});
    const testkit::ZonedPage page(std::move(drawn));
    EXPECT_EQ(FindPageFrames().size(), c.is_frame ? 1 : 0);
  }
}

// Two boxes with words, and an arrow from one to the other, which a letter touches.
TEST(PageFrames, OfAChartAreItsBoxesAndLines) {
  constexpr Rect kBoxes[] = {{100, 100, 300, 160}, {400, 240, 600, 300}};
  constexpr Rect kText[] = {{130, 120, 240, 140}, {430, 260, 540, 280}, {340, 134, 346, 150}};
  Bitmap text(900, 500);
  // The words are drawn first and cloned, so that the same image serves as the expected rest.
  for (const Rect& word : kText) RowsFillBox(text, word);
  Bitmap drawn = BitmapClone(text);
  for (const auto& [left, top, right, bottom] : kBoxes) {
    for (const Rect& side : {Rect{left, top, right, top + 2},
                             {left, bottom - 2, right, bottom},
                             {left, top, left + 2, bottom},
                             {right - 2, top, right, bottom}}) {
      RowsFillBox(drawn, side);
    }
  }
  RowsFillBox(drawn, {300, 130, 501, 132});
  RowsFillBox(drawn, {340, 133, 346, 133});  // where the letter touches, the line takes a row of it
  RowsFillBox(drawn, {499, 130, 501, 240});
  // The arrow's head: a single pixel at row 239, just above the second box, widening to 31 pixels
  // at row 208.
  for (int32_t i = 0; i < 32; ++i) RowsFillBox(drawn, {500 - i / 2, 239 - i, 500 + i / 2, 239 - i});
  const Bitmap page = BitmapClone(drawn);
  const testkit::ZonedPage zoned(std::move(drawn));
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 3);
  // The boxes come first in the list, and the lines with the arrow's head are the third frame. All
  // of it is one connected piece of ink, from which the frames have to be told apart.
  for (size_t i = 0; i < 2; ++i) EXPECT_FALSE(frames[i].uprights.IsEmpty());
  // The comparison is exact: no pixel of boxes, line or head may stay, and none of the words may
  // go, not even from the letter below the line.
  EXPECT_TRUE(BitmapEqual(WithoutFrames(frames, page), text));
}

TEST(PageFrames, AroundAFigureAreNoLetter) {
  for (const Rect& box : {Rect{100, 100, 149, 136}, {100, 100, 179, 200}}) {
    SCOPED_TRACE(box.Height());
    Bitmap drawn(300, 300);
    RowsFillBox(drawn, box);
    RowsClearBox(drawn, {box.left + 3, box.top + 3, box.right - 3, box.bottom - 3});
    {
      // The inner block ends this page before the next one is made, so that only one is set up at
      // a time.
      const testkit::ZonedPage empty(BitmapClone(drawn));
      EXPECT_TRUE(FindPageFrames().empty());
    }
    // A solid block that touches no side. It is the only change to the drawing, and turns the box
    // from a possible letter into a frame.
    RowsFillBox(drawn, {box.left + 10, box.top + 8, box.right - 11, box.bottom - 8});
    const testkit::ZonedPage page(std::move(drawn));
    EXPECT_EQ(FindPageFrames().size(), 1);
  }
}

// Two links below one another, whose frames and letters touch.
TEST(PageFrames, AroundWordsPartNothingAndLeaveThem) {
  // The first word runs into the upper left corner of its frame and the second into the lower
  // side. The two bars, 117 by 3 pixels, are as long and thin as rules but belong to the words.
  constexpr Rect kWords[] = {{102, 102, 106, 130}, {116, 110, 126, 136}, {134, 110, 250, 112},
                             {134, 128, 250, 130}, {116, 146, 126, 170}, {140, 146, 150, 170}};
  Bitmap drawn(400, 300);
  for (const Rect& box : {Rect{100, 100, 260, 138}, {100, 138, 160, 174}}) {
    RowsFillBox(drawn, box);
    RowsClearBox(drawn, {box.left + 3, box.top + 3, box.right - 3, box.bottom - 3});
  }
  for (const Rect& word : kWords) RowsFillBox(drawn, word);
  const Bitmap page = BitmapClone(drawn);
  const testkit::ZonedPage zoned(std::move(drawn));
  const PageFrames frames = FindPageFrames();
  ASSERT_EQ(frames.size(), 2);
  for (const PageFrame& frame : frames) EXPECT_TRUE(frame.uprights.IsEmpty());
  const Bitmap rest = WithoutFrames(frames, page);
  int64_t words = 0;
  for (const Rect& word : kWords) {
    // Leaves out the columns in or right beside the left side. The first word shrinks to columns
    // 104 to 106, 3 * 29 = 87 pixels, so at least 61 of its pixels must stay.
    const Rect within = {std::max(word.left, 104), word.top, word.right, word.bottom};
    EXPECT_GT(10 * RectCountInk(word, rest), 7 * RectArea(within)) << word.left;
    words += RectCountInk(word, rest);
  }
  // The words do not overlap, so their sum counts each pixel once. If it equals all ink that is
  // left, nothing of the frames remains outside them.
  EXPECT_EQ(BitmapCountPixels(rest), words);
}

TEST(PageFrames, SidesOfTickBoxesAreRules) {
  Bitmap drawn(300, 300);
  RowsFillBox(drawn, {100, 100, 139, 139});
  RowsClearBox(drawn, {103, 103, 136, 136});
  const testkit::ZonedPage page(std::move(drawn));
  ErasePageFrames(FindPageFrames());
  const auto sides = [](EngineVector<RuleLine>& rules) {
    std::vector<std::array<int32_t, 5>> found;
    for (const RuleLine& r : rules) found.push_back({r.x0, r.y0, r.x1, r.y1, r.thickness});
    return found;
  };
  // The numbers are copied out here, before RuleLinesFree gives up the lists.
  const auto across = sides(RuleLinesHorizontal()), down = sides(RuleLinesVertical());
  RuleLinesFree();
  using Sides = std::vector<std::array<int32_t, 5>>;
  // A rule lies on the middle of its side and runs the box's full length: rows 100 to 102 give y =
  // 101, rows 137 to 139 give 138, each 3 thick.
  EXPECT_EQ(across, (Sides{{100, 101, 139, 101, 3}, {100, 138, 139, 138, 3}}));
  EXPECT_EQ(down, (Sides{{101, 100, 101, 139, 3}, {138, 100, 138, 139, 3}}));
}

// As small ones become once they're enlarged.
TEST(PageFrames, TickBoxesMayHaveHeavySidesAndRoundCorners) {
  constexpr Rect kBox = {100, 100, 127, 127};
  constexpr int32_t kStroke = 5;
  Bitmap drawn(300, 300);
  RowsFillBox(drawn, kBox);
  RowsClearBox(drawn, RectGrown(kBox, -kStroke, -kStroke));
  // Takes a square of 2 by 2 pixels off each corner. The sides are 5 of 28 pixels, more than a
  // sixth of the box.
  for (const int32_t x : {kBox.left, kBox.right - 1}) {
    for (const int32_t y : {kBox.top, kBox.bottom - 1}) RowsClearBox(drawn, {x, y, x + 1, y + 1});
  }
  const testkit::ZonedPage page(std::move(drawn));
  EXPECT_EQ(FindPageFrames().size(), 1u);
}

TEST(PageFrames, SquareLettersAreNone) {
  Bitmap page(200, 200);
  constexpr Rect kO = {40, 80, 67, 109}, kD = {120, 80, 147, 109};
  for (const Rect& letter : {kO, kD}) {
    RowsFillBox(page, letter);
    RowsClearBox(page, {letter.left + 4, letter.top + 4, letter.right - 4, letter.bottom - 4});
  }
  // Squares of 3 by 3 pixels go from all four corners of the O, but only from the right ones of
  // the D, whose left corners stay as sharp as a box's.
  for (const int32_t x : {kO.left, kO.right - 2, kD.right - 2}) {
    for (const int32_t y : {kO.top, kO.bottom - 2}) RowsClearBox(page, {x, y, x + 2, y + 2});
  }
  const testkit::ZonedPage zoned(std::move(page));
  EXPECT_TRUE(FindPageFrames().empty());
}

TEST(PageFrames, NoughtsWithAStrokeAreNone) {
  constexpr int32_t kLeft = 80, kTop = 100, kRight = 116, kBottom = 158, kStroke = 6;
  Bitmap page(200, 300);
  RowsFillBox(page, {kLeft, kTop, kRight, kBottom});
  RowsClearBox(page, {kLeft + kStroke, kTop + kStroke, kRight - kStroke, kBottom - kStroke});
  for (int32_t x = kLeft; x <= kRight; ++x) {
    // The stroke climbs from the lower left inner corner, y = 152, to the upper right one: at x =
    // 116 it has risen 5 * 36 / 4 = 45 rows, to 107.
    const int32_t y = kBottom - kStroke - 5 * (x - kLeft) / 4;
    RowsFillBox(page, {x, y - kStroke, x, y});
  }
  const testkit::ZonedPage zoned(std::move(page));
  EXPECT_TRUE(FindPageFrames().empty());
}

std::vector<Rect> Frame(const Rect& box) {
  constexpr int32_t kStroke = 3;
  // As both ends count, each side is four pixels thick.
  return {{box.left, box.top, box.right, box.top + kStroke},
          {box.left, box.bottom - kStroke, box.right, box.bottom},
          {box.left, box.top, box.left + kStroke, box.bottom},
          {box.right - kStroke, box.top, box.right, box.bottom}};
}

// What would be read: each letter's place and how much ink it has.
std::vector<std::pair<Rect, uint32_t>> Letters() {
  std::vector<std::pair<Rect, uint32_t>> letters;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    for (const LineRecord& line : BuildZoneLines(zone)) {
      // The ink count shows when a letter keeps its box but has lost or gained pixels.
      for (const auto& letter : line.main) letters.emplace_back(letter->box, letter->pixel_count);
    }
  }
  return letters;
}

TEST(PageFrames, AreTakenOutOfThePageAndTextStays) {
  const Bitmap text = testkit::BitmapFromPage(
      testkit::DrawPage({.width = 200, .height = 120, .margin = 20, .dpi = 300},
                        {{.runs = {{"LO 0D - 1\nLO 0D - 1\nLO 0D - 1\nLO 0D - 1"}}}})
          .image);
  // The page made here is gone on return, so the expected letters come from the bare text, read
  // through the same zone.
  const auto letters_of = [&text](const Rect& zone) {
    const testkit::ZonedPage page(BitmapClone(text));
    page.AddZone(zone);
    return Letters();
  };
  // The whole page is 200 * 300 / 72 = 833 pixels wide. Of the last ornament only the left side,
  // columns 60 to 63, falls within kFirstLine; the other three lie outside it.
  constexpr Rect kWhole = {0, 0, 832, 499}, kFirstLine = {50, 80, 390, 125};
  const struct {
    const char* name;
    std::vector<Rect> ornament;
    Rect zone;
  } kCases[] = {{"text alone", {}, kWhole},
                {"a tick box", Frame({600, 100, 632, 132}), kWhole},
                {"a side of a box", Frame({60, 70, 400, 130}), kFirstLine}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    const auto letters = letters_of(c.zone);
    Bitmap drawn = BitmapClone(text);
    for (const Rect& part : c.ornament) RowsFillBox(drawn, part);
    const testkit::ZonedPage page(std::move(drawn));
    page.AddZone(c.zone);
    // Shows that the ornament does disturb the reading, without which the last check would prove
    // nothing. The bare text has none to disturb it.
    if (!c.ornament.empty()) {
      EXPECT_NE(Letters(), letters);
    }
    ErasePageFrames(FindPageFrames());
    EXPECT_EQ(Letters(), letters);
  }
}

TEST(PageFrames, TheTextOfABoxIsNoTable) {
  constexpr Rect kBox = {100, 100, 600, 200};
  for (const bool is_grid : {false, true}) {
    Bitmap drawn(800, 300);
    for (const Rect& part : Frame(kBox)) RowsFillBox(drawn, part);
    if (is_grid) RowsFillBox(drawn, {350, kBox.top, 353, kBox.bottom});
    // Text within the box, since zones that hold nothing but a frame are removed and would have no
    // type to ask for.
    RowsFillBox(drawn, {150, 130, 155, 160});
    const testkit::ZonedPage page(std::move(drawn));
    const int zone = page.AddZone({90, 90, 610, 210});
    // The zone is declared a table beforehand. A box of one cell must undo that, while the upright
    // at 350 makes two cells and keeps it.
    ZoneUpdate(zone, {{ZoneProperty::kType, ZoneType::kTable}});
    ErasePageFrames(FindPageFrames());
    EXPECT_EQ(ZoneGetType(zone), is_grid ? ZoneType::kTable : ZoneType::kPlain);
  }
}

}  // namespace
}  // namespace dorvane
