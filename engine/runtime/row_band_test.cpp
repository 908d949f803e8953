/*
 * Checks the band's limits with boxes whose middle row falls on or just beside them.
 */
#include "engine/runtime/row_band.h"

#include <gtest/gtest.h>

namespace dorvane {
namespace {

TEST(RowBand, LeavesOutBoxesByTheirMiddleRow) {
  EXPECT_FALSE(RowBandExcludes({0, 0, 9, 0}));
  RowBandSetTop(100);
  // The middle of 90 and 109 is 99, just above the band; with 110 it is 100, the first row inside.
  EXPECT_TRUE(RowBandExcludes({0, 90, 9, 109}));
  EXPECT_FALSE(RowBandExcludes({0, 90, 9, 110}));
  RowBandSetBottom(200);
  EXPECT_TRUE(RowBandExcludes({0, 200, 9, 202}));
  RowBandReset();
  EXPECT_EQ(RowBandGetTop(), -1);
  EXPECT_TRUE(RowBandExcludes({0, -3, 9, -2}));  // rounded down: row -3
  EXPECT_FALSE(RowBandExcludes({0, 200, 9, 202}));
}

}  // namespace
}  // namespace dorvane
