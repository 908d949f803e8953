// What callers and page writers are told of a picture.
#ifndef DORVANE_ENGINE_OUTPUT_PICTURE_INFO_H_
#define DORVANE_ENGINE_OUTPUT_PICTURE_INFO_H_

#include <cstdint>

namespace dorvane {

// How the strips of a picture are coded. 1 is black, but in grey pictures 15 is white. Any other
// number stands for packed rows.
enum class PictureCompression : int32_t {
  kModifiedHuffman = 1,  // T.4 without ends of lines; rows begin with a byte
  kGroup3 = 3,           // T.4, one-dimensional
  kGroup3Aligned = 4,    // likewise, and ends of lines end with a byte
  kGroup4 = 5,           // T.6; each strip ends with the mark for it
  kPackedRows = 6,
  kPackBits = 8,  // row by row
};

// Hosts know this layout.
struct PictureInfo {
  int32_t strip_rows = 0;
  int32_t width = 0;  // this and the next four: of the picture as it is written
  int32_t height = 0;
  int32_t bytes_per_row = 0;
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  int32_t depth = 0;         // bits per pixel, 1 or 4
  int32_t export_first = 0;  // as AcquisitionRequest says
  int32_t export_last = 0;
  int32_t is_filled = 0;  // 1: unused bits are 1, for grey pictures
  int32_t reserved_10 = 0;
  int32_t is_raw = 0;  // 1: the rows are not coded
  PictureCompression compression = PictureCompression::kModifiedHuffman;
  int32_t is_ascii85 = 0;  // this and colour_kind: for the host's own pictures
  int32_t top = 0;         // the zone's box on the page
  int32_t bottom = 0;
  int32_t left = 0;
  int32_t right = 0;
  int32_t colour_kind = 0;  // 2: red, green and blue
};
static_assert(sizeof(PictureInfo) == 19 * sizeof(int32_t));

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PICTURE_INFO_H_
