#include "pagescan/square_codes.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

// Three corners of a code have a square in a square frame, which is parted from all else: 3 modules
// wide in one of 7.
constexpr int32_t kFrame = 7, kInner = 3;  // modules
constexpr int32_t kUneven = 2;             // pixels

bool IsSquare(const ShapeBox& shape) {
  return std::abs(shape.width - shape.height) <= kUneven + shape.width / 10;
}

// Twice as far from the page's edge as their middles are.
int32_t MiddleX(const ShapeBox& shape) {
  return shape.left + shape.Right();
}
int32_t MiddleY(const ShapeBox& shape) {
  return shape.top + shape.Bottom();
}

bool IsCorner(const ShapeBox& frame, const ShapeBox& inner) {
  return std::abs(MiddleX(frame) - MiddleX(inner)) <= 2 * kUneven &&
         std::abs(MiddleY(frame) - MiddleY(inner)) <= 2 * kUneven &&
         std::abs(kFrame * inner.width - kInner * frame.width) <= kFrame * kUneven + frame.width;
}

std::vector<ShapeBox> FindCorners(const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kSmallest = 2 * kFrame;  // pixels
  std::vector<ShapeBox> squares, corners;
  for (const ShapeBox& shape : shapes) {
    if (kFrame * shape.width >= kInner * kSmallest && IsSquare(shape)) squares.push_back(shape);
  }
  std::ranges::sort(squares, {}, MiddleX);
  for (const ShapeBox& frame : squares) {
    if (frame.width < kSmallest) continue;
    auto inner = std::ranges::lower_bound(squares, MiddleX(frame) - 2 * kUneven, {}, MiddleX);
    while (inner != squares.end() && MiddleX(*inner) <= MiddleX(frame) + 2 * kUneven &&
           !IsCorner(frame, *inner)) {
      ++inner;
    }
    if (inner != squares.end() && IsCorner(frame, *inner)) corners.push_back(frame);
  }
  return corners;
}

ShapeBox Around(const ShapeBox& a, const ShapeBox& b) {
  const int32_t left = std::min(a.left, b.left), top = std::min(a.top, b.top);
  return {left, top, std::max(a.Right(), b.Right()) - left, std::max(a.Bottom(), b.Bottom()) - top};
}

// About half of a code is black. Buttons of a form, which look like its corners, stand on paper.
bool IsFilled(const ShapeBox& place, Pix* ink) {
  const PixPointer part = Clipped(ink, place.left, place.top, place.width, place.height);
  return 10 * CountPixels(part.get()) >= 3LL * place.width * place.height;
}

// Two of one size lie at the ends of a diagonal, and a third one at another corner.
bool AreOfCode(const ShapeBox& a, const ShapeBox& b, const std::vector<ShapeBox>& corners) {
  constexpr int32_t kLeast = 2, kMost = 25;  // times a corner's size
  const auto are_alike = [](int32_t size, int32_t other, int32_t whole) {
    return std::abs(size - other) <= 2 * kUneven + whole / 10;
  };
  const int32_t across = std::abs(MiddleX(a) - MiddleX(b)) / 2;
  const int32_t down = std::abs(MiddleY(a) - MiddleY(b)) / 2;
  if (!are_alike(a.width, b.width, a.width) || !are_alike(across, down, across) ||
      across < kLeast * a.width - kUneven || across > kMost * a.width) {
    return false;
  }
  const ShapeBox place = Around(a, b);
  return std::ranges::any_of(corners, [&](const ShapeBox& third) {
    const ShapeBox with_third = Around(place, third);
    return &third != &a && &third != &b && are_alike(third.width, a.width, a.width) &&
           are_alike(with_third.width, place.width, place.width) &&
           are_alike(with_third.height, place.height, place.height) &&
           std::min(std::abs(MiddleX(third) - MiddleX(a)), std::abs(MiddleX(third) - MiddleX(b))) <=
               across / 2 &&
           std::min(std::abs(MiddleY(third) - MiddleY(a)), std::abs(MiddleY(third) - MiddleY(b))) <=
               down / 2;
  });
}

}  // namespace

std::vector<ShapeBox> RemoveSquareCodes(const std::vector<ShapeBox>& shapes, Pix* ink,
                                        Pix* picture) {
  constexpr int32_t kEdge = 2;  // blurred pixels
  const std::vector<ShapeBox> corners = FindCorners(shapes);
  Pix* const even = pixGetDepth(picture) > 1 ? picture : nullptr;
  std::vector<ShapeBox> places;
  for (size_t i = 0; i < corners.size(); ++i) {
    for (size_t j = i + 1; j < corners.size(); ++j) {
      if (!AreOfCode(corners[i], corners[j], corners)) continue;
      const auto [left, top, width, height] = Around(corners[i], corners[j]);
      const ShapeBox place = {left - kEdge, top - kEdge, width + 2 * kEdge, height + 2 * kEdge};
      if (!IsFilled(place, ink)) continue;
      MakePaper(place, ink, even);
      places.push_back(place);
    }
  }
  return places;
}

}  // namespace dorvane
