// Drawn pages on which everything has its place: text above, a ruled table below it, then a picture
// and a black bar. Each mask must take what is its own and leave the rest alone.
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <string>
#include <vector>

#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_frames.h"
#include "engine/prep/page_levels.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/picture_candidates.h"
#include "engine/prep/rule_masks.h"
#include "engine/prep/solid_mask.h"
#include "testkit/text_page.h"
#include "testkit/zoned_page.h"

namespace dorvane {
namespace {

using testkit::PageImage;
using testkit::TextPage;

// In hundredths of an inch.
constexpr Rect kText = {80, 80, 740, 330};
// The last column and the last row start one unit before the right and bottom edges, because each
// rule is filled from its position to the next unit. The grid so ends exactly at the edges of this
// box.
constexpr Rect kTable = {120, 400, 700, 600};
constexpr std::array kColumns = {120, 265, 410, 555, 699};
constexpr std::array kRows = {400, 450, 500, 550, 599};
constexpr Rect kPicture = {100, 700, 400, 1000};
constexpr Rect kBar = {480, 700, 700, 760};

// Both corners are inclusive and round down. A rule from 120 to 121 covers pixels 120 to 121 at
// 100 dpi, but 360 to 363, four pixels, at 300 dpi.
Rect InPixels(const Rect& box, int dpi) {
  return {box.left * dpi / 100, box.top * dpi / 100, box.right * dpi / 100, box.bottom * dpi / 100};
}

// Sizes are in points: 612 by 792 is 850 by 1100 hundredths of an inch, and the margin of 60 is
// about 83 of them, just inside the left edge of kText.
TextPage DrawLetterPage(int dpi, const std::vector<testkit::TextBlock>& blocks) {
  return testkit::DrawPage({.width = 612, .height = 792, .margin = 60, .dpi = dpi}, blocks);
}

PageImage DrawFullPage(int dpi) {
  std::string text;
  for (int i = 0; i < 20; ++i) text += "Some words of an ordinary page, illegal or not. ";
  PageImage page = DrawLetterPage(dpi, {{.runs = {{text}}, .height = 180}}).image;
  const auto fill = [&](const Rect& box) { page.Fill(InPixels(box, dpi)); };
  for (const int x : kColumns) fill({x, kTable.top, x + 1, kTable.bottom});
  for (const int y : kRows) fill({kTable.left, y, kTable.right, y + 1});
  fill(kPicture);
  fill(kBar);
  // The picture is dark but grainy.
  std::mt19937 random(3);
  // About one pixel in ten turns white. The generator has a fixed seed, so the grain is the same
  // in each run. The bar stays whole, which gives the masks one rough and one even region to find.
  const Rect picture = InPixels(kPicture, dpi);
  for (int y = picture.top; y <= picture.bottom; ++y) {
    for (int x = picture.left; x <= picture.right; ++x) {
      if (random() % 10 == 0) page.Set(x, y, false);
    }
  }
  return page;
}

// Runs the steps up to the rules in the order of the page pass, and keeps what each has found. The
// levels come first, as both solid images of level 3 are made from them, and solid ink leaves
// level 1 before rules are sought. The mask has half the size of level 1 and is expanded for that.
struct PageMasks {
  PageMasks(const PageImage& image, int page_dpi) : dpi(page_dpi), page(image, dpi) {
    PageLevelsBuild(CurrentPage(), params, bitmaps);
    has_solid = SolidMaskBuild(bitmaps.page_level3_solid, bitmaps.page_level3, params,
                               SolidOutline::kSmoothed, bitmaps.solid_mask);
    if (has_solid) MaskRemove(bitmaps.page_level1, MaskExpanded(bitmaps.solid_mask));
    // Both copies start out equal. RuleMasksApply then changes only `rules`, so a test can still
    // see what was found at first.
    first_rules = rules = RuleMasksBuild(params, bitmaps);
    vertical_boxes = RuleMasksApply(Page(), params, bitmaps, rules);
  }

