/*
 * Checks the two passes that part ink from bars: WideFragmentPass, which works on the loose
 * fragments of a zone, and LineUnderlinePass, which works on a line. The tests paint a small
 * bitmap, from art, filled boxes or drawn text, and build a Zone over it, which extracts the
 * fragments. The first pass is judged by what it leaves in the builder's working and rules. The
 * second needs a line from AddLine first and is judged by that line's main and rules. Some tests
 * put cases on either side of a limit, so their pixel sizes and their resolution have to change
 * together.
 */
#include <gtest/gtest.h>

#include <iterator>
#include <string>

#include "engine/lines/line_course.h"
#include "engine/lines/line_measures.h"
#include "engine/lines/line_passes.h"
#include "testkit/bitmap_art.h"
#include "testkit/text_page.h"
#include "testkit/wear.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::TextPage;

// A line builder over the ink of a whole bitmap.
struct Zone {
  // One resolution serves both axes. The skew is in degrees and becomes a slope; it is positive
  // for lines that rise to the right. The source can be extracted here because bitmap, allocator
  // and query are declared before it and so are ready.
  Zone(Bitmap image, int32_t resolution, double skew = 0)
      : bitmap(std::move(image)),
        params{.x_resolution = resolution, .y_resolution = resolution},
        course{.slope = TangentOf(skew)},
        source(RegionQueryExtract(query, FragmentShapes::kAtOnce)) {}

  // Of all the ink.
  LineRecord& AddLine() {
    // The pointers are copied, so the line shares its fragments with source. Sorting comes before
    // the references are computed, and tests count on it too when they take the front or back of
    // main as the leftmost or last fragment.
    LineRecord& line = lines.emplace_back();
    line.main.assign(source.begin(), source.end());
    FragmentListSortByLeft(line.main);
    LineComputeReferences(line);
    return line;
  }

  // The order of the members matters: allocator is built on bitmap, query points to allocator,
  // source is read through query, and builder is given the rest. Since query holds the address of
  // its neighbour, a copied Zone would still point into the old one.
  Bitmap bitmap;
  LineBuildParams params;
  SpanAllocator allocator{.image = bitmap};
  // With eight neighbours, pixels that touch only at a corner belong together. The stepped lines
  // of the askew frame below hang together by this.
  RegionQuery query{.allocator = &allocator, .connectivity = IpConnectivity::kEight};
  LevelShift course;
  FragmentVector source;
  ZoneLineList lines;
  // Tests change params, query and source after construction and then run a pass, so they rely on
  // the builder seeing those changes.
  LineBuilder builder{params, course, 1, source, query, lines};
};

// Two letters on a rule, a third with a tail below it, and a speck that is no letter.
const Art kTextOnRule = {
    "....####.......###.......###............", "....#..#.......###.......###............",
    "....####.......###.......###............", "....#..#.......###.......###............",
    "....#..#......#####......###............", "########################################",
    "########################################", ".........................###.....#......",
    ".........................###............", ".........................###............",
};

// The art is 40 wide and 10 high, too high for a clean bar, so the limit is 100 * 2 / 5 = 40
// pixels, which it just meets. One column less and it would stay whole.
TEST(WideFragmentPass, TakesTheRuleOutAndLeavesWholeLetters) {
  Zone zone(testkit::BitmapFromArt(kTextOnRule), 100);
  ASSERT_EQ(zone.source.size(), 1u);
  WideFragmentPass(zone.builder);
  EXPECT_TRUE(zone.source.empty());
  ASSERT_EQ(zone.builder.rules.size(), 1u);
  EXPECT_EQ(zone.builder.rules.front()->box, (FragmentBox{0, 5, 39, 6}));

  // Feet on the rule are trimmed to the stroke.
  EngineVector<FragmentBox> boxes;
  // The order is checked along with the boxes: the pieces have to come from left to right.
  for (const SmartFragmentPointer& letter : zone.builder.working) {
    EXPECT_EQ(letter->type, FragmentType::kRebuiltPiece);
    boxes.push_back(letter->box);
  }
  // The second letter loses columns 14 and 18, where its feet spread along the rule. The third
  // keeps rows 0 to 9, as its tail goes on below the rule. The speck, one pixel in row 7, is
  // narrower than kLeastPieceWidth and gets no box.
  EXPECT_EQ(boxes, (EngineVector<FragmentBox>{{4, 0, 7, 4}, {15, 0, 17, 4}, {25, 0, 27, 9}}));
}

