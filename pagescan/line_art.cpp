#include "pagescan/line_art.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

// The black pixels of a row between two columns.
int32_t InkOfRow(const l_uint32* row, int32_t from, int32_t to) {
  int32_t ink = 0;
  for (int32_t x = from; x < to; ++x) ink += GET_DATA_BIT(row, x);
  return ink;
}

// An upright with arms to its right that are longer than those of any letter: "├──" and "└──", or
// many of them one below another. Boxes have an upright on their right, too.
class Branches {
 public:
  Branches(int32_t text_height, Pix* ink)
      : text_height_(text_height), thickest_(std::max(text_height / 5, 2) + 1), rows_(ink) {}

  bool MayBeUpright(const ShapeBox& shape) const {
    return shape.width <= thickest_ && 3 * shape.height >= 5 * text_height_;
  }

  bool Is(const ShapeBox& shape) const {
    if (shape.width < 2 * text_height_ || shape.width > 5 * text_height_ ||
        10 * shape.height < 9 * text_height_) {
      return false;
    }
    const int32_t right = shape.Right(), arms = shape.left + thickest_ + 1;
    int32_t without_upright = 0, at_right_end = 0, thickness = 0, count = 0;
    for (int32_t y = shape.top; y < shape.Bottom(); ++y) {
      without_upright += InkOfRow(rows_[y], shape.left, arms) == 0;
      at_right_end += InkOfRow(rows_[y], right - thickest_, right) > 0;
      const int32_t ink = InkOfRow(rows_[y], arms, right);
      const bool is_arm = 2 * ink >= right - arms;
      if (!is_arm && 5 * ink > right - arms) return false;
      count += is_arm && thickness == 0;
      thickness = is_arm ? thickness + 1 : 0;
      if (thickness > thickest_) return false;
    }
    return count > 0 && 10 * without_upright <= shape.height && 2 * at_right_end <= shape.height;
  }

 private:
  const int32_t text_height_, thickest_;
  const PixRows rows_;
};

}  // namespace

void RemoveTreeLines(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink,
                     Pix* even) {
  if (text_height == 0) return;
  const Branches branches(text_height, ink);
  std::vector<ShapeBox> tree, uprights;
  for (const ShapeBox& shape : shapes) {
    if (branches.Is(shape)) tree.push_back(shape);
    if (branches.MayBeUpright(shape)) uprights.push_back(shape);
  }
  constexpr size_t kFewest = 3;  // the broken corner of a frame looks like one
  if (tree.size() < kFewest) return;
  // An upright by itself goes on from a branch, or to one.
  for (size_t i = 0; i < tree.size(); ++i) {
    const ShapeBox piece = tree[i];
    const auto near = std::ranges::partition(uprights, [&](const ShapeBox& upright) {
      const int32_t gap = std::max(upright.top - piece.Bottom(), piece.top - upright.Bottom());
      return std::abs(upright.left - piece.left) > 2 || gap > text_height;
    });
    tree.insert(tree.end(), near.begin(), near.end());
    uprights.erase(near.begin(), near.end());
  }
  for (const ShapeBox& piece : tree) MakePaper(piece, ink, even);
}

}  // namespace dorvane
