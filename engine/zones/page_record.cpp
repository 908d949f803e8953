/*
 * Holds the record of the current page and makes memory for page images. PageMemoryMake lays out
 * blank margins around an image, and PageCopy fills such memory with the pixels of a page.
 */
#include "engine/zones/page_record.h"

#include <algorithm>

namespace dorvane {

PageRecord& CurrentPage() {
  static PageRecord page;
  return page;
}

bool PageHasPixels() {
  return CurrentPage().data != nullptr && CurrentPage().pixel_depth == 1;
}

// The answer points into `memory` and holds until that vector changes. At one bit per pixel, a
// page of 2480 by 3508 needs margin rows of 110 words, though its own rows may take 78.
uint8_t* PageMemoryMake(const PageRecord& page, size_t bytes, EngineVector<uint32_t>& memory) {
  const int32_t longer_side = (std::max(page.width, page.height) + 31) / 32;
  const auto margin_row = static_cast<size_t>(std::max(longer_side, page.stride / 4));
  constexpr size_t kRoomBehind = 31;  // rows that a turned image may be longer by
  const size_t words = (2 * kPageMarginRows + kRoomBehind) * margin_row + bytes / 4;
  if (memory.capacity() < words) VectorFree(memory);
  memory.assign(words, 0);
  return reinterpret_cast<uint8_t*>(memory.data() + kPageMarginRows * margin_row);
}

// `memory` must not be what holds the page's own pixels: it is blanked before they are copied.
PageRecord PageCopy(const PageRecord& page, EngineVector<uint32_t>& memory) {
  const size_t bytes = static_cast<size_t>(page.stride) * static_cast<size_t>(page.height);
  PageRecord copy = page;
  copy.data = PageMemoryMake(page, bytes, memory);
  std::copy_n(page.data, bytes, copy.data);
  return copy;
}

// One direction below the limit is enough, and 230 itself is not low.
bool AcqIsLowResolution() {
  constexpr int32_t kLowResolution = 230;
  const PageRecord& page = CurrentPage();
  return page.x_resolution < kLowResolution || page.y_resolution < kLowResolution;
}

}  // namespace dorvane
