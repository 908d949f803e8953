/*
 * Compares the measures with answers found pixel by pixel in the drawn form of random bitmaps, and
 * with small pictures worked out by hand. Margins are inked before the measures that must see the
 * image alone, and some bitmaps are turned to library order, so that neither may change a result.
 */
#include "engine/bitmap/bitmap_measures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/bitmap/int_profile.h"
#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

// What a measure of the image must not see.
void InkTheMargins(Bitmap& bitmap) {
  BitmapFillMargins(bitmap, true);
}

TEST(BitmapMeasures, AgreeWithSinglePixels) {
  std::mt19937 random(1);
  for (int round = 0; round < 600; ++round) {
    const int width = 1 + static_cast<int>(random() % 200);
    const int height = 1 + static_cast<int>(random() % 8);
    Bitmap bitmap = RandomBitmap(width, height, random(), round % 4);
    const Art art = BitmapArt(bitmap);
    // The box starts inside out, so the first ink pixel sets all four sides. Without ink the right
    // side stays at -1, which is how the blank image is told below.
    Rect bounds = {width, height, -1, -1};
    // The expected columns are rounded up to whole bytes because ink may lie in the last, partial
    // one. The profile under test is rounded down: at width 13 there are 16 expected counters, of
    // which 8 are compared.
    IntProfile columns(size_t(width + 7) / 8 * 8), rows(static_cast<size_t>(height));
    RunShape runs;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        if (art[size_t(y)][size_t(x)] != '#') continue;
        bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x), y};
        ++columns[size_t(x)];
        ++rows[size_t(y)];
        if (x == 0 || art[size_t(y)][size_t(x - 1)] != '#') RunShapeAppend(runs, y, {x, x});
        // The run was appended with its first pixel alone, so its end and the right side of the
        // box are carried along by hand.
        runs.runs.back().last = x;
        runs.box.right = std::max(runs.box.right, x);
      }
    }
    if (bounds.right < 0) bounds = {-1, -1, -1, -1};

    IntProfile profile(rows.size());
    // Row profile and pixel count take in the margins, so they have to be checked before the
    // margins are inked.
    BitmapRowProfile(bitmap, {0, 0, width - 1, height - 1}, profile);
    ASSERT_EQ(profile, rows);
    int64_t ink = 0;
    for (const int32_t row : rows) ink += row;
    ASSERT_EQ(BitmapCountPixels(bitmap), ink);

    InkTheMargins(bitmap);
    if (round % 3 == 0) bitmap.TurnTo(PixelOrder::kLibrary);
    ASSERT_EQ(BitmapInkBounds(bitmap), bounds);
    ASSERT_EQ(BitmapFirstInkRow(bitmap), bounds.top);
    ASSERT_EQ(BitmapLastInkRow(bitmap), bounds.bottom);
    ASSERT_EQ(BitmapToRunShape(bitmap), runs);
    profile.assign(size_t(width) / 8 * 8, 0);
    BitmapColumnProfile(bitmap, {0, 0, width - 1, height - 1}, profile);
    ASSERT_TRUE(std::equal(profile.begin(), profile.end(), columns.begin()));
  }
}

TEST(BitmapMeasures, ColumnProfileStartsAtAWholeByte) {
  const Bitmap bitmap = BitmapFromArt({"........#.......#", "........#########"});
  // The counters start at 10 to show that ink is added to them. Column 13 is rounded down to 8,
  // row 0 is outside the box, and the length of 8 leaves out the ink in column 16.
  IntProfile profile(8, 10);
  BitmapColumnProfile(bitmap, {13, 1, 16, 1}, profile);
  EXPECT_EQ(profile, IntProfile(8, 11));
}

TEST(BitmapMeasures, EqualityIsOfTheImagesAlone) {
  std::mt19937 random(2);
  for (int round = 0; round < 300; ++round) {
    const int width = 1 + static_cast<int>(random() % 100);
    const Bitmap a = RandomBitmap(width, 3, random());
    // These margins put the image at another place in its buffer than in a, so equality cannot
    // rest on equal layouts.
    Bitmap b(width, 3, {1, 0, 64, 32});
    BitmapCopyRect(a, 0, 0, width, 3, b, 0, 0);
    InkTheMargins(b);
    if (round % 2 == 0) b.TurnTo(PixelOrder::kLibrary);
    ASSERT_TRUE(BitmapEqual(a, b));
    b.TurnTo(PixelOrder::kEngine);
    // Raw pixels count from the margins: 64 columns on the left and 1 row on top make buffer row 3
    // the last image row. Changing a single pixel there must be noticed.
    const int x = 64 + static_cast<int>(random() % static_cast<unsigned>(width));
    BitmapSetPixelRaw(b, x, 3, !BitmapGetPixelRaw(b, x, 3));
    ASSERT_FALSE(BitmapEqual(a, b));
  }
  EXPECT_FALSE(BitmapEqual(Bitmap(3, 4), Bitmap(4, 4)));
}

TEST(BitmapMeasures, RunHistogramsSeeTheImageAlone) {
  Bitmap bitmap = BitmapFromArt({"###..#.", "#......", "###...#"});
  InkTheMargins(bitmap);
  const IpRunCounting counting{.edge_runs = true, .overflow = true};
  IntProfile rows(4), alternate(4), columns(3);
  EXPECT_EQ(BitmapRunHistogram(bitmap, rows, 1, counting), 0);
  EXPECT_EQ(BitmapRunHistogram(bitmap, alternate, 2, counting), 0);
  EXPECT_EQ(BitmapColumnRunHistogram(bitmap, columns, counting), 0);
  // The rows hold runs of 3 and 1, then 1, then 3 and 1: three of length 1 and two of length 3.
  // With a step of 2 the middle row drops out.
  EXPECT_EQ(rows, (IntProfile{0, 3, 0, 2}));
  EXPECT_EQ(alternate, (IntProfile{0, 2, 0, 2}));
  EXPECT_EQ(columns, (IntProfile{0, 6, 1}));  // the run of three among those of two
  EXPECT_EQ(BitmapRunHistogram(bitmap, rows, 1, {IpRunMeasure::kPitch, true}), -8);
}

TEST(BitmapMeasures, TooManyRunsMakeNoShape) {
  for (const int rows : {15, 16}) {
    Bitmap bitmap(8192, rows);
    // Every other pixel is black, in either byte order, which makes 4096 runs a row. Fifteen rows
    // give 61,440 runs and stay below the limit; sixteen give 65,536 and pass it.
    std::ranges::fill(bitmap.Buffer(), 0x55555555);
    EXPECT_EQ(BitmapToRunShape(bitmap).runs.size(), rows == 15 ? 15 * 4096u : 0u);
  }
}

}  // namespace
}  // namespace dorvane
