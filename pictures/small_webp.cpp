/*
 * Tells the size of a WebP, looks through its chunks and reads its pixels. Only a picture that
 * shall become smaller is decoded here: libwebp scales it while decoding, and its brightness is
 * taken as grey. At full size ReadWhole does the work. StoredWebp leaves the coding at kOther, so
 * it tells just the profile and the loss.
 */
#include "pictures/small_webp.h"

#include <leptonica/allheaders.h>
#include <webp/decode.h>

#include <algorithm>
#include <string_view>

#include "pictures/file_numbers.h"
#include "pictures/whole_picture.h"

namespace dorvane {
namespace {

// In grey.
PixPointer MadeSmaller(std::span<const uint8_t> content, int32_t times_smaller) {
  constexpr int32_t kBlack = 16, kWhite = 235;  // as it stores brightness
  WebPDecoderConfig config;
  if (!WebPInitDecoderConfig(&config) ||
      WebPGetFeatures(content.data(), content.size(), &config.input) != VP8_STATUS_OK) {
    return nullptr;
  }
  // Rounded up, so that no side becomes 0: 61 pixels made 4 times smaller are 64 / 4 = 16.
  const auto smaller = [=](int side) { return (side + times_smaller - 1) / times_smaller; };
  const int32_t width = smaller(config.input.width), height = smaller(config.input.height);
  config.options.use_scaling = 1;
  config.options.scaled_width = width;
  config.options.scaled_height = height;
  // Brightness then has a plane of its own, and no colours need to be worked out for a grey
  // picture.
  config.output.colorspace = MODE_YUV;
  PixPointer grey;
  if (WebPDecode(content.data(), content.size(), &config) == VP8_STATUS_OK) {
    grey.reset(pixCreateNoInit(width, height, 8));
  }
  const WebPYUVABuffer& decoded = config.output.u.YUVA;
  for (int32_t y = 0; grey != nullptr && y < height; ++y) {
    // A row may take more bytes than it has pixels, so the stride leads to the next one.
    const uint8_t* const row = decoded.y + ptrdiff_t{y} * decoded.y_stride;
    std::transform(row, row + width, PlainRow(grey.get(), y), [](int32_t brightness) {
      // Stretches 16 to 235 over 0 to 255: 126 becomes 110 * 255 / 219 = 128. What lies outside is
      // clamped before it becomes a byte.
      return static_cast<uint8_t>(
          std::clamp((brightness - kBlack) * 255 / (kWhite - kBlack), 0, 255));
    });
  }
  if (grey != nullptr) TurnFromPlain(grey.get());
  // The planes belong to the decoder's buffer, so they go only after the last row is copied, and
  // also when decoding failed.
  WebPFreeDecBuffer(&config.output);
  return grey;
}

}  // namespace

StatedSize SizeOfWebp(PictureSource& source) {
  constexpr int kLossless = 2;  // such colours are all decoded before any is shown
  const std::span<const uint8_t> content = source.Content();
  WebPBitstreamFeatures features = {};
  if (WebPGetFeatures(content.data(), content.size(), &features) != VP8_STATUS_OK) return {};
  // 72 bits a pixel without loss, of which 32 remain however small the result; 40 and 0 otherwise.
  const int32_t kept = features.format == kLossless ? 32 : 0;
  return {.width = features.width,
          .height = features.height,
          .bits = kept + 32 + 8,
          .least_bits = kept};
}

StoredPicture StoredWebp(PictureSource& source) {
  constexpr size_t kHeader = 8;  // of the file, and of each of its chunks
  StoredPicture picture;
  std::span<const uint8_t> left = source.Content();
  // Skips "RIFF", a size and "WEBP", 12 bytes in all.
  left = left.subspan(std::min(kHeader + 4, left.size()));
  while (left.size() > kHeader) {
    const size_t size = NumberAt(left, 4, 4, ByteOrder::kLowFirst);
    const std::string_view kind(reinterpret_cast<const char*>(left.data()), 4);
    left = left.subspan(kHeader);
    // A chunk may state more than the file has; it then ends with the file.
    const auto content = left.first(std::min(size, left.size()));
    if (kind == "ICCP") picture.profile = {content.begin(), content.end()};
    picture.has_loss |= kind == "VP8 ";
    // Chunks are filled up to an even size: one of 5 bytes takes 6.
    left = left.subspan(std::min(size + size % 2, left.size()));
  }
  return picture;
}

PixPointer ReadWebp(PictureSource& source, Colours colours, int32_t times_smaller) {
  return times_smaller > 1 ? MadeSmaller(source.Content(), times_smaller)
                           : ReadWhole(source, colours, times_smaller);
}

}  // namespace dorvane
