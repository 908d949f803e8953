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
      : box_(box),
        ink_(ink),
        x_(box.left + (box.width - 1) / 2.0),
        y_(box.top + (box.height - 1) / 2.0),
        radius_((box.width + box.height) / 4.0) {}

  const ShapeBox& Box() const { return box_; }

  // Whether ink ends at the rim nearly all the way round, and letters around it are none of it.
  bool IsRound() const {
    constexpr double kInside = 0.93, kOutside = 1.06;
    int32_t fitting = 0;
    for (int32_t ray = 0; ray < kRays; ++ray) {
      fitting += IsInk(ray, kInside) && !IsInk(ray, kOutside);
    }
    return 20 * fitting >= 19 * kRays;
  }

  // An emblem is dark in large parts, also in its middle or unevenly around it. An O is a ring that
  // is equally thick all round.
  bool HasDrawing() const {
    std::array<int32_t, kRays> depths;
    int32_t dark = 0, dark_in_middle = 0;
    for (int32_t ray = 0; ray < kRays; ++ray) {
      int32_t& depth = depths[static_cast<size_t>(ray)];
      depth = kSteps;
      for (int32_t step = 1; step < kSteps; ++step) {
        const bool is_ink = IsInk(ray, 1.0 - 1.0 * step / kSteps);
        if (!is_ink && step > 1) depth = std::min(depth, step);
        const int32_t area = is_ink ? kSteps - step : 0;  // there is more of a disc farther out
        dark += area;
        if (2 * step >= kSteps) dark_in_middle += area;
      }
    }
    std::ranges::sort(depths);
    const int32_t uneven = depths[kRays * 9 / 10] - depths[kRays / 10];
    constexpr int32_t kArea = kRays * kSteps * kSteps / 2;
    return 5 * dark >= 2 * kArea && (6 * uneven >= kSteps || 5 * dark_in_middle >= kArea / 4);
  }

  // Whether its drawing is a figure or a letter, or two: higher than wide, in strokes.
  bool HasLetters() const {
    const PixPointer light = LightPart();
    const std::vector<ShapeBox> parts = ShapeBoxes(light.get());
    const auto is_letter = [&](const ShapeBox& part) {
      if (10 * part.height < 6 * radius_ || 10 * part.height > 13 * radius_ ||
          part.width > part.height) {
        return false;
      }
      const int32_t thickest = part.height / 4 + 2;
      const PixPointer shape = Clipped(light.get(), part.left, part.top, part.width, part.height);
      const PixPointer solid = Checked(pixErodeBrick(nullptr, shape.get(), thickest, thickest));
      return CountPixels(solid.get()) == 0;
    };
    return !parts.empty() && parts.size() <= 2 && std::ranges::all_of(parts, is_letter);
  }

  // As print on paper. The picture is evenly lit, or has 1 bit a pixel.
  void Turn(Pix* picture) const {
    const bool is_grey = pixGetDepth(picture) > 1;
    int32_t darkest = kPaper;
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      if (is_inside && is_grey) {
        darkest = std::min<int32_t>(darkest, GET_DATA_BYTE(PixRow(picture, y), x));
      }
    });
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      l_uint32* const row = PixRow(picture, y);
      if (!is_grey) {
        if (is_inside && !GET_DATA_BIT(row, x)) {
          SET_DATA_BIT(row, x);
        } else {
          CLEAR_DATA_BIT(row, x);
        }
        return;
      }
      const int32_t grey = std::min<int32_t>(GET_DATA_BYTE(row, x), kPaper);
      SET_DATA_BYTE(row, x, is_inside ? kPaper + darkest - grey : kPaper);
    });
  }

 private:
  static constexpr double kRim = 0.88;  // blurred outside

  template <typename Visit>
  void ForEachPixel(Visit visit) const {
    const auto reach = static_cast<int32_t>(radius_) + 3;
    const auto x0 = static_cast<int32_t>(x_), y0 = static_cast<int32_t>(y_);
    for (int32_t y = std::max(y0 - reach, 0); y <= std::min(y0 + reach, pixGetHeight(ink_) - 1);
         ++y) {
      for (int32_t x = std::max(x0 - reach, 0); x <= std::min(x0 + reach, pixGetWidth(ink_) - 1);
           ++x) {
        const double away = std::hypot(x - x_, y - y_);
        if (away <= radius_ + 2) visit(x, y, away <= kRim * radius_);
      }
    }
  }

  PixPointer LightPart() const {
    PixPointer light = Checked(pixCreateTemplate(ink_));
    ForEachPixel([&](int32_t x, int32_t y, bool is_inside) {
      if (is_inside && !GET_DATA_BIT(PixRow(ink_, y), x)) SET_DATA_BIT(PixRow(light.get(), y), x);
    });
    return light;
  }

  static constexpr int32_t kRays = 64, kSteps = 24;

  bool IsInk(int32_t ray, double distance) const {
    const double angle = 2 * std::numbers::pi * ray / kRays;
    const auto x = static_cast<int32_t>(std::lround(x_ + distance * radius_ * std::cos(angle)));
    const auto y = static_cast<int32_t>(std::lround(y_ + distance * radius_ * std::sin(angle)));
    return x >= 0 && y >= 0 && x < pixGetWidth(ink_) && y < pixGetHeight(ink_) &&
           GET_DATA_BIT(PixRow(ink_, y), x);
  }

  ShapeBox box_;
  Pix* ink_;
  double x_, y_, radius_;
};

// The letters of a headline stand closer, and are as high.
bool IsLetterOfLine(const ShapeBox& shape, const std::vector<ShapeBox>& shapes) {
  return std::ranges::any_of(shapes, [&](const ShapeBox& other) {
    const int32_t gap = std::max(other.left - shape.Right(), shape.left - other.Right());
    return 3 * other.height >= 2 * shape.height && gap >= 0 && 5 * gap <= shape.height &&
           other.top < shape.Bottom() && shape.top < other.Bottom();
  });
}

// Those at least as large as so many halves of a usual letter.
std::vector<Disc> FindDiscs(const std::vector<ShapeBox>& shapes, int32_t halves, Pix* ink) {
  const int32_t smallest = halves * UsualHeight(shapes) / 2;
  std::vector<Disc> discs;
  for (const ShapeBox& shape : shapes) {
    if (shape.height < smallest || 12 * std::abs(shape.width - shape.height) > shape.height) {
      continue;
    }
    const Disc disc(shape, ink);
    if (disc.IsRound() && disc.HasDrawing()) discs.push_back(disc);
  }
  return discs;
}

}  // namespace

bool TurnLettersOnDiscs(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  constexpr int32_t kSmallest = 4;
  std::vector<Disc> discs = FindDiscs(shapes, kSmallest, ink);
  std::erase_if(discs, [](const Disc& disc) { return !disc.HasLetters(); });
  for (const Disc& disc : discs) disc.Turn(picture);
  return !discs.empty();
}

std::vector<ShapeBox> RemoveEmblems(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* picture) {
  constexpr int32_t kSmallest = 5;
  constexpr int32_t kEdge = 2;  // blurred pixels
  Pix* const even = pixGetDepth(picture) > 1 ? picture : nullptr;
  std::vector<ShapeBox> places;
  for (const Disc& disc : FindDiscs(shapes, kSmallest, ink)) {
    if (IsLetterOfLine(disc.Box(), shapes)) continue;
    const auto& [left, top, width, height] = disc.Box();
    places.push_back({left - kEdge, top - kEdge, width + 2 * kEdge, height + 2 * kEdge});
    MakePaper(places.back(), ink, even);
  }
  return places;
}

}  // namespace dorvane
