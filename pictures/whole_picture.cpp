/*
 * Takes a picture's size from its header, without decoding, and reads its pixels through Leptonica
 * at full size only.
 */
#include "pictures/whole_picture.h"

#include <leptonica/allheaders.h>

namespace dorvane {

StatedSize SizeOfWhole(PictureSource& source) {
  const std::span<const uint8_t> content = source.Content();
  StatedSize size;
  l_int32 bits = 0, samples = 0;
  if (pixReadHeaderMem(content.data(), content.size(), nullptr, &size.width, &size.height, &bits,
                       &samples, nullptr) != 0) {
    return {};
  }
  // Three samples of 8 bits come to 24 + 40 = 64 bits a pixel, one sample of 1 bit to 2.
  const int32_t shown = samples > 1 ? 32 + 8 : bits;  // and grey in the end
  size.bits = bits * samples + shown;
  return size;
}

PixPointer ReadWhole(PictureSource& source, Colours, int32_t times_smaller) {
  if (times_smaller > 1) return nullptr;
  const std::span<const uint8_t> content = source.Content();
  return PixPointer(pixReadMem(content.data(), content.size()));
}

}  // namespace dorvane
