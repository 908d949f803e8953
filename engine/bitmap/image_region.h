// An ImageRegion is the part of a bitmap that lies in a box or under a shape: the ink of a zone,
// what a mask leaves of the page. Component extraction and run statistics read images through it,
// so nobody has to cut the part out first.
//
//   ImageRegion region(page, zone_shape, {.x_shift = 2, .y_shift = 2});
//   region.VisitRuns(y, InkColour::kBlack, [](IpRun run) { ... });
//
// Coordinates are those of the image, and nothing outside the image is ever looked at. The region
// refers to the bitmap, which may be in either pixel order, and to the shape.
#ifndef DORVANE_ENGINE_BITMAP_IMAGE_REGION_H_
#define DORVANE_ENGINE_BITMAP_IMAGE_REGION_H_

#include <algorithm>
#include <cstdint>

#include "engine/bitmap/bitmap.h"
#include "engine/bitmap/run_shape.h"
#include "ipcore/ip_row_scan.h"

namespace dorvane {

enum class InkColour { kWhite, kBlack };

// How a shape that is kept at a reduced scale lies over an image: it is moved by the offsets, and
// then each of its pixels covers a block of 2^x_shift by 2^y_shift.
struct ShapeScale {
  int x_shift = 0, y_shift = 0;
  int32_t x_offset = 0, y_offset = 0;
};

class ImageRegion {
 public:
  ImageRegion(const Bitmap& image)  // implicit, so that an image can stand for all of itself
      : image_(image), bounds_{0, 0, image.width() - 1, image.height() - 1} {}
  ImageRegion(const Bitmap& image, const Rect& box) : ImageRegion(image) { ClipTo(box); }
  ImageRegion(const Bitmap& image, const RunShape& shape, const ShapeScale& scale = {})
      : ImageRegion(image) {
    shape_ = &shape;
    scale_ = scale;
    const ShapeRun columns = ColumnsUnder({shape.box.left, shape.box.right});
    ClipTo({columns.first, (shape.box.top + scale.y_offset) * (1 << scale.y_shift), columns.last,
            (shape.box.bottom + scale.y_offset + 1) * (1 << scale.y_shift) - 1});
  }

  // Everything in the region lies within them.
  const Rect& bounds() const { return bounds_; }

  void ClipTo(const Rect& box) { bounds_ = RectIntersection(bounds_, box); }

  // Calls visit(IpRun) for each run of the colour in a row within the bounds, from left to right.
  // Runs are cut where the region ends.
  template <typename Visit>
  void VisitRuns(int32_t y, InkColour colour, Visit&& visit) const {
    VisitSpans(y, [&](IpRun columns) { VisitColumns(y, columns, colour, visit); });
  }

  // The same for the columns that belong to the region. They may be empty, with last < first.
  template <typename Visit>
  void VisitSpans(int32_t y, Visit&& visit) const {
    if (shape_ == nullptr) {
      visit(IpRun{bounds_.left, bounds_.right});
      return;
    }
    for (const ShapeRun& run : shape_->Row((y >> scale_.y_shift) - scale_.y_offset)) {
      const ShapeRun columns = ColumnsUnder(run);
      visit(IpRun{std::max(columns.first, bounds_.left), std::min(columns.last, bounds_.right)});
    }
  }

 private:
  ShapeRun ColumnsUnder(ShapeRun run) const {
    return {(run.first + scale_.x_offset) * (1 << scale_.x_shift),
            (run.last + scale_.x_offset + 1) * (1 << scale_.x_shift) - 1};
  }

  template <typename Visit>
  void VisitColumns(int32_t y, IpRun columns, InkColour colour, Visit& visit) const {
    const uint32_t* const row = image_.Words(y);
    const bool ink = colour == InkColour::kBlack;
    if (image_.order() == PixelOrder::kEngine) {
      IpVisitRuns<true>(row, columns, ink, visit);
    } else {
      IpVisitRuns(row, columns, ink, visit);
    }
  }

  const Bitmap& image_;
  const RunShape* shape_ = nullptr;
  ShapeScale scale_;
  Rect bounds_;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_IMAGE_REGION_H_
