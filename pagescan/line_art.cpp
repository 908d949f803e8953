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

// No text can stand between lines that lie closer than its letters are high.
class LinedGrounds {
 public:
  LinedGrounds(int32_t text_height, Pix* ink) : text_height_(text_height), rows_(ink) {}

  // Where at least four lines of a drawing run side by side, as far from each other.
  std::vector<ShapeBox> Find(const ShapeBox& drawing) const {
    const int32_t shortest = 10 * text_height_, step = text_height_;
    if (drawing.width < shortest || drawing.height < 2 * text_height_) return {};
    const PixPointer grounds = Checked(pixCreate(drawing.width, drawing.height, 1));
    for (int32_t x = step / 2; x < drawing.width; x += step) {
      MarkGrounds(x, drawing, grounds.get());
    }
    std::vector<ShapeBox> found = ShapeBoxes(grounds.get());
    std::erase_if(found, [=](const ShapeBox& ground) { return ground.width < shortest; });
    for (ShapeBox& ground : found) {
      ground.left += drawing.left;
      ground.top += drawing.top;
    }
    return found;
  }

 private:
  // Whether a long line goes through this pixel. It may be worn.
  bool IsOnLine(int32_t x, int32_t y, const ShapeBox& drawing) const {
    constexpr int32_t kWorn = 5;
    const l_uint32* const row = rows_[y];
    const int32_t enough = 4 * text_height_;
    if (!GET_DATA_BIT(row, x)) return false;
    int32_t left = x, right = x;
    for (int32_t at = x; at >= drawing.left && left - at < kWorn && x - at < enough; --at) {
      if (GET_DATA_BIT(row, at)) left = at;
    }
    const int32_t end = std::min(drawing.Right(), left + enough);
    for (int32_t at = x; at < end && at - right < kWorn; ++at) {
      if (GET_DATA_BIT(row, at)) right = at;
    }
    return right - left + 1 >= enough - kWorn;
  }

  // Looks down one column, which stands for those beside it.
  void MarkGrounds(int32_t x, const ShapeBox& drawing, Pix* grounds) const {
    constexpr int32_t kFewest = 4, kUneven = 2;
    int32_t first = 0, latest = 0, distance = 0, count = 0, thickness = 0;
    const auto finish = [&] {
      if (count < kFewest) return;
      pixRasterop(grounds, x - text_height_, first, 2 * text_height_, latest + 1 - first, PIX_SET,
                  nullptr, 0, 0);
    };
    for (int32_t y = 0; y < drawing.height; ++y) {
      thickness = IsOnLine(drawing.left + x, drawing.top + y, drawing) ? thickness + 1 : 0;
      if (thickness != 1) {
        if (4 * thickness > text_height_ + 4) count = 0;
        continue;
      }
      const int32_t from_latest = y - latest;
      // Rows of dots that make a grey ground lie closer still.
      const bool is_near =
          count > 0 && 2 * from_latest <= 3 * text_height_ && 3 * from_latest >= text_height_;
      if (is_near && (count == 1 || std::abs(from_latest - distance) <= kUneven)) {
        ++count;
      } else {
        finish();
        count = is_near ? 2 : 1;
        first = is_near ? latest : y;
      }
      distance = from_latest;
      latest = y;
    }
    finish();
  }

  const int32_t text_height_;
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

std::vector<ShapeBox> RemoveStaves(const std::vector<ShapeBox>& shapes, int32_t text_height,
                                   Pix* ink, Pix* even) {
  std::vector<ShapeBox> staves;
  if (text_height == 0) return staves;
  const LinedGrounds grounds(text_height, ink);
  for (const ShapeBox& shape : shapes) {
    const std::vector<ShapeBox> found = grounds.Find(shape);
    staves.insert(staves.end(), found.begin(), found.end());
  }
  for (const auto& [left, top, width, height] : staves) {
    // Notes stand above and below the lines, too.
    MakePaper({left, top - text_height, width, height + 2 * text_height}, ink, even);
  }
  return staves;
}

}  // namespace dorvane
