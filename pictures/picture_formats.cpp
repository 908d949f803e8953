/*
 * Tells the format of an image by its first bytes and gives the functions that handle it. FormatOf
 * compares these bytes with the patterns of each row in kFormats and returns the first row that
 * fits; callers then go through its pointers to learn the size, decode the picture or take it as
 * it is stored. The code for GIFs stands here too: ReadGif decodes the whole picture, then looks
 * into the file again for the transparent colour and makes that white.
 */
#include "pictures/picture_formats.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <optional>

#include "pictures/file_numbers.h"
#include "pictures/grey_jpeg.h"
#include "pictures/grey_png.h"
#include "pictures/jpeg2000.h"
#include "pictures/plain_pixels.h"
#include "pictures/small_webp.h"
#include "pictures/tiff_pages.h"
#include "pictures/whole_picture.h"

namespace dorvane {
namespace {

using std::string_view_literals::operator""sv;

StatedSize SizeOfGif(PictureSource& source) {
  constexpr size_t kWidth = 6, kHeight = 8;
  const auto side = [&](size_t place) {
    return static_cast<int32_t>(NumberAt(source.Content(), place, 2, ByteOrder::kLowFirst));
  };
  return {.width = side(kWidth), .height = side(kHeight), .bits = 2 * 8};
}

// Blocks that describe the picture come before it; each begins with its kind and its length. One of
// them may name the colour that is transparent.
std::optional<int32_t> TransparentColourOfGif(std::span<const uint8_t> content) {
  constexpr size_t kColours = 10, kHeader = 13;
  constexpr uint32_t kDescribes = 0x21, kShown = 0xF9;
  const auto at = [content](size_t place) {
    return NumberAt(content, place, 1, ByteOrder::kLowFirst);
  };
  const uint32_t colours = at(kColours);
  // The highest bit tells whether a table of colours follows, the lowest three how long it is.
  // With 0x91 it takes 6 << 1 = 12 bytes, three for each of 4 colours, and the blocks begin at 25.
  size_t place = kHeader + ((colours & 0x80) != 0 ? size_t{6} << (colours & 7) : 0);
  for (; at(place) == kDescribes; ++place) {
    // Behind the two bytes of the kind come a length, the flags, two bytes of delay and the
    // colour's number, hence 3 and 6.
    if (at(place + 1) == kShown && (at(place + 3) & 1) != 0) return at(place + 6);
    // What a block holds comes in pieces, each behind its length, up to a length of 0. The loop's
    // own step then passes that zero.
    place += 2;
    while (at(place) != 0) place += at(place) + 1;
  }
  return std::nullopt;
}

// What is transparent shows white paper. Leptonica gives it the colour that it's stored with, which
// is black in many files.
PixPointer ReadGif(PictureSource& source, Colours colours, int32_t times_smaller) {
  PixPointer picture = ReadWhole(source, colours, times_smaller);
  PixColormap* const colormap = picture ? pixGetColormap(picture.get()) : nullptr;
  const std::optional<int32_t> transparent = TransparentColourOfGif(source.Content());
  // A damaged file may name a colour that the table doesn't have; the picture then stays as it was
  // decoded.
  if (colormap != nullptr && transparent && *transparent < pixcmapGetCount(colormap)) {
    pixcmapResetColor(colormap, *transparent, UINT8_MAX, UINT8_MAX, UINT8_MAX);
  }
  return picture;
}

// Gives functions that want only the bytes the signature that the table needs. They have the whole
// content read into memory.
template <StoredPicture (*kStored)(std::span<const uint8_t>)>
StoredPicture StoredIn(PictureSource& source) {
  return kStored(source.Content());
}

// Patterns with a zero byte need the sv, or they would end before it. Rows with a refusal leave
// size and read null, so the refusal has to be looked at before these are called.
constexpr PictureFormat kFormats[] = {
    {{"\x89PNG\r\n\x1A\n"}, SizeOfPng, ReadPng, StoredIn<StoredPng>},
    {{"\xFF\xD8"}, SizeOfJpeg, ReadJpeg, StoredIn<StoredJpeg>},
    {.starts = {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv},
     .size = SizeOfTiffPage,
     .read = ReadTiffPage,
     .stored = StoredTiffPage,
     .pages = TiffPages,
     .most_bytes = 1 << 30},  // most are never in memory as a whole
    {.starts = {"BM", "P4", "P5", "P6"},
     .size = SizeOfPlainPixels,
     .read = ReadPlainPixels,
     .pages = PagesOfPlainPixels,
     .end = EndOfPlainPixels},
    {{"P1", "P2", "P3", "P7"}, SizeOfPlainPixels, ReadPlainPixels},
    {{"GIF87a", "GIF89a"}, SizeOfGif, ReadGif},
    {{"RIFF????WEBP"}, SizeOfWebp, ReadWebp, StoredWebp},
    {{"\0\0\0\x0CjP  \r\n\x87\n"sv, "\xFF\x4F\xFF\x51"},
     SizeOfJpeg2000,
     ReadJpeg2000,
     StoredJpeg2000},
    {.starts = {"%PDF"},
     .refusal = "is a PDF; only images can be read, as pdftoppm makes them of its pages"},
    {.starts = {"%!PS"}, .refusal = "is a PostScript document; only images can be read"},
    // As which telephones save their photographs.
    {.starts = {"????ftypheic", "????ftypheix", "????ftypmif1"},
     .refusal = "is a HEIC picture; only when saved as a JPEG can it be read"},
};

}  // namespace

const PictureFormat* FormatOf(std::span<const uint8_t> start) {
  // No pattern is longer than this, so the comparison below can't run past the end of `start`.
  if (start.size() < kLongestStart) return nullptr;  // Leptonica reads as many of any file
  const auto is_start = [start](std::string_view pattern) {
    // Places of `starts` that a row doesn't fill are empty, and an empty pattern would fit any
    // file.
    return !pattern.empty() &&
           std::equal(pattern.begin(), pattern.end(), start.begin(), [](char wanted, uint8_t byte) {
             // A char may be signed: without the cast 0x89 would be -119 and never equal the byte
             // 137.
             return wanted == '?' || static_cast<uint8_t>(wanted) == byte;
           });
  };
  const auto* const format = std::ranges::find_if(kFormats, [&](const PictureFormat& candidate) {
    return std::ranges::any_of(candidate.starts, is_start);
  });
  return format != std::end(kFormats) ? format : nullptr;
}

}  // namespace dorvane
