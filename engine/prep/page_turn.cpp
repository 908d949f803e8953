#include "engine/prep/page_turn.h"

#include <utility>

#include "engine/bitmap/bitmap_turn.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/error.h"
#include "engine/runtime/prep_abort.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

Bitmap Turned(const Bitmap& image, PageTurn turn) {
  switch (turn) {
    case PageTurn::kClockwise:
      return BitmapRotate90Cw(image);
    case PageTurn::kCounterClockwise:
      return BitmapRotate90Ccw(image);
    case PageTurn::kHalf:
      break;
  }
  Bitmap turned = BitmapCloneBlank(image);
  BitmapRotate180(image, turned);
  return turned;
}

// Where a page of this size came from when it was turned.
PageOrigin Unturned(const Bitmap& before, PageTurn turn) {
  const double width = before.width(), height = before.height();
  switch (turn) {
    case PageTurn::kClockwise:
      return {{0, 1, 0}, {-1, 0, height}};
    case PageTurn::kCounterClockwise:
      return {{0, -1, width}, {1, 0, 0}};
    case PageTurn::kHalf:
      break;
  }
  return {{-1, 0, width}, {0, -1, height}};
}

// Both sides become whole words first, so that rows and columns can change places in the page's
// memory. What fills them up turns with the page.
int Turn(PageRecord& page, PageTurn turn) {
  constexpr int32_t kWord = 32;
  Bitmap image(page.stride * 8, (page.height + kWord - 1) / kWord * kWord);
  BitmapCopyWords(PageRows(page, 0, page.height), image);
  PrepCheckAbort();
  const PageOrigin unturned = Unturned(image, turn);
  image = Turned(image, turn);
  PrepCheckAbort();

  page.width = image.width();
  page.height = image.height();
  page.stride = image.width() / 8;
  page.origin.Follow(unturned);
  if (turn != PageTurn::kHalf) {
    std::swap(page.x_offset, page.y_offset);
    std::swap(page.x_resolution, page.y_resolution);
  }
  Bitmap rows = PageRows(page, 0, page.height);
  BitmapCopyWords(image, rows);
  return 0;
}

}  // namespace

int PageOrientationTransform(PageTurn turn) {
  return CallResult([turn] { return Turn(CurrentPage(), turn); });
}

}  // namespace dorvane
