#include "pagescan/dot_pattern.h"

#include <leptonica/allheaders.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <utility>
#include <vector>

#include "pictures/bricks.h"
#include "pictures/pix_parts.h"

namespace dorvane {
namespace {

constexpr int32_t kLongest = 16;  // pixels from a dot to its like
constexpr double kNoPixels = 255;

// The mean difference between plain pixels that lie so far apart, or kNoPixels. Of a large part,
// bands of rows tell it.
double DifferenceAt(int32_t right, int32_t down, Pix* part, Pix* plain) {
  constexpr int64_t kEnough = 2'000'000;
  const int64_t whole = int64_t{pixGetWidth(part)} * pixGetHeight(part);
  const auto skipped_bands = static_cast<int32_t>(whole / kEnough);
  int64_t sum = 0, pixels = 0;
  for (int32_t y = 0; y + down < pixGetHeight(part); ++y) {
    if (y / kLongest % (skipped_bands + 1) != 0) continue;
    const l_uint32 *greys = PixRow(part, y), *lower_greys = PixRow(part, y + down);
    const l_uint32 *mask = PixRow(plain, y), *lower_mask = PixRow(plain, y + down);
    for (int32_t x = 0; x + right < pixGetWidth(part); ++x) {
      if (!GET_DATA_BIT(mask, x) || !GET_DATA_BIT(lower_mask, x + right)) continue;
      sum += std::abs(GET_DATA_BYTE(greys, x) - GET_DATA_BYTE(lower_greys, x + right));
      ++pixels;
    }
  }
  return pixels == 0 ? kNoPixels : static_cast<double>(sum) / static_cast<double>(pixels);
}

// The step to the right, or down, after which dots repeat; 0 when they never do, or only nearly, so
// that far away they no longer fit. A longer one that fits no better is a multiple of it.
int32_t StepOf(bool is_down, Pix* part, Pix* plain) {
  constexpr double kSame = 0.2, kNoBetter = 1.5, kNoise = 2;
  constexpr int32_t kStepsToDrift = 8;
  std::vector<double> differences;
  for (int32_t step = 1; step <= kLongest; ++step) {
    differences.push_back(is_down ? DifferenceAt(0, step, part, plain)
                                  : DifferenceAt(step, 0, part, plain));
  }
  const auto [least, most] = std::minmax_element(differences.begin(), differences.end());
  if (*least > kSame * *most) return 0;
  const double good = kNoBetter * *least + kNoise;
  const auto first = std::find_if(differences.begin(), differences.end(),
                                  [=](double difference) { return difference <= good; });
  const int32_t step = static_cast<int32_t>(first - differences.begin()) + 1;
  const int32_t far = kStepsToDrift * step;
  const double drifted =
      is_down ? DifferenceAt(0, far, part, plain) : DifferenceAt(far, 0, part, plain);
  return drifted == kNoPixels || drifted <= kSame * *most ? step : 0;
}

// The square of dots that a ground repeats: the mean grey at each of its places.
class DotSquare {
 public:
  // `left` and `top` tell where the part lies in the picture.
  DotSquare(int32_t across, int32_t down, Pix* part, Pix* plain, int32_t left, int32_t top,
            Pix* picture)
      : greys_(static_cast<size_t>(across * down)) {
    for (int32_t x = 0; x < pixGetWidth(picture); ++x) columns_.push_back(x % across);
    for (int32_t y = 0; y < pixGetHeight(picture); ++y) rows_.push_back(y % down * across);
    std::vector<int32_t> sums(greys_.size()), pixels(greys_.size());
    for (int32_t y = 0; y < pixGetHeight(part); ++y) {
      const l_uint32 *greys = PixRow(part, y), *mask = PixRow(plain, y);
      for (int32_t x = 0; x < pixGetWidth(part); ++x) {
        if (!GET_DATA_BIT(mask, x)) continue;
        const size_t place = PlaceOf(left + x, top + y);
        sums[place] += GET_DATA_BYTE(greys, x);
        ++pixels[place];
      }
    }
    for (size_t i = 0; i < greys_.size(); ++i) greys_[i] = sums[i] / std::max(pixels[i], 1);
    const auto [darkest, brightest] = std::minmax_element(greys_.begin(), greys_.end());
    dot_ = (*darkest + *brightest) / 2;
  }

  int32_t GreyAt(int32_t x, int32_t y) const { return greys_[PlaceOf(x, y)]; }

  // Paper has no dots. Where print hides them, it is as dark as they are.
  bool HasDots(int32_t left, int32_t top, int32_t side, Pix* grey) const {
    int32_t dots = 0, missing = 0;
    for (int32_t y = top; y < std::min(top + side, pixGetHeight(grey)); ++y) {
      const l_uint32* row = PixRow(grey, y);
      for (int32_t x = left; x < std::min(left + side, pixGetWidth(grey)); ++x) {
        if (GreyAt(x, y) >= dot_) continue;
        ++dots;
        missing += GET_DATA_BYTE(row, x) >= dot_;
      }
    }
    return 4 * missing < dots;
  }