// At 34 pixels this is below the 40 that a fragment with letters needs at this resolution. It is
// one row of solid ink, so SplitWideFragment counts it as a bar and asks only for bar_run.
TEST(WideFragmentPass, TakesOutAShortBlankThatIsToBeFilledIn) {
  Zone zone(testkit::BitmapFromArt({std::string(34, '#')}), 100);
  WideFragmentPass(zone.builder);
  EXPECT_EQ(zone.builder.rules.size(), 1u);
}

// Where two underscores touch.
TEST(WideFragmentPass, LeavesNothingOfABlankThatIsThickerInPlaces) {
  // The seam is 4 wide, enough to be a piece of its own, so IsUnevenness has to drop it: the bar
  // is 42 / 42 = 1 thick, and the seam is 1 high and lies directly above. With the seam, ink fills
  // only 46 of 84 pixels, too little for a clean bar, so the width has to reach 40.
  const std::string rule(42, '#'), seam = std::string(19, '.') + "####" + std::string(19, '.');
  Zone zone(testkit::BitmapFromArt({seam, rule}), 100);
  WideFragmentPass(zone.builder);
  EXPECT_EQ(zone.builder.rules.size(), 1u);
  EXPECT_TRUE(zone.builder.working.empty());
}

// The blank covers columns 0 to 29. A zone that ends at 11 cuts it, and IsCutBlank finds ink at
// column 12. A zone that ends at 39 holds all of it, column 30 is white, and it stays in working
// as a dash might.
TEST(WideFragmentPass, TakesOutTheBeginningOfABlankThatLeavesItsZone) {
  for (const int32_t zone_right : {11, 39}) {
    Zone zone(testkit::BitmapFromArt({std::string(30, '#') + std::string(10, '.')}), 300);
    zone.params.min_text_height = 12;
    zone.query.box.right = zone_right;
    // The constructor has already extracted the whole bitmap, so the fragments must be taken again
    // once the box is narrower.
    zone.source = RegionQueryExtract(zone.query, FragmentShapes::kAtOnce);
    WideFragmentPass(zone.builder);
    EXPECT_EQ(zone.builder.rules.size(), zone_right == 11 ? 1u : 0u) << zone_right;
  }
}

// Coarse scans have it: a rule of one row, and feet on most of it.
TEST(WideFragmentPass, TakesAThinRuleOffWideFeet) {
  // Each foot covers 5 of 7 columns, so the two rows above the rule are 30 / 42 full and could
  // pass for part of it. The six letters must still come apart.
  const std::string rule(42, '#');
  const std::string stems = ".###....###....###....###....###....###...";
  const std::string feet = "#####..#####..#####..#####..#####..#####..";
  Zone zone(testkit::BitmapFromArt({stems, stems, stems, stems, stems, feet, feet, rule}), 100);
  WideFragmentPass(zone.builder);
  EXPECT_EQ(zone.builder.rules.size(), 1u);
  EXPECT_EQ(zone.builder.working.size(), 6u);
}

