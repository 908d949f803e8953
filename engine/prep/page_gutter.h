// The gutter of a book: where an image of two facing pages can be cut in two.
#ifndef DORVANE_ENGINE_PREP_PAGE_GUTTER_H_
#define DORVANE_ENGINE_PREP_PAGE_GUTTER_H_

#include <cstdint>
#include <optional>

#include "engine/bitmap/bitmap.h"

namespace dorvane {

// The last column of the left page and the first one of the right page.
struct PageGutter {
  int32_t left_end;
  int32_t right_start;
};

// Looks at the ink of the page at the scale of level 3, without its solid regions. Nothing for a
// single page.
std::optional<PageGutter> FindGutter(const Bitmap& ink);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_PAGE_GUTTER_H_
