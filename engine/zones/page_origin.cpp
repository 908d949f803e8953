/*
 * Carries boxes between the page and the image that arrived. Both ways work on corner points, so a
 * box's right and bottom go up by one first and come down by one at the end. OnImage takes the
 * outermost corners, WithinPage the inner ones, so a skewed box grows one way and shrinks the
 * other.
 */
#include "engine/zones/page_origin.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace dorvane {

Rect PageOrigin::OnImage(const Rect& box) const {
  const auto range = [&box](const Axis& axis) {
    const auto [low, high] =
        std::minmax({axis.At(box.left, box.top), axis.At(box.right + 1, box.top),
                     axis.At(box.left, box.bottom + 1), axis.At(box.right + 1, box.bottom + 1)});
    return std::pair(static_cast<int32_t>(std::lround(low)),
                     static_cast<int32_t>(std::lround(high)) - 1);
  };
  const auto [left, right] = range(x_);
  const auto [top, bottom] = range(y_);
  return {left, top, right, bottom};
}

Rect PageOrigin::WithinPage(const Rect& box) const {
  // The determinant of the two axes, by which the mapping is inverted; it must not be zero.
  const double scale = x_.from_x * y_.from_y - x_.from_y * y_.from_x;
  std::array<double, 4> columns, rows;
  size_t corner = 0;
  for (const double image_x : {box.left, box.right + 1}) {
    for (const double image_y : {box.top, box.bottom + 1}) {
      const double x = image_x - x_.offset, y = image_y - y_.offset;
      columns[corner] = (x * y_.from_y - y * x_.from_y) / scale;
      rows[corner++] = (y * x_.from_x - x * y_.from_x) / scale;
    }
  }
  // Of four sorted ends the middle two bound what is covered from side to side. Rounding goes
  // inwards: 69.3 and 455.4 give columns 70 to 454.
  const auto inner = [](std::array<double, 4>& ends) {
    std::ranges::sort(ends);
    return std::pair(static_cast<int32_t>(std::ceil(ends[1])),
                     static_cast<int32_t>(std::floor(ends[2])) - 1);
  };
  const auto [left, right] = inner(columns);
  const auto [top, bottom] = inner(rows);
  return {left, top, right, bottom};
}

}  // namespace dorvane