// The second case is 40 wide and so passes the width limit; what refuses it has to be the search
// for a bar. The word with touching serifs is 38 wide: enough for a clean bar, but at 7 rows it is
// held to 40. The short bars are only 20 wide.
TEST(WideFragmentPass, KeepsWhatIsNoTextOnARule) {
  const std::string dash(33, '#');  // one pixel short of a rule
  const std::string rule(40, '#');
  const std::string stems = "########......########........########..";
  const std::string letters = "..##......##......##......##......##..";
  const std::string serifs(38, '#');
  const struct {
    const char* what;
    Art art;
  } cases[] = {
      {"a hairline", {dash}},
      {"wide strokes",
       {rule, rule, stems, stems, stems, stems, stems, stems, stems, stems, stems, stems, stems}},
      {"a word whose serifs touch", {letters, letters, letters, letters, letters, serifs, serifs}},
      {"short bars", {"####################", "####################", "####################"}},
  };
  for (const auto& [what, art] : cases) {
    Zone zone(testkit::BitmapFromArt(art), 100);
    // A copy of the pointer, because the pass moves those in source away and then clears it.
    // Comparing pointers shows that the very same fragment came through, not one rebuilt with an
    // equal box.
    const SmartFragmentPointer whole = zone.source.at(0);
    WideFragmentPass(zone.builder);
    ASSERT_EQ(zone.builder.working.size(), 1u) << what;
    EXPECT_EQ(zone.builder.working.front(), whole) << what;
    EXPECT_TRUE(zone.builder.rules.empty()) << what;
  }
}

// A frame that is askew has no rows of ink long enough for a bar.
TEST(WideFragmentPass, TakesOutAFrameAroundText) {
  // The frame's box is 180 by 56, or 10080 pixels, with 458 of ink. That is sparse (4580 <= 10080)
  // but no hairline (11450 > 10080), so IsFrame wants five parts inside. Six letters are enough;
  // with two, the frame stays in working beside them, which makes three.
  for (const int letters : {2, 6}) {
    testkit::PageImage image(200, 80);
    // A step down every 30 columns keeps each row of ink short, so the frame is not split as a bar
    // and is left to IsFrame.
    for (int x = 0; x < 180; ++x) {
      image.Set(x, 10 + x / 30);
      image.Set(x, 60 + x / 30);
    }
    image.Fill({0, 10, 0, 60});
    image.Fill({179, 15, 179, 65});
    for (int i = 0; i < letters; ++i) image.Fill({20 + 20 * i, 30, 30 + 20 * i, 41});
    Zone zone(testkit::BitmapFromPage(image), 100);
    zone.params.min_text_height = 4;
    WideFragmentPass(zone.builder);
    EXPECT_EQ(zone.builder.rules.size(), letters == 6 ? 1u : 0u);
    EXPECT_EQ(zone.builder.working.size(), letters == 6 ? 6u : 3u);
  }
}

// Two hairlines of a grid cross between the figures of its cells, and would join their rows.
TEST(WideFragmentPass, TakesOutAPieceOfABrokenGrid) {
  // The cross fills a box of 106 by 106, or 11236 pixels. One pixel thick it has 211 of ink, and
  // 25 * 211 = 5275 makes it a hairline, for which 75 pixels of width and two figures inside are
  // enough. Four thick it has 832, no hairline, and would have to be 300 wide.
  for (const int thickness : {1, 4}) {
    testkit::PageImage image(120, 120);
    image.Fill({5, 50, 110, 49 + thickness});
    image.Fill({70, 5, 69 + thickness, 110});
    for (const int left : {20, 40}) image.Fill({left, 15, left + 15, 42});
    Zone zone(testkit::BitmapFromPage(image), 300);
    WideFragmentPass(zone.builder);
    EXPECT_EQ(zone.builder.rules.size(), thickness == 1 ? 1u : 0u);
    EXPECT_EQ(zone.builder.working.size(), thickness == 1 ? 2u : 3u);
  }
}

