// Where the pixels of the page lie on the image that arrived: preparation turns a page upright, by
// quarters and by its skew, and notes here how.
#ifndef DORVANE_ENGINE_ZONES_PAGE_ORIGIN_H_
#define DORVANE_ENGINE_ZONES_PAGE_ORIGIN_H_

#include <utility>

#include "engine/runtime/rect.h"

namespace dorvane {

class PageOrigin {
 public:
  // One coordinate of a point on the image, from both of its coordinates on the page. They count
  // from the upper left corner of the upper left pixel.
  struct Axis {
    double from_x, from_y, offset;

    constexpr double At(double x, double y) const { return from_x * x + from_y * y + offset; }
  };

  constexpr PageOrigin() = default;
  constexpr PageOrigin(Axis x, Axis y) : x_(x), y_(y) {}

  // The page was changed. `step` leads from what it is now to what it was.
  constexpr void Follow(const PageOrigin& step) {
    const auto after_step = [&step](const Axis& axis) -> Axis {
      return {axis.from_x * step.x_.from_x + axis.from_y * step.y_.from_x,
              axis.from_x * step.x_.from_y + axis.from_y * step.y_.from_y,
              axis.At(step.x_.offset, step.y_.offset)};
    };
    *this = {after_step(x_), after_step(y_)};
  }

  // Where a point of the page is.
  constexpr std::pair<double, double> OnImage(double x, double y) const {
    return {x_.At(x, y), y_.At(x, y)};
  }

  // The box around what lies in `box` on the page.
  Rect OnImage(const Rect& box) const;

  // What `box` on the image covers of the page from side to side, without the corners of a skewed
  // one.
  Rect WithinPage(const Rect& box) const;

 private:
  Axis x_ = {1, 0, 0};
  Axis y_ = {0, 1, 0};
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_ZONES_PAGE_ORIGIN_H_
