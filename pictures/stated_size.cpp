#include "pictures/stated_size.h"

#include <leptonica/allheaders.h>

#include <cstdlib>

#include "pictures/file_numbers.h"
#include "pictures/grey_jpeg.h"
#include "pictures/grey_png.h"
#include "pictures/small_webp.h"

namespace dorvane {
namespace {

int32_t LowFirst(std::span<const uint8_t> bytes, size_t place, size_t size) {
  return static_cast<int32_t>(NumberAt(bytes, place, size, ByteOrder::kLowFirst));
}

StatedSize SizeOfBmp(std::span<const uint8_t> content) {
  constexpr size_t kWidth = 18, kHeight = 22, kBits = 28, kCompression = 30;
  const int32_t height = LowFirst(content, kHeight, 4);  // below 0: from the top down
  StatedSize size = {.width = LowFirst(content, kWidth, 4),
                     .height = height == INT32_MIN ? 0 : std::abs(height),
                     .bits = 32};
  if (size.width < 0) size.width = 0;
  if (LowFirst(content, kCompression, 4) == 0) {
    const auto bits = static_cast<size_t>(LowFirst(content, kBits, 2));
    size.least_bytes =
        (static_cast<size_t>(size.width) * bits + 31) / 32 * 4 * static_cast<size_t>(size.height);
  }
  return size;
}

// Numbers that are written out take a byte or more.
size_t LeastBytesOfPnm(std::span<const uint8_t> content, const StatedSize& size, int32_t bits) {
  const auto width = static_cast<size_t>(size.width), height = static_cast<size_t>(size.height);
  const bool is_text = content[1] <= '3';
  if (is_text) return width * height;
  return (width * static_cast<size_t>(bits) + 7) / 8 * height;
}

}  // namespace

StatedSize StatedSizeOf(std::span<const uint8_t> content) {
  constexpr size_t kGifWidth = 6, kGifHeight = 8;
  l_int32 format = IFF_UNKNOWN;
  findFileFormatBuffer(content.data(), &format);
  if (format == IFF_JFIF_JPEG) return SizeOfJpeg(content);
  if (format == IFF_PNG) return SizeOfPng(content);
  if (format == IFF_WEBP) return SizeOfWebp(content);
  if (format == IFF_BMP) return SizeOfBmp(content);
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
  if (format == IFF_PNM) {
    size.bits = shown;
    size.least_bytes = LeastBytesOfPnm(content, size, stored);
  } else if (format == IFF_JP2) {
    size.bits = 32 * samples + shown;  // each colour is a number of its own at first
    size.least_bits = size.bits / 4;   // of each pixel of a picture half as wide and high
  } else {
    size.bits = stored + shown;
  }
  return size;
}

}  // namespace dorvane
