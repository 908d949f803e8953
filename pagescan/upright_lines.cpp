#include "pagescan/upright_lines.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/runtime/median.h"
#include "pagescan/even_light.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

// An l is a thin stroke. Without those, short words have too few letters.
bool MayBeLetterOnSide(const ShapeBox& shape) {
  constexpr int32_t kThinnest = 12;  // as a part of its length
  return shape.width >= kSmallestLetter && shape.height < 3 * shape.width &&
         shape.width < kThinnest * shape.height;
}

// Letters that follow each other on the turned page.
using Row = std::vector<ShapeBox>;

std::vector<Row> RowsOnSide(const std::vector<ShapeBox>& shapes) {
  std::vector<ShapeBox> letters;
  letters.reserve(shapes.size());
  for (const ShapeBox& shape : shapes) {
    if (MayBeLetterOnSide(shape)) letters.push_back(Flipped(shape));
  }
  return RowsOfLetters(std::move(letters));
}

// The letters of a line nearly touch, and have their heads or feet in common. Those that stand
// below each other in the lines of a page are farther apart for their height.
bool IsLine(const Row& row) {
  constexpr size_t kFewest = 5;
  if (row.size() < kFewest) return false;
  std::vector<int32_t> gaps, heads, feet, heights;
  int64_t widths = 0;
  for (size_t i = 0; i < row.size(); ++i) {
    if (i > 0) gaps.push_back(row[i].left - row[i - 1].Right());
    heads.push_back(row[i].top);
    feet.push_back(row[i].Bottom());
    heights.push_back(row[i].height);
    widths += row[i].width;
  }
  const int32_t height = Median(heights);
  constexpr int32_t kUneven = 1;  // pixel
  const int64_t apart = Median(gaps) * std::ssize(row);
  const int64_t usual_widths = std::max(widths, height * std::ssize(row) / 2);  // many may be an l
  if (3 * (apart - kUneven * std::ssize(row)) > usual_widths) return false;
  if (-3 * apart > widths) return false;  // rules between the lines of a page that slopes
  const auto in_common = [&](std::vector<int32_t>& sides) {
    const int32_t middle = Median(sides), little = 1 + height / 8;
    return std::ranges::count_if(sides,
                                 [=](int32_t side) { return std::abs(side - middle) <= little; });
  };
  return 3 * std::max(in_common(heads), in_common(feet)) >= 2 * std::ssize(row);
}

// Whether both have the same letters, at uneven distances. The figures of any two columns of a
// table stand evenly.
bool IsCopy(const Row& row, const Row& other) {
  if (row.size() != other.size()) return false;
  constexpr int32_t kUneven = 2;  // pixels
  const auto are_like = [](int32_t a, int32_t b) { return std::abs(a - b) <= kUneven; };
  const int32_t moved = other.front().left - row.front().left;
  std::vector<int32_t> steps;
  int64_t same = 0;
  for (size_t i = 0; i < row.size(); ++i) {
    if (i > 0) steps.push_back(row[i].left - row[i - 1].left);
    same += are_like(other[i].left - row[i].left, moved) && are_like(other[i].width, row[i].width);
  }
  const int32_t step = Median(steps);
  const auto even = std::ranges::count_if(steps, [&](int32_t it) { return are_like(it, step); });
  return 4 * same >= 3 * std::ssize(row) && 6 * even <= 5 * std::ssize(steps);
}

// The letters of a page's own lines are closer to those beside them than to those below.
bool StandsApart(const Row& row, const std::vector<ShapeBox>& letters) {
  int64_t close = 0;
  for (size_t i = 1; i < row.size(); ++i) {
    const ShapeBox &above = row[i - 1], &mark = row[i];
    const int32_t gap = std::max(mark.top - above.Bottom(), 1);
    close += std::ranges::any_of(letters, [&](const ShapeBox& letter) {
      const int32_t beside = std::max(letter.left - mark.Right(), mark.left - letter.Right());
      return beside >= 0 && beside <= gap && letter.top < mark.Bottom() &&
             mark.top < letter.Bottom();
    });
  }
  return 4 * close < std::ssize(row);
}

ShapeBox BoxAround(const Row& row) {
  int32_t top = row.front().top, bottom = top, right = 0;
  for (const ShapeBox& letter : row) {
    top = std::min(top, letter.top);
    bottom = std::max(bottom, letter.Bottom());
    right = std::max(right, letter.Right());
  }
  return {row.front().left, top, right - row.front().left, bottom - top};
}

bool IsWithin(const ShapeBox& inner, const ShapeBox& outer) {
  return inner.left >= outer.left && inner.top >= outer.top && inner.Right() <= outer.Right() &&
         inner.Bottom() <= outer.Bottom();
}

