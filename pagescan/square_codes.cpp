/*
 * Turns square codes into paper, given the shapes of the ink. FindCorners picks the square shapes
 * that have a smaller one in their middle, AreOfCode tries each pair of these as the ends of a
 * diagonal and looks for a third, and IsFilled counts the ink between them before the place is
 * cleared. The corners are worked out once, from the shapes as they came, and aren't updated as
 * places are cleared.
 */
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

// Middles come doubled, which keeps them whole numbers, so this allows 2 pixels. For a frame of 28
// pixels the ideal inner square has 12, and 6 to 18 pass. A frame can't pass as its own inner
// square, as 4 * 28 is more than 14 + 28.
bool IsCorner(const ShapeBox& frame, const ShapeBox& inner) {
  return std::abs(frame.TwiceMiddleX() - inner.TwiceMiddleX()) <= 2 * kUneven &&
         std::abs(frame.TwiceMiddleY() - inner.TwiceMiddleY()) <= 2 * kUneven &&
         std::abs(kFrame * inner.width - kInner * frame.width) <= kFrame * kUneven + frame.width;
}

std::vector<ShapeBox> FindCorners(const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kSmallest = 2 * kFrame;  // pixels
  std::vector<ShapeBox> squares, corners;
  for (const ShapeBox& shape : shapes) {
    // The smallest frame has 14 pixels, so its inner square has 6: that is the least width kept
    // here.
    if (kFrame * shape.width >= kInner * kSmallest && IsSquare(shape)) squares.push_back(shape);
  }
  std::ranges::sort(squares, {}, &ShapeBox::TwiceMiddleX);
  for (const ShapeBox& frame : squares) {
    if (frame.width < kSmallest) continue;
    auto inner = std::ranges::lower_bound(squares, frame.TwiceMiddleX() - 2 * kUneven, {},
                                          &ShapeBox::TwiceMiddleX);
    while (inner != squares.end() && inner->TwiceMiddleX() <= frame.TwiceMiddleX() + 2 * kUneven &&
           !IsCorner(frame, *inner)) {
      ++inner;
    }
    // The loop ends at a match, past the last middle that is near enough, or at the end, so both
    // have to be asked again.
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
  const int32_t across = std::abs(a.TwiceMiddleX() - b.TwiceMiddleX()) / 2;
  const int32_t down = std::abs(a.TwiceMiddleY() - b.TwiceMiddleY()) / 2;
  // In a code of 25 modules the middles of the corners are 18 apart, about 2.6 times a corner's 7.
  // Corners side by side fail, as one of the distances is then near 0.
  if (!are_alike(a.width, b.width, a.width) || !are_alike(across, down, across) ||
      across < kLeast * a.width - kUneven || across > kMost * a.width) {
    return false;
  }
  const ShapeBox place = Around(a, b);
  return std::ranges::any_of(corners, [&](const ShapeBox& third) {
    const ShapeBox with_third = Around(place, third);
    // Told apart by address, so `a` and `b` must be elements of `corners`: a copy of either would
    // pass as the third.
    return &third != &a && &third != &b && are_alike(third.width, a.width, a.width) &&
           are_alike(with_third.width, place.width, place.width) &&
           are_alike(with_third.height, place.height, place.height) &&
           std::min(std::abs(third.TwiceMiddleX() - a.TwiceMiddleX()),
                    std::abs(third.TwiceMiddleX() - b.TwiceMiddleX())) <= across / 2 &&
           std::min(std::abs(third.TwiceMiddleY() - a.TwiceMiddleY()),
                    std::abs(third.TwiceMiddleY() - b.TwiceMiddleY())) <= down / 2;
  });
}

}  // namespace

std::vector<ShapeBox> RemoveSquareCodes(const std::vector<ShapeBox>& shapes, Pix* ink,
                                        Pix* picture) {
  const std::vector<ShapeBox> corners = FindCorners(shapes);
  std::vector<ShapeBox> places;
  for (size_t i = 0; i < corners.size(); ++i) {
    for (size_t j = i + 1; j < corners.size(); ++j) {
      if (!AreOfCode(corners[i], corners[j], corners)) continue;
      const ShapeBox place = Around(corners[i], corners[j]);
      if (IsFilled(place, ink)) places.push_back(MakePaperOf(place, ink, picture));
    }
  }
  return places;
}

}  // namespace dorvane
