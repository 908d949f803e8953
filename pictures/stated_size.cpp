#include "pictures/stated_size.h"

#include <leptonica/allheaders.h>

#include "pictures/file_numbers.h"
#include "pictures/grey_jpeg.h"
#include "pictures/grey_png.h"
#include "pictures/small_webp.h"

namespace dorvane {
namespace {

int32_t LowFirst(std::span<const uint8_t> bytes, size_t place, size_t size) {
  return static_cast<int32_t>(NumberAt(bytes, place, size, ByteOrder::kLowFirst));
}

}  // namespace

StatedSize StatedSizeOf(std::span<const uint8_t> content) {
  constexpr size_t kGifWidth = 6, kGifHeight = 8;
  l_int32 format = IFF_UNKNOWN;
  findFileFormatBuffer(content.data(), &format);
  if (format == IFF_JFIF_JPEG) return SizeOfJpeg(content);
  if (format == IFF_PNG) return SizeOfPng(content);
  if (format == IFF_WEBP) return SizeOfWebp(content);
  if (format == IFF_GIF) {
    return {.width = LowFirst(content, kGifWidth, 2),
            .height = LowFirst(content, kGifHeight, 2),
            .bits = 2 * 8};
  }
  StatedSize size;
  l_int32 bits = 0, samples = 0;
  if (pixReadHeaderMem(content.data(), content.size(), nullptr, &size.width, &size.height, &bits,
                       &samples, nullptr) != 0) {
    return {};
  }
  const int32_t stored = bits * samples;
  const int32_t shown = samples > 1 ? 32 + 8 : bits;  // and grey in the end
  // Each colour of a JPEG 2000 is a number of its own at first.
  size.bits = (format == IFF_JP2 ? 32 * samples : stored) + shown;
  if (format == IFF_JP2) size.least_bits = size.bits / 4;  // of a picture half as wide and high
  return size;
}

}  // namespace dorvane
