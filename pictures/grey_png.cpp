/*
 * Reads PNGs as greys, as ink or in colours. PngReader lets libpng read the header and then either
 * inflates the rows with InflatedPng or, for interlaced, transparent, huge or reduced pictures,
 * has libpng decode them; SetRow() makes the greys on both ways. Reading the header uses up a
 * reader's bytes, so ReadPng() makes a new reader for each attempt. It goes from the quick ways to
 * ReadWhole() and ends with CutOffPngReader, which saves the rows that a damaged file still has.
 */
#include "pictures/grey_png.h"

#include <leptonica/allheaders.h>
#include <png.h>

#include <algorithm>
#include <cerrno>
#include <csetjmp>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <memory>
#include <new>
#include <optional>
#include <utility>
#include <vector>

#include "pictures/grey_rows.h"
#include "pictures/inflated_png.h"
#include "pictures/whole_picture.h"

namespace dorvane {
namespace {

constexpr uint8_t kWhite = UINT8_MAX;
constexpr uint8_t kDark = 20;  // black is taken for what lies around a sheet

constexpr size_t kMostInflated = 1 << 27;  // bytes, as an A4 page in colour has them at 600 dpi

// The greys of pixels that have an opacity behind their colours. Paper of this grey shows through.
void SetGreysOn(uint8_t paper, const uint8_t* colours, size_t pixels, uint8_t* greys) {
  for (size_t i = 0; i < pixels; ++i, colours += 4) {
    const auto on_paper = [colours, paper](size_t colour) {
      return OnPaper(paper, colours[colour], colours[3]);
    };
    greys[i] = Brightness(on_paper(0), on_paper(1), on_paper(2));
  }
}

int32_t DotsPerInch(png_uint_32 per_metre) {
  // A metre has 39.37 inches, so 11811 pixels per metre give 300. Without a stated resolution the
  // result is 0.
  return static_cast<int32_t>(per_metre / 39.37 + 0.5);
}

class PngReader {
 public:
  // `info_` is made from `png_`, which has to be declared before it. If either can't be made
  // `info_` is null, which the reading methods test first.
  explicit PngReader(std::span<const uint8_t> content, uint8_t paper = kWhite)
      : left_(content),
        paper_(paper),
        png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr)),
        info_(png_ != nullptr ? png_create_info_struct(png_) : nullptr) {}
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;

  PixPointer Read(int32_t times_smaller) {
    if (info_ == nullptr || !ReadRows(times_smaller)) return nullptr;
    if (!picture_) picture_ = greys_.Picture();
    return WithResolution();
  }

  bool HasColours() const { return has_colours_; }  // as far as that is known; likewise

  bool HasOpacity() const { return png_get_channels(png_, info_) == 4; }  // once it was read

  // Which Leptonica takes for a picture that is transparent all over.
  bool HasTransparentGrey() {
    return info_ != nullptr && ReadHeader() && HasTransparentColour() &&
           png_get_color_type(png_, info_) == PNG_COLOR_TYPE_GRAY;
  }

  PixPointer ReadInk() { return info_ != nullptr && InflateInk() ? WithResolution() : nullptr; }

  // Of usual pictures in colour; null for all others.
  PixPointer ReadColours() {
    return info_ != nullptr && InflateColours() ? WithResolution() : nullptr;
  }

  StatedSize Size() {
    if (info_ == nullptr || !ReadHeader()) return {};
    constexpr int32_t kWithOpacity = 2 * 32;  // four channels, however few are stored
    const int32_t depth = png_get_bit_depth(png_, info_), channels = png_get_channels(png_, info_);
    const bool has_opacity = channels == 2 || channels == 4 || HasTransparentColour();
    std::optional<int32_t> least_bits;
    // Rows can turn grey one at a time, but the passes of an interlaced picture are gathered in a
    // whole one of 8 bits a pixel.
    if (IsPlain() || depth == 16) least_bits = IsInterlaced() ? 8 : 0;
    // RGB with 8 bits a channel gets 24 + 32 = 56 `bits`, grey with 8 bits gets 8 + 8 = 16.
    return {.width = static_cast<int32_t>(png_get_image_width(png_, info_)),
            .height = static_cast<int32_t>(png_get_image_height(png_, info_)),
            .has_grey_rows = IsPlain(),
            .bits = has_opacity ? kWithOpacity : channels * depth + (channels > 1 ? 32 : depth),
            .least_bits = least_bits};
  }