// The indices count characters without the spaces: 11 to 28 is "words are underlined", 6 to 8 is
// "why", 5 to 6 is "in". At distance 3 the underline passes below w and h and meets only the tail
// of y.
TEST(LineUnderlinePass, CutsTheUnderlineOffTheLetters) {
  const struct {
    const char* text;
    size_t first, last;  // underlined characters
    int distance;        // from the baseline; a short word shows by the letters that stand free
  } cases[] = {{"some of these words are underlined", 11, 28, 0},
               {"this is why we ask", 6, 8, 3},
               {"a word in between", 5, 6, 0}};
  for (const auto& [text, first, last, distance] : cases) {
    TextPage page = testkit::DrawText(text, {.points = 12});
    const auto top = static_cast<int32_t>(page.chars[0].baseline) + distance;
    const Rect underline = {page.chars[first].box.left, top, page.chars[last].box.right, top + 3};
    page.image.Fill(underline);

    Zone zone(testkit::BitmapFromPage(page.image), 300);
    LineRecord& line = zone.AddLine();
    const size_t count = line.main.size();
    LineUnderlinePass(zone.builder);

    ASSERT_EQ(line.rules.size(), 1u) << text;
    EXPECT_EQ(line.rules.front()->box, underline);
    // On the baseline the underline had joined last - first + 1 letters into one fragment, so
    // cutting it off must give at least last - first more. Below the baseline it had joined none
    // to each other, and the count may not fall.
    EXPECT_GE(line.main.size(), distance == 0 ? count + last - first : count);
    int32_t left = 0;
    for (const SmartFragmentPointer& fragment : line.main) {
      // At 300 dots per inch, 12 points are 50 pixels, so a fragment of 60 or more would still be
      // several letters in one. The next check asks that the pieces were put back in order from
      // left to right.
      EXPECT_LT(fragment->box.Width(), 60);
      EXPECT_GE(fragment->box.left, left);
      left = fragment->box.left;
    }
  }
}

// In a row of underlined sums most fragments end at an underline.
TEST(LineUnderlinePass, IsNotMisledByReferencesThatUnderlinesMoved) {
  TextPage page = testkit::DrawText("Sum   303 376 412 457 518 656 561 592", {.points = 12});
  size_t sums = 0;
  // Each sum has three digits. The step of 2 here and the one in the loop's head carry i past
  // them, so that every underline spans exactly one sum.
  for (size_t i = 0; i + 2 < page.chars.size(); ++i) {
    if (page.chars[i].code < '0' || page.chars[i].code > '9') continue;
    const auto top = static_cast<int32_t>(page.chars[i].baseline) - 1;
    page.image.Fill({page.chars[i].box.left, top, page.chars[i + 2].box.right, top + 4});
    ++sums;
    i += 2;
  }
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  // The last fragment is a sum joined to its underline. Its bottom and height are written into the
  // references to stand for a line whose measures were taken from such fragments. The reference is
  // used only before the pass, which may replace the fragment.
  const FragmentBox& sum = line.main.back()->box;
  line.references.baseline = sum.bottom;
  line.references.x_height = sum.Height() + 1;
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.rules.size(), sums);
  for (const SmartFragmentPointer& fragment : line.main) EXPECT_LT(fragment->box.Width(), 60);
}

// As web browsers draw them: whole below most letters, with gaps around those that reach through.
TEST(LineUnderlinePass, TakesAllPiecesOfAnUnderlineThatLeavesRoomForTails) {
  TextPage page = testkit::DrawText("see Scoping types (extern) here", {.points = 12});
  const size_t letters = Zone(testkit::BitmapFromPage(page.image), 300).source.size();
  const auto top = static_cast<int32_t>(page.chars[0].baseline) + 4;
  int32_t left = page.chars[3].box.left;
  // Characters 3 to 22 run from the S to the closing bracket. A letter that reaches down to the
  // underline ends the current piece 3 pixels before it, and the next begins 3 pixels after it.
  // The last piece runs on below the closing bracket and touches it.
  for (size_t i = 3; i < 23; ++i) {
    const Rect& letter = page.chars[i].box;
    if (letter.bottom < top && i != 22) continue;
    page.image.Fill({left, top, i == 22 ? letter.right : letter.left - 3, top + 2});
    left = letter.right + 3;
  }

  Zone zone(testkit::BitmapFromPage(page.image), 300);
  // Makes sure that at least four pieces lie free of any letter; otherwise the test would show
  // only that a joined underline is cut.
  EXPECT_GT(zone.source.size(), letters + 3);
  LineRecord& line = zone.AddLine();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), letters);
}

