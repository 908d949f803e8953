/*
 * Lays out one-bit images inside buffers with margins, and copies, crops, fills and blits them.
 * MakeLayout judges the sizes; a stride of 0 means that they are impossible, and the bitmap then
 * stays empty. A bitmap either owns its words in pixels_ or is a view, as BitmapWrap, BitmapCrop
 * and BitmapNarrowMargins make them, and a view must not outlive the memory it points into. Pixels
 * are kept in one of two orders: access by byte or bit needs the engine's, TurnTo converts in
 * place, and blits pass on the order of each image.
 */
#include "engine/bitmap/bitmap.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/image_library.h"

namespace dorvane {
namespace {

constexpr int kLongestSide = 65'535;  // of a buffer

constexpr int RoundUp(int value, int multiple) {
  return (value + multiple - 1) / multiple * multiple;
}
constexpr int RoundDown(int value, int multiple) {
  return value / multiple * multiple;
}

// The image's part of a row is rounded up to a multiple of `word_bits`.
BitmapLayout MakeLayout(int width, int height, const BitmapMargins& margins, int word_bits) {
  // The stride begins at 0 and gets its value only when every check below has passed.
  BitmapLayout layout{width, height, margins, 0};
  const auto possible = [](int64_t size, int64_t before, int64_t after) {
    // Summed in 64 bits, since three large int values could overflow before they are compared with
    // the limit. A side of 0 is possible as long as it has a margin.
    const int64_t sum = size + before + after;
    return std::min({size, before, after}) >= 0 && sum > 0 && sum <= kLongestSide;
  };
  if (margins.left % 32 == 0 && margins.right % 32 == 0 &&
      possible(width, margins.left, margins.right) &&
      possible(height, margins.top, margins.bottom)) {
    // A width of 70 takes 128 bits with words of 64 and 96 with words of 32.
    const int row = margins.left + RoundUp(width, word_bits) + margins.right;
    // Checked again because rounding can exceed the limit: a width of 65,535 passes above but
    // becomes 65,536 here.
    if (row <= kLongestSide) layout.stride = row / 8;
  }
  return layout;
}

}  // namespace

Bitmap::Bitmap(int width, int height, const BitmapMargins& margins)
    : Bitmap(MakeLayout(width, height, margins, 64)) {}

Bitmap::Bitmap(const BitmapLayout& layout, PixelOrder order) {
  if (layout.stride == 0) return;
  layout_ = layout;
  order_ = order;
  pixels_.resize(BufferIndex(layout.rows()));
  buffer_ = pixels_.data();
}

// Copies the words of an existing bitmap, whose layout has been checked already, so the stride is
// not tested again.
Bitmap::Bitmap(const BitmapLayout& layout, PixelOrder order, std::span<const uint32_t> buffer)
    : layout_(layout), order_(order), pixels_(buffer.begin(), buffer.end()) {
  buffer_ = pixels_.data();
}

// Makes a view: pixels_ stays empty, and the memory remains the caller's.
Bitmap::Bitmap(const BitmapLayout& layout, uint32_t* buffer, PixelOrder order) {
  if (layout.stride == 0 || buffer == nullptr) return;
  layout_ = layout;
  order_ = order;
  buffer_ = buffer;
}

Bitmap& Bitmap::operator=(Bitmap&& other) noexcept {
  if (this == &other) return *this;
  // The other bitmap is left empty, with no pointer to words that now belong to this one.
  layout_ = std::exchange(other.layout_, {});
  order_ = std::exchange(other.order_, PixelOrder::kEngine);
  buffer_ = std::exchange(other.buffer_, nullptr);
  pixels_ = std::exchange(other.pixels_, {});
  return *this;
}

bool Bitmap::HasLibraryMargins() const {
  const BitmapMargins& margins = layout_.margins;
  return std::min({margins.top, margins.bottom, margins.left, margins.right}) >= kIpMargin;
}

// Const although it rewrites the words, since the picture they stand for stays the same. The
// answer tells whether anything was converted, so a caller knows if there is something to turn
// back.
bool Bitmap::TurnTo(PixelOrder order) const {
  if (order_ == order) return false;
  // Converts the rows of the image over their full stride; the margins above and below are left
  // out.
  IpConvertRows(EngineIpContext(), buffer_ + BufferIndex(layout_.margins.top),
                static_cast<uint32_t>(layout_.stride), layout_.height);
  order_ = order;
  return true;
}

Bitmap BitmapCloneBlank(const Bitmap& source) {
  return Bitmap(source.layout(), source.order());
}

Bitmap BitmapClone(const Bitmap& source) {
  return Bitmap(source.layout(), source.order(), source.Buffer());
}

Bitmap BitmapFromRows(int width, int height, const BitmapMargins& margins, const uint8_t* rows,
                      int stride) {
  Bitmap bitmap(width, height, margins);
  for (int y = 0; y < bitmap.height(); ++y) {
    // Whole words are copied, so every source row must be readable for that many bytes, even where
    // its last pixels end sooner. The offset is computed as ptrdiff_t, so that large images do not
    // overflow an int.
    std::memcpy(bitmap.Row(y), rows + ptrdiff_t{y} * stride, 4 * size_t(bitmap.words_per_row()));
  }
  return bitmap;
}

Bitmap BitmapCopyArea(const Bitmap& source, int x, int y, int width, int height,
                      const BitmapMargins& margins) {
  assert(source.order() == PixelOrder::kEngine);
  // The copy begins and ends at byte boundaries. For x = 13 and width = 10 it takes bytes 1 and 2
  // and is 16 pixels wide, with the wanted pixels starting at its column 5.
  const int first_byte = x / 8;
  const int byte_count = width > 0 ? (x + width - 1) / 8 - first_byte + 1 : 0;
  Bitmap copy(8 * byte_count, height, margins);
  for (int row = 0; row < copy.height(); ++row) {
    std::memcpy(copy.Row(row), source.Row(y + row) + first_byte, static_cast<size_t>(byte_count));
  }
  return copy;
}

Bitmap BitmapWrap(int width, int height, const BitmapMargins& margins, void* buffer,
                  PixelOrder order) {
  assert(reinterpret_cast<uintptr_t>(buffer) % 4 == 0);
  // Rows are rounded to 32 bits here, not to the 64 of bitmaps with their own memory, so a buffer
  // laid out by someone else must match this stride.
  return Bitmap(MakeLayout(width, height, margins, 32), static_cast<uint32_t*>(buffer), order);
}

// The rows count from the top of the buffer, margins included. The result is a view that shares
// its pixels with the source.
Bitmap BitmapCrop(Bitmap& source, int first_row, int row_count) {
  assert(source.order() == PixelOrder::kEngine);
  if (first_row < 0 || row_count <= 0 || row_count > source.rows() - first_row) return {};
  const int image_end = source.margins().top + source.height();
  const auto margin = [row_count](int rows) {
    // Margins shrink to multiples of 32 rows, and what is left over joins the image: a top margin
    // of 64 cropped from row 10 has 54 rows left, of which 32 stay margin and 22 become image.
    return RoundDown(std::clamp(rows, 0, row_count), 32);
  };
  BitmapLayout layout = source.layout();
  layout.margins.top = margin(source.margins().top - first_row);
  layout.margins.bottom = margin(first_row + row_count - image_end);
  layout.height = row_count - layout.margins.top - layout.margins.bottom;
  return Bitmap(layout, source.BufferWords(first_row), PixelOrder::kEngine);
}

Bitmap BitmapNarrowMargins(Bitmap& bitmap) {
  assert(bitmap.HasLibraryMargins());
  BitmapLayout layout = bitmap.layout();
  BitmapMargins& margins = layout.margins;
  margins = {margins.top - 32, margins.bottom - 32, margins.left - 32, margins.right - 32};
  // Skips 32 rows and one word, which is 32 pixels, so the image itself stays in place under the
  // narrower margins. The stride is kept, as the rows lie as far apart as before.
  return Bitmap(layout, bitmap.BufferWords(32) + 1, bitmap.order());
}

void BitmapClear(Bitmap& bitmap) {
  std::ranges::fill(bitmap.Buffer(), 0);
}

void BitmapSetAll(Bitmap& bitmap) {
  std::ranges::fill(bitmap.Buffer(), ~0u);
}

bool BitmapIsEmpty(const Bitmap& bitmap) {
  return std::ranges::none_of(bitmap.Buffer(), [](uint32_t word) { return word != 0; });
}

void BitmapFillMargins(Bitmap& bitmap, bool value) {
  const uint32_t fill = value ? ~0u : 0;
  const std::span<uint32_t> buffer = bitmap.Buffer();
  // The bits behind the image's width in the last word of a row, in the order that the bitmap has
  // now; they are filled like the margin.
  const uint32_t tail = PixelWord(~IpLastWordMask(bitmap.width()), bitmap.order());
  const int stride = bitmap.stride() / 4, between_rows = stride - bitmap.words_per_row();
  // Starts one gap ahead of the first row, so that adding a stride in the loop leads right behind
  // the last image word of each row.
  uint32_t* margin = bitmap.Words(0) - between_rows;
  std::fill(buffer.data(), margin + between_rows, fill);
  for (int y = 0; y < bitmap.height(); ++y) {
    margin += stride;
    margin[-1] = (margin[-1] & ~tail) | (fill & tail);
    // One fill covers the right margin of this row and the left margin of the next. The last row
    // has no next one; the fill after the loop does the rest of the buffer.
    if (y + 1 < bitmap.height()) std::fill_n(margin, between_rows, fill);
  }
  std::fill(margin, buffer.data() + buffer.size(), fill);
}

bool BitmapGetPixelRaw(const Bitmap& bitmap, int x, int y) {
  assert(bitmap.order() == PixelOrder::kEngine);
  return BitRowTest(bitmap.BufferRow(y), x);
}

void BitmapSetPixelRaw(Bitmap& bitmap, int x, int y, bool value) {
  assert(bitmap.order() == PixelOrder::kEngine);
  (value ? BitSpanSet : BitSpanClear)(bitmap.BufferRow(y), x, x);
}

void BitmapClipRect(int& x, int& y, int& width, int& height, const Bitmap& bitmap) {
  const auto clip = [](int& from, int& length, int size) {
    // The start moves to the nearest pixel inside, then the length is cut to what is left: with a
    // size of 100, start 120 and length 10 become 99 and 1.
    from = std::clamp(from, 0, std::max(size - 1, 0));
    length = std::clamp(length, 0, size - from);
  };
  clip(x, width, bitmap.width());
  clip(y, height, bitmap.height());
}

namespace {

// One axis of a blit. It may begin in the margins in front of both images.
struct BlitSpan {
  int from, to, length;
};

BlitSpan ClipSpan(int from, int to, int length, int source_size, int source_margin,
                  int destination_size, int destination_margin) {
  // Both starts move on by the larger overhang, so the same pixels still meet. From -40 with a
  // source margin of 32, 8 are skipped: from becomes -32, to grows by 8 and the length loses 8.
  const int skipped = std::max({0, -source_margin - from, -destination_margin - to});
  from += skipped;
  to += skipped;
  // At the far end the span stops at the edge of either image, not of its margin.
  return {from, to, std::min({length - skipped, source_size - from, destination_size - to})};
}

template <typename Word>
IpBlitImage<Word> BlitImage(Word* buffer, const Bitmap& bitmap) {
  return {.rows = buffer,
          .stride = static_cast<uint32_t>(bitmap.stride()),
          .origin_x = bitmap.margins().left,
          .origin_y = bitmap.margins().top,
          .byte_order = bitmap.order() == PixelOrder::kEngine};
}

}  // namespace

int BitmapBlit(const Bitmap& source, int x, int y, int width, int height, Bitmap& destination,
               int destination_x, int destination_y, int op) {
  const BlitSpan columns = ClipSpan(x, destination_x, width, source.width(), source.margins().left,
                                    destination.width(), destination.margins().left);
  const BlitSpan rows = ClipSpan(y, destination_y, height, source.height(), source.margins().top,
                                 destination.height(), destination.margins().top);
  // Nothing is left after clipping, so the destination stays untouched.
  if (columns.length <= 0 || rows.length <= 0) return -1;

  IpBlit(EngineIpContext(), BlitImage(destination.BufferWords(0), destination), columns.to, rows.to,
         columns.length, rows.length, op | kIpBlitUnbounded,
         BlitImage(source.BufferWords(0), source), columns.from, rows.from);
  return 0;
}

int BitmapCopyRect(const Bitmap& source, int x, int y, int width, int height, Bitmap& destination,
                   int destination_x, int destination_y) {
  return BitmapBlit(source, x, y, width, height, destination, destination_x, destination_y,
                    kIpBlitCopy);
}

void BitmapPasteTile(const Bitmap& small, Bitmap& large, int word_column, int row_block) {
  // Tiles are placed in steps of 32 pixels: column 2 and block 3 mean x = 64 and y = 96. Whatever
  // reaches beyond the large image is clipped by the blit.
  BitmapCopyRect(small, 0, 0, small.width(), small.height(), large, 32 * word_column,
                 32 * row_block);
}

void BitmapCopyTile(const Bitmap& large, Bitmap& small, int word_column, int row_block) {
  BitmapCopyRect(large, 32 * word_column, 32 * row_block, small.width(), small.height(), small, 0,
                 0);
}

}  // namespace dorvane
