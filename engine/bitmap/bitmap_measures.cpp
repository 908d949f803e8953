/*
 * Measures the ink of a bitmap in three ways. The counts add up whole buffer rows and so include
 * the margins; bounds, ink rows and equality go through ImageWord, which masks the last word of a
 * row; column profiles and runs read bytes in engine order, while the histograms are left to the
 * image library. Functions that need one pixel order hold it with a scope, so the caller's bitmap
 * is back in its own order on return.
 */
#include "engine/bitmap/bitmap_measures.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"

namespace dorvane {
namespace {

constexpr size_t kRunLimit = 65'535;

// A word of the image as a library word, without what belongs to the right margin.
uint32_t ImageWord(const Bitmap& bitmap, int y, int word) {
  const uint32_t pixels = PixelWord(bitmap.Words(y)[word], bitmap.order());
  // At width 100, word 3 reaches 128 - 100 = 28 pixels past the edge, and the mask keeps its upper
  // 4 bits. For words up to the last one of the row the shift stays below 32, as it must.
  const int beyond = 32 * (word + 1) - bitmap.width();
  return beyond > 0 ? pixels & ~0u << beyond : pixels;
}

bool RowHasInk(const Bitmap& bitmap, int y) {
  const int last = bitmap.words_per_row() - 1;
  if (last < 0) return false;
  const uint32_t* const words = bitmap.Words(y);
  // The last word comes masked and in library order, the others raw in whatever order the bitmap
  // has. Mixing them does no harm, because only zero or not zero counts.
  return std::accumulate(words, words + last, ImageWord(bitmap, y, last), std::bit_or<>()) != 0;
}

// The library counts without a sign.
std::span<uint32_t> Counters(std::span<int32_t> histogram) {
  return {reinterpret_cast<uint32_t*>(histogram.data()), histogram.size()};
}

}  // namespace

int64_t BitmapCountPixels(const Bitmap& bitmap) {
  return BitCountInk(bitmap.Buffer());
}

int BitmapRowInkCount(const Bitmap& bitmap, int buffer_row) {
  return static_cast<int>(
      BitCountInk({bitmap.BufferWords(buffer_row), static_cast<size_t>(bitmap.stride() / 4)}));
}

int BitmapFirstInkRow(const Bitmap& bitmap) {
  for (int y = 0; y < bitmap.height(); ++y) {
    if (RowHasInk(bitmap, y)) return y;
  }
  return -1;
}

int BitmapLastInkRow(const Bitmap& bitmap) {
  int y = bitmap.height() - 1;
  while (y >= 0 && !RowHasInk(bitmap, y)) --y;
  return y;
}

Rect BitmapInkBounds(const Bitmap& bitmap) {
  const int top = BitmapFirstInkRow(bitmap);
  if (top < 0) return {-1, -1, -1, -1};
  const int bottom = BitmapLastInkRow(bitmap);
  const int last_word = bitmap.words_per_row() - 1;
  // The bounds start at the far sides and close in on the ink. That works only because the blank
  // image has already left: without ink they would stay crossed.
  int left = bitmap.width() - 1;
  int right = 0;
  // From both ends, each row only as far as it may still widen the bounds.
  for (int y = top; y <= bottom; ++y) {
    // The limit follows left as it shrinks: once ink is known at column 40, later rows are read
    // only up to word 1. Ink at column 37 is bit 5 from the top of word 1, so 32 + 5 = 37.
    for (int word = 0; word <= left / 32; ++word) {
      const uint32_t pixels = ImageWord(bitmap, y, word);
      if (pixels != 0) left = std::min(left, 32 * word + std::countl_zero(pixels));
    }
    for (int word = last_word; word >= right / 32; --word) {
      const uint32_t pixels = ImageWord(bitmap, y, word);
      if (pixels != 0) right = std::max(right, 32 * word + 31 - std::countr_zero(pixels));
    }
  }
  return {left, top, right, bottom};
}

bool BitmapEqual(const Bitmap& a, const Bitmap& b) {
  if (a.width() != b.width() || a.height() != b.height()) return false;
  // With both in one order, all words but the last can be compared as they lie. An image of width
  // 0 has no last word, and the loop is left out for it.
  PixelOrderScope order(a, b.order());
  const int last = a.words_per_row() - 1;
  for (int y = 0; y < a.height() && last >= 0; ++y) {
    if (!std::equal(a.Words(y), a.Words(y) + last, b.Words(y))) return false;
    if (ImageWord(a, y, last) != ImageWord(b, y, last)) return false;
  }
  return true;
}

void BitmapRowProfile(const Bitmap& bitmap, const Rect& box, std::span<int32_t> profile) {
  for (int y = box.top; y <= box.bottom; ++y) {
    profile[static_cast<size_t>(y - box.top)] = BitmapRowInkCount(bitmap, bitmap.margins().top + y);
  }
}

void BitmapColumnProfile(const Bitmap& bitmap, const Rect& box, std::span<int32_t> profile) {
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  for (int y = box.top; y <= box.bottom; ++y) {
    // A box that starts at column 13 is read from byte 1, which is column 8.
    const uint8_t* byte = bitmap.Row(y) + box.left / 8;
    // A rest of fewer than 8 counters is left alone: a profile of 20 covers 16 columns.
    for (size_t i = 0; i + 8 <= profile.size(); i += 8, ++byte) {
      if (*byte == 0) continue;
      for (size_t bit = 0; bit < 8; ++bit) profile[i + bit] += *byte >> (7 - bit) & 1;
    }
  }
}

int BitmapRunHistogram(const Bitmap& bitmap, std::span<int32_t> histogram, int row_step,
                       const IpRunCounting& counting) {
  // The library gets the exact image size and rows without the border, so ink in the margins does
  // not count and no margins are needed.
  PixelOrderScope order(bitmap, PixelOrder::kLibrary);
  return IpResult(IpRunLengthHistogram(EngineIpContext(), ImageRows(bitmap), 0, 0, bitmap.width(),
                                       bitmap.height(), row_step, counting, Counters(histogram)));
}

int BitmapColumnRunHistogram(const Bitmap& bitmap, std::span<int32_t> histogram,
                             const IpRunCounting& counting) {
  PixelOrderScope order(bitmap, PixelOrder::kLibrary);
  return IpResult(IpColumnRunLengthHistogram(EngineIpContext(), ImageRows(bitmap), 0, 0,
                                             bitmap.width(), bitmap.height(), counting,
                                             Counters(histogram)));
}

RunShape BitmapToRunShape(const Bitmap& bitmap) {
  PixelOrderScope order(bitmap, PixelOrder::kEngine);
  RunShape shape;
  for (int y = 0; y < bitmap.height(); ++y) {
    BitRowVisitRuns(bitmap.Row(y), 0, bitmap.width(), [&](int first, int last) {
      RunShapeAppend(shape, y, {first, last});
    });
    // The check comes after each row, so the list may pass the limit by the runs of one row before
    // it is dropped.
    if (shape.runs.size() >= kRunLimit) return {};
  }
  return shape;
}

}  // namespace dorvane
