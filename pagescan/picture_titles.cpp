#include "pagescan/picture_titles.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "pagescan/print_size.h"

namespace dorvane {
namespace {

bool Overlap(const ShapeBox& a, const ShapeBox& b) {
  return std::max(a.left, b.left) < std::min(a.Right(), b.Right()) &&
         std::max(a.top, b.top) < std::min(a.Bottom(), b.Bottom());
}

// Whether they share more than half of the smaller one.
bool AreAtOnePlace(const ShapeBox& a, const ShapeBox& b) {
  const int32_t width = std::min(a.Right(), b.Right()) - std::max(a.left, b.left);
  const int32_t height = std::min(a.Bottom(), b.Bottom()) - std::max(a.top, b.top);
  return width > 0 && height > 0 &&
         2 * width * height > std::min(a.width * a.height, b.width * b.height);
}

// A shape that stays as large as it is from one threshold to another.
struct SharpShape {
  ShapeBox box;
  int32_t first, last;  // thresholds

  int32_t Contrast() const { return last - first; }
};
using SharpShapes = std::vector<SharpShape>;  // from left to right

constexpr int32_t kStep = 24;  // greys from one threshold to the next
constexpr int32_t kFirst = 32, kLast = 224;

std::vector<ShapeBox> ShapesBelow(int32_t threshold, Pix* grey) {
  constexpr int32_t kSmallest = 4;  // pixels
  std::vector<ShapeBox> shapes = ShapeBoxes(DarkerThan(grey, threshold).get());
  std::erase_if(shapes,
                [](const ShapeBox& shape) { return shape.width * shape.height < kSmallest; });
  std::ranges::sort(shapes, {}, &ShapeBox::left);
  return shapes;
}

// The one at the same place that is as large.
SharpShape* FindAlike(const ShapeBox& shape, SharpShapes& others) {
  const int32_t tolerance = 1 + shape.height / 12;
  const auto are_near = [=](int32_t a, int32_t b) { return std::abs(a - b) <= tolerance; };
  const auto left = [](const SharpShape& other) { return other.box.left; };
  auto other = std::ranges::lower_bound(others, shape.left - tolerance, {}, left);
  for (; other != others.end() && left(*other) <= shape.left + tolerance; ++other) {
    if (are_near(shape.top, other->box.top) && are_near(shape.Right(), other->box.Right()) &&
        are_near(shape.Bottom(), other->box.Bottom())) {
      return &*other;
    }
  }
  return nullptr;
}

// The edges of letters are sharp, those of what a photograph shows hardly ever.
SharpShapes FindSharpShapes(Pix* grey) {
  SharpShapes found, current;
  const auto keep = [&found](const SharpShape& shape) {
    if (shape.Contrast() > 0) found.push_back(shape);
  };
  for (int32_t threshold = kFirst; threshold <= kLast; threshold += kStep) {
    SharpShapes next;
    for (const ShapeBox& shape : ShapesBelow(threshold, grey)) {
      next.push_back({shape, threshold, threshold});
      SharpShape* const before = FindAlike(shape, current);
      if (before == nullptr || before->last == threshold) continue;
      next.back().first = before->first;
      before->last = threshold;  // goes on
    }
    for (const SharpShape& shape : current) {
      if (shape.last < threshold) keep(shape);
    }
    current = std::move(next);
  }
  std::ranges::for_each(current, keep);
  std::ranges::sort(found, {}, [](const SharpShape& shape) { return shape.box.left; });
  return found;
}

std::vector<SharpShapes> RowsOf(const SharpShapes& shapes) {
  SharpShapes letters;
  std::vector<ShapeBox> boxes;
  for (const SharpShape& shape : shapes) {
    if (!MayBeLetter(shape.box)) continue;
    letters.push_back(shape);
    boxes.push_back(shape.box);
  }
  std::vector<size_t> row_of(letters.size());
  std::vector<SharpShapes> rows;
  for (size_t i = 0; i < letters.size(); ++i) {
    const auto before = LetterBefore(boxes, i);
    row_of[i] = before ? row_of[*before] : rows.size();
    if (row_of[i] == rows.size()) rows.emplace_back();
    if (before && AreAtOnePlace(boxes[*before], boxes[i])) continue;  // a shape within another
    rows[row_of[i]].push_back(letters[i]);
  }
  return rows;
}

template <class Measure>
int32_t Ranked(const SharpShapes& shapes, size_t quarters, Measure measure) {
  std::vector<int32_t> values;
  for (const SharpShape& shape : shapes) values.push_back(measure(shape));
  const auto value = values.begin() + static_cast<ptrdiff_t>(values.size() * quarters / 4);
  std::ranges::nth_element(values, value);
  return *value;
}

// Coarse dots of a printed photograph stand in rows, too, but each is as large as the one before,
// and as wide as high, unlike the figures of a till.
bool AreDots(const SharpShapes& row) {
  const auto are_near = [](int32_t a, int32_t b) { return std::abs(a - b) <= 1 + a / 8; };
  int64_t alike = 0;
  for (size_t i = 1; i < row.size(); ++i) {
    const ShapeBox &before = row[i - 1].box, &shape = row[i].box;
    alike += are_near(before.width, shape.width) && are_near(before.height, shape.height) &&
             are_near(shape.height, shape.width);
  }
  return 3 * alike >= 2 * std::ssize(row);
}

// The foot of most letters, at any place along their line. Long lines tell how much they slope.
class Foot {
 public:
  explicit Foot(const SharpShapes& row) {
    constexpr ptrdiff_t kLong = 12;  // letters
    const auto middle = row.begin() + (std::ssize(row) < kLong ? 0 : std::ssize(row) / 2);
    right_ = Middle({middle, row.end()});
    left_ = middle == row.begin() ? right_ : Middle({row.begin(), middle});
  }