// The blank begins 12 pixels after the colon and at the height of its lower dot, which could
// therefore be taken for a first piece of the blank.
TEST(LineUnderlinePass, LeavesTheColonBeforeABlankThatIsToBeFilledIn) {
  TextPage page = testkit::DrawText("Signature:", {.points = 11});
  const size_t letters = Zone(testkit::BitmapFromPage(page.image), 300).source.size();
  const Rect colon = page.chars.back().box;
  page.image.Fill({colon.right + 12, colon.bottom - 2, colon.right + 400, colon.bottom + 1});
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  // Puts the blank where a rule already found would be. It starts farthest to the right, so after
  // sorting it is the last of main.
  line.rules.splice(line.rules.end(), line.main, std::prev(line.main.end()));
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), letters);
}

// The stroke crosses the digits a little below their middle and sticks out 2 pixels at both ends.
// The count must return to exactly that of the unmarked text, so no digit may fall into an upper
// and a lower part.
TEST(LineUnderlinePass, TakesTheStrokeOutOfAPriceThatNoLongerHolds) {
  TextPage page = testkit::DrawText("now 7.15 each", {.points = 12});
  const size_t letters = Zone(testkit::BitmapFromPage(page.image), 300).source.size();
  const Rect &first = page.chars[3].box, &last = page.chars[6].box;
  const int32_t row = first.MiddleY() + 2;
  page.image.Fill({first.left - 2, row, last.right + 2, row + 2});
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  EXPECT_LT(zone.source.size(), letters);
  LineRecord& line = zone.AddLine();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), letters);
}

// The tight tracking makes the dash touch both figures, so five characters give three fragments.
// Together with the bars of the 4s it looks much like the stroke through a price, but here nothing
// may be cut.
TEST(LineUnderlinePass, LeavesTheDashBetweenTheBarsOfFigures) {
  const TextPage page = testkit::DrawText("a 4–4 b", {.points = 12, .tracking = -0.3});
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  const size_t fragments = line.main.size();
  EXPECT_EQ(fragments, page.chars.size() - 2) << "they touch";
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), fragments);
}

// As typewriters make them: one stroke for each character, which touches some of the letters.
TEST(LineUnderlinePass, TakesStrokesThatDoNotMeet) {
  TextPage page = testkit::DrawText(
      "typed words", {.font = testkit::InstalledFont("Liberation Mono"), .points = 12});
  const size_t letters = Zone(testkit::BitmapFromPage(page.image), 300).source.size();
  // Strokes are 23 wide and 4 high. Every fourth one lies 1 below the baseline, the others 3, so
  // the pass meets both strokes joined to a letter and strokes that lie free.
  for (size_t i = 0; i < page.chars.size(); ++i) {
    const int32_t middle = page.chars[i].box.MiddleX();
    const int32_t top = static_cast<int32_t>(page.chars[i].baseline) + (i % 4 == 0 ? 1 : 3);
    page.image.Fill({middle - 11, top, middle + 11, top + 3});
  }
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), letters);
  for (const SmartFragmentPointer& letter : line.main) {
    // A stroke left over would fail here, as 4 is not more than 23 / 2 = 11. The count alone would
    // not notice a stroke that stayed in place of a letter.
    EXPECT_GT(letter->box.Height(), letter->box.Width() / 2);
  }
}

// Beside them, the feet of 2 and Z look like strokes.
TEST(LineUnderlinePass, LeavesSignsThatEndInABar) {
  const TextPage page = testkit::DrawText("22 ± 2 ZZ");
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  const size_t fragments = line.main.size();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), fragments);
  EXPECT_TRUE(line.rules.empty());
}

