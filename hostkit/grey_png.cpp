/*
 * Decodes 8-bit PNGs straight into a grey picture, row by row, without holding the colours of the
 * whole page. The library reads the header and palette; the rows then come from InflatedPng or, if
 * that fails, from the library itself. Either way SetRow turns them into greys. Files of other
 * kinds and damaged ones give null.
 */
#include "hostkit/grey_png.h"

#include <leptonica/allheaders.h>
#include <png.h>

#include <algorithm>
#include <csetjmp>
#include <cstddef>
#include <utility>
#include <vector>

#include "hostkit/inflated_png.h"
#include "hostkit/pix_parts.h"

namespace dorvane {
namespace {

// The greys of pixels that have an opacity behind their colours. White paper shows through.
void SetGreysOnWhite(const uint8_t* colours, size_t pixels, uint8_t* greys) {
  // With an opacity of 128, a colour of 100 becomes 177: 127 from the paper and 50 of its own. An
  // opacity of 0 gives 255 whatever the colour is.
  for (size_t i = 0; i < pixels; ++i, colours += 4) {
    const auto on_white = [colours](size_t colour) -> uint32_t {
      if (colours[3] == 255) return colours[colour];  // as most are
      const float share = colours[3] / 255.0F;
      return static_cast<uint32_t>((1.0 - share) * 255 + share * colours[colour]);
    };
    greys[i] = Brightness(on_white(0), on_white(1), on_white(2));
  }
}

// Reads one file once: Read moves the picture out. Copies are forbidden because the destructor
// frees the library's structures, and these keep the address of left_.
class PngReader {
 public:
  explicit PngReader(std::span<const uint8_t> content)
      : left_(content),
        png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr)),
        info_(png_ != nullptr ? png_create_info_struct(png_) : nullptr) {}
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  PixPointer Read() { return info_ != nullptr && ReadRows() ? std::move(grey_) : nullptr; }

 private:
  // The library leaves by a jump when the file is damaged, so everything that must be freed belongs
  // to the reader.
  bool ReadRows() {
    // Errors in the library's later calls come back to this line with a value other than 0. The
    // unfinished grey_ then stays in the reader and is freed with it.
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    png_set_read_fn(png_, &left_, TakeBytes);
    png_set_option(png_, PNG_IGNORE_ADLER32, PNG_OPTION_ON);  // chunks have checksums of their own
    png_read_info(png_, info_);
    if (!IsPlain()) return false;
    const auto width = static_cast<int32_t>(png_get_image_width(png_, info_));
    const auto height = static_cast<int32_t>(png_get_image_height(png_, info_));
    grey_.reset(pixCreateNoInit(width, height, 8));
    if (!grey_) return false;
    pixSetResolution(grey_.get(), DotsPerInch(png_get_x_pixels_per_meter(png_, info_)),
                     DotsPerInch(png_get_y_pixels_per_meter(png_, info_)));
    // SetRow looks colours up in this palette, so it must be there before the first row.
    TakePalette();
    // InflateRows doesn't move left_, so after a failure the library can still read from the first
    // row on, and it overwrites whatever greys were set.
    if (!InflateRows()) {
      row_.resize(png_get_rowbytes(png_, info_));
      for (int32_t y = 0; y < height; ++y) {
        png_read_row(png_, row_.data(), nullptr);
        if (!SetRow(y, row_.data())) return false;
      }
      png_read_end(png_, nullptr);
    }
    // SetRow writes through PlainRow, so the picture is turned once, when its last row is in.
    TurnFromPlain(grey_.get());
    return true;
  }

  // One byte for each sample, rows in order and no separate transparency. SetRow relies on this
  // when it takes a row's bytes as they are.
  bool IsPlain() const {
    return png_get_color_type(png_, info_) != PNG_COLOR_TYPE_GRAY_ALPHA &&
           png_get_bit_depth(png_, info_) == 8 && png_get_valid(png_, info_, PNG_INFO_tRNS) == 0 &&
           png_get_interlace_type(png_, info_) == PNG_INTERLACE_NONE;
  }

  // The quick way for all but huge pictures. False when the file isn't quite sound.
  bool InflateRows() {
    constexpr size_t kMost = 1 << 26;  // bytes
    constexpr size_t kChunkStart = 8;  // bytes of the first pixels' chunk that the library has read
    const size_t row_size = png_get_rowbytes(png_, info_);
    const auto height = static_cast<size_t>(pixGetHeight(grey_.get()));
    // A row of 10000 pixels in three colours takes 30000 bytes, so such a picture goes this way up
    // to 2236 rows.
    if (row_size * height > kMost) return false;
    // The library stops behind the length and type of the first chunk of pixels, 4 bytes each.
    // Stepping back over them hands over the chunk from its beginning.
    InflatedPng rows({left_.data() - kChunkStart, left_.size() + kChunkStart},
                     png_get_channels(png_, info_), row_size, height);
    for (int32_t y = 0; y < pixGetHeight(grey_.get()); ++y) {
      const uint8_t* const row = rows.NextRow();
      if (row == nullptr || !SetRow(y, row)) return false;
    }
    return true;
  }

  // A palette entry is three bytes of red, green and blue, so the whole palette is converted like
  // a row of pixels. Without one the count stays 0 and palette_ is empty.
  void TakePalette() {
    png_color* colours = nullptr;
    int count = 0;
    png_get_PLTE(png_, info_, &colours, &count);
    palette_.resize(static_cast<size_t>(count));
    SetGreys(reinterpret_cast<const uint8_t*>(colours), palette_.size(), palette_.data());
  }

  // False when it has a colour that the palette lacks.
  bool SetRow(int32_t y, const uint8_t* row) const {
    uint8_t* const greys = PlainRow(grey_.get(), y);
    const auto width = static_cast<size_t>(pixGetWidth(grey_.get()));
    switch (png_get_color_type(png_, info_)) {
      case PNG_COLOR_TYPE_GRAY:
        std::copy_n(row, width, greys);
        return true;
      case PNG_COLOR_TYPE_RGB:
        SetGreys(row, width, greys);
        return true;
      case PNG_COLOR_TYPE_PALETTE:
        // With 4 colours the highest valid number is 3. The check covers the whole row before any
        // lookup, as palette_ itself is read without one.
        if (*std::max_element(row, row + width) >= palette_.size()) return false;
        std::transform(row, row + width, greys,
                       [this](uint8_t colour) { return palette_[colour]; });
        return true;
      default:
        SetGreysOnWhite(row, width, greys);
        return true;
    }
  }

  static int32_t DotsPerInch(png_uint_32 per_metre) {
    // 5906 pixels a metre make 150 an inch. A file without a resolution gives 0, which stays 0.
    return static_cast<int32_t>(per_metre / 39.37 + 0.5);
  }

  static void TakeBytes(png_structp png, png_bytep to, size_t size) {
    auto& left = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
    // png_error doesn't return, so the copy below never reads beyond the content.
    if (size > left.size()) png_error(png, "cut off");
    std::copy_n(left.begin(), size, to);
    left = left.subspan(size);
  }

  // What the library has not taken yet; TakeBytes moves it on through the pointer given to
  // png_set_read_fn.
  std::span<const uint8_t> left_;
  png_structp png_;
  png_infop info_;
  PixPointer grey_;
  std::vector<uint8_t> palette_;  // the greys of its colours
  std::vector<png_byte> row_;
};

}  // namespace

PixPointer GreyOfPng(std::span<const uint8_t> content) {
  return PngReader(content).Read();
}

}  // namespace dorvane