  int32_t At(const ShapeBox& letter) const {
    if (left_.x == right_.x) return right_.y;
    return left_.y + (letter.left - left_.x) * (right_.y - left_.y) / (right_.x - left_.x);
  }

 private:
  struct Place {
    int32_t x, y;
  };
  static Place Middle(const SharpShapes& letters) {
    return {Ranked(letters, 2, [](const SharpShape& letter) { return letter.box.left; }),
            Ranked(letters, 2, [](const SharpShape& letter) { return letter.box.Bottom(); })};
  }

  Place left_, right_;
};

constexpr size_t kFewestInRow = 4;  // letters

// Most letters stand on one line, and hardly any is much lower or higher than the others.
bool IsPrinted(const SharpShapes& row) {
  if (row.size() < kFewestInRow || AreDots(row)) return false;
  const int32_t height = Ranked(row, 3, [](const SharpShape& letter) { return letter.box.height; });
  const Foot foot(row);
  const auto on_line = std::ranges::count_if(row, [=](const SharpShape& letter) {
    return std::abs(letter.box.Bottom() - foot.At(letter.box)) <= 1 + height / 10;
  });
  const auto as_high = std::ranges::count_if(row, [=](const SharpShape& letter) {
    return 2 * letter.box.height >= height && 5 * letter.box.height <= 8 * height;
  });
  const auto all = std::ssize(row);
  return 5 * on_line >= 3 * all && 5 * as_high >= 4 * all;
}

// How much lower a line gets from one pixel to the next, as the longest one tells.
double SlopeOf(const std::vector<SharpShapes>& printed) {
  if (printed.empty()) return 0;
  const SharpShapes& longest = *std::ranges::max_element(printed, {}, &SharpShapes::size);
  const ShapeBox &first = longest.front().box, &last = longest.back().box;
  const Foot foot(longest);
  return 1.0 * (foot.At(last) - foot.At(first)) / std::max(last.left - first.left, 1);
}

// "£ 1.65": a few letters make no row by themselves, but may stand far behind one, at its height.
class RowLevel {
 public:
  explicit RowLevel(const SharpShapes& row)
      : left_(row.front().box.left),
        foot_(Foot(row).At(row.front().box)),
        height_(Ranked(row, 3, [](const SharpShape& letter) { return letter.box.height; })),
        contrast_(Ranked(row, 2, [](const SharpShape& letter) { return letter.Contrast(); })) {}

  bool IsThatOf(const SharpShapes& few, double slope) const {
    return std::ranges::all_of(few, [=, this](const SharpShape& letter) {
      const double expected = foot_ + slope * (letter.box.left - left_);
      return std::abs(letter.box.Bottom() - expected) <= 1 + height_ / 4.0 &&
             3 * letter.box.height >= 2 * height_ && 4 * letter.box.height <= 5 * height_ &&
             2 * letter.Contrast() >= contrast_;
    });
  }

