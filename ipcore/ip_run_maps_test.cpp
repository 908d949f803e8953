/*
 * Checks the run length maps, the comparison of maps and the grey reductions against slow
 * recomputation pixel by pixel. Random bordered images go through an operation whose destination
 * begins with a bit pattern, so that an unwritten pixel or a touched border shows. The expected
 * values come from RunThrough or from arithmetic inside the tests, and ExpectBorderUntouched then
 * looks at the destination's border. Many widths lie on or beside a multiple of a 32-bit word,
 * where the last word is only partly used. The last test passes arguments that must be refused and
 * empty images that must be accepted.
 */
#include "ipcore/ip_run_maps.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "testkit/packed_image.h"

namespace dorvane {
namespace {

using testkit::PackedImage;

IpRows RowsOf(PackedImage& image) {
  return {image.Buffer(), image.stride};
}
IpSourceRows SourceRowsOf(PackedImage& image) {
  return {image.Buffer(), image.stride};
}

// An image in a border, filled so that forgotten pixels and touched borders show.
PackedImage Filled(int width, int height, int depth) {
  PackedImage image(width, height, kIpMargin, depth);
  image.words.assign(image.words.size(), 0xA5A5A5A5);
  return image;
}

// The bits of the border, apart from those that share a word with the image's last pixels.
void ExpectBorderUntouched(const PackedImage& image) {
  // The last word in use may be written to its end: 33 pixels of 8 bits take 9 words, so `end` is
  // 36 and columns 33 to 35 are left out.
  const int end = static_cast<int>(IpRowWords(image.width, image.depth) * 32 / image.depth);
  for (int y = -kIpMargin; y < image.height + kIpMargin; ++y) {
    for (int x = -kIpMargin; x < image.width + kIpMargin; ++x) {
      if (y >= 0 && y < image.height && x >= 0 && x < end) continue;
      // Where the pixel begins in its word. The pattern is cut to one pixel there: at depth 4 the
      // expected values alternate between 10 and 5.
      const int bit = (x + kIpMargin) * image.depth % 32;
      ASSERT_EQ(image.Get(x, y), 0xA5A5A5A5 << bit >> (32 - image.depth)) << x << ", " << y;
    }
  }
}

uint32_t RunThrough(const PackedImage& image, int x, int y, int step_x, int step_y) {
  if (image.Get(x, y) == 0) return 0;
  const auto count = [&](int direction) {
    int pixels = 0;
    for (int i = x, j = y;
         i >= 0 && j >= 0 && i < image.width && j < image.height && image.Get(i, j) != 0;
         i += direction * step_x, j += direction * step_y) {
      ++pixels;
    }
    return pixels;
  };
  // Both counts include the pixel itself, hence the 1 taken off: the third pixel of a run of 5
  // gives 3 + 3 - 1 = 5.
  return static_cast<uint32_t>(std::min(255, count(1) + count(-1) - 1));
}

TEST(IpRunMaps, EveryBlackPixelHasTheLengthOfItsRun) {
  for (const int width : {1, 31, 32, 33, 64, 65, 600}) {
    for (const int percent : {30, 90, 100}) {
      // Only the rows of 600 and the columns of 300 pixels have room for runs over 255, so these
      // sizes are what can reach the cap.
      const int height = width == 65 ? 300 : 20;
      PackedImage image = PackedImage::Random(width, height, 3, percent, kIpMargin);
      PackedImage rows = Filled(width, height, 8), columns = Filled(width, height, 8);
      ASSERT_EQ(IpRowRunLengthMap(nullptr, SourceRowsOf(image), image.FullWidth(),
                                  image.FullHeight(), RowsOf(rows)),
                kIpOk);
      ASSERT_EQ(IpColumnRunLengthMap(nullptr, SourceRowsOf(image), image.FullWidth(),
                                     image.FullHeight(), RowsOf(columns)),
                kIpOk);
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
          ASSERT_EQ(rows.Get(x, y), RunThrough(image, x, y, 1, 0)) << x << ", " << y;
          ASSERT_EQ(columns.Get(x, y), RunThrough(image, x, y, 0, 1)) << x << ", " << y;
        }
      }
      ExpectBorderUntouched(rows);
      ExpectBorderUntouched(columns);
    }
  }
}