  static Bitmap Page() { return PageRows(CurrentPage(), 0, CurrentPage().height); }

  // How much of a box on the page a mask of level 2 covers, in percent.
  int64_t Covered(const Bitmap& mask, const Rect& box) const {
    const Rect pixels = InPixels(box, dpi);
    // Level 2 is one halving beyond level 1. At 300 dpi the shift is 3, and pixel 240 of the page
    // falls on 30 in the mask.
    const int x_shift = params.resolution.shifts.x + 1, y_shift = params.resolution.shifts.y + 1;
    const Rect reduced = {pixels.left >> x_shift, pixels.top >> y_shift, pixels.right >> x_shift,
                          pixels.bottom >> y_shift};
    // The division rounds down, so 0 means less than one percent and not necessarily blank.
    return RectCountInk(reduced, mask) * 100 / RectArea(reduced);
  }

  // Members are initialised in the order of their declaration, which matters here: `page` sets the
  // current page, from which `bitmaps` takes its size, and `params` needs `dpi`.
  int dpi;
  testkit::ZonedPage page;
  PrepMaskParams params = PrepMaskParamsBuild(*WorkingResolutionOf(dpi, dpi), false);
  PrepBitmaps bitmaps{CurrentPage(), params.resolution};
  bool has_solid = false;
  RulesFound first_rules, rules;  // before and after the check against the page
  RectList vertical_boxes;
};

TEST(PageMasks, EachTakesWhatIsItsOwn) {
  for (const int dpi : {100, 150, 200, 300, 400, 600}) {
    SCOPED_TRACE(dpi);
    PageMasks page(DrawFullPage(dpi), dpi);
    const PrepBitmaps& bitmaps = page.bitmaps;
    EXPECT_TRUE(page.has_solid && page.rules.horizontal && page.rules.vertical);
    const Bitmap candidates = PictureCandidates(page.Page(), page.params, bitmaps);
    for (const Bitmap* mask :
         {&bitmaps.solid_mask, &bitmaps.h_rule_mask, &bitmaps.v_rule_mask, &candidates}) {
      EXPECT_EQ(page.Covered(*mask, kText), 0);
    }
    for (const Rect& solid : {kPicture, kBar}) {
      // The picture lacks a tenth of its pixels, yet its mask has to be nearly full. The
      // candidates may miss more.
      EXPECT_GE(page.Covered(bitmaps.solid_mask, solid), 98);
      EXPECT_GE(page.Covered(candidates, solid), 90);
      EXPECT_EQ(page.Covered(bitmaps.h_rule_mask, solid), 0);
      EXPECT_EQ(page.Covered(bitmaps.v_rule_mask, solid), 0);
    }
    EXPECT_EQ(page.Covered(bitmaps.solid_mask, kTable), 0);
    EXPECT_EQ(page.Covered(candidates, kTable), 0);

    for (const int x : kColumns) {
      // A box one pixel wide along the left edge of the rule. As corners are inclusive, its area
      // is not zero.
      const int64_t covered = page.Covered(bitmaps.v_rule_mask, {x, kTable.top, x, kTable.bottom});
      EXPECT_GE(covered, 95) << x;
    }
    for (const int y : kRows) {
      const int64_t covered = page.Covered(bitmaps.h_rule_mask, {kTable.left, y, kTable.right, y});
      EXPECT_GE(covered, 95) << y;
    }
    // Rules have been taken out of level 1 while the letters stayed. Level 1 is reduced once more,
    // since Covered expects masks of level 2.
    EXPECT_EQ(page.Covered(MaskReduced(bitmaps.page_level1), kTable), 0);
    EXPECT_GE(page.Covered(MaskReduced(bitmaps.page_level1), kText), 10);
    // The boxes are in pixels of the page and may stick out by a fiftieth of an inch, 6 pixels at
    // 300 dpi. A box equals its intersection with the table only if it lies wholly within.
    const Rect table = RectGrown(InPixels(kTable, dpi), dpi / 50, dpi / 50);
    EXPECT_FALSE(page.vertical_boxes.empty());
    for (const Rect& box : page.vertical_boxes) EXPECT_EQ(RectIntersection(box, table), box);
  }
}

TEST(PageMasks, CaptionsCloseToAPictureAreNoPartOfIt) {
  // The gap is smaller than a mask pixel, which covers 8 pixels of the page at this resolution.
  // Picture and caption can so run together in the mask.
  constexpr int kDpi = 300, kGap = 6;
  const testkit::TextStyle small = {.points = 8};
  testkit::TextPage text = DrawLetterPage(
      kDpi,
      {{.runs = {{"The landing in August, before the rain\nhad come, from the other side", small}},
        .top = 200}});
  const std::vector<Rect> lines = text.Boxes(&testkit::TrueChar::line);
  text.image.Fill({lines[0].left, lines[0].top - 600, lines[0].right, lines[0].top - kGap});
  PageMasks page(text.image, kDpi);
  const auto solid_in = [&page](const Rect& line) {
    // One mask row is left out at the top and the bottom. The top one may be shared with the
    // picture: if the line starts at 1006, the picture ends at 1000, and both fall into row 125.
    return RectCountInk({line.left / 8, line.top / 8 + 1, line.right / 8, line.bottom / 8 - 1},
                        page.bitmaps.solid_mask);
  };
  // The caption has to be caught in the mask first, or its release would prove nothing.
  EXPECT_GT(solid_in(lines[0]), 0);
  SolidMaskReleaseLines(PagePieces(), page.params, page.bitmaps);
  for (const Rect& line : lines) EXPECT_EQ(solid_in(line), 0);
}

// At 90 points the stems and bars of these letters are long and straight like rules. They must be
// refused by the masks alone, before the check against the page, hence first_rules.
TEST(PageMasks, LargePrintIsNoRule) {
  constexpr int kDpi = 300;
  const testkit::TextStyle bold = {.font = testkit::InstalledFont("Liberation Sans", "Bold"),
                                   .points = 90};
  PageMasks page(DrawLetterPage(kDpi, {{.runs = {{"HILL\nMILLI", bold}}}}).image, kDpi);
  EXPECT_FALSE(page.first_rules.vertical);
  EXPECT_FALSE(page.first_rules.horizontal);
  EXPECT_TRUE(page.vertical_boxes.empty());
}

TEST(PageMasks, GapsOfTheSolidMaskCloseButNotAcrossRulesAndCorridors) {
  constexpr int kDpi = 300;
  // The page is blank, so all masks start empty and the test draws into them itself.
  PageMasks page(PageImage(2560, 3200), kDpi);
  EXPECT_FALSE(page.has_solid);
  Bitmap& solid = page.bitmaps.solid_mask;  // 320 by 400
  const auto gap_is_closed = [&](const Rect& gap) {
    // Drawn anew for each gap, because closing changes the mask. Rule masks are not cleared.
    BitmapClear(solid);
    RowsFillBox(solid, {40, 40, 279, 279});
    RowsClearBox(solid, gap);
    SolidMaskClose(page.params, page.bitmaps);
    // A gap that is filled in part counts as open.
    return RectCountInk(gap, solid) == RectArea(gap);
  };
  // 13 mask pixels wide and 81 high. The next gap has the same height but is 25 wide. The third is
  // again 13 wide, but its 240 rows are 60 percent of the page's 400 and cut the block in two.
  const Rect gap = {100, 100, 112, 180};
  EXPECT_TRUE(gap_is_closed(gap));
  EXPECT_FALSE(gap_is_closed({100, 100, 124, 180})) << "too wide";
  EXPECT_FALSE(gap_is_closed({100, 40, 112, 279})) << "through more than half of the page";
  // Has to come last, since the rule would stay in the mask for any later gap.
  RowsFillBox(page.bitmaps.v_rule_mask, {106, 100, 106, 180});
  EXPECT_FALSE(gap_is_closed(gap)) << "a rule runs there";
}

}  // namespace
}  // namespace dorvane