 private:
  int32_t left_, foot_, height_, contrast_;
};

struct TitleLine {
  bool is_light;
  SharpShapes letters, marks;
  int64_t contrast = 0;  // of all letters
};

// All that stands in the line of a row: marks, and short words, which make no row by themselves.
TitleLine LineOf(const SharpShapes& row, const SharpShapes& shapes, bool is_light) {
  int32_t left = row[0].box.left, right = 0, top = row[0].box.top, bottom = 0;
  for (const auto& [letter, first, last] : row) {
    top = std::min(top, letter.top);
    right = std::max(right, letter.Right());
    bottom = std::max(bottom, letter.Bottom());
  }
  const int32_t height = bottom - top, hang = height / 4;
  const int32_t contrast =
      Ranked(row, 2, [](const SharpShape& letter) { return letter.Contrast(); });
  TitleLine line = {.is_light = is_light, .letters = {}, .marks = {}};
  const auto add = [&](const SharpShape& shape) {
    const ShapeBox& box = shape.box;
    if (box.top < top - hang || box.Bottom() > bottom + hang || box.width > 3 * height) return;
    const bool is_mark = 5 * box.height < 2 * height;
    const int32_t farthest = is_mark ? hang : height;
    if (box.left > right + farthest || box.Right() < left - farthest) return;
    if (is_mark) {
      if (2 * shape.Contrast() >= contrast) line.marks.push_back(shape);
      return;
    }
    line.letters.push_back(shape);
    line.contrast += shape.Contrast();
    left = std::min(left, box.left);
    right = std::max(right, box.Right());
  };
  const auto start = std::ranges::lower_bound(
      shapes, left, {}, [](const SharpShape& shape) { return shape.box.left; });
  std::for_each(start, shapes.end(), add);
  std::for_each(std::reverse_iterator(start), shapes.rend(), add);
  return line;
}

void AddLines(Pix* grey, bool is_light, std::vector<TitleLine>& lines) {
  const SharpShapes all = FindSharpShapes(grey);
  // At each threshold, letters have other things around them.
  for (int32_t threshold = kFirst + kStep / 2; threshold < kLast; threshold += kStep) {
    SharpShapes shapes;
    std::ranges::copy_if(all, std::back_inserter(shapes), [=](const SharpShape& shape) {
      return shape.first < threshold && threshold < shape.last;
    });
    std::vector<SharpShapes> printed, few;
    for (SharpShapes& row : RowsOf(shapes)) {
      if (IsPrinted(row)) {
        printed.push_back(std::move(row));
      } else if (!row.empty() && row.size() < kFewestInRow) {
        few.push_back(std::move(row));
      }
    }
    const std::vector<RowLevel> levels(printed.begin(), printed.end());
    const double slope = SlopeOf(printed);
    std::erase_if(few, [&](const SharpShapes& row) {
      return std::ranges::none_of(
          levels, [&](const RowLevel& level) { return level.IsThatOf(row, slope); });
    });
    for (const std::vector<SharpShapes>* rows : {&printed, &few}) {
      for (const SharpShapes& row : *rows) lines.push_back(LineOf(row, shapes, is_light));
    }
  }
}

class TitleLetters {
 public:
  // A line is found at some thresholds, at some of them in part. What is within letters and between
  // them may look like a line of the other kind, which is none.
  bool AddLetters(const TitleLine& line) {
    const auto is_other_kind = [&](const SharpShape& shape) {
      return std::ranges::any_of(letters_, [&](const TitleLetter& letter) {
        return letter.is_light != line.is_light && Overlap(letter.box, shape.box);
      });
    };
    if (std::ranges::any_of(line.letters, is_other_kind)) return false;
    for (const SharpShape& shape : line.letters) Add(shape, line.is_light, AreAtOnePlace);
    return true;
  }

  void AddMarks(const TitleLine& line) {
    for (const SharpShape& shape : line.marks) Add(shape, line.is_light, Overlap);
  }

  std::vector<TitleLetter> Take() { return std::move(letters_); }

 private:
  template <class AreSame>
  void Add(const SharpShape& shape, bool is_light, AreSame are_same) {
    const bool is_known = std::ranges::any_of(
        letters_, [&](const TitleLetter& letter) { return are_same(letter.box, shape.box); });
    if (!is_known) letters_.push_back({shape.box, (shape.first + shape.last) / 2, is_light});
  }

  std::vector<TitleLetter> letters_;
};

}  // namespace

std::vector<TitleLetter> FindTitles(Pix* grey) {
  std::vector<TitleLine> lines;
  AddLines(grey, false, lines);
  AddLines(Checked(pixInvert(nullptr, grey)).get(), true, lines);
  std::ranges::stable_sort(lines, std::greater(), &TitleLine::contrast);
  TitleLetters letters;
  std::erase_if(lines, [&letters](const TitleLine& line) { return !letters.AddLetters(line); });
  for (const TitleLine& line : lines) letters.AddMarks(line);
  return letters.Take();
}

}  // namespace dorvane
