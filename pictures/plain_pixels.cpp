/*
 * Finds out from the first bytes of a PNM or BMP where its pixels lie and how they are stored, and
 * turns them into grey one row at a time, so that memory needn't hold the file. PixelsOf() puts
 * what it learns into a PlainPixels, from which the rest gets the picture's end, its stated size
 * and its rows. One with width 0 means that the header can't be used: the end is then 0, and size
 * and pixels come from SizeOfWhole() and ReadWhole().
 */
#include "pictures/plain_pixels.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "pictures/file_numbers.h"
#include "pictures/grey_rows.h"
#include "pictures/whole_picture.h"

namespace dorvane {
namespace {

struct PlainPixels {
  // A BMP fills its rows up to 4 bytes, the others to whole bytes. 3 pixels of 24 bits are 72
  // bits: 12 bytes in a BMP, 9 in a PPM.
  uint64_t RowBytes() const {
    const uint64_t all = static_cast<uint64_t>(width) * static_cast<uint64_t>(bits);
    return is_bmp ? (all + 31) / 32 * 4 : (all + 7) / 8;
  }
  uint64_t End() const { return begin + RowBytes() * static_cast<uint64_t>(height); }

  int32_t width = 0, height = 0;
  int32_t bits = 0;                 // of each pixel, or the least if they are written out
  int32_t channels = 0, depth = 1;  // bytes of each channel, the highest one first
  bool has_greys = false;           // or colours that become some at once
  uint64_t begin = 0;               // of the pixels
  bool is_bmp = false;              // blue comes first then
  bool is_upside_down = false;
  int32_t x_resolution = 0, y_resolution = 0;
  std::array<uint8_t, 256> greys_of_colours = {};  // of a BMP with one channel
};

// The numbers of a PBM, PGM or PPM, which comments may stand between.
PlainPixels PnmPixels(std::span<const uint8_t> start) {
  const int kind = start[1] - '0';
  const bool is_ink = kind == 4, is_text = kind <= 3;
  size_t place = 2;
  std::array<int64_t, 3> numbers = {};
  // A P4 has no number for white, which stays 0. After "P4 3 2" and a line break, place is 6, so
  // begin is 7, RowBytes() 1 and End() 9.
  for (int64_t& number : std::span(numbers).first(is_ink ? 2 : 3)) {
    while (place < start.size() && !std::isdigit(start[place])) {
      const uint8_t between = start[place++];
      if (between != '#' && !std::isspace(between)) return {};  // the minus of a number below 0
      while (between == '#' && place < start.size() && start[place] != '\n') ++place;
    }
    for (; place < start.size() && std::isdigit(start[place]); ++place) {
      // Cut off after each digit, so that the next step can't overflow 64 bits and the casts to
      // int32_t below hold.
      number = std::min<int64_t>(10 * number + start[place] - '0', INT32_MAX);
    }
  }
  const auto [width, height, white] = numbers;
  if (place >= start.size()) return {};
  const int32_t channels = kind % 3 == 0 ? 3 : 1, depth = white > UINT8_MAX ? 2 : 1;
  // With white at 255 or 65535 the highest byte serves as the grey without scaling. A P6 with
  // 65535 has 8 * 3 * 2 = 48 bits a pixel.
  return {.width = static_cast<int32_t>(width),
          .height = static_cast<int32_t>(height),
          .bits = is_text  ? 8
                  : is_ink ? 1
                           : 8 * channels * depth,
          .channels = channels,
          .depth = depth,
          .has_greys = !is_text && (white == UINT8_MAX || white == UINT16_MAX),
          .begin = place + 1};
}

PlainPixels BmpPixels(std::span<const uint8_t> start) {
  constexpr size_t kBegin = 10, kHeader = 14, kWidth = 18, kHeight = 22, kBits = 28,
                   kCompression = 30, kResolution = 38, kLeastHeader = 40;
  const auto number = [start](size_t place, size_t size = 4) {
    return NumberAt(start, place, size, ByteOrder::kLowFirst);
  };
  const auto height = static_cast<int32_t>(number(kHeight));  // below 0: from the top down
  const uint32_t bits = number(kBits, 2);
  // RowBytes() holds only for rows without compression, and std::abs() can't turn INT32_MIN
  // around.
  if (number(kHeader) < kLeastHeader || number(kCompression) != 0 || height == INT32_MIN) return {};
  const auto dots_per_inch = [&](size_t place) {
    // The file counts dots per metre: 2835 / 39.37 + 0.5 is cut to 72.
    return static_cast<int32_t>(number(place) / 39.37 + 0.5);
  };
  PlainPixels pixels = {.width = static_cast<int32_t>(number(kWidth)),
                        .height = std::abs(height),
                        .bits = static_cast<int32_t>(bits),
                        .channels = static_cast<int32_t>(bits / 8),
                        .has_greys = bits == 8 || bits == 24,
                        .begin = number(kBegin),
                        .is_bmp = true,
                        .is_upside_down = height > 0,
                        .x_resolution = dots_per_inch(kResolution),
                        .y_resolution = dots_per_inch(kResolution + 4)};
  for (size_t i = 0; i < pixels.greys_of_colours.size(); ++i) {
    // The colours follow the header, 4 bytes each with blue first. The bytes 0, 0, 255, 0 give
    // 0x00FF0000, a red whose grey is (3 * 255 + 5) / 10 = 77.
    const uint32_t colour = number(kHeader + number(kHeader) + 4 * i);
    pixels.greys_of_colours[i] = Brightness(colour >> 16 & 255, colour >> 8 & 255, colour & 255);
  }
  return pixels;
}

PlainPixels PixelsOf(std::span<const uint8_t> start) {
  if (start.size() < 2) return {};
  const std::string_view kind(reinterpret_cast<const char*>(start.data()), 2);
  PlainPixels pixels = kind >= "P2" && kind <= "P6" ? PnmPixels(start)
                       : kind == "BM"               ? BmpPixels(start)
                                                    : PlainPixels();
  // Sizes below 0 must not get through, as RowBytes() and End() cast them to unsigned numbers.
  return pixels.width > 0 && pixels.height > 0 ? pixels : PlainPixels();
}

PlainPixels PixelsOf(std::FILE* file, uint64_t place) {
  PlainPixels pixels = PixelsOf(ReadBytes(file, kMostHeader, place));
  // From here on begin counts from the start of the file, as End() and fseeko() need it.
  pixels.begin += place;
  return pixels;
}

PlainPixels PixelsOf(const PictureSource& source) {
  return PixelsOf(source.file(), source.place());
}

void SetGreysOfRow(const PlainPixels& pixels, std::vector<uint8_t>& row, uint8_t* greys) {
  const auto width = static_cast<size_t>(pixels.width), depth = static_cast<size_t>(pixels.depth);
  const size_t values = width * static_cast<size_t>(pixels.channels);
  // Moves the high bytes of 16-bit values together within the row: 0x1234 becomes 0x12. Reading
  // never falls behind writing, so nothing is lost that is still needed.
  for (size_t i = 0; depth > 1 && i < values; ++i) row[i] = row[depth * i];
  if (pixels.channels == 3) {
    for (size_t i = 0; pixels.is_bmp && i < values; i += 3) std::swap(row[i], row[i + 2]);
    SetGreys(row.data(), width, greys);
  } else if (pixels.is_bmp) {
    std::transform(row.data(), row.data() + width, greys,
                   [&](uint8_t colour) { return pixels.greys_of_colours[colour]; });
  } else {
    std::copy_n(row.data(), width, greys);
  }
}

// Some programs write an empty line between two pictures.
uint64_t NextPicture(std::FILE* file, uint64_t place) {
  const std::vector<uint8_t> bytes = ReadBytes(file, kMostHeader, place);
  const auto picture = std::ranges::find_if_not(bytes, [](int byte) { return std::isspace(byte); });
  return place + static_cast<uint64_t>(picture - bytes.begin());
}

}  // namespace

// The end must lie behind place, or PagesOfPlainPixels() would go round forever.
uint64_t EndOfPlainPixels(std::FILE* file, uint64_t place) {
  const PlainPixels pixels = PixelsOf(file, NextPicture(file, place));
  const bool is_told = pixels.width > 0 && pixels.End() > place;  // damaged ones tell anything
  return is_told ? pixels.End() : 0;
}

std::vector<uint64_t> PagesOfPlainPixels(std::FILE* file) {
  std::vector<uint64_t> pages;
  // Two P4 pictures of 9 bytes with a line break between them end at 9 and 19, and the pages are 0
  // and 10.
  for (uint64_t place = 0, end; (end = EndOfPlainPixels(file, place)) > 0; place = end) {
    pages.push_back(NextPicture(file, place));
  }
  if (pages.empty()) pages.push_back(0);  // whose end can't be told
  return pages;
}

StatedSize SizeOfPlainPixels(PictureSource& source) {
  const PlainPixels pixels = PixelsOf(source);
  if (pixels.width == 0) return SizeOfWhole(source);
  // Bits of a pixel once it is read whole: a P4 counts 1 + 1, a P5 with white 255 8 + 8, a BMP of
  // 24 bits 24 + 32.
  const int32_t whole = pixels.bits == 1 ? 1 : pixels.has_greys && pixels.channels == 1 ? 8 : 32;
  return {.width = pixels.width,
          .height = pixels.height,
          .has_grey_rows = pixels.has_greys,
          .bits = pixels.bits + whole,  // with the file
          .least_bits = pixels.has_greys ? std::optional(0) : std::nullopt,
          .end = pixels.End()};
}

PixPointer GreyOfPlainPixels(const PictureSource& source, int32_t times_smaller) {
  std::FILE* const file = source.file();
  const PlainPixels pixels = PixelsOf(source);
  // A file that was cut short is turned down before a row is read.
  if (!pixels.has_greys || SizeOf(file) < pixels.End()) return nullptr;
  GreyRows rows(pixels.width, pixels.height, times_smaller);
  pixSetResolution(rows.picture(), pixels.x_resolution, pixels.y_resolution);
  std::vector<uint8_t> row(pixels.RowBytes());
  for (int32_t y = 0; y < pixels.height; ++y) {
    // GreyRows gets the rows from the top down, so these files are read backwards: of 3 rows, y =
    // 0 is the stored row 2.
    const int32_t stored = pixels.is_upside_down ? pixels.height - 1 - y : y;
    const uint64_t place = pixels.begin + row.size() * static_cast<uint64_t>(stored);
    if (fseeko(file, static_cast<off_t>(place), SEEK_SET) != 0 ||
        std::fread(row.data(), 1, row.size(), file) != row.size()) {
      return nullptr;
    }
    // Changes the row in place, which is why each round reads all of it anew.
    SetGreysOfRow(pixels, row, rows.Next());
    rows.Take();
  }
  return rows.Picture();
}

// Null from the grey way is passed on; ReadWhole() isn't tried after it.
PixPointer ReadPlainPixels(PictureSource& source, Colours colours, int32_t times_smaller) {
  const bool becomes_grey = colours == Colours::kMayBecomeGrey && PixelsOf(source).has_greys;
  return becomes_grey ? GreyOfPlainPixels(source, times_smaller)
                      : ReadWhole(source, colours, times_smaller);
}

}  // namespace dorvane
