// An image as one strip of a TIFF file holds it, coded by libtiff. A program that includes this
// links libtiff.
#ifndef DORVANE_TESTKIT_TIFF_STRIP_H_
#define DORVANE_TESTKIT_TIFF_STRIP_H_

#include <tiffio.h>

#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

#include "engine/bitmap/bitmap.h"
#include "testkit/temporary_folder.h"

namespace dorvane::testkit {

// A file for an image of one strip, which the caller writes and closes; `options` are those of
// Group 3.
inline TIFF* TiffCreate(const std::string& path, const Bitmap& image, uint16_t compression,
                        uint32_t options = 0, uint16_t fill_order = FILLORDER_MSB2LSB) {
  TIFF* file = TIFFOpen(path.c_str(), "w");
  TIFFSetField(file, TIFFTAG_IMAGEWIDTH, image.width());
  TIFFSetField(file, TIFFTAG_IMAGELENGTH, image.height());
  // As many rows to a strip as the image has makes it a single strip, which is why TiffStrip can
  // read strip 0 and have everything.
  TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, image.height());
  TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 1);
  TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 1);
  TIFFSetField(file, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
  TIFFSetField(file, TIFFTAG_FILLORDER, fill_order);
  TIFFSetField(file, TIFFTAG_COMPRESSION, compression);
  // libtiff knows this tag only once a Group 3 codec is chosen, so it has to follow the
  // compression.
  if (options != 0) TIFFSetField(file, TIFFTAG_GROUP3OPTIONS, options);
  return file;
}

inline void WriteTiff(const std::string& path, const Bitmap& image, uint16_t compression,
                      uint32_t options = 0, uint16_t fill_order = FILLORDER_MSB2LSB) {
  TIFF* file = TiffCreate(path, image, compression, options, fill_order);
  // Rounded up to whole bytes: 10 pixels take 2.
  std::vector<uint8_t> row(static_cast<size_t>(image.width() + 7) / 8);
  for (int y = 0; y < image.height(); ++y) {
    // libtiff takes a buffer that it may change, so each row goes through a copy and the image
    // stays as it was.
    std::memcpy(row.data(), image.Row(y), row.size());
    TIFFWriteScanline(file, row.data(), static_cast<uint32_t>(y));
  }
  // Closing writes out the pending strip and the directory; before that the file cannot be read
  // back.
  TIFFClose(file);
}

inline std::vector<uint8_t> TiffStrip(const Bitmap& image, uint16_t compression,
                                      uint32_t options = 0,
                                      uint16_t fill_order = FILLORDER_MSB2LSB) {
  // Lives until the return, so the file is removed only after its strip has been read and the
  // handle closed.
  const TemporaryFolder folder;
  const std::string path = folder.Path("strip.tif");
  WriteTiff(path, image, compression, options, fill_order);
  TIFF* file = TIFFOpen(path.c_str(), "r");
  std::vector<uint8_t> strip(static_cast<size_t>(TIFFRawStripSize(file, 0)));
  // The raw read returns the coded bytes as they are stored, without decoding them.
  TIFFReadRawStrip(file, 0, strip.data(), static_cast<tmsize_t>(strip.size()));
  TIFFClose(file);
  return strip;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_TIFF_STRIP_H_
