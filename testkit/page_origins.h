// Whether a page that was turned still knows where its pixels came from.
#ifndef DORVANE_TESTKIT_PAGE_ORIGINS_H_
#define DORVANE_TESTKIT_PAGE_ORIGINS_H_

#include <cstdint>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/page_strips.h"

namespace dorvane::testkit {

// The page's pixels of ink without any on `image` where they say they come from, or within `reach`
// pixels of it.
inline int64_t StrayPixels(const PageRecord& page, const Bitmap& image, int32_t reach = 0) {
  const Bitmap now = PageView(page);
  int64_t strays = 0;
  for (int y = 0; y < page.height; ++y) {
    for (int x = 0; x < page.width; ++x) {
      if (!BitmapGetPixel(now, x, y)) continue;
      const Rect from = page.origin.OnImage({x, y, x, y});
      strays += RectCountInk(
                    {from.left - reach, from.top - reach, from.right + reach, from.bottom + reach},
                    image) == 0;
    }
  }
  return strays;
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_PAGE_ORIGINS_H_
