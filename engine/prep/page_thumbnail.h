// A small square picture of the page, for hosts that show their user a stack of pages.
#ifndef DORVANE_ENGINE_PREP_PAGE_THUMBNAIL_H_
#define DORVANE_ENGINE_PREP_PAGE_THUMBNAIL_H_

#include <cstdint>
#include <span>

namespace dorvane {

struct ThumbnailStyle {
  int32_t size = 64;         // 32, 48 or 64 pixels a side
  int32_t depth = 8;         // bits a pixel, 8 or 1; ink is 255 or 1
  uint8_t background = 0;    // of what the page leaves free at the right or the bottom
  bool is_inverted = false;  // the page, not its background
};

// Writes the rows of the picture, each in whole words, and answers how many bytes they take.
// kPreprocessingRefused, and nothing written, for any other style, when there is too little room,
// and when no page is loaded or its two resolutions don't go together.
int PageThumbnail(const ThumbnailStyle& style, std::span<uint8_t> picture);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_THUMBNAIL_H_