 private:
  // The library leaves by a jump when the file is damaged, so everything that must be freed belongs
  // to the reader.
  bool ReadHeader() {
    // The place to jump back to is gone once this returns, so only calls that raise no error, such
    // as the getters, may follow. Methods that read on call setjmp() themselves and then
    // OpenHeader().
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    OpenHeader();
    return true;
  }

  void OpenHeader() {
    png_set_read_fn(png_, &left_, TakeBytes);
    png_set_option(png_, PNG_IGNORE_ADLER32, PNG_OPTION_ON);  // chunks have checksums of their own
    png_read_info(png_, info_);
  }

  PixPointer WithResolution() {
    pixSetResolution(picture_.get(), DotsPerInch(png_get_x_pixels_per_meter(png_, info_)),
                     DotsPerInch(png_get_y_pixels_per_meter(png_, info_)));
    return std::move(picture_);
  }

  bool InflateInk() {
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    OpenHeader();
    return IsInk() && !HasTransparentColour() && !IsInterlaced() && InflateRows();
  }

  bool InflateColours() {
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    OpenHeader();
    const size_t row_size = png_get_rowbytes(png_, info_);
    const size_t height = png_get_image_height(png_, info_);
    const size_t room = InflatedPng::RoomFor(row_size, height);
    // The format and the size are settled before memory is taken. Plain RGB has 3 bytes a pixel,
    // on which the code below relies.
    if (png_get_color_type(png_, info_) != PNG_COLOR_TYPE_RGB || !IsPlain() ||
        HasTransparentColour() || IsInterlaced() || room > kMostInflated) {
      return false;
    }
    room_ = std::make_unique_for_overwrite<uint8_t[]>(room);
    picture_.reset(pixCreateNoInit(static_cast<int32_t>(png_get_image_width(png_, info_)),
                                   static_cast<int32_t>(height), 32));
    if (!picture_) return false;
    InflatedPng rows(Compressed(), 3, row_size, height, room_.get());
    for (size_t y = 0; y < height; ++y) {
      const uint8_t* const row = rows.NextRow();
      if (row == nullptr) return false;
      SetColours(row, row_size / 3, PixRow(picture_.get(), static_cast<int32_t>(y)));
    }
    return true;
  }

  // With the beginning of their chunk, which the library has read.
  std::span<const uint8_t> Compressed() const {
    // png_read_info() stops after the length and the type of the first chunk of pixels, 4 bytes
    // each. The step back is right only until libpng reads a row.
    constexpr size_t kChunkStart = 8;
    return {left_.data() - kChunkStart, left_.size() + kChunkStart};
  }

  bool ReadRows(int32_t times_smaller) {
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    OpenHeader();
    const bool has_fine_greys =
        png_get_bit_depth(png_, info_) == 16 && (times_smaller > 1 || HasTransparentColour());
    if (has_fine_greys) png_set_strip_16(png_);
    // Pictures of 16 bits at full size, and those of fewer than 8 bits, end here unless they have
    // a transparent colour. ReadPng() then tries its other ways.
    if (!has_fine_greys && !IsPlain()) return false;
    TakePalette();
    // InflateRows() gets the bytes as they are stored, without libpng's conversions, so grey with
    // opacity, transparent colours and passes need DecodeRows(). That can also take over when
    // InflateRows() fails half-way, because `left_` hasn't moved and libpng still stands before
    // the first row.
    const bool has_usual_rows =
        png_get_channels(png_, info_) != 2 && !HasTransparentColour() && !IsInterlaced();
    return (times_smaller == 1 && has_usual_rows && InflateRows()) || DecodeRows(times_smaller);
  }

  bool IsPlain() const {
    const int depth = png_get_bit_depth(png_, info_);
    // Fewer bits will do with a transparent colour because DecodeRows() then has them expanded to
    // 8.
    return depth == 8 || (depth < 8 && HasTransparentColour());
  }

  bool IsInk() const {
    return png_get_bit_depth(png_, info_) == 1 &&
           png_get_color_type(png_, info_) == PNG_COLOR_TYPE_GRAY;
  }

  bool HasTransparentColour() const { return png_get_valid(png_, info_, PNG_INFO_tRNS) != 0; }
  bool IsInterlaced() const { return png_get_interlace_type(png_, info_) != PNG_INTERLACE_NONE; }

