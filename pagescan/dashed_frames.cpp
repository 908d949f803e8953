#include "pagescan/dashed_frames.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "pagescan/even_light.h"

namespace dorvane {
namespace {

using Marks = std::vector<ShapeBox>;

int32_t Bottom(const ShapeBox& mark) {
  return mark.top + mark.height;
}

// Rows become columns, and columns rows.
ShapeBox Flipped(const ShapeBox& mark) {
  return {mark.top, mark.left, mark.height, mark.width};
}
Marks Flipped(Marks marks) {
  for (ShapeBox& mark : marks) mark = Flipped(mark);
  return marks;
}

// Columns of dots or dashes that stand closely below each other and are equally thin. They may
// slope a little.
std::vector<Marks> ColumnsOf(Marks marks, int32_t text_height) {
  constexpr size_t kFewest = 8;
  std::erase_if(marks, [text_height](const ShapeBox& mark) {
    return 2 * mark.width > text_height || 2 * mark.height > 3 * text_height;
  });
  std::ranges::sort(marks, {}, &ShapeBox::top);
  const auto middle = [](const ShapeBox& mark) {
    return static_cast<size_t>(mark.left + mark.width / 2) + 1;
  };
  const auto goes_on = [text_height](const ShapeBox& above, const ShapeBox& mark) {
    const int32_t gap = mark.top - Bottom(above);
    return gap > 0 && 2 * gap <= text_height + 2 && std::abs(mark.width - above.width) <= 1;
  };
  std::vector<Marks> columns;
  std::vector<size_t> lowest;  // of the columns at each place, one more than its index
  for (const ShapeBox& mark : marks) {
    const size_t at = middle(mark);
    if (lowest.size() < at + 2) lowest.resize(at + 2);
    size_t column = 0;
    for (const size_t near : {at, at - 1, at + 1}) {
      if (column == 0 && lowest[near] != 0 && goes_on(columns[lowest[near] - 1].back(), mark)) {
        column = lowest[near];
      }
    }
    if (column == 0) {
      columns.emplace_back();
      column = columns.size();
    }
    columns[column - 1].push_back(mark);
    lowest[at] = column;
  }
  std::erase_if(columns, [](const Marks& column) { return column.size() < kFewest; });
  return columns;
}

// The dots of a printed ground stand in columns, too, one close beside the other.
std::vector<Marks> WithoutGrounds(const std::vector<Marks>& columns, int32_t text_height) {
  std::vector<Marks> single;
  for (const Marks& column : columns) {
    const ShapeBox &first = column.front(), &last = column.back();
    const auto beside = std::ranges::count_if(columns, [&](const Marks& other) {
      return std::abs(other.front().left - first.left) <= 2 * text_height &&
             other.front().top < Bottom(last) && first.top < Bottom(other.back());
    });
    if (beside == 1) single.push_back(column);
  }
  return single;
}

// With the gaps, and the corners at both ends.
void Clear(const Marks& column, bool is_row, Pix* ink, Pix* even) {
  const int32_t pitch = column[1].top - column[0].top;
  for (const auto& [left, top, width, height] : column) {
    const ShapeBox place = {left - 1, top - pitch, width + 2, height + 2 * pitch};
    const ShapeBox on_page = is_row ? Flipped(place) : place;
    pixRasterop(ink, on_page.left, on_page.top, on_page.width, on_page.height, PIX_CLR, nullptr, 0,
                0);
    if (even == nullptr) continue;
    Box* box = boxCreate(on_page.left, on_page.top, on_page.width, on_page.height);
    pixSetInRectArbitrary(even, box, kPaper);
    boxDestroy(&box);
  }
}

}  // namespace

void RemoveDashedFrames(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink,
                        Pix* even) {
  constexpr int32_t kLines = 3;  // of text that an upright is higher than
  std::vector<Marks> uprights = WithoutGrounds(ColumnsOf(shapes, text_height), text_height);
  std::erase_if(uprights, [=](const Marks& upright) {
    return Bottom(upright.back()) - upright.front().top < kLines * text_height;
  });
  if (uprights.empty()) return;
  const int32_t corner = 2 * text_height;  // where the next dash would be
  const auto is_at_upright = [&](int32_t x, int32_t y) {
    return std::ranges::any_of(uprights, [=](const Marks& upright) {
      const ShapeBox &first = upright.front(), &last = upright.back();
      return std::min(std::abs(first.left - x), std::abs(last.left - x)) <= corner &&
             first.top - corner <= y && y <= Bottom(last) + corner;
    });
  };
  for (const Marks& row : ColumnsOf(Flipped(shapes), text_height)) {
    const ShapeBox first = Flipped(row.front()), last = Flipped(row.back());
    if (is_at_upright(first.left, first.top) && is_at_upright(last.left + last.width, last.top)) {
      Clear(row, true, ink, even);
    }
  }
  for (const Marks& upright : uprights) Clear(upright, false, ink, even);
}

}  // namespace dorvane
