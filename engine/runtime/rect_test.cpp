/*
 * Checks how Rect measures itself and how BoxUnion merges boxes, above all when one of them is
 * empty.
 */
#include "engine/runtime/rect.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(Rect, CountsPixelsAndIsEmptyWithEitherSideInverted) {
  EXPECT_EQ((Rect{3, 5, 3, 5}.Width()), 1);
  EXPECT_EQ((Rect{-2, 5, 7, 9}.Width()), 10);
  EXPECT_EQ((Rect{-2, 5, 7, 9}.Height()), 5);
  // The last two are inverted in one direction only: {4, 0, 3, 9} spans ten rows, yet its height
  // must be 0, too.
  for (const Rect& empty : {Rect{}, Rect{4, 0, 3, 9}, Rect{0, 4, 9, 3}}) {
    EXPECT_TRUE(empty.IsEmpty());
    EXPECT_EQ(empty.Width(), 0);
    EXPECT_EQ(empty.Height(), 0);
  }
}

TEST(Rect, UnionTakesTheOuterSidesAndIgnoresEmptyBoxes) {
  const Rect real = {5, 10, 50, 20};
  Rect unknown = kUnknownBox;
  // Taking outer sides alone would fail for Rect{}, whose left 0 and top 1 would replace 5 and 10.
  for (const Rect& empty : {Rect{}, unknown}) {
    Rect grown = empty;
    BoxUnion(grown, real);
    EXPECT_EQ(grown, real);
    BoxUnion(grown, empty);
    EXPECT_EQ(grown, real);
  }
  Rect both = real;
  BoxUnion(both, {0, 15, 7, 90});
  EXPECT_EQ(both, (Rect{0, 10, 50, 90}));
}

}  // namespace
}  // namespace dorvane