  // The quick way for all but huge pictures. False when the file isn't quite sound.
  bool InflateRows() {
    const size_t row_size = png_get_rowbytes(png_, info_);
    const size_t height = png_get_image_height(png_, info_);
    const size_t room = InflatedPng::RoomFor(row_size, height);
    if (room > kMostInflated) return false;
    // The greys take the place of their colours in a picture that is high enough for these.
    const size_t width = png_get_image_width(png_, info_), bits = IsInk() ? 1 : 8;
    // Rows are padded to words of 4 bytes: 61 pixels take 64 bytes at 8 bits each and 8 bytes at 1
    // bit. The height below is rounded up so that the picture holds at least `room` bytes.
    const size_t whole_words = (bits * width + 31) / 32 * 4;
    picture_.reset(pixCreateNoInit(static_cast<int32_t>(width),
                                   static_cast<int32_t>(room / whole_words + 1),
                                   static_cast<int32_t>(bits)));
    if (!picture_) return false;
    InflatedPng rows(Compressed(), png_get_channels(png_, info_), row_size, height,
                     PlainRow(picture_.get(), 0));
    for (size_t y = 0; y < height; ++y) {
      const uint8_t* const row = rows.NextRow();
      uint8_t* const greys = PlainRow(picture_.get(), static_cast<int32_t>(y));
      if (row == nullptr || !SetRow(row, width, greys)) return false;
    }
    // Has to wait until the last row is taken, since the inflated bytes lie in the memory that
    // this may move. Coming before the turn, it spares the rows that are dropped.
    CutOff(height);
    TurnFromPlain(picture_.get());
    return true;
  }

  // Gives back the memory of all rows below.
  void CutOff(size_t height) {
    pixSetHeight(picture_.get(), static_cast<int32_t>(height));
    const size_t size = height * static_cast<size_t>(pixGetWpl(picture_.get())) * sizeof(uint32_t);
    // Shrinking may move the block, so the picture gets the new address. On failure the old block
    // stays valid and is merely larger than needed.
    void* const data = std::realloc(pixGetData(picture_.get()), size);
    if (data != nullptr) pixSetData(picture_.get(), static_cast<l_uint32*>(data));
  }

  bool DecodeRows(int32_t times_smaller) {
    // Drops what a failed InflateRows() left, which Read() would otherwise return instead of
    // `greys_`.
    picture_.reset();
    const auto width = static_cast<int32_t>(png_get_image_width(png_, info_));
    const auto height = static_cast<int32_t>(png_get_image_height(png_, info_));
    // Whatever has transparency becomes RGB with opacity, the four channels that SetGreysOn()
    // needs. After png_read_update_info() the getters tell of the converted rows, so the row size
    // and the colour type in SetRow() fit them.
    if (HasTransparentColour()) png_set_expand(png_);
    if (HasTransparentColour() || png_get_channels(png_, info_) == 2) png_set_gray_to_rgb(png_);
    png_read_update_info(png_, info_);
    row_.resize(png_get_rowbytes(png_, info_));
    if (IsInterlaced()) return DecodePasses(width, height, times_smaller);
    greys_ = GreyRows(width, height, times_smaller);
    for (int32_t y = 0; y < height; ++y) {
      png_read_row(png_, row_.data(), nullptr);
      if (!SetRow(row_.data(), static_cast<size_t>(width), greys_.Next())) return false;
      greys_.Take();
    }
    // A file that is cut off behind its last row still fails here.
    png_read_end(png_, nullptr);
    return true;
  }

  // The pixels of an interlaced picture come in seven passes, each all over it.
  bool DecodePasses(int32_t width, int32_t height, int32_t times_smaller) {
    picture_.reset(pixCreateNoInit(width, height, 8));
    if (!picture_) return false;
    greys_of_pass_.resize(static_cast<size_t>(width));
    for (int32_t pass = 0; pass < PNG_INTERLACE_ADAM7_PASSES; ++pass) {
      // Narrow pictures have passes without columns. libpng skips these, so no rows may be asked
      // of it. With a width of 10 the first pass has 2 columns, which go to 0 and 8.
      const int32_t columns = PNG_PASS_COLS(width, pass);
      const int32_t rows = columns > 0 ? PNG_PASS_ROWS(height, pass) : 0;
      for (int32_t y = 0; y < rows; ++y) {
        png_read_row(png_, row_.data(), nullptr);
        if (!SetRow(row_.data(), static_cast<size_t>(columns), greys_of_pass_.data())) return false;
        uint8_t* const to = PlainRow(picture_.get(), PNG_ROW_FROM_PASS_ROW(y, pass));
        for (int32_t x = 0; x < columns; ++x) {
          to[PNG_COL_FROM_PASS_COL(x, pass)] = greys_of_pass_[static_cast<size_t>(x)];
        }
      }
    }
    TurnFromPlain(picture_.get());
    // Meant for powers of two: 4 halves the picture twice.
    for (; times_smaller > 1; times_smaller /= 2) picture_ = HalfAsLarge(picture_.get());
    return true;
  }

