/*
 * Checks that fragments end with their last pointer, and that containers measure and sort them
 * correctly. Lifetimes are read from the pool's count of live fragments, compared with the count
 * at the start.
 */
#include "engine/fragments/fragment.h"

#include <gtest/gtest.h>

#include <vector>

#include "engine/fragments/fragment_containers.h"
#include "engine/fragments/fragment_shape.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

int LiveFragments() {
  const SmartFragmentPointer probe = FragmentCreate({});
  // The probe is there to find the pool, and is itself alive, so it is taken off the count.
  return PoolOf(probe.get())->live() - 1;
}

SmartFragmentPointer FragmentAt(int32_t left, int32_t top = 0, uint32_t pixels = 1) {
  return FragmentCreate({.box = {left, top, left + 9, top + 9}, .pixel_count = pixels});
}

TEST(Fragment, LivesAsLongAsSomebodyHoldsIt) {
  const int before = LiveFragments();
  {
    FragmentVector found = {FragmentAt(1), FragmentAt(2), FragmentAt(3)};
    FragmentList line(found.begin(), found.end() - 1);
    EXPECT_EQ(line.front()->references, 2u);
    found.clear();
    // The third fragment was in `found` alone and has ended; `line` still holds the other two.
    EXPECT_EQ(LiveFragments(), before + 2);

    SmartFragmentPointer kept = line.front();
    FragmentList next_line;
    next_line.splice(next_line.end(), line, line.begin());
    // Splicing moves the list node, so the count stays at 2: `next_line` and `kept`.
    EXPECT_EQ(kept->references, 2u);
    next_line.clear();
    kept = line.front();
    EXPECT_EQ(LiveFragments(), before + 1);
    // Moving a pointer to itself must not lose the fragment, which `kept` alone holds once the
    // line is cleared.
    kept = std::move(kept);
    line.clear();
    EXPECT_EQ(kept->box.left, 2);

    const SmartFragmentPointer copy = FragmentCreate(*kept);
    // The original's count is copied too and has to start again, or the copy would never end.
    EXPECT_EQ(copy->references, 1u);
  }
  EXPECT_EQ(LiveFragments(), before);
}

TEST(FragmentContainers, MeasureTheirFragments) {
  const FragmentVector none;
  EXPECT_TRUE(BoundingBox(none).IsEmpty());
  const FragmentList line = {FragmentAt(50, 3, 7), FragmentAt(5, 8, 11), FragmentAt(70, 0, 1)};
  EXPECT_EQ(BoundingBox(line), (FragmentBox{5, 0, 79, 17}));
  EXPECT_EQ(TotalPixels(line), 19u);

  PreWord word;
  PreWordFillFromLine(word, line.begin(), std::prev(line.end()));
  EXPECT_EQ(word.box, (FragmentBox{5, 3, 59, 17}));
  EXPECT_EQ(TotalPixels(word.fragments), 18u);
  // An empty stretch must also wipe the box of the earlier filling.
  PreWordFillFromLine(word, line.end(), line.end());
  EXPECT_TRUE(word.fragments.empty());
  EXPECT_TRUE(word.box.IsEmpty());
}

TEST(FragmentContainers, SortByLeftKeepsTheOrderOfEquals) {
  FragmentList line = {FragmentAt(5, 1), FragmentAt(3, 2), FragmentAt(5, 3), FragmentAt(1, 4)};
  FragmentListSortByLeft(line);
  std::vector<int32_t> tops;
  for (const SmartFragmentPointer& fragment : line) tops.push_back(fragment->box.top);
  // The tops tell the fragments apart: 1 and 3 share the left column 5 and stay in that order.
  EXPECT_EQ(tops, (std::vector<int32_t>{4, 2, 1, 3}));
}

}  // namespace
}  // namespace dorvane
