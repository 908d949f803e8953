/*
 * Runs fragment extraction over small drawn bitmaps and compares the number, boxes and shapes of
 * what comes back with values worked out by hand. A SpanAllocator ties an image to its place on
 * the page, a RegionQuery points to that allocator and narrows the region, and extraction turns
 * the query into fragments. A plain RegionQueryExtract leaves the shapes to be looked up in the
 * image later, so those tests keep image, allocator and query alive to their end.
 */
#include "engine/fragments/region_query.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/fragments/fragment_shape.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapFromArt;

EngineVector<FragmentBox> BoxesOf(const FragmentVector& fragments) {
  EngineVector<FragmentBox> boxes;
  for (const SmartFragmentPointer& fragment : fragments) boxes.push_back(fragment->box);
  return boxes;
}

TEST(RegionQuery, LooksWhereItIsTold) {
  const Bitmap page = BitmapFromArt({
      "##..#.#.",
      "#..#..#.",
      "......#.",
      "##....##",
  });
  const SpanAllocator allocator{.image = page, .left = 100, .top = 10, .y_resolution = 100};
  RegionQuery query{.allocator = &allocator};
  // The specks at column 4 of row 0 and column 3 of row 1 touch only at a corner: two fragments
  // with four neighbours, one with eight, hence 5 and then 4.
  EXPECT_EQ(RegionQueryExtract(query).size(), 5u);
  query.connectivity = IpConnectivity::kEight;
  EXPECT_EQ(RegionQueryExtract(query).size(), 4u);

  // Half as large in both directions, and one row further down: rows 2 and 3, columns 0 to 3 and 6.
  query.shape.emplace();
  RunShapeAppend(*query.shape, 0, {0, 1});
  RunShapeAppend(*query.shape, 0, {3, 3});
  // A shape cell now stands for 2 by 2 pixels, so the run {3, 3} reaches columns 6 and 7. Boxes
  // add left 100 and top 10: ink in row 3 at columns 0 and 1 gives {100, 13, 101, 13}.
  query.scale = {.x_shift = 1, .y_shift = 1, .y_offset = 1};
  EXPECT_EQ(BoxesOf(RegionQueryExtract(query)),
            (EngineVector<FragmentBox>{{100, 13, 101, 13}, {106, 12, 107, 13}}));
  // The box counts in image pixels, without left and top, and narrows the shape further: the
  // fragment at column 6 falls away.
  query.box = {0, 0, 3, 3};
  EXPECT_EQ(RegionQueryExtract(query).size(), 1u);
  // Inverting swaps ink and white, not the region. The white of rows 2 and 3 within columns 0 to 3
  // hangs together, which also shows that the right edge 3 belongs to the box.
  query.inverted = true;
  EXPECT_EQ(BoxesOf(RegionQueryExtract(query)), (EngineVector<FragmentBox>{{100, 12, 103, 13}}));

  query.shape->runs.clear();
  // A shape that is there but empty selects nothing, whereas the first queries, with no shape at
  // all, searched the whole image.
  query.shape = RunShape();
  EXPECT_TRUE(RegionQueryExtract(query).empty());
}

TEST(RegionQuery, RegionsThatDifferInWhiteHoldTheSameInk) {
  const Bitmap page = BitmapFromArt({
      "........",
      ".##..#..",
      ".#...#..",
  });
  const SpanAllocator allocator{.image = page};
  // Row 0 of the page is white, so these shapes can leave it out without losing ink.
  const auto of_rows = [&](std::initializer_list<ShapeRun> middle, ShapeRun last) {
    RegionQuery query{.allocator = &allocator, .shape = RunShape()};
    for (const ShapeRun& run : middle) RunShapeAppend(*query.shape, 1, run);
    RunShapeAppend(*query.shape, 2, last);
    return query;
  };
  const RegionQuery whole{.allocator = &allocator};
  EXPECT_TRUE(RegionsHoldSameInk(whole, of_rows({{1, 2}, {5, 5}}, {0, 7})));
  EXPECT_TRUE(RegionsHoldSameInk(of_rows({{0, 3}, {5, 7}}, {1, 5}), whole));
  // One lost pixel is enough: here it is column 2 of row 1, in the next check column 5 of row 2.
  EXPECT_FALSE(RegionsHoldSameInk(whole, of_rows({{1, 1}, {5, 5}}, {0, 7})));
  EXPECT_FALSE(RegionsHoldSameInk(of_rows({{1, 5}}, {1, 4}), whole));
}

// Whatever the image, region and colour: a shape that is looked up later is the one that was found.
TEST(RegionQuery, FindsTheShapesOfItsFragmentsAgain) {
  // The fixed seed gives the same 60 rounds on each run, so a failure can be repeated.
  std::mt19937 random(2);
  for (int round = 0; round < 60; ++round) {
    const Bitmap image = testkit::RandomBitmap(60, 30, random());
    const SpanAllocator allocator{.image = image, .left = 7, .top = 1000};
    // Cells of 4 by 4 pixels stretch the 15 by 8 shape to 60 by 32, the full width of the image
    // and two rows past its bottom.
    const RegionQuery query{.allocator = &allocator,
                            .connectivity = static_cast<IpConnectivity>(random() % 2),
                            .inverted = random() % 2 == 0,
                            .shape = BitmapToRunShape(testkit::RandomBitmap(15, 8, random(), 80)),
                            .scale = {.x_shift = 2, .y_shift = 2}};
    const FragmentVector at_once = RegionQueryExtract(query, FragmentShapes::kAtOnce);
    const FragmentVector on_demand = RegionQueryExtract(query);
    ASSERT_EQ(at_once.size(), on_demand.size());
    for (size_t i = 0; i < at_once.size(); ++i) {
      // Has to come before FragmentGetShape, because it shows that extraction itself left the
      // shape out.
      ASSERT_TRUE(on_demand[i]->shape.IsEmpty());
      ASSERT_FALSE(at_once[i]->shape.IsEmpty());
      ASSERT_EQ(FragmentGetShape(*on_demand[i]), at_once[i]->shape);
      ASSERT_EQ(at_once[i]->shape.box, at_once[i]->box);
    }
  }
}