  void TakePalette() {
    png_color* colours = nullptr;
    int count = 0;
    // Without a palette `count` stays 0 and `palette_` becomes empty.
    png_get_PLTE(png_, info_, &colours, &count);
    palette_.resize(static_cast<size_t>(count));
    SetGreys(reinterpret_cast<const uint8_t*>(colours), palette_.size(), palette_.data());
  }

  // False when it has a colour that the palette lacks.
  bool SetRow(const uint8_t* row, size_t width, uint8_t* greys) {
    if (IsInk()) {
      std::transform(row, row + (width + 7) / 8, greys, std::bit_not());  // there, white is 1
      return true;
    }
    switch (png_get_color_type(png_, info_)) {
      case PNG_COLOR_TYPE_GRAY:
        std::copy_n(row, width, greys);
        return true;
      case PNG_COLOR_TYPE_RGB:
        // Rows are tested until the first one with a colour; from then on they are all converted
        // as colours.
        has_colours_ = has_colours_ || !AreGreys(row, width);
        (has_colours_ ? SetGreys : TakeGreys)(row, width, greys);
        return true;
      case PNG_COLOR_TYPE_PALETTE:
        has_colours_ = true;
        // A palette may have fewer than 256 colours, and a larger index would read behind it.
        // Testing the whole row first keeps the test out of the loop below.
        if (*std::max_element(row, row + width) >= palette_.size()) return false;
        std::transform(row, row + width, greys,
                       [this](uint8_t colour) { return palette_[colour]; });
        return true;
      default:
        has_colours_ = true;
        SetGreysOn(paper_, row, width, greys);
        return true;
    }
  }

  static void TakeBytes(png_structp png, png_bytep to, size_t size) {
    auto& left = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(png));
    // png_error() doesn't return but jumps to the setjmp() of the method that is reading, so the
    // copy below has enough bytes.
    if (size > left.size()) png_error(png, "cut off");
    std::copy_n(left.begin(), size, to);
    left = left.subspan(size);
  }

  std::span<const uint8_t> left_;
  const uint8_t paper_;
  png_structp png_;
  png_infop info_;
  bool has_colours_ = false;
  PixPointer picture_;               // of all rows at once
  std::unique_ptr<uint8_t[]> room_;  // for those of a picture in colour
  std::vector<uint8_t> greys_of_pass_;
  GreyRows greys_;                // of one after the other
  std::vector<uint8_t> palette_;  // the greys of its colours
  std::vector<png_byte> row_;
};

