/*
 * Checks how regions change under subtypes, merging and alignment, and how the store keeps walks,
 * chains and the reading order right while regions are merged or removed. The store tests build a
 * page without callbacks, so merges take the way that leaves zones alone. Expected values follow
 * from small boxes and line counts that can be worked out by hand.
 */
#include "engine/layout/region.h"

#include <gtest/gtest.h>

#include "engine/layout/layout_page.h"

namespace dorvane {
namespace {

constexpr LaTextAttributes kTenLines = {.size = 10, .lines = 10};

TEST(LayoutRegion, SubtypesKeepTheirBlocks) {
  LATextRgn region(1, {0, 0, 190, 9}, kTenLines);
  EXPECT_TRUE(region.wide);
  region.SetApart(LaReason::kInset);
  region.SetSubtype(TextRegionSubtype::kCaption);
  ASSERT_TRUE(region.aux);
  EXPECT_EQ(region.aux->reason, LaReason::kInset);
  // Going back to plain text drops the block, and with it the reason for being set apart.
  region.SetSubtype(TextRegionSubtype::kPlain);
  EXPECT_FALSE(region.aux);
}

TEST(LayoutRegion, MergingCountsByLines) {
  LATextRgn a(1, {0, 0, 99, 9}, {.size = 10, .lines = 3});
  const LATextRgn b(2, {50, 20, 149, 29}, {.style_a = LaStyle::kYes, .size = 14, .lines = 1});
  MergeTextRegions(a, b);
  // Sizes are weighted by lines: (3 * 10 + 1 * 14) / 4 = 11.
  EXPECT_EQ(a.size, 11);
  EXPECT_EQ(a.weight, 4);
  // Only `b` has a known style here, which is not enough to speak for both.
  EXPECT_EQ(a.style_a, LaStyle::kUnknown);
  EXPECT_EQ(a.box, (Rect{0, 0, 149, 29}));
}

TEST(LayoutRegion, AlignmentNeedsMostEdges) {
  struct Case {
    EngineVector<LaExtent> lines;
    LaAlignment alignment;
    LaLastLine last_line;
  };
  // Edges that differ by 2 still count as aligned. The first two cases differ in the last line
  // alone, which ends at 200 or at 499; in the fourth, one left edge of three at 100 makes the
  // text uneven. A single line tells nothing.
  const Case cases[] = {
      {{{0, 500}, {2, 500}, {0, 498}, {0, 200}}, LaAlignment::kFlush, LaLastLine::kShort},
      {{{0, 500}, {2, 500}, {0, 498}, {0, 499}}, LaAlignment::kFlush, LaLastLine::kFull},
      {{{0, 500}, {0, 420}, {0, 340}, {0, 200}}, LaAlignment::kUneven, LaLastLine::kUnknown},
      {{{0, 500}, {100, 500}, {0, 500}}, LaAlignment::kUneven, LaLastLine::kUnknown},
      {{{0, 500}}, LaAlignment::kUnknown, LaLastLine::kUnknown},
  };
  for (const Case& test : cases) {
    SCOPED_TRACE(&test - cases);
    LATextRgn region(1, {0, 0, 500, 99}, kTenLines);
    ClassifyAlignment(region, test.lines);
    EXPECT_EQ(region.alignment, test.alignment);
    EXPECT_EQ(region.last_line, test.last_line);
  }
}

TEST(LayoutStore, AWalkBearsRemovals) {
  LaPage page(2000, 3000, nullptr);
  LaRegionStore& store = page.regions;
  for (uint32_t id = 1; id <= 4; ++id) store.texts.New<>(id, Rect{0, 0, 9, 9}, kTenLines);
  uint32_t seen = 0;
  for (LATextRgn& region : store.texts) {
    // Each visited id is appended as a digit, so 124 proves both the order and that 3 was skipped.
    seen = seen * 10 + region.id;
    if (region.id == 2) {
      // The current region and the one the walk would reach next are both removed, the two cases
      // most likely to upset a walk.
      store.RemoveText(region);
      store.RemoveText(*store.texts.Find(3));
    }
  }
  EXPECT_EQ(seen, 124U);
  EXPECT_EQ(store.texts.Count(), 2);
}

// Without zones to join, a region that is merged stays one of its own, in the chain of the other.
TEST(LayoutStore, SuppressedRegionsStandInTheChain) {
  LaPage page(2000, 3000, nullptr);
  LaRegionStore& store = page.regions;
  LATextRgn& a = store.texts.New<>(1U, Rect{0, 0, 9, 9}, kTenLines);
  LATextRgn& b = store.texts.New<>(2U, Rect{0, 20, 9, 29}, kTenLines);
  LATextRgn& c = store.texts.New<>(3U, Rect{0, 40, 9, 49}, kTenLines);
  for (LATextRgn* region : {&a, &b, &c}) store.AddToOrder(*region);
  EXPECT_FALSE(LaMergeRegionInto(store, a, b));
  // The chain already ends in `b`, so `c` is hung there and not directly on `a`, while its box
  // goes to `a`, the head.
  EXPECT_FALSE(LaMergeRegionInto(store, a, c));
  EXPECT_EQ(store.order, LaTextList{&a});
  EXPECT_EQ(a.Link(), &b);
  EXPECT_EQ(b.Link(), &c);
  // Found in two steps, from `c` to `b` and from `b` to `a`.
  EXPECT_EQ(&StoreLiveRegion(store, c), &a);
  EXPECT_EQ(a.box.bottom, 49);
  EXPECT_FALSE(c.IsBodyText());
}

TEST(LayoutStore, TheOrderIsCutBackToWhatStays) {
  LaPage page(2000, 3000, nullptr);
  LaRegionStore& store = page.regions;
  LATextRgn& header = store.texts.New<>(1U, Rect{0, 0, 9, 9}, kTenLines);
  // Set before the region is added, since AddToOrder decides at that moment whether it becomes the
  // anchor.
  header.SetSubtype(TextRegionSubtype::kHeader);
  LATextRgn& text = store.texts.New<>(2U, Rect{0, 20, 9, 29}, kTenLines);
  store.AddToOrder(header);
  store.AddToOrder(text);
  store.TruncateOrder();
  EXPECT_EQ(store.order, LaTextList{&header});
}

}  // namespace
}  // namespace dorvane
