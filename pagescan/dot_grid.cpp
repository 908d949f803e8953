#include "pagescan/dot_grid.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <optional>
#include <vector>

#include "pagescan/dot_screen.h"
#include "pagescan/print_size.h"

namespace dorvane {
namespace {

constexpr int32_t kShortestStep = 3;  // pixels from a dot to the next
constexpr int32_t kUsualStep = 14;    // at most

// How large dots may be, and how far apart, in pixels. No lines of text stand as close. Coarse
// scans have dots as large as letters of others.
struct Limits {
  explicit Limits(int32_t resolution)
      : largest_dot(std::max(9, resolution * 3 / 100)),
        longest_step(std::max(kUsualStep, resolution * 2 / 25)) {}

  int32_t largest_dot, longest_step;
};

struct Step {
  int32_t right, down;

  Step operator-() const { return {-right, -down}; }
  Step operator+(Step other) const { return {right + other.right, down + other.down}; }
  Step operator-(Step other) const { return *this + -other; }
};

int32_t SquareOf(Step step) {
  return step.right * step.right + step.down * step.down;
}

int32_t SizeOf(const ShapeBox& shape) {
  return std::max(shape.width, shape.height);
}

// The small shapes of a page, each known by its middle.
class Dots {
 public:
  Dots(const std::vector<ShapeBox>& shapes, int32_t page_height, const Limits& limits)
      : longest_step_(limits.longest_step), rows_(static_cast<size_t>(page_height)) {
    for (const ShapeBox& shape : shapes) {
      if (SizeOf(shape) > limits.largest_dot) continue;
      shapes_.push_back(shape);
      rows_[static_cast<size_t>(MiddleY(shape))].push_back({MiddleX(shape), SizeOf(shape)});
    }
    for (Row& row : rows_) std::ranges::sort(row, {}, &Dot::x);
  }

  const std::vector<ShapeBox>& shapes() const { return shapes_; }

  // The steps to its neighbours when it has like ones on all four sides, as far away as the
  // nearest, or six around it, as where each row stands between the dots of the last.
  std::optional<std::array<Step, 4>> StepsInGrid(const ShapeBox& dot) const {
    const Step step = ToNearest(dot);
    if (SquareOf(step) < kShortestStep * kShortestStep || !HasLikeNear(dot, -step)) return {};
    const auto has_both = [&](Step other) {
      return HasLikeNear(dot, other) && HasLikeNear(dot, -other);
    };
    const Step turned = {-step.down, step.right};
    if (has_both(turned)) return {{step, -step, turned, -turned}};
    const Step beside = ToNearestBeside(dot, step);
    const Step between =
        step.right * beside.right + step.down * beside.down > 0 ? beside - step : beside + step;
    if (SquareOf(beside) == 0 || !has_both(beside) || !has_both(between)) return {};
    return {{step, -step, beside, -beside}};
  }

  bool HaveGrid() const {
    constexpr int32_t kFewest = 100;
    int32_t count = 0;
    return std::ranges::any_of(shapes_, [&](const ShapeBox& dot) {
      count += StepsInGrid(dot).has_value();
      return count == kFewest;
    });
  }

  bool HasLikeNear(const ShapeBox& dot, Step step) const {
    constexpr int32_t kOff = 1;
    bool has_like = false;
    for (int32_t down = step.down - kOff; down <= step.down + kOff; ++down) {
      ForEachLike(dot, down, step.right - kOff, step.right + kOff,
                  [&](int32_t) { has_like = true; });
    }
    return has_like;
  }

 private:
  struct Dot {
    int32_t x, size;
  };
  using Row = std::vector<Dot>;

  static int32_t MiddleX(const ShapeBox& shape) { return shape.left + shape.width / 2; }
  static int32_t MiddleY(const ShapeBox& shape) { return shape.top + shape.height / 2; }

  // Calls visit(right) for the dots like it that are so many rows down and that far to the right.
  template <typename Visit>
  void ForEachLike(const ShapeBox& dot, int32_t down, int32_t least_right, int32_t most_right,
                   Visit visit) const {
    const int32_t x = MiddleX(dot), y = MiddleY(dot) + down;
    if (y < 0 || y >= std::ssize(rows_)) return;
    const Row& row = rows_[static_cast<size_t>(y)];
    for (auto other = std::ranges::lower_bound(row, x + least_right, {}, &Dot::x);
         other != row.end() && other->x <= x + most_right; ++other) {
      if (std::abs(other->size - SizeOf(dot)) <= 1) visit(other->x - x);
    }
  }