 private:
  size_t PlaceOf(int32_t x, int32_t y) const {
    return static_cast<size_t>(rows_[static_cast<size_t>(y)] + columns_[static_cast<size_t>(x)]);
  }

  std::vector<int32_t> greys_;
  std::vector<int32_t> rows_, columns_;  // where those of the picture lie in the square
  int32_t dot_ = 0;                      // dots are darker
};

// The cells that can be reached from those of `cells` over others with dots, and the next ones,
// which the ground may end in.
PixPointer WholeGround(const DotSquare& dots, PixPointer cells, int32_t cell, Pix* grey) {
  std::vector<std::pair<int32_t, int32_t>> pending;
  const int32_t across = pixGetWidth(cells.get()), down = pixGetHeight(cells.get());
  for (int32_t y = 0; y < down; ++y) {
    for (int32_t x = 0; x < across; ++x) {
      if (GET_DATA_BIT(PixRow(cells.get(), y), x)) pending.emplace_back(x, y);
    }
  }
  while (!pending.empty()) {
    const auto [from_x, from_y] = pending.back();
    pending.pop_back();
    for (const auto& [dx, dy] : {std::pair(-1, 0), {1, 0}, {0, -1}, {0, 1}}) {
      const int32_t x = from_x + dx, y = from_y + dy;
      if (x < 0 || y < 0 || x >= across || y >= down || GET_DATA_BIT(PixRow(cells.get(), y), x) ||
          !dots.HasDots(x * cell, y * cell, cell, grey)) {
        continue;
      }
      SET_DATA_BIT(PixRow(cells.get(), y), x);
      pending.emplace_back(x, y);
    }
  }
  return Dilated(cells.get(), 3, 3);
}

// How much of the ground is left at a pixel, from 0 to 255. A white pixel tells that by itself, one
// on a black dot tells nothing: there its neighbours answer.
class GroundLeft {
 public:
  GroundLeft(Pix* grey, const DotSquare& dots)
      : rows_(grey), right_(pixGetWidth(grey) - 1), bottom_(pixGetHeight(grey) - 1), dots_(dots) {}

  int32_t At(int32_t x, int32_t y) const {
    constexpr int32_t kOwnShare = 16;
    int32_t seen = 0, whole = 0;  // 255 times all of them fit
    for (int32_t at_y = std::max(y - 1, 0); at_y <= std::min(y + 1, bottom_); ++at_y) {
      const l_uint32* row = rows_[at_y];
      for (int32_t at_x = std::max(x - 1, 0); at_x <= std::min(x + 1, right_); ++at_x) {
        const int32_t ground = dots_.GreyAt(at_x, at_y);
        const int32_t weight = at_x == x && at_y == y ? kOwnShare * ground : ground;
        seen += weight * GET_DATA_BYTE(row, at_x);
        whole += weight * ground;
      }
    }
    return std::min(255 * seen / std::max(whole, 1), 255);
  }

 private:
  PixRows rows_;
  int32_t right_, bottom_;
  const DotSquare& dots_;
};

}  // namespace

bool RemoveDotPattern(Pix* plain, int32_t cell, int32_t left, int32_t top, Pix* grey) {
  const PixPointer mask = Checked(pixExpandReplicate(plain, cell));
  const PixPointer part =
      Clipped(grey, left, top, pixGetWidth(mask.get()), pixGetHeight(mask.get()));
  const int32_t across = StepOf(false, part.get(), mask.get());
  if (across == 0) return false;
  const int32_t down = StepOf(true, part.get(), mask.get());
  if (down == 0) return false;
  const DotSquare dots(across, down, part.get(), mask.get(), left, top, grey);

  PixPointer cells = Checked(
      pixCreate((pixGetWidth(grey) + cell - 1) / cell, (pixGetHeight(grey) + cell - 1) / cell, 1));
  pixRasterop(cells.get(), left / cell, top / cell, pixGetWidth(plain), pixGetHeight(plain),
              PIX_SRC, plain, 0, 0);
  cells = WholeGround(dots, std::move(cells), cell, grey);
  const PixPointer before = Checked(pixCopy(nullptr, grey));
  const GroundLeft ground_left(before.get(), dots);
  for (int32_t y = 0; y < pixGetHeight(grey); ++y) {
    const l_uint32* ground = PixRow(cells.get(), y / cell);
    for (int32_t x = 0; x < pixGetWidth(grey); ++x) {
      if (!GET_DATA_BIT(ground, x / cell)) continue;
      SET_DATA_BYTE(PixRow(grey, y), x, ground_left.At(x, y));
    }
  }
  return true;
}

}  // namespace dorvane
