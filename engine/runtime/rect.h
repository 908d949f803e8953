// A Rect is an upright box of pixels, all four sides inclusive: {3, 5, 3, 5} covers one pixel.
//
// Everything that has a place on a page carries one: zones, fragments, lines, words, letters.
// A box with either side inverted is empty, and a new Rect is empty.
#ifndef DORVANE_ENGINE_RUNTIME_RECT_H_
#define DORVANE_ENGINE_RUNTIME_RECT_H_

#include <algorithm>
#include <cstdint>
#include <cstdlib>

namespace dorvane {

// The longest side of a page in pixels. Sums of a few coordinates always fit into 32 bits; products
// of pixel counts take 64.
inline constexpr int32_t kMaxPageSide = 31'999;

struct Rect {
  int32_t left = 0;
  int32_t top = 1;
  int32_t right = 0;
  int32_t bottom = -1;

  constexpr bool IsEmpty() const { return right < left || bottom < top; }

  // In pixels; 0 when the box is empty.
  constexpr int32_t Width() const { return IsEmpty() ? 0 : right - left + 1; }
  constexpr int32_t Height() const { return IsEmpty() ? 0 : bottom - top + 1; }

  // From side to side: one less than the pixels. For rules that compare distances.
  constexpr int32_t Across() const { return right - left; }
  constexpr int32_t Down() const { return bottom - top; }

  // The column and the row in the middle; between two of them the left and the upper one.
  constexpr int32_t MiddleX() const { return (left + right) / 2; }
  constexpr int32_t MiddleY() const { return (top + bottom) / 2; }

  friend constexpr bool operator==(const Rect&, const Rect&) = default;
};

// Grows `box` to include `other`. An empty box adds nothing.
constexpr void BoxUnion(Rect& box, const Rect& other) {
  if (other.IsEmpty()) return;
  if (box.IsEmpty()) {
    box = other;
    return;
  }
  box = {std::min(box.left, other.left), std::min(box.top, other.top),
         std::max(box.right, other.right), std::max(box.bottom, other.bottom)};
}

// Whether their tops are at most `tolerance` rows apart, and their bottoms, too.
inline bool StandAlike(const Rect& a, const Rect& b, int32_t tolerance) {
  return std::abs(a.top - b.top) <= tolerance && std::abs(a.bottom - b.bottom) <= tolerance;
}

// The empty box of letters and words whose place is not known yet: it lies behind every real box,
// so that code which compares single sides also finds any real box nearer.
inline constexpr Rect kUnknownBox{32'767, 32'767, 0, 0};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_RECT_H_
