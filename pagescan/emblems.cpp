#include "pagescan/emblems.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

// A disc as its rays see it, from the rim to the middle.
class Disc {
 public:
  Disc(const ShapeBox& box, Pix* ink)
      : ink_(ink),
        x_(box.left + (box.width - 1) / 2.0),
        y_(box.top + (box.height - 1) / 2.0),
        radius_((box.width + box.height) / 4.0) {}

  // Whether ink ends at the rim nearly all the way round, and letters around it are none of it.
  bool IsRound() const {
    constexpr double kInside = 0.93, kOutside = 1.06;
    int32_t fitting = 0;
    for (int32_t ray = 0; ray < kRays; ++ray) {
      fitting += IsInk(ray, kInside) && !IsInk(ray, kOutside);
    }
    return 20 * fitting >= 19 * kRays;
  }

  // A ring is equally thick all round, as a large O is. An emblem is mostly dark, and its light
  // drawing has other outlines.
  bool HasDrawing() const {
    std::array<int32_t, kRays> depths;
    int32_t dark = 0;
    for (int32_t ray = 0; ray < kRays; ++ray) {
      int32_t& depth = depths[static_cast<size_t>(ray)];
      depth = kSteps;
      for (int32_t step = 1; step < kSteps; ++step) {
        const bool is_ink = IsInk(ray, 1.0 - 1.0 * step / kSteps);
        if (!is_ink && step > 1) depth = std::min(depth, step);
        dark += is_ink ? kSteps - step : 0;  // there is more of a disc farther out
      }
    }
    std::ranges::sort(depths);
    const int32_t uneven = depths[kRays * 9 / 10] - depths[kRays / 10];
    return 2 * dark >= kRays * kSteps * (kSteps - 1) / 2 && 6 * uneven >= kSteps;
  }

 private:
  static constexpr int32_t kRays = 64, kSteps = 24;

  bool IsInk(int32_t ray, double distance) const {
    const double angle = 2 * std::numbers::pi * ray / kRays;
    const auto x = static_cast<int32_t>(std::lround(x_ + distance * radius_ * std::cos(angle)));
    const auto y = static_cast<int32_t>(std::lround(y_ + distance * radius_ * std::sin(angle)));
    return x >= 0 && y >= 0 && x < pixGetWidth(ink_) && y < pixGetHeight(ink_) &&
           GET_DATA_BIT(PixRow(ink_, y), x);
  }

  Pix* const ink_;
  const double x_, y_, radius_;
};

}  // namespace

std::vector<ShapeBox> RemoveEmblems(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  constexpr int32_t kSmallest = 5;  // in halves of a usual letter's height
  constexpr int32_t kEdge = 2;      // blurred pixels
  const int32_t usual = UsualHeight(shapes);
  Pix* const even = pixGetDepth(picture) > 1 ? picture : nullptr;
  std::vector<ShapeBox> places;
  for (const ShapeBox& shape : shapes) {
    const auto& [left, top, width, height] = shape;
    if (2 * height < kSmallest * usual || 12 * std::abs(width - height) > height) continue;
    const Disc disc(shape, ink);
    if (!disc.IsRound() || !disc.HasDrawing()) continue;
    const ShapeBox place = {left - kEdge, top - kEdge, width + 2 * kEdge, height + 2 * kEdge};
    MakePaper(place, ink, even);
    places.push_back(place);
  }
  return places;
}

}  // namespace dorvane
