/*
 * Finds in a JPEG's notes how its picture has to be turned, and turns it. JpegOrientation goes
 * from segment to segment until the image data begins and gives the first EXIF segment to
 * OrientationField, which searches its list. TurnedUpright takes the number that comes of it.
 */
#include "pictures/jpeg_orientation.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <string_view>

#include "pictures/file_numbers.h"

namespace dorvane {
namespace {

bool StartsWith(std::span<const uint8_t> bytes, std::string_view text) {
  return bytes.size() >= text.size() && std::equal(text.begin(), text.end(), bytes.begin());
}

// The notes are a list of numbered fields, as in a TIFF.
int OrientationField(std::span<const uint8_t> notes) {
  constexpr size_t kFieldSize = 12, kToValue = 8;
  constexpr uint32_t kOrientation = 0x0112;
  const ByteOrder order = StartsWith(notes, "II") ? ByteOrder::kLowFirst : ByteOrder::kHighFirst;
  const size_t list = NumberAt(notes, 4, 4, order);
  const uint32_t count = NumberAt(notes, list, 2, order);
  for (uint32_t i = 0; i < count; ++i) {
    // The count takes two bytes. With the list at 8, the second field begins at 8 + 2 + 12 = 22
    // and its value at 30.
    const size_t field = list + 2 + i * kFieldSize;
    if (NumberAt(notes, field, 2, order) != kOrientation) continue;
    const uint32_t value = NumberAt(notes, field + kToValue, 2, order);
    return value >= 1 && value <= 8 ? static_cast<int>(value) : 1;
  }
  return 1;
}

}  // namespace

int JpegOrientation(std::span<const uint8_t> jpeg) {
  constexpr uint8_t kMarker = 0xFF, kNotes = 0xE1, kImage = 0xDA;
  constexpr std::string_view kExif("Exif\0\0", 6);
  size_t place = 2;
  while (place + 4 <= jpeg.size() && jpeg[place] == kMarker && jpeg[place + 1] != kImage) {
    const uint32_t size = NumberAt(jpeg, place + 2, 2, ByteOrder::kHighFirst);
    const auto rest = jpeg.subspan(place + 4);
    // The stored size counts its own two bytes. Less than 2 is taken as 2, or the subtraction
    // would wrap.
    const auto segment = rest.first(std::min<size_t>(std::max(size, 2U) - 2, rest.size()));
    if (jpeg[place + 1] == kNotes && StartsWith(segment, kExif)) {
      return OrientationField(segment.subspan(kExif.size()));
    }
    place += 2 + std::max(size, 2U);
  }
  return 1;
}

PixPointer TurnedUpright(PixPointer picture, int orientation) {
  const bool is_mirrored =
      orientation == 2 || orientation == 4 || orientation == 5 || orientation == 7;
  // Orientation 6 needs one turn; 5 is mirrored first and then turned three times. The number must
  // be from 1 to 8, as it picks the entry.
  constexpr int kQuarterTurns[] = {0, 0, 2, 2, 3, 1, 1, 3};  // clockwise, once it isn't mirrored
  if (is_mirrored) pixFlipLR(picture.get(), picture.get());
  const int turns = kQuarterTurns[orientation - 1];
  if (turns == 0) return picture;
  return PixPointer(pixRotateOrth(picture.get(), turns));
}

}  // namespace dorvane
