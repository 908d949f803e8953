#include "engine/zones/page_origin.h"

#include <algorithm>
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

}  // namespace dorvane
