/*
 * Checks chains, baselines, ink groups and strip profiles on boxes with known places. Line makes
 * even rows of letters, whose gaps and slopes can be worked out by hand; random boxes come from
 * generators with fixed seeds, so each run sees the same ones. The chain tests go from bare links
 * through fitted lines to the callback and the bitmaps. The last test measures the same letter
 * sizes in rows and scattered.
 */
#include "engine/bitmap/box_chains.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/box_strips.h"
#include "engine/runtime/error.h"
#include "engine/runtime/status.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

constexpr int32_t kDpi = 300;

// Letters of 20 by 20 pixels, each `rise` lower than the one before.
RectList Line(int count, int32_t left, int32_t top, int32_t rise = 0) {
  // Right and bottom edges are inclusive, so 19 more makes 20 pixels. The gap between neighbours
  // scores 30 - 19 = 11.
  RectList boxes;
  for (int i = 0; i < count; ++i) {
    const int32_t x = left + 30 * i, y = top + rise * i;
    boxes.push_back({x, y, x + 19, y + 19});
  }
  return boxes;
}

TEST(BoxChainBuild, LinksEachBoxToTheNearest) {
  // A row of three, a box inside the last of them, and one out of reach.
  const RectList boxes = {
      {0, 0, 19, 19}, {60, 0, 79, 19}, {30, 0, 49, 19}, {65, 5, 70, 10}, {500, 0, 519, 19}};
  // Box 0 scores 11 against box 2 and 41 against box 1, so the chain follows the places and not
  // the ids. Box 3 wants box 2 on its left, but that one prefers box 1. Box 4 is 421 away from the
  // nearest, past the limit of 100.
  const auto table = BoxChainBuild(boxes, {.score_limit = 100});
  ASSERT_TRUE(table);
  EXPECT_EQ(table->chains, (EngineVector<BoxIds>{{0, 2, 1}}));
  EXPECT_EQ(table->entries[1].contained, (BoxIds{3}));
  EXPECT_EQ(table->entries[2].chain, 0);
  EXPECT_EQ(table->entries[3].chain, -1);
  EXPECT_EQ(table->entries[4].chain, -1);
  EXPECT_FALSE(BoxChainBuild(RectList(32'767), {}));
}

// With cells as large as the score allows, the grid loses no neighbour.
TEST(BoxChainBuild, FindsTheSameChainsThroughTheGrid) {
  std::mt19937 random(5);
  for (int round = 0; round < 50; ++round) {
    RectList boxes;
    for (int i = 0; i < 120; ++i) {
      const auto x = static_cast<int32_t>(random() % 900), y = static_cast<int32_t>(random() % 300);
      boxes.push_back({x, y, x + 5 + static_cast<int32_t>(random() % 20),
                       y + 8 + static_cast<int32_t>(random() % 12)});
    }
    const auto plain = BoxChainBuild(boxes, {.score_limit = 40});
    // The reach is at least one cell of 50, more than any gap that scores below 40. Heights of 20
    // at most keep the middles of boxes that share a row within one row of cells.
    const auto grid =
        BoxChainBuild(boxes, {.score_limit = 40, .cell_width = 50, .cell_height = 50});
    EXPECT_FALSE(plain->chains.empty());
    // Candidates come in another order, which shows where two have the same score.
    size_t same = 0;
    const std::set<BoxIds> chains(plain->chains.begin(), plain->chains.end());
    for (const BoxIds& chain : grid->chains) same += chains.count(chain);
    EXPECT_GE(same * 10, chains.size() * 9);
    for (size_t i = 0; i < boxes.size(); ++i) {
      BoxIds contained = grid->entries[i].contained;
      // The grid finds boxes cell by cell, while the plain search lists them by rising id.
      std::sort(contained.begin(), contained.end());
      EXPECT_EQ(contained, plain->entries[i].contained);
    }
  }
}

TEST(BoxChainsFind, KeepsWhatStandsOnALine) {
  const struct {
    const char* name;
    RectList boxes;
    size_t fitted;
    BoxIds rest;
  } cases[] = {
      {"level", Line(5, 0, 100), 5, {}},
      {"sloped", Line(9, 0, 100, 3), 9, {}},
      {"too steep", Line(9, 0, 100, 4), 0, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
      {"alone", Line(1, 0, 100), 0, {0}},
      {"first one too high",
       {{0, 75, 19, 94},
        {30, 100, 49, 119},
        {60, 100, 79, 119},
        {90, 100, 109, 119},
        {120, 100, 139, 119}},
       4,
       {0}},
      {"one less than too many", Line(199, 0, 0), 199, {}},
  };
  // A rise of 3 in 30 is a slope of 0.1, below the limit of 0.11, and 4 in 30 is about 0.13, above
  // it. A lone box has no chain and goes to the rest.
  for (const auto& [name, boxes, fitted, rest] : cases) {
    SCOPED_TRACE(name);
    const BoxGroups groups = BoxChainsFind(boxes, kDpi, kDpi);
    EXPECT_EQ(groups.fitted.size(), fitted);
    BoxIds sorted = groups.rest;
    std::sort(sorted.begin(), sorted.end());
    EXPECT_EQ(sorted, rest);
  }
  // One letter more than in the last case reaches the length at which a chain is no longer fitted.
  EXPECT_EQ(BoxChainsFind(Line(200, 0, 0), kDpi, kDpi).rest.size(), 200u);

  // With half the resolution upwards, the same slope in pixels is twice as steep.
  EXPECT_EQ(BoxChainsFind(Line(9, 0, 100, 3), 200, 100).fitted.size(), 0u);
  // The bottoms spread by 60 / 9, about 6.7, below the tolerance of 25, so this passes as a level
  // line.
  EXPECT_EQ(BoxChainsFind(Line(9, 0, 100, 1), 200, 100).fitted.size(), 9u);
}

TEST(BoxChainsFind, LetsTheCallerDealOutTheLines) {
  RectList boxes = Line(9, 0, 100, 3);
  const BoxGroups groups =
      BoxChainsFind(boxes, kDpi, kDpi, [](const BaselineFit& fit, BoxGroups& out) {
        // The bottoms are 0, 3 and so on to 24 below the first, which makes the median 12. The
        // first box ends at row 119 and has its baseline at 120 in its middle, 10 pixels in, so at
        // its left edge the line is at 119.
        EXPECT_EQ(fit.ids.size(), 9u);
        EXPECT_EQ(fit.median_height, 20);
        EXPECT_EQ(fit.median_bottom, 12);
        EXPECT_NEAR(fit.slope, 0.1, 1e-4);
        EXPECT_NEAR(fit.baseline, 119, 0.01);
        out.fitted.push_back(fit.ids[8]);
      });
  // The callback took one box of nine. The others land in neither group, since an accepted line is
  // dealt out by the callback alone.
  EXPECT_EQ(groups.fitted, (BoxIds{8}));
  EXPECT_TRUE(groups.rest.empty());

  StateSet(EngineState::kCancelRequested);
  EXPECT_THROW(BoxChainsFind(boxes, kDpi, kDpi), EngineStop);
  // Cleared again so that later tests are not cancelled.
  StateClear(EngineState::kCancelRequested);
}

TEST(BoxGroupImages, CutsTheInkApart) {
  Bitmap page = testkit::BitmapFromArt({
      "##..##..######",
      "##..##.......#",
      "..........#..#",
      "####......#...",
  });
  const Bitmap before = BitmapClone(page);
  const CcrResult parts = CcrExtract(page);
  ASSERT_EQ(parts.size(), 5u);
  BoxGroups groups;
  for (int32_t i = 0; i < 5; ++i) {
    (parts[size_t(i)].box.left < 8 && parts[size_t(i)].box.top == 0 ? groups.fitted : groups.rest)
        .push_back(i);
  }
  // Covers one pixel of a fitted part and one of the rest; only the rest loses its pixel. The box
  // of the bent part also overlaps the upright stroke next to it.
  const Bitmap exclusion = testkit::BitmapFromArt(
      {"#.............", "..............", "..............", "#............."});
  const GroupImages images = BoxGroupImages(parts, groups, {}, page, &exclusion);
  EXPECT_TRUE(BitmapEqual(page, before));
  EXPECT_EQ(testkit::BitmapArt(images.fitted),
            (testkit::Art{"##..##........", "##..##........", "..............", ".............."}));
  EXPECT_EQ(testkit::BitmapArt(images.rest),
            (testkit::Art{"........######", ".............#", "..........#..#", ".###......#..."}));
}

TEST(BoxStripProfiles, TellsLinesFromGrain) {
  constexpr Rect kArea = {0, 0, 1999, 1199};
  constexpr ProjectionScale kScale = ProjectionScaleOf(kDpi, kDpi);
  RectList lines, grain;
  std::mt19937 random(11);
  for (int32_t y = 0; y < 1200; y += 60) {
    for (int32_t x = 0, width = 0; x < 1970; x += width + 5) {
      width = 10 + static_cast<int32_t>(random() % 20);
      lines.push_back({x, y, x + width - 1, y + 24});
    }
  }
  for (const Rect& letter : lines) {
    const auto x = static_cast<int32_t>(random() % 1970), y = static_cast<int32_t>(random() % 1175);
    // Each box keeps the size of a letter from the lines, so only the places differ.
    grain.push_back({x, y, x + letter.Across(), y + 24});
  }
  const auto text = BoxStripProfiles(lines, kArea, kScale, kDpi);
  const auto picture = BoxStripProfiles(grain, kArea, kScale, kDpi);
  ASSERT_TRUE(text && picture);
  EXPECT_GT(text->sharpness, 70);
  EXPECT_GT(text->difference, 33);
  EXPECT_LT(picture->sharpness, 70);
  EXPECT_LT(picture->difference, 33);
  // The difference is the sharpness less a sum of absolute values, so it cannot be larger.
  EXPECT_LE(text->difference, text->sharpness);

  // A width beyond the area is cut to its 2000 pixels, which leaves a single strip.
  EXPECT_TRUE(BoxStripProfiles(lines, kArea, kScale, 100'000));
  EXPECT_FALSE(BoxStripProfiles({}, kArea, kScale, kDpi));
  EXPECT_FALSE(BoxStripProfiles(lines, kArea, kScale, 0));
}

}  // namespace
}  // namespace dorvane