// Its arms lie where those of underlined words would, beside the line below.
TEST(LineUnderlinePass, LeavesTheArmsOfAnInitial) {
  const testkit::TextStyle small = {.font = testkit::InstalledFont("Liberation Serif")};
  for (const char* const initial : {"E", "L", "B", "Z"}) {
    SCOPED_TRACE(initial);
    testkit::TextStyle large = small;
    large.points = 42;
    const TextPage page = testkit::DrawPage(
        {}, {{.runs = {{initial, large}}, .top = 0},
             {.runs = {{"very morning the boats lay still", small}}, .left = 60, .top = 6}});
    Zone zone(testkit::BitmapFromPage(page.image), 300);
    LineRecord& line = zone.AddLine();
    // Copied, not referred to, so that a change the pass makes to the fragment would show.
    const Rect box = line.main.front()->box;
    LineUnderlinePass(zone.builder);
    EXPECT_EQ(line.main.front()->box, box);
    EXPECT_TRUE(line.rules.empty());
  }
}

// Words of heavy print may be as flat as the strokes below typed letters.
TEST(LineUnderlinePass, LeavesLettersThatTouch) {
  const TextPage page = testkit::DrawText("common sense runs once more across summer rooms",
                                          {.font = testkit::InstalledFont("Liberation Serif"),
                                           .points = 8,
                                           .weight = 0.3,
                                           .tracking = -0.8});
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  // Counts fragments, not words: the heavy weight and tight tracking run neighbouring letters
  // together, and each such clump has to stay as it is.
  const size_t words = line.main.size();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), words);
  EXPECT_TRUE(line.rules.empty());
}

// The feet of "12" meet like an underline, and lie below a baseline that misses the end of the
// line.
TEST(LineUnderlinePass, LeavesFeetThatMeetWhereTheLetterBesideThemStand) {
  const TextPage page = testkit::DrawText(
      "ledger of 2012", {.font = testkit::InstalledFont("Caladea"), .points = 9, .tracking = -0.4});
  Zone zone(testkit::BitmapFromPage(page.image), 300);
  LineRecord& line = zone.AddLine();
  // Rows count downwards, so this lifts the baseline by two and leaves the feet below it, where an
  // underline would be.
  line.references.baseline -= 2;
  const size_t fragments = line.main.size();
  LineUnderlinePass(zone.builder);
  EXPECT_EQ(line.main.size(), fragments);
  EXPECT_TRUE(line.rules.empty());
}

// None of its rows is as long as the word, and none of it may stay with the letters.
TEST(WideFragmentPass, TakesTheWholeOfAnUnderlineThatLiesAskew) {
  testkit::PageImage image(160, 60);
  // The rule falls one row in 40 columns, about 1.4 degrees, which is the skew given to the Zone.
  // It is 3 rows thick, so its longest row spans three steps, 120 of the 150 columns. Five stems,
  // each 4 wide, stand on it.
  for (int x = 0; x < 150; ++x) {
    const int row = 40 + x / 40;
    image.Fill({x, row, x, row + 2});
    if (x % 30 >= 10 && x % 30 < 14) image.Fill({x, 15, x, row});
  }
  Zone zone(testkit::BitmapFromPage(image), 300, -1.4);
  WideFragmentPass(zone.builder);
  EXPECT_EQ(zone.builder.working.size(), 5u);
  for (const SmartFragmentPointer& letter : zone.builder.working) {
    // Any remnant of the rule beside a stem would make its box wider than 4, and a loose one would
    // raise the count above five.
    EXPECT_EQ(letter->box.Width(), 4);
  }
}

// At its end a rising line stands far above its middle.
TEST(LineUnderlinePass, FollowsSkewedText) {
  // The long start without a rule pushes the underlined words to the far end, where the skew moves
  // them most: 2 degrees come to about 35 rows in 1000 columns.
  const std::string start = "The first words of this line have no rule below them, but ";
  const TextPage straight = testkit::DrawPage(
      {}, {{.runs = {{start}, {"the last gypsy words have one", {.underline = true}}}}});
  const TextPage page = testkit::Worn(straight, {.skew = -2}, 1);
  Zone zone(testkit::BitmapFromPage(page.image), 300, 2);
  LineRecord& line = zone.AddLine();
  LineUnderlinePass(zone.builder);
  EXPECT_FALSE(line.rules.empty());
  for (const SmartFragmentPointer& fragment : line.main) EXPECT_LT(fragment->box.Width(), 100);
}

}  // namespace
}  // namespace dorvane
