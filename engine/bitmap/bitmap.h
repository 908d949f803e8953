// A Bitmap is the engine's 1-bit image: the page, zone images, masks, glyphs and every scratch
// image between them. 1 is ink.
//
//   Bitmap mask(page.width(), page.height());  // blank, 32 pixels of margin on every side
//   BitmapBlit(page, 0, 0, 64, 64, mask, 100, 200, kIpBlitOr);
//
// The image lies in a larger buffer, so that morphology, seed fills and the image library can look
// past its edges. Image coordinates start at the image's first pixel and reach the margins below 0
// and beyond the size; buffer coordinates start at the first pixel of the margins, and the
// operations that take them say so. The bits between the image's right edge and the end of their
// word belong to the right margin. Margins are blank unless somebody draws there.
//
// A Bitmap owns its pixels. It moves; only BitmapClone copies. The ones that BitmapWrap,
// BitmapCrop and BitmapNarrowMargins answer are views: they own nothing and end before the buffer
// they look into. A Bitmap without a buffer tests false and is an image without pixels to every
// operation; this is what an impossible size gives.
//
// Pixel order: the engine's operations read bytes, the image library reads native words
// (ipcore/ip_context.h). A PixelOrderScope turns a bitmap to the order that a piece of work needs:
//
//   PixelOrderScope order(page, PixelOrder::kLibrary);
//
// Operations do this themselves and take bitmaps in either order, except where they say "engine
// order". Views of one buffer know nothing of each other's order, so turn the buffer's owner only
// while no view of it is in use.
//
// Only tests call BitmapWrap, BitmapFromRows, BitmapNarrowMargins, BitmapClipRect, BitmapSetAll,
// the raw pixel calls, BitmapToIpOrder and BitmapToNativeOrder so far.
#ifndef DORVANE_ENGINE_BITMAP_BITMAP_H_
#define DORVANE_ENGINE_BITMAP_BITMAP_H_

#include <cassert>
#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "ipcore/ip_blit.h"
#include "ipcore/ip_rows.h"

namespace dorvane {

enum class PixelOrder : uint8_t { kEngine, kLibrary };

// In pixels. Left and right are multiples of 32, so that images begin and end with a word.
struct BitmapMargins {
  int32_t top = 0, bottom = 0, left = 0, right = 0;

  friend constexpr bool operator==(const BitmapMargins&, const BitmapMargins&) = default;
};

inline constexpr BitmapMargins kNoMargins;
// What the image library, and with it most operations, ask for at least.
inline constexpr BitmapMargins kLibraryMargins = {kIpMargin, kIpMargin, kIpMargin, kIpMargin};

struct BitmapLayout {
  int32_t width = 0, height = 0;  // of the image
  BitmapMargins margins;
  int32_t stride = 0;  // bytes from one row to the next, a multiple of 4; 0 when impossible

  int32_t rows() const { return margins.top + height + margins.bottom; }

  friend bool operator==(const BitmapLayout&, const BitmapLayout&) = default;
};

class Bitmap {
 public:
  Bitmap() = default;
  Bitmap(int width, int height, const BitmapMargins& margins = kLibraryMargins);
  explicit Bitmap(const BitmapLayout& layout, PixelOrder order = PixelOrder::kEngine);

  // With these pixels in its buffer.
  Bitmap(const BitmapLayout& layout, PixelOrder order, std::span<const uint32_t> buffer);

  // A view.
  Bitmap(const BitmapLayout& layout, uint32_t* buffer, PixelOrder order);

  Bitmap(Bitmap&& other) noexcept { *this = std::move(other); }
  Bitmap& operator=(Bitmap&& other) noexcept;

  explicit operator bool() const { return buffer_ != nullptr; }

  int width() const { return layout_.width; }
  int height() const { return layout_.height; }
  const BitmapMargins& margins() const { return layout_.margins; }
  int stride() const { return layout_.stride; }
  int rows() const { return layout_.rows(); }
  const BitmapLayout& layout() const { return layout_; }
  PixelOrder order() const { return order_; }

  // The words that hold image columns.
  int words_per_row() const { return (layout_.width + 31) / 32; }

  // The first word or byte of an image row; y may lie in the margins.
  uint32_t* Words(int y) { return buffer_ + WordIndex(y); }
  const uint32_t* Words(int y) const { return buffer_ + WordIndex(y); }
  uint8_t* Row(int y) { return reinterpret_cast<uint8_t*>(Words(y)); }
  const uint8_t* Row(int y) const { return reinterpret_cast<const uint8_t*>(Words(y)); }

  // The same for a row of the buffer.
  uint8_t* BufferRow(int y) { return reinterpret_cast<uint8_t*>(BufferWords(y)); }
  const uint8_t* BufferRow(int y) const { return reinterpret_cast<const uint8_t*>(BufferWords(y)); }
  uint32_t* BufferWords(int y) { return buffer_ + BufferIndex(y); }
  const uint32_t* BufferWords(int y) const { return buffer_ + BufferIndex(y); }

  // All words, margins included.
  std::span<uint32_t> Buffer() { return {buffer_, BufferIndex(layout_.rows())}; }
  std::span<const uint32_t> Buffer() const { return {buffer_, BufferIndex(layout_.rows())}; }

  bool HasLibraryMargins() const;

  // Converts the image's rows, not those of the margins. True when they had the other order. The
  // image is the same afterwards, so this also serves bitmaps that must not change.
  bool TurnTo(PixelOrder order) const;

 private:
  size_t BufferIndex(int y) const {
    return static_cast<size_t>(y) * static_cast<size_t>(layout_.stride / 4);
  }
  ptrdiff_t WordIndex(int y) const {
    return ptrdiff_t{layout_.margins.top + y} * (layout_.stride / 4) + layout_.margins.left / 32;
  }

