#include "pagescan/tints.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

namespace dorvane {
namespace {

constexpr int32_t kTile = 8;    // pixels
constexpr int32_t kLetter = 5;  // tiles; wider than strokes, and than the lines of most text
constexpr int32_t kLeastWidth = 12, kLeastHeight = 5;  // tiles

// The page without its print, a pixel for each tile.
PixPointer Ground(Pix* grey) {
  const int32_t across = pixGetWidth(grey) / kTile, down = pixGetHeight(grey) / kTile;
  if (across < kLeastWidth || down < kLeastHeight) return nullptr;
  const std::vector<uint8_t> lightest =
      ChosenOfTiles<kTile>(PixRows(grey), across * kTile, down * kTile, kLighter, 2);
  PixPointer ground = Checked(pixCreate(across, down, 8));
  for (int32_t y = 0, i = 0; y < down; ++y) {
    l_uint32* const row = PixRow(ground.get(), y);
    for (int32_t x = 0; x < across; ++x, ++i) {
      SET_DATA_BYTE(row, x, lightest[static_cast<size_t>(i)]);
    }
  }
  ground = Checked(pixCloseGray(ground.get(), kLetter, kLetter));
  return Checked(pixBlockconv(ground.get(), 1, 1));  // without noise
}

// How far an edge reaches: it may be blurred, or have a frame.
constexpr int32_t kEdge = 3;

// The pixels at which the ground is as light from left to right and from above to below, but for
// noise.
PixPointer EvenPixels(Pix* ground) {
  constexpr int32_t kBefore = kEdge / 2, kBehind = kEdge - kBefore;
  const int32_t width = pixGetWidth(ground), height = pixGetHeight(ground);
  PixPointer even = Checked(pixCreate(width, height, 1));
  const PixRows rows(ground);
  const auto are_alike = [](int32_t a, int32_t b) { return 64 * std::abs(a - b) <= a; };
  for (int32_t y = kBefore; y + kBehind < height; ++y) {
    l_uint32* const row = PixRow(even.get(), y);
    for (int32_t x = kBefore; x + kBehind < width; ++x) {
      if (are_alike(GET_DATA_BYTE(rows[y], x - kBefore), GET_DATA_BYTE(rows[y], x + kBehind)) &&
          are_alike(GET_DATA_BYTE(rows[y - kBefore], x), GET_DATA_BYTE(rows[y + kBehind], x))) {
        SET_DATA_BIT(row, x);
      }
    }
  }
  return even;
}

// How many rows or columns of an even part end at lighter ground.
class Edges {
 public:
  explicit Edges(Pix* ground)
      : rows_(ground), width_(pixGetWidth(ground)), height_(pixGetHeight(ground)) {}

  bool AreLighterAround(const PixPart& part) const {
    const int32_t width = pixGetWidth(part.mask.get()), height = pixGetHeight(part.mask.get());
    const PixRows mask(part.mask.get());
    const auto is_set = [&mask](int32_t x, int32_t y) { return GET_DATA_BIT(mask[y], x) != 0; };
    int32_t left = 0, right = 0, above = 0, below = 0;
    for (int32_t y = 0; y < height; ++y) {
      int32_t first = 0, last = width - 1;
      while (first < width && !is_set(first, y)) ++first;
      while (last > first && !is_set(last, y)) --last;
      if (first == width) continue;
      left += IsEdge(part.left + first, part.top + y, -1, 0);
      right += IsEdge(part.left + last, part.top + y, 1, 0);
    }
    for (int32_t x = 0; x < width; ++x) {
      int32_t first = 0, last = height - 1;
      while (first < height && !is_set(x, first)) ++first;
      while (last > first && !is_set(x, last)) --last;
      if (first == height) continue;
      above += IsEdge(part.left + x, part.top + first, 0, -1);
      below += IsEdge(part.left + x, part.top + last, 0, 1);
    }
    const auto are_most = [](int32_t count, int32_t all) { return 4 * count >= 3 * all; };
    const bool is_left = are_most(left, height), is_right = are_most(right, height);
    const int32_t sides = is_left + is_right + are_most(above, width) + are_most(below, width);
    // A picture may lie at one side. A panel that goes from the head of a page to its foot has an
    // edge where the page goes on beside it.
    return sides >= 3 ||
           (8 * height >= 7 * height_ && ((is_left && part.left + width + 2 * kEdge >= width_) ||
                                          (is_right && part.left <= 2 * kEdge)));
  }

 private:
  bool IsEdge(int32_t x, int32_t y, int32_t step_x, int32_t step_y) const {
    const int32_t far_x = x + (kEdge + 1) * step_x, far_y = y + (kEdge + 1) * step_y;
    if (far_x < 0 || far_y < 0 || far_x >= width_ || far_y >= height_) return false;
    return 33 * (GET_DATA_BYTE(rows_[far_y], far_x) - GET_DATA_BYTE(rows_[y], x)) >=
           GET_DATA_BYTE(rows_[far_y], far_x);
  }

  const PixRows rows_;
  const int32_t width_, height_;
};

}  // namespace

std::vector<ShapeBox> FindTints(Pix* grey) {
  const PixPointer ground = Ground(grey);
  if (!ground) return {};
  const Edges edges(ground.get());
  std::vector<ShapeBox> tints;
  for (const PixPart& part :
       ConnectedShapes(EvenPixels(ground.get()).get(), 4, kLeastWidth, kLeastHeight)) {
    const int32_t width = pixGetWidth(part.mask.get()), height = pixGetHeight(part.mask.get());
    if (3 * CountPixels(part.mask.get()) < 2 * int64_t{width} * height) continue;
    if (!edges.AreLighterAround(part)) continue;
    constexpr int32_t kBeyond = kEdge - 1;  // no pixel at an edge is even
    const int32_t left = std::max(part.left - kBeyond, 0), top = std::max(part.top - kBeyond, 0);
    const int32_t right = std::min(part.left + width + kBeyond, pixGetWidth(ground.get()));
    const int32_t bottom = std::min(part.top + height + kBeyond, pixGetHeight(ground.get()));
    tints.push_back({kTile * left, kTile * top, kTile * (right - left), kTile * (bottom - top)});
  }
  return tints;
}

}  // namespace dorvane
