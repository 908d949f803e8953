#include "pagescan/dashed_frames.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "pagescan/even_light.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

using Marks = std::vector<ShapeBox>;

// How long the marks of a column may be, and how far apart. What covers some of them may be wider.
struct Dashes {
  int32_t widest, longest, widest_gap, widest_cover, uneven;
  size_t fewest;
};

// Columns of dots or dashes that stand closely below each other and are equally thin. They may
// slope a little, and go on below print that covers some.
std::vector<Marks> ColumnsOf(Marks marks, const Dashes& dashes) {
  constexpr size_t kKnown = 3;
  std::erase_if(marks, [&](const ShapeBox& mark) {
    return mark.width > dashes.widest || mark.height > dashes.longest;
  });
  std::ranges::sort(marks, {}, &ShapeBox::top);
  const auto middle = [](const ShapeBox& mark) {
    return static_cast<size_t>(mark.left + mark.width / 2) + 1;
  };
  const auto reaches = [&](const Marks& column, const ShapeBox& mark) {
    const int32_t gap = mark.top - column.back().Bottom();
    return gap <= (column.size() < kKnown ? dashes.widest_gap : dashes.widest_cover);
  };
  const auto goes_on = [&](const Marks& column, const ShapeBox& mark) {
    const ShapeBox& above = column.back();
    return mark.top > above.Bottom() && reaches(column, mark) &&
           std::abs(mark.width - above.width) <= dashes.uneven;
  };
  std::vector<Marks> columns;
  std::vector<size_t> lowest;  // of the columns at each place, one more than its index
  for (const ShapeBox& mark : marks) {
    const size_t at = middle(mark);
    if (lowest.size() < at + 2) lowest.resize(at + 2);
    size_t column = 0;
    for (const size_t near : {at, at - 1, at + 1}) {
      if (column == 0 && lowest[near] != 0 && goes_on(columns[lowest[near] - 1], mark)) {
        column = lowest[near];
      }
    }
    if (column == 0) {
      const bool is_cover = lowest[at] != 0 && columns[lowest[at] - 1].size() >= kKnown &&
                            reaches(columns[lowest[at] - 1], mark);
      if (is_cover) continue;
      columns.emplace_back();
      column = columns.size();
    }
    columns[column - 1].push_back(mark);
    lowest[at] = column;
  }
  std::erase_if(columns, [&](const Marks& column) { return column.size() < dashes.fewest; });
  return columns;
}

// The marks of a column go down the page.
bool Has(const Marks& column, const ShapeBox& mark) {
  const auto at = std::ranges::lower_bound(column, mark.top, {}, &ShapeBox::top);
  return at != column.end() && at->top == mark.top && at->left == mark.left;
}

// The dots of a printed ground stand in columns, too, one close beside the other.
std::vector<Marks> WithoutGrounds(const std::vector<Marks>& columns, int32_t text_height) {
  std::vector<Marks> single;
  for (const Marks& column : columns) {
    const ShapeBox &first = column.front(), &last = column.back();
    const auto beside = std::ranges::count_if(columns, [&](const Marks& other) {
      return std::abs(other.front().left - first.left) <= 2 * text_height &&
             other.front().top < last.Bottom() && first.top < other.back().Bottom();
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
    MakePaper(is_row ? Flipped(place) : place, ink, even);
  }
}

// Letters of a line have others beside them, and so have the dashes of two uprights, which may be
// level. Small letters beside much larger ones are as thin.
std::vector<Marks> UprightsOf(const std::vector<ShapeBox>& shapes, const Dashes& dashes,
                              int32_t text_height) {
  constexpr int32_t kLines = 3;  // of text that an upright is higher than
  std::vector<Marks> uprights = WithoutGrounds(ColumnsOf(shapes, dashes), text_height);
  std::erase_if(uprights, [=](const Marks& upright) {
    return upright.back().Bottom() - upright.front().top < kLines * text_height;
  });
  if (uprights.empty()) return {};
  Marks letters = LetterBoxes(shapes);
  std::erase_if(letters, [&](const ShapeBox& letter) {
    return std::ranges::any_of(uprights,
                               [&](const Marks& upright) { return Has(upright, letter); });
  });
  std::erase_if(uprights,
                [&](const Marks& upright) { return StandInLinesOfText(upright, letters); });
  return uprights;
}

// The rows between those of a table begin and end alike. A leader has a word beside it.
bool IsOfTable(const Marks& row, const std::vector<Marks>& rows,
               const std::vector<ShapeBox>& shapes, int32_t text_height) {
  constexpr ptrdiff_t kFewest = 3;
  const auto is_near = [=](int32_t a, int32_t b) { return std::abs(a - b) <= 2 * text_height; };
  const auto ends_alike = [&](const Marks& other) {
    return is_near(row.front().top, other.front().top) &&
           is_near(row.back().Bottom(), other.back().Bottom());
  };
  if (std::ranges::count_if(rows, ends_alike) < kFewest) return false;
  const ShapeBox first = Flipped(row.front()), last = Flipped(row.back());
  return std::ranges::none_of(shapes, [&](const ShapeBox& shape) {
    const auto is_in_line = [&](const ShapeBox& dash) {
      return shape.top <= dash.top && shape.Bottom() >= dash.top;
    };
    const int32_t before = first.left - shape.Right(), behind = shape.left - last.Right();
    return 2 * shape.height >= text_height &&
           ((before >= 0 && before <= 4 * text_height && is_in_line(first)) ||
            (behind >= 0 && behind <= 4 * text_height && is_in_line(last)));
  });
}

}  // namespace

void RemoveDashedFrames(const std::vector<ShapeBox>& shapes, int32_t text_height, Pix* ink,
                        Pix* even) {
  const Dashes dashes = {.widest = text_height / 2,
                         .longest = 3 * text_height / 2,
                         .widest_gap = text_height / 2 + 1,
                         .widest_cover = 2 * text_height,
                         .uneven = 1,
                         .fewest = 8};
  const std::vector<Marks> uprights = UprightsOf(shapes, dashes, text_height);
  const auto is_at_upright = [&](int32_t x, int32_t y) {
    return std::ranges::any_of(uprights, [=](const Marks& upright) {
      const ShapeBox &first = upright.front(), &last = upright.back();
      // Where the next dash would be. The page's print may be measured too small beside many
      // dashes.
      const int32_t corner = 2 * std::max(text_height, upright[1].top - first.top);
      return std::min(std::abs(first.left - x), std::abs(last.left - x)) <= corner &&
             first.top - corner <= y && y <= last.Bottom() + corner;
    });
  };
  Marks flipped;
  std::ranges::transform(shapes, std::back_inserter(flipped), Flipped);
  const std::vector<Marks> rows =
      WithoutGrounds(ColumnsOf(std::move(flipped), dashes), text_height);
  for (const Marks& row : rows) {
    const ShapeBox first = Flipped(row.front()), last = Flipped(row.back());
    const bool is_side =
        is_at_upright(first.left, first.top) && is_at_upright(last.Right(), last.top);
    if (is_side || IsOfTable(row, rows, shapes, text_height)) Clear(row, true, ink, even);
  }
  for (const Marks& upright : uprights) Clear(upright, false, ink, even);
}

}  // namespace dorvane
