#include "engine/zones/page_record.h"

namespace dorvane {

PageRecord& CurrentPage() {
  static PageRecord page;
  return page;
}

PageRecord AcqBandExpand(PageRecord page) {
  page.data = page.Row(-kPageMarginRows);
  page.y_offset -= kPageMarginRows;
  page.height += 2 * kPageMarginRows;
  return page;
}

bool AcqIsLowResolution() {
  constexpr int32_t kLowResolution = 230;
  const PageRecord& page = CurrentPage();
  return page.x_resolution < kLowResolution || page.y_resolution < kLowResolution;
}

}  // namespace dorvane