// For files that end too early or are damaged: takes every row that is there. Pixels of all kinds
// come with four channels of 8 bits.
class CutOffPngReader {
 public:
  CutOffPngReader()
      : png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr)),
        info_(png_ != nullptr ? png_create_info_struct(png_) : nullptr) {}
  ~CutOffPngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
  CutOffPngReader(const CutOffPngReader&) = delete;
  CutOffPngReader& operator=(const CutOffPngReader&) = delete;

  // What is missing is white. Null when nothing is there.
  PixPointer Read(std::span<const uint8_t> content, int32_t times_smaller) {
    times_smaller_ = times_smaller;
    if (info_ == nullptr) return nullptr;
    TakeRows(content);
    // It is 0 as well when OnHeader() refused the picture, and then there may be no greys to
    // return.
    if (rows_ == 0) return nullptr;
    for (; rows_ < png_get_image_height(png_, info_); ++rows_) {
      std::fill_n(greys_.Next(), png_get_image_width(png_, info_), UINT8_MAX);
      greys_.Take();
    }
    return greys_.Picture();
  }

 private:
  void TakeRows(std::span<const uint8_t> content) {
    // An error in the data leads back here, and the rows that came before it are kept. A file that
    // merely ends raises none: png_process_data() returns when it has used up the bytes.
    if (setjmp(png_jmpbuf(png_)) != 0) return;
    png_set_progressive_read_fn(png_, this, OnHeader, OnRow, nullptr);
    png_process_data(png_, info_, const_cast<png_bytep>(content.data()), content.size());
  }

  // No exception may pass through the library.
  bool MakeRoom(int32_t width, int32_t height) try {
    greys_ = GreyRows(width, height, times_smaller_);
    return true;
  } catch (const std::bad_alloc&) {
    // OnHeader() raises the error instead, so that the jump doesn't start inside this handler.
    return false;
  }

  static void OnHeader(png_structp png, png_infop info) {
    auto& reader = *static_cast<CutOffPngReader*>(png_get_progressive_ptr(png));
    const uint64_t width = png_get_image_width(png, info), height = png_get_image_height(png, info);
    // Both tests come before memory is taken. Rows have to come whole and from the top, since
    // Read() counts them and fills up below the last one with white.
    if (png_get_interlace_type(png, info) != PNG_INTERLACE_NONE) png_error(png, "no whole rows");
    if (width * height > uint64_t{kMostPictureBytes}) png_error(png, "too large");
    // Palettes, few bits and transparent colours are expanded, 16 bits are cut to 8, greys become
    // RGB, and what has no opacity yet gets a full one. OnRow() relies on the four channels that
    // result.
    png_set_expand(png);
    png_set_strip_16(png);
    png_set_gray_to_rgb(png);
    png_set_add_alpha(png, UINT8_MAX, PNG_FILLER_AFTER);
    png_read_update_info(png, info);
    if (!reader.MakeRoom(static_cast<int32_t>(width), static_cast<int32_t>(height))) {
      png_error(png, "no memory");
    }
    pixSetResolution(reader.greys_.picture(), DotsPerInch(png_get_x_pixels_per_meter(png, info)),
                     DotsPerInch(png_get_y_pixels_per_meter(png, info)));
  }

  static void OnRow(png_structp png, png_bytep row, png_uint_32, int) {
    auto& reader = *static_cast<CutOffPngReader*>(png_get_progressive_ptr(png));
    SetGreysOn(kWhite, row, png_get_image_width(png, reader.info_), reader.greys_.Next());
    reader.greys_.Take();
    ++reader.rows_;
  }

  png_structp png_;
  png_infop info_;
  int32_t times_smaller_ = 1;
  GreyRows greys_;
  png_uint_32 rows_ = 0;  // that were there
};

}  // namespace

PixPointer GreyOfPng(std::span<const uint8_t> content, int32_t times_smaller, bool* has_colours) {
  constexpr int32_t kSeen = 180;  // the edges of white letters may be darker than white
  constexpr int32_t kMiddle = 128;
  PngReader reader(content);
  PixPointer picture = reader.Read(times_smaller);
  if (has_colours != nullptr) *has_colours = reader.HasColours();
  if (!picture || !reader.HasOpacity()) return picture;
  // With something dark on white paper the picture can be seen as it is. Otherwise it may be light
  // writing on a transparent ground, which only dark paper brings out.
  if (CountPixels(DarkerThan(picture.get(), kSeen).get()) > 0) return picture;
  PixPointer on_dark = PngReader(content, kDark).Read(times_smaller);
  if (!on_dark) return picture;
  const int64_t pixels = int64_t{pixGetWidth(on_dark.get())} * pixGetHeight(on_dark.get());
  // A picture that is transparent all over has the grey 20 everywhere on dark paper, so all its
  // pixels are below 128 and the one on white is returned. White letters stay light, and then the
  // one on dark is taken.
  const bool has_light = CountPixels(DarkerThan(on_dark.get(), kMiddle).get()) < pixels;
  return has_light ? std::move(on_dark) : std::move(picture);
}

StatedSize SizeOfPng(PictureSource& source) {
  return PngReader(source.Content()).Size();
}

PixPointer ReadPng(PictureSource& source, Colours colours, int32_t times_smaller) {
  PixPointer picture;
  errno = 0;  // tells afterwards whether the file or the memory is too short
  if (colours == Colours::kMayBecomeGrey || PngReader(source.Content()).HasTransparentGrey()) {
    bool has_colours = true;
    picture = GreyOfPng(source.Content(), times_smaller, &has_colours);
    if (picture && !has_colours) source.NoteGrey();
  }
  // This way and the next can't make a picture smaller. Read() refuses ink without a transparent
  // colour, so such ink gets here even if greys are asked for.
  if (!picture && times_smaller == 1) picture = PngReader(source.Content()).ReadInk();
  if (!picture && times_smaller == 1) picture = PngReader(source.Content()).ReadColours();
  if (!picture) picture = ReadWhole(source, colours, times_smaller);
  // A lack of memory says nothing about the file, so it isn't treated as cut off then.
  if (!picture && errno != ENOMEM) {
    picture = CutOffPngReader().Read(source.Content(), times_smaller);
    if (picture) source.NoteDamage();
  }
  return picture;
}

}  // namespace dorvane
