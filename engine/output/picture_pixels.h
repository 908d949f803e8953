// Pixels of the page's image, as the writers put them into their pages.
#ifndef DORVANE_ENGINE_OUTPUT_PICTURE_PIXELS_H_
#define DORVANE_ENGINE_OUTPUT_PICTURE_PIXELS_H_

#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

class EngineStream;

enum class PictureCompression : int32_t {
  kFax = 1,
  kFaxEol = 3,
  kFaxAlignedEol = 4,
  kFaxGroup4 = 5,
  kNone = 6,
  kPackBits = 8,
};

struct PictureInfo {
  int32_t width = 0;
  int32_t height = 0;
  int32_t row_bytes = 0;
  int32_t x_resolution = 0;
  int32_t y_resolution = 0;
  int32_t bits_per_pixel = 1;
  PictureCompression compression = PictureCompression::kFax;
  Rect box;
};

bool PdfPictureBoxClip(Rect& box);
int PdfPictureData(const Rect& box, EngineStream& stream, bool as_ascii85, bool inverts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_OUTPUT_PICTURE_PIXELS_H_
