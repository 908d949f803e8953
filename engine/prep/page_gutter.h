// The gutter of a book: where an image of two facing pages can be cut in two.
#ifndef DORVANE_ENGINE_PREP_PAGE_GUTTER_H_
#define DORVANE_ENGINE_PREP_PAGE_GUTTER_H_

#include <cstdint>
#include <optional>

#include "engine/prep/prep_bitmaps.h"
#include "engine/zones/page_record.h"

namespace dorvane {

// The last column of the left page and the first one of the right page.
struct PageGutter {
  int32_t left_end;
  int32_t right_start;
};

// Looks at the ink of the page without its solid regions. Nothing for a single page.
std::optional<PageGutter> FindGutter(const PageRecord& page, const PrepBitmaps& bitmaps);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_GUTTER_H_
