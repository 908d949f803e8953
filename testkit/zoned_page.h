// An image as the current page, with text zones, for tests below the engine's calls. The engine
// need not be started.
//
//   ZonedPage page(DrawPage(kA4, blocks).image);
//   const int zone = page.AddZone({100, 100, 1200, 3000});
#ifndef DORVANE_TESTKIT_ZONED_PAGE_H_
#define DORVANE_TESTKIT_ZONED_PAGE_H_

#include <utility>

#include "engine/bitmap/bitmap.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/lines/zone_lines.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_table.h"
#include "testkit/bitmap_art.h"
#include "testkit/page_image.h"

namespace dorvane::testkit {

class ZonedPage {
 public:
  explicit ZonedPage(const PageImage& image, int dpi = 300)
      : ZonedPage(BitmapFromPage(image), dpi) {}
  explicit ZonedPage(Bitmap image, int dpi = 300) : pixels_(std::move(image)) {
    ZoneTableInit();
    CurrentPage() = {.data = pixels_.Row(0),
                     .stride = pixels_.stride(),
                     .width = pixels_.width(),
                     .height = pixels_.height(),
                     .x_resolution = dpi,
                     .y_resolution = dpi};
    SetRecognitionResolution(dpi, dpi);
    PageLinesInit();
  }
  ~ZonedPage() {
    PageLinesFree();
    ZonesRemoveAll();
    CurrentPage() = {};
  }
  ZonedPage(const ZonedPage&) = delete;
  ZonedPage& operator=(const ZonedPage&) = delete;

  int AddZone(const Rect& box) const {
    return ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}}, RectList{box});
  }
  int AddPageZone() const { return AddZone(CurrentPage().Box()); }

 private:
  Bitmap pixels_;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_ZONED_PAGE_H_
