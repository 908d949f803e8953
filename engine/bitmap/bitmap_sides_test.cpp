// Every operation on the smallest images and on the longest ones, one pixel wide or high.
#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "engine/bitmap/bitmap_depth.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/reconstruct.h"
#include "engine/bitmap/run_profile.h"

namespace dorvane {
namespace {

// The parameter is width and height. The members read it while the fixture is built, so each test
// starts with its size and the expected number of pixels at hand.
class Sides : public testing::TestWithParam<std::pair<int, int>> {
 protected:
  // The margins are cleared last because BitmapSetAll blackens the whole buffer; the other way
  // round they would stay black.
  Bitmap Black() const {
    Bitmap bitmap(width, height);
    BitmapSetAll(bitmap);
    BitmapFillMargins(bitmap, false);
    return bitmap;
  }

  int width = GetParam().first, height = GetParam().second;
  int64_t area = int64_t{width} * height;
};

TEST_P(Sides, Measures) {
  const Bitmap black = Black();
  const Rect whole = {0, 0, width - 1, height - 1};
  EXPECT_EQ(BitmapCountPixels(black), area);
  EXPECT_EQ(BitmapInkBounds(black), whole);
  const RunShape shape = BitmapToRunShape(black);
  EXPECT_EQ(shape.box, whole);
  EXPECT_EQ(shape.runs.size(), size_t(height));
}

TEST_P(Sides, RunsAndRegions) {
  const Bitmap black = Black();
  Bitmap result(width, height);
  // A run has to be longer than the limit to stay: a row of `width` pixels passes width - 1, while
  // a column of `height` pixels fails at `height`.
  BitmapRunFilterH(black, width - 1, result);
  EXPECT_TRUE(BitmapEqual(result, black));
  BitmapRunFilterV(black, height, result);
  EXPECT_TRUE(BitmapIsEmpty(result));

  for (const ReconstructMode mode :
       {ReconstructMode::kFourConnected, ReconstructMode::kEightConnected,
        ReconstructMode::kVerticalRun, ReconstructMode::kHorizontalRun}) {
    // Reconstruction takes what it reaches out of the mask, so each mode needs a fresh one. The
    // marker is the last pixel of the image; 32 is the margin in raw coordinates.
    Bitmap marker(width, height), mask = Black();
    BitmapSetPixelRaw(marker, 32 + width - 1, 32 + height - 1, true);
    BitmapClear(result);
    EXPECT_EQ(MorphReconstruct(marker, mask, result, mode, 4), 0);
    // From one pixel of a 31'999 x 1 image the vertical mode reaches 1 pixel and the other three
    // reach 31'999.
    const int64_t reached = mode == ReconstructMode::kVerticalRun     ? height
                            : mode == ReconstructMode::kHorizontalRun ? width
                                                                      : area;
    EXPECT_EQ(BitmapCountPixels(result), reached);
    EXPECT_EQ(BitmapCountPixels(mask), area - reached);
  }
  EXPECT_EQ(BitmapFillHoles(Bitmap(width, height), result, HoleFill::kEightConnectedInk), 0);
  EXPECT_TRUE(BitmapIsEmpty(result));
}

TEST_P(Sides, OtherScalesAndDepths) {
  const Bitmap black = Black();
  Bitmap doubled(2 * width, 2 * height), wide(2 * width, height), result(width, height);
  EXPECT_EQ(BitmapExpand2(black, doubled), 0);
  EXPECT_EQ(BitmapCountPixels(doubled), 4 * area);
  EXPECT_EQ(BitmapScale(doubled, result, 4), 0);
  EXPECT_TRUE(BitmapEqual(result, black));
  EXPECT_EQ(BitmapDoubleWidth(black, wide), 0);
  EXPECT_EQ(BitmapReduce(wide, result, RasterOpCode::kAnd), 0);
  EXPECT_TRUE(BitmapEqual(result, black));
  // At shifts of 1 the mask covers `doubled` exactly, so XOR of black with black clears every
  // pixel.
  BitmapCombineScaled(doubled, black, 1, 1, RasterOpCode::kXor);
  EXPECT_TRUE(BitmapIsEmpty(doubled));

  // A pixel comes out black where its row run is longer than its column run; the equal runs of a 1
  // x 1 image give none.
  RunLengthMapCompareRatio(BitmapRowRunLengthMap(black), BitmapColumnRunLengthMap(black), 1, 1,
                           result);
  EXPECT_EQ(BitmapCountPixels(result), width > height ? area : 0);
}

TEST_P(Sides, MorphologyAndProfiles) {
  const Bitmap black = Black(), blank(width, height);
  Bitmap result(width, height);
  MorphErode(black, result, kStrelBox2x2);
  EXPECT_TRUE(BitmapIsEmpty(result));
  MorphClose(black, result, kStrelBox6x6);
  EXPECT_TRUE(BitmapEqual(result, black));
  MorphOpenLine(black, result, 62);
  EXPECT_EQ(BitmapCountPixels(result), width >= 62 ? area : 0);
  // A line of 39 fits at height - 38 positions: 31'961 for 31'999, none for 1.
  MorphErodeVLine(black, result, 39);
  EXPECT_EQ(BitmapCountPixels(result), std::max(height - 38, 0));
  // The limit is inclusive here: a blank row of `width` pixels is filled at `width`, but a blank
  // column of `height` pixels is not at height - 1.
  RunLengthClose(blank, result, width, EdgeGaps::kFill);
  EXPECT_TRUE(BitmapEqual(result, black));
  RunLengthCloseV(blank, result, height - 1, EdgeGaps::kFill);
  EXPECT_TRUE(BitmapIsEmpty(result));

  const int limits[] = {1};
  // The two run profiles take in whole bytes only: 31'999 columns make 3'999 bytes or 31'992
  // columns, and a width of 1 makes none.
  const int byte_columns = width / 8 * 8;
  EXPECT_EQ(RunProfileRows(black, limits)[0].back(), byte_columns > 0 ? height : 0);
  EXPECT_EQ(RunProfileColumns(black, limits)[0].back(), byte_columns);
  const Rect whole = {0, 0, width - 1, height - 1};
  const auto columns = LongestRunProfile(black, RunColour::kBlack, RunDirection::kColumns, whole);
  EXPECT_EQ(columns.back(), (LongestRun{height, 0}));
  const auto rows = LongestRunProfile(black, RunColour::kBlack, RunDirection::kRows, whole);
  EXPECT_EQ(rows.back(), (LongestRun{width - 1, 0}));
}

// What an impossible size gives, and every operation takes.
TEST(WithoutPixels, NothingComesOfNothing) {
  // Default bitmaps have no pixels. The calls below without an expectation only have to return.
  Bitmap nothing, result, square(8, 8);
  BitmapRotate90Cw(nothing, result);
  BitmapRotate180(nothing, nothing);
  EXPECT_FALSE(BitmapRotate90Ccw(nothing));
  BitmapRunFilterH(nothing, 3, result);
  BitmapRunFilterV(nothing, 3, nothing);
  RunLengthMapCompareRatio(BitmapRowRunLengthMap(nothing), BitmapColumnRunLengthMap(nothing), 1, 1,
                           result);
  EXPECT_EQ(BitmapReduceToDepth(nothing, 2).Row(0)[0], 0xFF);
  for (const auto expand : {BitmapExpand2, BitmapExpand4, BitmapExpand8, BitmapExpand16}) {
    EXPECT_EQ(expand(nothing, result), -8);
    EXPECT_EQ(expand(nothing, square), -8);
    EXPECT_EQ(expand(Bitmap(0, 0), nothing), -8);
  }
  // Unlike expansion, resizing in one direction accepts two empty bitmaps as matching sizes and
  // reports success.
  for (const auto resize : {BitmapReduce, BitmapHalveHeight}) {
    EXPECT_EQ(resize(nothing, result, RasterOpCode::kOr), 0);
  }
  EXPECT_EQ(BitmapDoubleWidth(nothing, result), 0);
  EXPECT_EQ(BitmapDoubleHeight(nothing, result), 0);
  BitmapScale(nothing, result, 1);
  BitmapCombineScaled(nothing, square, 1, 1, RasterOpCode::kOr);
  BitmapCombineScaled(square, nothing, 1, 1, RasterOpCode::kOr);
  EXPECT_TRUE(BitmapToRunShape(nothing).IsEmpty());
  EXPECT_EQ(BitmapInkBounds(nothing), (Rect{-1, -1, -1, -1}));
  MorphReconstruct(nothing, result, nothing, ReconstructMode::kEightConnected, 4);
  BitmapFillHoles(nothing, result, HoleFill::kEightConnectedInk);
  const int limits[] = {1};
  // Even without rows or columns a profile holds an entry, so index 0 can be read.
  EXPECT_EQ(RunProfileRows(nothing, limits)[0][0], 0);
  EXPECT_EQ(RunProfileColumns(nothing, limits)[0][0], 0);
}

// 31'999 is 999 words of 32 pixels and 31 more, so the last word is not full; a side of 1 does not
// even fill a byte.
INSTANTIATE_TEST_SUITE_P(All, Sides,
                         testing::Values(std::pair{1, 1}, std::pair{31'999, 1},
                                         std::pair{1, 31'999}));

}  // namespace
}  // namespace dorvane
