// The page that is being read: its image, and where it lies on the sheet.
//
// Acquisition fills this in, and preprocessing when it turns or replaces the image. Everybody else
// looks the page up here. There are pixels while EngineState::kImageLoaded is set. Zones, lines and
// letters count rows and columns from the image's upper left pixel.
//
// All rows, margins included, have room for the longer side of the image, and 31 more rows lie
// behind the lower margin: a page can be turned in place.
#ifndef DORVANE_ENGINE_ZONES_PAGE_RECORD_H_
#define DORVANE_ENGINE_ZONES_PAGE_RECORD_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"
#include "engine/zones/page_origin.h"

namespace dorvane {

inline constexpr int32_t kPageMarginRows = 32;

struct PageRecord {
  uint8_t* data = nullptr;  // the first row, in engine order; margin rows lie on either side
  int32_t stride = 0;       // bytes from one row to the next, a multiple of 4
  int32_t width = 0;
  int32_t height = 0;
  int32_t x_offset = 0;  // of the image on the sheet; pages that have one are refused
  int32_t y_offset = 0;
  int32_t x_resolution = 0;  // in dots per inch
  int32_t y_resolution = 0;
  int32_t pixel_depth = 1;   // 0: the data came as something else than pixels, and was left so
  int32_t export_first = 0;  // for hosts that export pictures; passed on
  int32_t export_last = 0;
  PageOrigin origin = {};

  uint8_t* Row(int32_t y) const { return data + int64_t{y} * stride; }
  Rect Box() const { return {0, 0, width - 1, height - 1}; }
};

PageRecord& CurrentPage();

// False without a page, and for data that is no image.
bool PageHasPixels();

// Blank memory for an image of the page's size that takes so many bytes, with all its margins.
// Answers where the image begins.
uint8_t* PageMemoryMake(const PageRecord& page, size_t bytes, EngineVector<uint32_t>& memory);

// The page with an image of its own in `memory`.
PageRecord PageCopy(const PageRecord& page, EngineVector<uint32_t>& memory);

// Below 230 dpi. Such pages are read with more tolerance.
bool AcqIsLowResolution();

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_PAGE_RECORD_H_
