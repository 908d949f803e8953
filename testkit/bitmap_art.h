// Bitmaps as tests write and read them: lines of text, '#' for ink.
//
//   const Bitmap ring = BitmapFromArt({"###", "#.#", "###"});
//   EXPECT_EQ(BitmapArt(filled), (Art{"###", "###", "###"}));
#ifndef DORVANE_TESTKIT_BITMAP_ART_H_
#define DORVANE_TESTKIT_BITMAP_ART_H_

#include <random>
#include <string>
#include <vector>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

using Art = std::vector<std::string>;

inline Bitmap BitmapFromArt(const Art& lines, const BitmapMargins& margins = kLibraryMargins) {
  const size_t width = lines.empty() ? 0 : lines[0].size();
  Bitmap bitmap(static_cast<int>(width), static_cast<int>(lines.size()), margins);
  for (int y = 0; y < bitmap.height(); ++y) {
    for (int x = 0; x < bitmap.width(); ++x) {
      if (lines[size_t(y)][size_t(x)] == '#') BitSpanSet(bitmap.Row(y), x, x);
    }
  }
  return bitmap;
}

inline Art BitmapArt(const Bitmap& bitmap) {
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  Art lines;
  for (int y = 0; y < bitmap.height(); ++y) {
    std::string& line = lines.emplace_back();
    for (int x = 0; x < bitmap.width(); ++x) line += BitmapGetPixel(bitmap, x, y) ? '#' : '.';
  }
  return lines;
}

inline Bitmap BitmapFromPage(const PageImage& page) {
  return BitmapFromRows(page.width, page.height, kLibraryMargins, page.Row(0),
                        static_cast<int>(page.stride));
}

// Blobs rather than noise: each pixel looks like its left or upper neighbour more often than not,
// and `percent` of them are ink in the long run.
inline Bitmap RandomBitmap(int width, int height, unsigned seed, int percent = 50,
                           const BitmapMargins& margins = kLibraryMargins) {
  Bitmap bitmap(width, height, margins);
  std::mt19937 random(seed);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const unsigned choice = random() % 100;
      bool ink = random() % 100 < static_cast<unsigned>(percent);
      if (choice < 35 && x > 0) ink = BitmapGetPixel(bitmap, x - 1, y);
      if (choice >= 65 && y > 0) ink = BitmapGetPixel(bitmap, x, y - 1);
      if (ink) BitSpanSet(bitmap.Row(y), x, x);
    }
  }
  return bitmap;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_BITMAP_ART_H_
