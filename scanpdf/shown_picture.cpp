/*
 * Finds the form in which one picture of an image file goes into a PDF. A picture in a known
 * coding passes through as stored unless it is damaged. Otherwise its pixels are decoded, laid on
 * white paper and written to a fax, JPEG or PNG file in memory, from which the coded data is taken
 * again. A result that is still kOther ends in an exception.
 */
#include "scanpdf/shown_picture.h"

#include <leptonica/allheaders.h>

#include <cstdio>
#include <memory>
#include <stdexcept>
#include <utility>
#include <vector>

#include "pictures/pix_parts.h"
#include "pictures/tiff_pages.h"

namespace dorvane {
namespace {

// Leptonica's writers answer 0 for success and hand over a buffer that the caller frees. A failed
// write gives an empty vector.
template <class Write>
std::vector<uint8_t> WrittenBy(Write write) {
  l_uint8* data = nullptr;
  size_t size = 0;
  const bool is_written = write(&data, &size) == 0;
  std::vector<uint8_t> file;
  if (is_written) file.assign(data, data + size);
  lept_free(data);
  return file;
}

StoredPicture AsFax(Pix* ink) {
  std::vector<uint8_t> tiff = WrittenBy([ink](l_uint8** data, size_t* size) {
    return pixWriteMemTiff(data, size, ink, IFF_TIFF_G4);
  });
  // Reads straight from the bytes of `tiff`. Being declared after it, the stream is closed before
  // they go.
  const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(
      fmemopen(tiff.data(), tiff.size(), "rb"), std::fclose);
  if (!file) return {};
  PictureSource source(file.get());
  return StoredTiffPage(source);
}

StoredPicture AsJpeg(PixPointer picture) {
  constexpr l_int32 kQuality = 90;  // takes about twice the bytes that such pictures had
  const std::vector<uint8_t> jpeg = WrittenBy([&picture](l_uint8** data, size_t* size) {
    return pixWriteMemJpeg(data, size, picture.get(), kQuality, 0);
  });
  // The pixels go before the JPEG is taken apart, so that both don't fill memory together.
  picture.reset();
  return StoredJpeg(jpeg);
}

StoredPicture Deflated(PixPointer picture) {
  const std::vector<uint8_t> png = WrittenBy([&picture](l_uint8** data, size_t* size) {
    return pixWriteMemPng(data, size, picture.get(), 0);
  });
  picture.reset();
  return StoredPng(png);
}

}  // namespace

ShownPicture ReadShownPicture(const ImageFile& file, int32_t number, bool is_damaged) {
  StoredPicture stored = file.ReadStored(number);
  if (stored.coding != PictureCoding::kOther && !is_damaged) return {std::move(stored)};
  // Only the coded bytes are dropped before decoding; `has_loss` and `profile` are still needed
  // below.
  stored.data = {};
  auto [pixels, times_smaller] = file.ReadPicture(number);
  pixels = OnWhitePaper(std::move(pixels));
  if (pixGetDepth(pixels.get()) == 16) pixels = Grey(std::move(pixels));
  // One bit a pixel with a colour map may stand for two other colours, which fax coding can't
  // tell.
  const bool is_ink = pixGetDepth(pixels.get()) == 1 && pixGetColormap(pixels.get()) == nullptr;
  ShownPicture image = {is_ink            ? AsFax(pixels.get())
                        : stored.has_loss ? AsJpeg(std::move(pixels))
                                          : Deflated(std::move(pixels)),
                        times_smaller};
  if (image.picture.coding == PictureCoding::kOther) {
    throw std::runtime_error("the picture can't be put into a PDF");
  }
  image.picture.profile = std::move(stored.profile);
  return image;
}

}  // namespace dorvane