  BitmapLayout layout_;
  mutable PixelOrder order_ = PixelOrder::kEngine;
  uint32_t* buffer_ = nullptr;
  EngineVector<uint32_t> pixels_;  // empty in a view
};

// Holds a bitmap in one pixel order. Scopes of one bitmap may be nested.
class PixelOrderScope {
 public:
  PixelOrderScope(const Bitmap& bitmap, PixelOrder order)
      : bitmap_(bitmap), previous_(bitmap.order()) {
    bitmap.TurnTo(order);
  }
  ~PixelOrderScope() { bitmap_.TurnTo(previous_); }
  PixelOrderScope(const PixelOrderScope&) = delete;
  PixelOrderScope& operator=(const PixelOrderScope&) = delete;

 private:
  const Bitmap& bitmap_;
  PixelOrder previous_;
};

// For bitmaps that stay in the other order for longer. True when it was another one before.
inline bool BitmapToIpOrder(Bitmap& bitmap) {
  return bitmap.TurnTo(PixelOrder::kLibrary);
}
inline bool BitmapToNativeOrder(Bitmap& bitmap) {
  return bitmap.TurnTo(PixelOrder::kEngine);
}

// Takes a library word to its form in `order`, or back.
constexpr uint32_t PixelWord(uint32_t word, PixelOrder order) {
  return order == PixelOrder::kLibrary ? word : __builtin_bswap32(word);
}

// The same layout, with the same pixels or blank.
Bitmap BitmapClone(const Bitmap& source);
Bitmap BitmapCloneBlank(const Bitmap& source);

// A copy of rows in engine order; each holds whole words for `width` pixels.
Bitmap BitmapFromRows(int width, int height, const BitmapMargins& margins, const uint8_t* rows,
                      int stride);

// A copy of the whole bytes that hold columns x to x + width - 1: column 0 is x rounded down to a
// multiple of 8, the width a multiple of 8. Engine order.
Bitmap BitmapCopyArea(const Bitmap& source, int x, int y, int width, int height,
                      const BitmapMargins& margins = kLibraryMargins);

// A view of somebody else's rows, each margin left + width + margin right pixels long, rounded up
// to whole words.
Bitmap BitmapWrap(int width, int height, const BitmapMargins& margins, void* buffer,
                  PixelOrder order = PixelOrder::kEngine);

// A view of some rows of the buffer. Rows of the margins stay margins in multiples of 32; what is
// left over becomes image. No view when the rows leave the buffer. Engine order.
Bitmap BitmapCrop(Bitmap& source, int first_row, int row_count);

// A view with 32 pixels less margin on every side, which must be there.
Bitmap BitmapNarrowMargins(Bitmap& bitmap);

// The whole buffer, margins included.
void BitmapClear(Bitmap& bitmap);
void BitmapSetAll(Bitmap& bitmap);
bool BitmapIsEmpty(const Bitmap& bitmap);

// Sets or clears everything outside the image.
void BitmapFillMargins(Bitmap& bitmap, bool value);

// Single pixels, in engine order. Those named Raw take buffer coordinates.
inline bool BitmapGetPixel(const Bitmap& bitmap, int x, int y) {
  assert(bitmap.order() == PixelOrder::kEngine);
  return (bitmap.Row(y)[x >> 3] & 0x80 >> (x & 7)) != 0;
}
bool BitmapGetPixelRaw(const Bitmap& bitmap, int x, int y);
void BitmapSetPixelRaw(Bitmap& bitmap, int x, int y, bool value);

// Moves the corner into the image, then cuts the size to what is left there.
void BitmapClipRect(int& x, int& y, int& width, int& height, const Bitmap& bitmap);

// Combines a rectangle into the destination, by an IpBlitOp without flags. What leaves either
// image at the right or the bottom is cut off; the left and top margins may take part. -1 when
// nothing is left. Within one bitmap, rectangles may touch but not overlap.
int BitmapBlit(const Bitmap& source, int x, int y, int width, int height, Bitmap& destination,
               int destination_x, int destination_y, int op);
int BitmapCopyRect(const Bitmap& source, int x, int y, int width, int height, Bitmap& destination,
                   int destination_x, int destination_y);

// The whole small image into the large one and out of it, at column 32 * word_column and row
// 32 * row_block: morphology surrounds images with white this way.
void BitmapPasteTile(const Bitmap& small, Bitmap& large, int word_column, int row_block);
void BitmapCopyTile(const Bitmap& large, Bitmap& small, int word_column, int row_block);

// --- For the image library (image_library.h) ---

// The image from its first pixel on.
inline IpRows ImageRows(Bitmap& bitmap) {
  return {bitmap.Words(0), static_cast<uint32_t>(bitmap.stride())};
}
inline IpSourceRows ImageRows(const Bitmap& bitmap) {
  return {bitmap.Words(0), static_cast<uint32_t>(bitmap.stride())};
}

// The image with the border of kIpMargin pixels that many operations ask for. Sizes that go with
// it count the border: BorderedWidth and BorderedHeight.
inline IpRows BorderedRows(Bitmap& bitmap) {
  assert(bitmap.HasLibraryMargins());
  return {bitmap.Words(-kIpMargin) - 1, static_cast<uint32_t>(bitmap.stride())};
}
inline IpSourceRows BorderedRows(const Bitmap& bitmap) {
  assert(bitmap.HasLibraryMargins());
  return {bitmap.Words(-kIpMargin) - 1, static_cast<uint32_t>(bitmap.stride())};
}
inline int BorderedWidth(const Bitmap& bitmap) {
  return bitmap.width() + 2 * kIpMargin;
}
inline int BorderedHeight(const Bitmap& bitmap) {
  return bitmap.height() + 2 * kIpMargin;
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_BITMAP_H_
