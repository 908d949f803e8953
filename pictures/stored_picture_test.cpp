/*
 * Checks what StoredPng and StoredJpeg make of unusual files. Leptonica writes a sound grey
 * picture to memory, and each test changes a few of its bytes. No file on disk is needed.
 */
#include "pictures/stored_picture.h"

#include <gtest/gtest.h>
#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "pictures/pix_pointer.h"

namespace dorvane {
namespace {

std::vector<uint8_t> GreyFile(l_int32 format) {
  const PixPointer grey = Checked(pixCreate(40, 30, 8));
  l_uint8* data = nullptr;
  size_t size = 0;
  pixWriteMem(&data, &size, grey.get(), format);
  // Copied, as Leptonica's memory has to go back through lept_free.
  const std::vector<uint8_t> file(data, data + size);
  lept_free(data);
  return file;
}

// Some programs write one all the same.
TEST(StoredPicture, GreysOfAPngHaveNoPalette) {
  // A size of 3, the kind, one red colour, and four bytes in place of a checksum, which StoredPng
  // doesn't compare.
  constexpr std::string_view kPalette("\0\0\0\3PLTE\xFF\0\0sum.", 15);
  // 8 bytes of signature, then 8 + 13 + 4 of the first chunk.
  constexpr int kHeaderEnd = 33;
  std::vector<uint8_t> png = GreyFile(IFF_PNG);
  png.insert(png.begin() + kHeaderEnd, kPalette.begin(), kPalette.end());
  const StoredPicture picture = StoredPng(png);
  EXPECT_EQ(picture.coding, PictureCoding::kPng);
  EXPECT_TRUE(picture.palette.empty());
}

// Readers of a PDF would show nothing.
TEST(StoredPicture, JpegsWhosePixelsArentFoundAreDecoded) {
  constexpr uint8_t kTables = 0xC4, kPixels = 0xDA;
  const std::vector<uint8_t> sound = GreyFile(IFF_JFIF_JPEG);
  EXPECT_EQ(StoredJpeg(sound).coding, PictureCoding::kJpeg);
  for (const uint8_t damaged : {kTables, kPixels}) {
    std::vector<uint8_t> jpeg = sound;
    // A kind of 0 is no part, so the search ends before it gets to any pixels.
    std::ranges::search(jpeg, std::array<uint8_t, 2>{0xFF, damaged}).begin()[1] = 0;
    EXPECT_EQ(StoredJpeg(jpeg).coding, PictureCoding::kOther) << int{damaged};
  }
}

}  // namespace
}  // namespace dorvane
