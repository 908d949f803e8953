/*
 * Checks the seed fills in two ways: after each call against a model that fills whole mask runs
 * pixel by pixel, and after the last call against Leptonica's own seed fill. Both tests repeat the
 * call until it reports that no word grew, with `first_call` set only the first time. One feeds
 * the result back through a separate seed image, the other fills in place, so both ways of passing
 * the seed are used. A last test covers refused images and one without rows.
 */
#include "ipcore/ip_seed_fill.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

using Fill = decltype(&IpSeedFill4);

uint32_t Call(Fill fill, PackedImage& destination, PackedImage& seed, PackedImage& mask,
              bool first_call) {
  // Starts as a count that is not 0, so that a fill which never stored it could not pass for
  // finished.
  uint32_t written = ~0u;
  EXPECT_EQ(fill(nullptr, destination.Rows(), seed.Source(), mask.Source(), seed.FullWidth(),
                 seed.FullHeight(), first_call, &written),
            kIpOk);
  return written;
}

// What a pass down and one up reach: whole mask runs, each against the row before it.
PackedImage OneCallByPixel(const PackedImage& seed, const PackedImage& mask, bool corners) {
  // Clipped to the mask on every call. From the second call on this changes nothing, since the
  // seed is then an earlier result.
  PackedImage filled = seed;
  for (int y = 0; y < seed.height; ++y) {
    for (int x = 0; x < seed.width; ++x) filled.Set(x, y, seed.Get(x, y) & mask.Get(x, y));
  }
  const auto fill_row = [&](int y, int before) {
    // `end` is the first pixel after the run, or `first` itself where the mask is clear. It is no
    // mask pixel in either case, so the search goes on behind it.
    for (int first = 0, end; first < seed.width; first = end + 1) {
      for (end = first; end < seed.width && mask.Get(end, y); ++end) {
      }
      if (end == first) continue;
      bool reached = false;
      for (int x = first; x < end; ++x) reached |= filled.Get(x, y) | filled.Get(x, before);
      // With corners, a pixel diagonal to either end of the run reaches it too. Both places may
      // lie in the margin, which is clear.
      if (corners) reached |= filled.Get(first - 1, before) | filled.Get(end, before);
      for (int x = first; x < end && reached; ++x) filled.Set(x, y, 1);
    }
  };
  // Each row sees the row before it already filled, so one pass can carry a seed from the top to
  // the bottom.
  for (int y = 0; y < seed.height; ++y) fill_row(y, y - 1);
  for (int y = seed.height - 1; y >= 0; --y) fill_row(y, y + 1);
  return filled;
}

TEST(IpSeedFill, EachCallReachesWhatOnePassDownAndOneUpReach) {
  for (const int width : {1, 31, 32, 33, 64, 65, 97, 200}) {
    for (const int percent : {40, 65, 90, 98}) {
      for (const bool corners : {false, true}) {
        PackedImage mask = PackedImage::Random(width, 45, width + percent, percent, kIpMargin);
        PackedImage seed = PackedImage::Random(width, 45, percent, 2, kIpMargin);
        const Fill fill = corners ? IpSeedFill8 : IpSeedFill4;
        PackedImage filled(width, 45, kIpMargin);
        bool first_call = true;
        for (uint32_t written = 1; written != 0; first_call = false) {
          const PackedImage expected = OneCallByPixel(seed, mask, corners);
          written = Call(fill, filled, seed, mask, first_call);
          // Compares whole words, margins included, so a bit set outside the image fails as well.
          ASSERT_EQ(filled.words, expected.words) << width << " " << percent << " " << corners;
          // The clipping of the first call is not counted as growth: it may report 0 and still
          // differ from its seed. Later calls that report 0 must have changed nothing.
          if (written == 0) {
            EXPECT_TRUE(first_call || filled.words == seed.words);
          }
          seed = filled;
        }
      }
    }
  }
}

TEST(IpSeedFill, RepeatedCallsEndWhereLeptonicaEnds) {
  PackedImage mask = PackedImage::Random(2480, 200, 1, 55, kIpMargin);
  PackedImage seed = PackedImage::Random(2480, 200, 2, 1, kIpMargin);
  // Copies pixel by pixel, so the test does not depend on how either side lays out its words.
  const auto pix_of = [](const PackedImage& image) {
    PIX* pix = pixCreate(image.width, image.height, 1);
    for (int y = 0; y < image.height; ++y) {
      for (int x = 0; x < image.width; ++x) pixSetPixel(pix, x, y, image.Get(x, y));
    }
    return pix;
  };
  PIX* mask_pix = pix_of(mask);
  PIX* seed_pix = pix_of(seed);
  for (const Fill fill : {IpSeedFill4, IpSeedFill8}) {
    PackedImage filled = seed;
    bool first_call = true;
    while (Call(fill, filled, filled, mask, first_call) != 0) first_call = false;
    // Without a destination Leptonica makes a new image, which has to be destroyed in each round;
    // the mask and the seed serve both fills.
    PIX* expected = pixSeedfillBinary(nullptr, seed_pix, mask_pix, fill == IpSeedFill4 ? 4 : 8);
    PIX* found = pix_of(filled);
    int same = 0;
    pixEqual(expected, found, &same);
    EXPECT_TRUE(same);
    pixDestroy(&expected);
    pixDestroy(&found);
  }
  pixDestroy(&mask_pix);
  pixDestroy(&seed_pix);
}

TEST(IpSeedFill, ImpossibleImagesAreLeftAlone) {
  PackedImage image = PackedImage::Random(3, 1, 1, 50, kIpMargin);
  const PackedImage before = image;
  uint32_t written = 7;
  EXPECT_EQ(IpSeedFill4(nullptr, image.Rows(), {}, image.Source(), 67, 65, true, &written),
            kIpBadArgument);
  EXPECT_EQ(
      IpSeedFill8(nullptr, image.Rows(), image.Source(), image.Source(), 500, 65, true, &written),
      kIpBadArgument);
  // One less than the full height of a single row leaves no rows: this succeeds, and `written`
  // goes from 7 to 0.
  EXPECT_EQ(
      IpSeedFill8(nullptr, image.Rows(), image.Source(), image.Source(), 67, 64, true, &written),
      kIpOk);
  EXPECT_EQ(written, 0u);
  EXPECT_EQ(image.words, before.words);
}

}  // namespace
}  // namespace dorvane