// Looking again would take as long each time.
TEST(RegionQuery, LooksForAShapeOnce) {
  Bitmap image = BitmapFromArt({".##.", ".##."});
  const SpanAllocator allocator{.image = image};
  const RegionQuery query{.allocator = &allocator};
  const FragmentVector found = RegionQueryExtract(query);
  ASSERT_EQ(found.size(), 1u);
  // Wiping the image between extraction and first lookup makes that lookup come back empty, which
  // proves that it reads the image only then.
  BitmapClear(image);
  EXPECT_TRUE(FragmentGetShape(*found[0]).IsEmpty());
  BitSpanSet(image.Row(0), 1, 2);
  BitSpanSet(image.Row(1), 1, 2);
  EXPECT_FALSE(RegionQueryFindShape(query, *found[0]).IsEmpty());
  // The ink is back and a fresh search finds it, yet the fragment stays with its first answer,
  // even though that was empty.
  EXPECT_TRUE(FragmentGetShape(*found[0]).IsEmpty());
}

TEST(RegionQuery, AsksItsFilterAboutEachFragment) {
  Bitmap specks(32, 3);
  // Ends are inclusive, so the rows hold 10 and 11 pixels; the filter drops the first and keeps
  // the second.
  BitSpanSet(specks.Row(0), 0, 9);
  BitSpanSet(specks.Row(2), 0, 10);
  EXPECT_EQ(BoxesOf(BitmapExtractFragments(specks, IpConnectivity::kFour, SmallComponentFilter)),
            (EngineVector<FragmentBox>{{0, 2, 10, 2}}));
  // What a filter writes into a fragment stays there, and kKeepAndStop ends the search before the
  // second speck.
  const auto first = [](Fragment& fragment) {
    fragment.type = FragmentType::kRebuiltPiece;
    return ExtractAnswer::kKeepAndStop;
  };
  const FragmentVector found = BitmapExtractFragments(specks, IpConnectivity::kFour, first);
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found[0]->type, FragmentType::kRebuiltPiece);
}

TEST(RunListExtract, MakesPiecesThatKeepTheirShapes) {
  // Without any ink in the image, the shapes below can come only from the runs.
  const Bitmap blank(1, 1);
  const SpanAllocator allocator{.image = blank};
  const RegionQuery owner{.allocator = &allocator, .connectivity = IpConnectivity::kEight};
  const RunShape runs = BitmapToRunShape(BitmapFromArt({"#...##", ".#....", "...###"}));
  const FragmentVector pieces = RunListExtract(runs, owner);
  ASSERT_EQ(pieces.size(), 3u);
  EXPECT_EQ(pieces[1]->pixel_count, 2u);
  // Two runs single out the diagonal pair of rows 0 and 1; the run at columns 4 and 5 has two
  // pixels as well, but is one run.
  EXPECT_EQ(FragmentGetShape(*pieces[1]).runs.size(), 2u);
  EXPECT_TRUE(RunListExtract({}, owner).empty());

  // With an owner of its own, a query hands that on to the pieces instead of itself. Four
  // neighbours part the diagonal pair, so 3 pieces become 4.
  const RegionQuery for_a_moment{
      .allocator = &allocator, .connectivity = IpConnectivity::kFour, .owner = &owner};
  const FragmentVector parts = RunListExtract(runs, for_a_moment);
  ASSERT_EQ(parts.size(), 4u);
  EXPECT_EQ(parts[0]->owner, &owner);
}

TEST(BitmapExtractFragments, LeavesFragmentsThatNeedNobody) {
  FragmentVector fragments;
  {
    const Bitmap ring = BitmapFromArt({"......", ".###..", ".#.#..", ".###..", "......"});
    fragments = BitmapExtractFragments(ring);
  }
  // The ring is destroyed by now, so shape and pixels must come from the fragment alone.
  ASSERT_EQ(fragments.size(), 1u);
  EXPECT_EQ(RunShapeHoleCount(FragmentGetShape(*fragments[0])), 1);
  EXPECT_EQ(testkit::BitmapArt(FragmentToBitmap(*fragments[0])), (Art{"###", "#.#", "###"}));
  Bitmap half(4, 2);
  // Halving takes columns and rows 1 to 3 to 0 and 1. The hole at 2, 2 lands on the same pixel as
  // the ink at 3, 3 and is filled.
  FragmentDrawInto(*fragments[0], half, {.x_shift = -1, .y_shift = -1});
  EXPECT_EQ(testkit::BitmapArt(half), (Art{"##..", "##.."}));
}

}  // namespace
}  // namespace dorvane
