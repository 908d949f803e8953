/*
 * Changes the size of bitmaps by powers of two. Exact halving and doubling of one direction is
 * done here, on bytes or whole words, while reductions by thresholds and the expansions go to the
 * image library through Scale and Expand. Both helpers check that the rows fit, then call the
 * library with source and destination held in its order. BitmapCombineScaled widens a reduced
 * image row by row and combines it into the full one without storing an enlarged copy.
 */
#include "engine/bitmap/bitmap_scale.h"

#include <algorithm>
#include <cstring>

#include "engine/bitmap/image_library.h"
#include "ipcore/ip_expand.h"
#include "ipcore/ip_reduce.h"

namespace dorvane {
namespace {

constexpr int kOtherSize = -3;
constexpr int kRefused = -8;

// Two bytes of eight pixels each to one, the first pair on top.
template <bool kAnd>
constexpr uint8_t HalvePixels(uint8_t first, uint8_t second) {
  uint32_t pixels = uint32_t{first} << 8 | second;
  // Shifting by one lays the right pixel of each pair over the left one; after the shift back, the
  // results sit in the even bits. 0x8001 with OR becomes 0x4001, and the steps below close the
  // gaps: 0x2001, 0x0801, 0x81.
  pixels = (kAnd ? pixels & pixels << 1 : pixels | pixels << 1) >> 1 & 0x5555;
  pixels = (pixels | pixels >> 1) & 0x3333;
  pixels = (pixels | pixels >> 2) & 0x0F0F;
  return static_cast<uint8_t>(pixels | pixels >> 4);
}
static_assert(HalvePixels<false>(0x80, 0x01) == 0x81 && HalvePixels<true>(0x80, 0x01) == 0);
static_assert(HalvePixels<true>(0xC0, 0x03) == 0x81);

// The count is in destination bytes; twice as many are read from the source.
template <bool kAnd>
void HalveRow(const uint8_t* source, uint8_t* destination, int byte_count) {
  for (int i = 0; i < byte_count; ++i) {
    destination[i] = HalvePixels<kAnd>(source[2 * i], source[2 * i + 1]);
  }
}

// One byte of eight pixels to two.
constexpr uint16_t DoublePixels(uint8_t byte) {
  uint32_t pixels = byte;
  // Each step spreads the pixels further apart until a gap follows each one, and the last line
  // fills the gaps with copies. 0xA5 goes through 0x0A05, 0x2211 and 0x4411 to 0xCC33.
  pixels = (pixels | pixels << 4) & 0x0F0F;
  pixels = (pixels | pixels << 2) & 0x3333;
  pixels = (pixels | pixels << 1) & 0x5555;
  return static_cast<uint16_t>(pixels | pixels << 1);
}
static_assert(DoublePixels(0x01) == 0x0003 && DoublePixels(0xA5) == 0xCC33);

// The operation comes as a callable so that it runs while both scopes hold; they turn the bitmaps
// back after its result is taken.
template <typename Operation>
int InLibrary(const Bitmap& source, Bitmap& destination, Operation operation) {
  PixelOrderScope source_order(source, PixelOrder::kLibrary);
  PixelOrderScope destination_order(destination, PixelOrder::kLibrary);
  return IpResult(operation());
}

template <typename Operation, typename... Thresholds>
int Scale(Operation operation, int factor, const Bitmap& source, Bitmap& destination,
          Thresholds... thresholds) {
  // Source rows may come from the bottom margin but not from beyond it. At factor 16, a
  // destination of 7 rows needs 112, which a source of 100 rows with a margin of 32 can give.
  if (factor * destination.height() > source.height() + source.margins().bottom) return kRefused;
  return InLibrary(source, destination, [&] {
    return operation(EngineIpContext(), ImageRows(destination), destination.width(),
                     destination.height(), ImageRows(source), source.width(), thresholds...);
  });
}

template <typename Operation>
int Expand(Operation operation, int factor, const Bitmap& source, Bitmap& destination) {
  // The enlarged image may run into the right and bottom margins of the destination. Bitmaps
  // without a buffer are refused here because BorderedRows would have nothing to point into.
  if (!source || !destination ||
      factor * source.width() > destination.width() + destination.margins().right ||
      factor * source.height() > destination.height() + destination.margins().bottom) {
    return kRefused;
  }
  return InLibrary(source, destination, [&] {
    return operation(EngineIpContext(), BorderedRows(destination), BorderedRows(source),
                     BorderedWidth(source), BorderedHeight(source), 1);
  });
}

}  // namespace

// Halves the width and keeps the height: OR makes a pixel black when either of its two is black,
// AND when both are. At an odd width the last pixel is paired with one of the right margin, so
// with a blank margin AND loses it.
int BitmapReduce(const Bitmap& source, Bitmap& destination, RasterOpCode code) {
  if (source.height() != destination.height()) return kOtherSize;
  if (code != RasterOpCode::kOr && code != RasterOpCode::kAnd) return kRefused;
  PixelOrderScope source_order(source, PixelOrder::kEngine);
  PixelOrderScope destination_order(destination, PixelOrder::kEngine);
  // In destination bytes, limited by what either side has. A source of 100 pixels has 4 words and
  // gives 8 bytes, just the 2 words of a destination 50 pixels wide.
  const int byte_count = std::min(2 * source.words_per_row(), 4 * destination.words_per_row());
  const auto halve = code == RasterOpCode::kAnd ? HalveRow<true> : HalveRow<false>;
  for (int y = 0; y < source.height(); ++y) halve(source.Row(y), destination.Row(y), byte_count);
  return 0;
}

int BitmapHalveHeight(const Bitmap& source, Bitmap& destination, RasterOpCode code) {
  if (source.words_per_row() != destination.words_per_row() ||
      2 * destination.height() > source.height() + source.margins().bottom) {
    return kOtherSize;
  }
  // Whole words are combined bit by bit, so the order does not matter as long as both have the
  // same one. Only the source is turned.
  PixelOrderScope order(source, destination.order());
  const int words = source.words_per_row();
  for (int y = 0; y < destination.height(); ++y) {
    // The upper row of each pair is copied first and the lower one combined into it, which matters
    // for codes that are not symmetric. A destination of 3 rows takes row 5 of a 5-row source from
    // its bottom margin.
    std::copy_n(source.Words(2 * y), words, destination.Words(y));
    RasterOpWords(source.Words(2 * y + 1), destination.Words(y), words, code);
  }
  return 0;
}

int BitmapDoubleWidth(const Bitmap& source, Bitmap& destination) {
  if (source.height() != destination.height()) return kOtherSize;
  PixelOrderScope source_order(source, PixelOrder::kEngine);
  PixelOrderScope destination_order(destination, PixelOrder::kEngine);
  // In source bytes: 100 pixels have 16, but a destination 200 pixels wide has 7 words and takes
  // only 14 of them. Destination columns past the doubled bytes keep their pixels.
  const int byte_count = std::min(4 * source.words_per_row(), 2 * destination.words_per_row());
  for (int y = 0; y < source.height(); ++y) {
    RowDoubleBits(source.Row(y), destination.Row(y), byte_count);
  }
  return 0;
}

int BitmapDoubleHeight(const Bitmap& source, Bitmap& destination) {
  if (source.words_per_row() != destination.words_per_row() ||
      2 * source.height() > destination.height() + destination.margins().bottom) {
    return kOtherSize;
  }
  PixelOrderScope order(source, destination.order());
  for (int y = 0; y < source.height(); ++y) {
    std::copy_n(source.Words(y), source.words_per_row(), destination.Words(2 * y));
    std::copy_n(source.Words(y), source.words_per_row(), destination.Words(2 * y + 1));
  }
  return 0;
}

// Source and destination must be different memory. The second byte written would otherwise replace
// source byte 1 before it is read.
void RowDoubleBits(const uint8_t* source, uint8_t* destination, int byte_count) {
  for (int i = 0; i < byte_count; ++i) {
    const uint16_t pixels = DoublePixels(source[i]);
    destination[2 * i] = static_cast<uint8_t>(pixels >> 8);
    destination[2 * i + 1] = static_cast<uint8_t>(pixels);
  }
}

void BitmapCombineScaled(Bitmap& full, const Bitmap& reduced, int x_shift, int y_shift,
                         RasterOpCode code) {
  PixelOrderScope full_order(full, PixelOrder::kEngine);
  PixelOrderScope reduced_order(reduced, PixelOrder::kEngine);
  const int columns = std::min(full.width(), reduced.width() << x_shift);
  const int rows = std::min(full.height(), reduced.height() << y_shift);
  // The word and mask computations below start from columns - 1 and need at least one column.
  if (columns == 0) return;

  // The reduced row, widened step by step between two scratch rows of whole words.
  const int last = (columns - 1) / 32;
  // Only bytes that reach the combined columns are widened. For 100 columns at an x_shift of 2
  // these are 99 >> 2 = 24, 24 / 8 + 1 = 4 bytes, which grow to 16; the scratch rows get 5 words,
  // of which 4 are used.
  const int reduced_bytes = ((columns - 1) >> x_shift) / 8 + 1;
  const auto scratch_words = static_cast<size_t>((reduced_bytes << x_shift) / 4 + 1);
  EngineVector<uint32_t> wide(scratch_words), narrow(scratch_words);
  const auto bytes = [](auto& words) { return reinterpret_cast<uint8_t*>(words.data()); };
  // The columns of the last word that take part: of 100 columns, 4 fall into word 3, so its upper
  // 4 bits, taken to engine order.
  const uint32_t covered = PixelWord(~0u << (31 - (columns - 1) % 32), PixelOrder::kEngine);

  // Masks are mostly blank, and where white changes nothing, so do blank rows.
  const bool skips_blank =
      code == RasterOpCode::kOr || code == RasterOpCode::kAndNot || code == RasterOpCode::kXor;
  // Kept from one full row to the next, because it is found only once for each reduced row.
  bool blank = false;
  for (int y = 0; y < rows; ++y) {
    // At a y_shift of 2, rows 0 to 3 all use reduced row 0. It is widened at the first of them and
    // the result stays in wide for the others.
    if (y % (1 << y_shift) == 0) {
      const uint8_t* const from = reduced.Row(y >> y_shift);
      blank = std::all_of(from, from + reduced_bytes, [](uint8_t byte) { return byte == 0; });
      if (skips_blank && blank) continue;
      std::memcpy(bytes(wide), from, static_cast<size_t>(reduced_bytes));
      for (int step = 0; step < x_shift; ++step) {
        // The swap makes the last result the input of the next doubling, so the finished row ends
        // up in wide after any number of steps, none included.
        std::swap(wide, narrow);
        RowDoubleBits(bytes(narrow), bytes(wide), reduced_bytes << step);
      }
    }
    // The other rows of a blank group must leave here too, since wide still holds an earlier
    // reduced row or nothing.
    if (skips_blank && blank) continue;
    uint32_t* const row = full.Words(y);
    // The combination works on whole words, so the pixels past the last column are saved and put
    // back. They belong to the margin, or to the image where it is wider than the enlarged one.
    const uint32_t beyond = row[last] & ~covered;
    RasterOpWords(wide.data(), row, last + 1, code);
    row[last] = (row[last] & covered) | beyond;
  }
}

// The factor that this and the next three pass to Scale only sets how many source rows must be
// there; the reduction itself is the library's work, steered by the thresholds.
int BitmapScale(const Bitmap& source, Bitmap& destination, int threshold) {
  return Scale(IpScale, 2, source, destination, threshold);
}

int BitmapScaleXY(const Bitmap& source, Bitmap& destination, int threshold1, int threshold2) {
  return Scale(IpScaleXY, 4, source, destination, threshold1, threshold2);
}

int BitmapScaleXYThreshold(const Bitmap& source, Bitmap& destination, int threshold1,
                           int threshold2, int threshold3) {
  return Scale(IpScaleXYThreshold, 8, source, destination, threshold1, threshold2, threshold3);
}

int BitmapScaleXYThreshold2(const Bitmap& source, Bitmap& destination, int threshold1,
                            int threshold2, int threshold3, int threshold4) {
  return Scale(IpScaleXYThreshold2, 16, source, destination, threshold1, threshold2, threshold3,
               threshold4);
}

// Here and in the three below, the factor serves the size check alone and has to agree with the
// library function beside it.
int BitmapExpand2(const Bitmap& source, Bitmap& destination) {
  return Expand(IpExpand2, 2, source, destination);
}

int BitmapExpand4(const Bitmap& source, Bitmap& destination) {
  return Expand(IpExpand4, 4, source, destination);
}

int BitmapExpand8(const Bitmap& source, Bitmap& destination) {
  return Expand(IpExpand8, 8, source, destination);
}

int BitmapExpand16(const Bitmap& source, Bitmap& destination) {
  return Expand(IpExpand16, 16, source, destination);
}

}  // namespace dorvane