  // To the nearest like it; no step when there is none.
  Step ToNearest(const ShapeBox& dot) const {
    return ToNearest(dot, longest_step_ * longest_step_, [](Step) { return true; });
  }

  // The same for those beside the line through both that are hardly farther away. Between rows of
  // leaders there is more paper than between their dots.
  Step ToNearestBeside(const ShapeBox& dot, Step step) const {
    const int32_t square = SquareOf(step);
    return ToNearest(dot, 2 * square, [=](Step other) {
      return 2 * std::abs(step.right * other.down - step.down * other.right) >= square;
    });
  }

  // Looks below it and to its right.
  template <typename Fits>
  Step ToNearest(const ShapeBox& dot, int32_t longest_square, Fits fits) const {
    Step nearest = {0, 0};
    int32_t least = longest_square + 1;
    for (int32_t down = 0; down * down < least; ++down) {
      ForEachLike(dot, down, down == 0 ? 1 : -longest_step_, longest_step_, [&](int32_t right) {
        const Step step = {right, down};
        if (SquareOf(step) >= least || !fits(step)) return;
        least = SquareOf(step);
        nearest = step;
      });
    }
    return nearest;
  }

  int32_t longest_step_;
  std::vector<Row> rows_;
  std::vector<ShapeBox> shapes_;
};

struct Ground {
  PixPointer places;  // where dots stand, and what lies among them
  int32_t largest_dot = 0;

  bool HasDot(const ShapeBox& shape) const {
    return SizeOf(shape) <= largest_dot &&
           GET_DATA_BIT(PixRow(places.get(), shape.top), shape.left);
  }
};

// Beside letters, dots lack some of their neighbours, and within them, all: there the rows of the
// grid go on behind a stroke.
Ground FindGround(const Dots& dots, Pix* ink) {
  constexpr int32_t kMostSteps = 4;
  Ground ground = {.places = Checked(pixCreateTemplate(ink))};
  int32_t reach = 0;
  const auto add_around = [&](const ShapeBox& dot, Step step) {
    pixRasterop(ground.places.get(), dot.left + step.right - reach, dot.top + step.down - reach,
                dot.width + 2 * reach, dot.height + 2 * reach, PIX_SET, nullptr, 0, 0);
  };
  for (const ShapeBox& dot : dots.shapes()) {
    const auto steps = dots.StepsInGrid(dot);
    if (!steps) continue;
    reach = std::max({kUsualStep, std::abs(steps->front().right), std::abs(steps->front().down)});
    ground.largest_dot = std::max(ground.largest_dot, SizeOf(dot));
    add_around(dot, {0, 0});
    for (const auto& [right, down] : *steps) {
      for (int32_t i = 2; i <= kMostSteps; ++i) {
        const Step far = {i * right, i * down};
        if (dots.HasLikeNear(dot, far)) add_around(dot, far);
      }
    }
  }
  return ground;
}

}  // namespace

bool RemoveDotGrids(std::vector<ShapeBox>& shapes, Pix* ink, int32_t resolution) {
  const Limits limits(resolution);
  const int32_t height = pixGetHeight(ink);
  if (!Dots(shapes, height, limits).HaveGrid()) return false;
  RemoveExactDots(ink);
  shapes = ShapeBoxes(ink);
  const Dots dots(shapes, height, limits);
  const Ground ground = dots.HaveGrid() ? FindGround(dots, ink) : Ground();
  const auto is_dot = [&](const ShapeBox& shape) { return ground.HasDot(shape); };
  for (const ShapeBox& dot : shapes) {
    if (!is_dot(dot)) continue;
    pixRasterop(ink, dot.left, dot.top, dot.width, dot.height, PIX_CLR, nullptr, 0, 0);
  }
  shapes = OutsidePictures(shapes);
  std::erase_if(shapes, is_dot);
  return true;
}

}  // namespace dorvane