TEST(IpRunMaps, ComparesMapsByARatio) {
  struct {
    uint32_t a, b;
  } const terms[] = {{1, 1}, {1, 2}, {3, 2}, {0, 5}, {5, 0}, {0xFFFFFFFF, 0xFFFFFFFE}, {2, 7}};
  for (const int width : {1, 31, 32, 33, 64, 65}) {
    PackedImage a = PackedImage::Random(width, 5, 1, 0, kIpMargin, 8);
    PackedImage b = PackedImage::Random(width, 5, 2, 0, kIpMargin, 8);
    for (const auto [term_a, term_b] : terms) {
      PackedImage black = Filled(width, 5, 1);
      ASSERT_EQ(IpCompareMapsRatio(nullptr, SourceRowsOf(a), term_a, SourceRowsOf(b), term_b,
                                   a.FullWidth(), a.FullHeight(), 8, RowsOf(black)),
                kIpOk);
      // The smaller term as a share of the larger one in 65536ths, rounded down; 3 and 2 give
      // 43690. The shift needs 64 bits, as the terms go up to 0xFFFFFFFF.
      const uint64_t share = (uint64_t{std::min(term_a, term_b)} << 16) / std::max(term_a, term_b);
      const auto scaled = [&](uint64_t value) { return value * share >> 16; };
      for (int y = 0; y < 5; ++y) {
        for (int x = 0; x < width; ++x) {
          const uint64_t of_a = a.Get(x, y), of_b = b.Get(x, y);
          // The map with the smaller term is scaled, the other taken as it is. With terms 3 and 2,
          // a value 3 of b scales to 131070 >> 16 = 1, so it is black against 2 in a, although 3 *
          // 2 equals 2 * 3.
          const bool expected = term_a < term_b ? of_b < scaled(of_a) : scaled(of_b) < of_a;
          ASSERT_EQ(black.Get(x, y), expected) << of_a << " " << of_b;
        }
      }
      ExpectBorderUntouched(black);
    }
  }
}

TEST(IpRunMaps, GreyIsTheWhiteShareOfABlock) {
  const decltype(&IpReduceToGrey2) operations[] = {IpReduceToGrey2, IpReduceToGrey4,
                                                   IpReduceToGrey8};
  for (int factor = 2; factor <= 8; factor *= 2) {
    for (const int width : {1, 7, 8, 9, 31, 33}) {
      for (const int percent : {0, 15, 60, 100}) {
        PackedImage source = PackedImage::Random(width * factor, 3 * factor, 5, percent, kIpMargin);
        PackedImage grey = Filled(width, 3, 4);
        // Factors 2, 4 and 8 give the places 0, 1 and 2.
        ASSERT_EQ(operations[factor / 4](nullptr, RowsOf(grey), grey.FullWidth(), grey.FullHeight(),
                                         SourceRowsOf(source)),
                  kIpOk);
        for (int y = 0; y < 3; ++y) {
          for (int x = 0; x < width; ++x) {
            int white = 0;
            for (int i = 0; i < factor * factor; ++i) {
              white += source.Get(x * factor + i % factor, y * factor + i / factor) == 0;
            }
            // One white pixel in a block of 4 gives 15 / 4 = 3; ten in a block of 16 give 150 / 16
            // = 9.
            ASSERT_EQ(grey.Get(x, y), static_cast<uint32_t>(15 * white / (factor * factor)));
          }
          // Eight grey pixels fill a word. At other widths the pixel after the last one shares its
          // word, which ExpectBorderUntouched skips; it must be cleared and not keep the pattern.
          if (width % 8 != 0) {
            ASSERT_EQ(grey.Get(width, y), 0u);
          }
        }
        ExpectBorderUntouched(grey);
      }
    }
  }
}

TEST(IpRunMaps, RefusesImpossibleArguments) {
  PackedImage map(40, 8, kIpMargin, 8), pixels(40, 8, kIpMargin);
  const int width = map.FullWidth(), height = map.FullHeight();
  const auto compare = [&](uint32_t term_a, uint32_t term_b, int full_width, int depth) {
    return IpCompareMapsRatio(nullptr, SourceRowsOf(map), term_a, SourceRowsOf(map), term_b,
                              full_width, height, depth, RowsOf(pixels));
  };
  EXPECT_EQ(compare(1, 1, width, 4), kIpBadDepth);
  EXPECT_EQ(compare(0, 0, width, 8), kIpBadArgument);
  EXPECT_EQ(compare(1, 1, 10 * width, 8), kIpBadArgument);
  // Nothing is left between the borders, which is an empty image and no error.
  EXPECT_EQ(compare(1, 1, 2 * kIpMargin, 8), kIpOk);
  // With no rows to write even a missing destination is accepted; the next line has rows and is
  // refused.
  EXPECT_EQ(IpRowRunLengthMap(nullptr, SourceRowsOf(pixels), width, 2 * kIpMargin, {}), kIpOk);
  EXPECT_EQ(IpRowRunLengthMap(nullptr, SourceRowsOf(pixels), width, height, {}), kIpBadArgument);
  EXPECT_EQ(IpColumnRunLengthMap(nullptr, {}, width, height, RowsOf(map)), kIpBadArgument);
  // The sizes are the destination's, so 40 grey pixels need 320 source pixels in a row, and this
  // source has 40.
  EXPECT_EQ(IpReduceToGrey8(nullptr, RowsOf(map), width, height, SourceRowsOf(pixels)),
            kIpBadArgument);
}

}  // namespace
}  // namespace dorvane
