/*
 * Holds MorphReconstruct to a flood fill that visits one pixel at a time, and pins refusals,
 * buffer edges and hole filling with small drawn images. Random masks and markers are first turned
 * into text art, so the expected pixels are worked out before the call changes the bitmaps. Two
 * sets of margins are used because the margins decide how the connected modes work.
 */
#include "engine/bitmap/reconstruct.h"

#include <gtest/gtest.h>

#include <random>

#include "testkit/bitmap_art.h"

namespace dorvane {
namespace {

using testkit::Art;
using testkit::BitmapArt;
using testkit::BitmapFromArt;
using testkit::RandomBitmap;

// Two of the four lie under 32, so the connected modes can't work on whole words here and must
// reach everything.
constexpr BitmapMargins kNarrowMargins = {1, 0, 32, 32};

// One pixel at a time.
void FloodFrom(int x, int y, ReconstructMode mode, Art& mask, Art& output) {
  // The row test comes first, so mask[0] is read only when there is a row.
  if (y < 0 || y >= int(mask.size()) || x < 0 || x >= int(mask[0].size())) return;
  if (mask[size_t(y)][size_t(x)] != '#') return;
  // Clearing the pixel ends the recursion, and leaves in `mask` just what was not reached.
  mask[size_t(y)][size_t(x)] = '.';
  output[size_t(y)][size_t(x)] = '#';
  for (int dy = -1; dy <= 1; ++dy) {
    for (int dx = -1; dx <= 1; ++dx) {
      const bool reached = mode == ReconstructMode::kVerticalRun     ? dx == 0
                           : mode == ReconstructMode::kHorizontalRun ? dy == 0
                           : mode == ReconstructMode::kFourConnected ? dx == 0 || dy == 0
                                                                     : true;
      if (reached) FloodFrom(x + dx, y + dy, mode, mask, output);
    }
  }
}

TEST(Reconstruct, EqualsAFloodFill) {
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    // Runs through the enum's values 3 to 6. The other choices below repeat every 3, 5 and 7
    // rounds, which share no factor with 4, so each mode meets all of them.
    const auto mode = ReconstructMode(3 + round % 4);
    const BitmapMargins margins = round % 3 == 0 ? kLibraryMargins : kNarrowMargins;
    const int width = 1 + static_cast<int>(random() % 80);
    const int height = 1 + static_cast<int>(random() % 12);
    Bitmap mask =
        RandomBitmap(width, height, random(), 30 + static_cast<int>(random() % 30), margins);
    Bitmap marker = RandomBitmap(width, height, random(), 5, margins);
    Bitmap output(width, height, margins);
    Art rest = BitmapArt(mask);
    Art reached(rest.size(), std::string(size_t(width), '.'));
    const Art seeds = BitmapArt(marker);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        if (seeds[size_t(y)][size_t(x)] == '#') FloodFrom(x, y, mode, rest, reached);
      }
    }
    if (round % 5 == 0) mask.TurnTo(PixelOrder::kLibrary);
    // In place, the marker's own pixels outside the mask must vanish too, as `reached` holds none
    // of them.
    const bool in_place = round % 7 == 0;
    Bitmap& target = in_place ? marker : output;
    ASSERT_EQ(MorphReconstruct(marker, mask, target, mode, 4), 0);
    ASSERT_EQ(BitmapArt(target), reached) << "mode " << int(mode) << " round " << round;
    // Reached pixels move, so the mask must keep exactly what the flood fill left.
    ASSERT_EQ(BitmapArt(mask), rest) << "mode " << int(mode) << " round " << round;
  }
}

// The seed at (2, 0) goes down to (2, 1), left to (1, 1) and over the corner up to (0, 0), so one
// round must also lead upwards again.
TEST(Reconstruct, ReachesTheLastRowOfABufferAndPastTheEndsOfASpan) {
  Bitmap mask = BitmapFromArt({"#.#", ".##"}, kNoMargins);
  Bitmap marker = BitmapFromArt({"..#", "..."}, kNoMargins);
  Bitmap output(3, 2, kNoMargins);
  EXPECT_EQ(MorphReconstruct(marker, mask, output, ReconstructMode::kEightConnected, 1), 0);
  EXPECT_EQ(BitmapArt(output), (Art{"#.#", ".##"}));
  EXPECT_TRUE(BitmapIsEmpty(mask));

  Bitmap last = BitmapFromArt({"...", "##."}, kNoMargins);
  Bitmap seed = BitmapFromArt({"...", "#.."}, kNoMargins);
  // With small margins the result is added to the output, where the first case would otherwise
  // still show.
  BitmapClear(output);
  EXPECT_EQ(MorphReconstruct(seed, last, output, ReconstructMode::kFourConnected, 1), 0);
  EXPECT_EQ(BitmapArt(output), (Art{"...", "##."}));
}

TEST(Reconstruct, RefusesWhatDoesNotFit) {
  Bitmap a(10, 4), b(10, 5), c(10, 4, kNoMargins);
  EXPECT_EQ(MorphReconstruct(a, a, b, ReconstructMode::kFourConnected, 1), -3);
  EXPECT_EQ(MorphReconstruct(a, a, c, ReconstructMode::kFourConnected, 1), -3);  // other strides
  EXPECT_EQ(MorphReconstruct(a, a, a, ReconstructMode::kFourConnected, 0), -1);
  EXPECT_EQ(BitmapFillHoles(a, b, HoleFill::kFourConnectedInk), -3);
}

TEST(Reconstruct, FillsHolesButNotBays) {
  // The left box is closed along its sides. The right ring hangs together only at corners, such as
  // (7, 0) and (6, 1), so the choice of ink decides about that one alone.
  const Bitmap image = BitmapFromArt({
      ".####..##..",
      ".#..#.#..#.",
      ".#..#.#...#",
      ".####.#..#.",
      ".......##..",
  });
  for (const BitmapMargins& margins : {kLibraryMargins, kNarrowMargins}) {
    Bitmap source(image.width(), image.height(), margins),
        filled(image.width(), image.height(), margins);
    BitmapCopyRect(image, 0, 0, image.width(), image.height(), source, 0, 0);
    EXPECT_EQ(BitmapFillHoles(source, filled, HoleFill::kEightConnectedInk), 0);
    EXPECT_EQ(BitmapArt(filled),
              (Art{".####..##..", ".####.####.", ".####.#####", ".####.####.", ".......##.."}));
    // Four-connected ink leaks at its corners.
    EXPECT_EQ(BitmapFillHoles(source, source, HoleFill::kFourConnectedInk), 0);
    // The call above wrote over its own source, so it has to come after the one that still needs
    // the holes.
    EXPECT_EQ(BitmapArt(source),
              (Art{".####..##..", ".####.#..#.", ".####.#...#", ".####.#..#.", ".......##.."}));
  }
}

}  // namespace
}  // namespace dorvane