// The stripes of a picture may look like large letters. Then there are dots all over them, or text
// beside them, where a line has nothing but its accents and points.
bool HasItsMarksOnly(const Row& row, const ShapeBox& place, const std::vector<ShapeBox>& shapes) {
  constexpr int64_t kMost = 3;  // to a letter, which is one itself
  const auto marks =
      std::ranges::count_if(shapes, [&](const ShapeBox& shape) { return IsWithin(shape, place); });
  return marks <= kMost * std::ssize(row);
}

// Whether a shape at the end of a strip stands at that of most others, too. What stands
// below the headings of a table differs from column to column.
bool IsOnMost(const std::vector<Row>& strips, const Row& strip, const ShapeBox& shape,
              const std::vector<ShapeBox>& shapes) {
  constexpr int32_t kUneven = 3;  // pixels
  const auto are_like = [](int32_t a, int32_t b) { return std::abs(a - b) <= kUneven; };
  const auto has_shape = [&](const Row& other) {
    const int32_t aside = other.front().top - strip.front().top;
    const int32_t down = other.front().left - strip.front().left;
    return std::ranges::any_of(shapes, [&](const ShapeBox& it) {
      return are_like(it.left, shape.left + aside) && are_like(it.top, shape.top + down) &&
             are_like(it.width, shape.width) && are_like(it.height, shape.height);
    });
  };
  return 4 * std::ranges::count_if(strips, has_shape) >= 3 * std::ssize(strips);
}

// With the words that are too short to be known as lines, and with dashes.
ShapeBox WithWordsAtEnds(ShapeBox line, const std::vector<Row>& strips, const Row& strip,
                         const std::vector<ShapeBox>& shapes) {
  const int32_t blank = line.width / 2;
  const auto goes_on = [&](const ShapeBox& shape) {
    return shape.left >= line.left && shape.Right() <= line.Right() &&
           shape.top <= line.Bottom() + blank && shape.Bottom() >= line.top - blank &&
           (shape.top < line.top || shape.Bottom() > line.Bottom()) &&
           IsOnMost(strips, strip, shape, shapes);
  };
  for (auto next = std::ranges::find_if(shapes, goes_on); next != shapes.end();
       next = std::ranges::find_if(shapes, goes_on)) {
    const int32_t bottom = std::max(line.Bottom(), next->Bottom());
    line.top = std::min(line.top, next->top);
    line.height = bottom - line.top;
  }
  return line;
}

// One or two short ones are a stamp in the margin, or name the axes of a chart.
bool AreManySideBySide(std::vector<ShapeBox> lines) {
  constexpr int32_t kFewest = 3;
  std::ranges::sort(lines, {}, &ShapeBox::left);
  int32_t beside = 0, end = 0;
  for (const ShapeBox& line : lines) {
    if (line.left + line.width / 2 < end) continue;  // goes on above or below
    ++beside;
    end = line.Right();
  }
  return beside >= kFewest;
}

}  // namespace

bool RemoveUprightLines(const std::vector<ShapeBox>& shapes, Pix* ink, Pix* even) {
  constexpr size_t kSentence = 30;  // letters
  if (shapes.size() > kMostLetters) return false;
  const std::vector<ShapeBox> letters = LetterBoxes(shapes);
  std::vector<ShapeBox> lines;  // with their accents and points
  bool has_sentence = false;
  std::vector<Row> rows = RowsOnSide(shapes);
  std::erase_if(rows, [](const Row& row) { return !IsLine(row); });
  // Strips to tear off have the same text, so that it stands in lines across them, too.
  const auto strips_like = [&](const Row& row) {
    std::vector<Row> strips;
    std::ranges::copy_if(rows, std::back_inserter(strips),
                         [&](const Row& other) { return IsCopy(row, other); });
    return strips;
  };
  for (const Row& on_side : rows) {
    const auto [left, top, width, height] = Flipped(BoxAround(on_side));
    Row row = on_side;
    std::ranges::transform(row, row.begin(), Flipped);
    const std::vector<Row> strips = strips_like(on_side);
    const bool is_strip = strips.size() > 2 && StandsApart(row, letters);
    if (!is_strip && StandInLinesOfText(row, letters)) continue;
    const int32_t edge = width / 3;
    const ShapeBox place = {left - edge, top - edge, width + 2 * edge, height + 2 * edge};
    if (!HasItsMarksOnly(row, place, shapes)) continue;
    has_sentence |= on_side.size() >= kSentence;
    lines.push_back(is_strip ? WithWordsAtEnds(place, strips, on_side, shapes) : place);
  }
  if (lines.empty()) return false;
  for (const ShapeBox& shape : shapes) {
    const auto has_shape = [&](const ShapeBox& line) { return IsWithin(shape, line); };
    if (std::ranges::none_of(lines, has_shape)) continue;
    MakePaperOf(shape, ink, even);
  }
  return has_sentence || AreManySideBySide(std::move(lines));
}

}  // namespace dorvane
