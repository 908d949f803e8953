#include "testkit/wear.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>
#include <vector>

namespace dorvane::testkit {
namespace {

// The library's distributions differ between compilers; these draws do not.
class Random {
 public:
  explicit Random(uint64_t seed) : state_(seed) {}

  uint64_t Next() {
    uint64_t bits = state_ += 0x9E3779B97F4A7C15;
    bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
    bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
    return bits ^ bits >> 31;
  }
  int Below(int limit) {
    return static_cast<int>((Next() >> 32) * static_cast<uint64_t>(limit) >> 32);
  }
  double Unit() { return static_cast<double>(Next() >> 11) * 0x1p-53; }

  // Nearly normal, with deviation 1: the sum of four even draws.
  double Normal() {
    const uint64_t bits = Next();
    const uint64_t sum =
        (bits & 0xFFFF) + (bits >> 16 & 0xFFFF) + (bits >> 32 & 0xFFFF) + (bits >> 48);
    return (static_cast<double>(sum) / 0x10000 - 2) * std::numbers::sqrt3;
  }

 private:
  uint64_t state_;
};

struct Point {
  double x, y;
};

// Where the points of a page go when it is bent and turned about its middle.
class Warp {
 public:
  Warp(const Wear& wear, int width, int height)
      : middle_{(width - 1) / 2.0, (height - 1) / 2.0},
        sine_(std::sin(wear.skew * std::numbers::pi / 180)),
        cosine_(std::cos(wear.skew * std::numbers::pi / 180)),
        curve_(wear.curve / std::max(1.0, middle_.x * middle_.x)) {}

  bool IsNone() const { return sine_ == 0 && curve_ == 0; }

  Point Forward(Point from) const {
    const double x = from.x - middle_.x;
    const double y = from.y - middle_.y + curve_ * x * x;
    return {middle_.x + cosine_ * x - sine_ * y, middle_.y + sine_ * x + cosine_ * y};
  }

  Point Back(Point to) const {
    const double x = cosine_ * (to.x - middle_.x) + sine_ * (to.y - middle_.y);
    const double y = cosine_ * (to.y - middle_.y) - sine_ * (to.x - middle_.x);
    return {middle_.x + x, middle_.y + y - curve_ * x * x};
  }

 private:
  Point middle_;
  double sine_, cosine_, curve_;
};

GreyImage Bend(const GreyImage& ink, const Warp& warp) {
  GreyImage bent(ink.width, ink.height);
  for (int y = 0; y < ink.height; ++y) {
    uint8_t* to = bent.Row(y);
    for (int x = 0; x < ink.width; ++x) {
      const Point from = warp.Back({static_cast<double>(x), static_cast<double>(y)});
      // In 256ths of a pixel, between four neighbours.
      const int at_x = static_cast<int>(std::floor(from.x * 256));
      const int at_y = static_cast<int>(std::floor(from.y * 256));
      const int left = at_x >> 8, top = at_y >> 8;
      if (left < 0 || top < 0 || left + 1 >= ink.width || top + 1 >= ink.height) continue;
      const uint8_t* upper = ink.Row(top) + left;
      const uint8_t* lower = upper + ink.width;
      const int across = at_x & 255, down = at_y & 255;
      const int above = upper[0] * (256 - across) + upper[1] * across;
      const int below = lower[0] * (256 - across) + lower[1] * across;
      to[x] = static_cast<uint8_t>((above * (256 - down) + below * down + 0x8000) >> 16);
    }
  }
  return bent;
}

// One side of a symmetric kernel, its middle first. All of its weights together make 256.
std::vector<uint16_t> GaussKernel(double deviation) {
  std::vector<double> exact;
  double sum = -1;
  for (int i = 0; i <= std::ceil(2.5 * deviation); ++i) {
    exact.push_back(std::exp(-i * i / (2 * deviation * deviation)));
    sum += 2 * exact.back();
  }
  std::vector<uint16_t> weights;
  int rest = 256;
  for (double weight : exact) {
    weights.push_back(static_cast<uint16_t>(std::lround(256 * weight / sum)));
    rest -= 2 * weights.back();
  }
  weights[0] = static_cast<uint16_t>(weights[0] * 2 + rest);
  return weights;
}

void AddWeighted(std::vector<uint16_t>& sums, const uint8_t* row, uint16_t weight) {
  uint16_t* to = sums.data();
  for (size_t x = 0, count = sums.size(); x < count; ++x) {
    to[x] = static_cast<uint16_t>(to[x] + row[x] * weight);
  }
}

void TakeSums(const std::vector<uint16_t>& sums, uint8_t* row) {
  for (size_t x = 0, count = sums.size(); x < count; ++x) {
    row[x] = static_cast<uint8_t>((sums[x] + 128) >> 8);
  }
}

// Rows first, then columns; rows without ink cost next to nothing.
void Blur(GreyImage& ink, double deviation) {
  const std::vector<uint16_t> kernel = GaussKernel(deviation);
  const int reach = static_cast<int>(kernel.size()) - 1;
  const auto width = static_cast<size_t>(ink.width);
  std::vector<uint16_t> sums(width);
  std::vector<uint8_t> padded(width + 2 * static_cast<size_t>(reach));
  std::vector<char> has_ink(static_cast<size_t>(ink.height));

  for (int y = 0; y < ink.height; ++y) {
    uint8_t* row = ink.Row(y);
    if (width == 0 || (row[0] == 0 && std::memcmp(row, row + 1, width - 1) == 0)) continue;
    has_ink[static_cast<size_t>(y)] = 1;
    std::copy_n(row, width, padded.begin() + reach);
    std::fill(sums.begin(), sums.end(), uint16_t{0});
    for (int i = -reach; i <= reach; ++i) {
      AddWeighted(sums, padded.data() + reach + i, kernel[static_cast<size_t>(std::abs(i))]);
    }
    TakeSums(sums, row);
  }

  const GreyImage rows = std::exchange(ink, GreyImage(ink.width, ink.height));
  for (int y = 0; y < ink.height; ++y) {
    bool any = false;
    for (int i = std::max(-reach, -y); i <= std::min(reach, ink.height - 1 - y); ++i) {
      if (!has_ink[static_cast<size_t>(y + i)]) continue;
      if (!any) std::fill(sums.begin(), sums.end(), uint16_t{0});
      any = true;
      AddWeighted(sums, rows.Row(y + i), kernel[static_cast<size_t>(std::abs(i))]);
    }
    if (any) TakeSums(sums, ink.Row(y));
  }
}

// Distances by which an edge is moved are whole numbers of these per pixel.
constexpr int kStepsPerPixel = 32;

// A piece of noise that repeats over the page: neighbours are alike, as in the grain of paper.
// Its values have deviation 1 pixel.
class Grain {
 public:
  Grain(int width, int height, Random& random)
      : width_(SideFor(width)), height_(SideFor(height)), values_(width_ * height_) {
    std::vector<float> raw(values_.size());
    for (float& value : raw) value = static_cast<float>(random.Normal());

    // Each value is mixed with its neighbours, 1 : 2 : 1 both ways; the edges meet.
    std::vector<float> mixed(width_ + 2);
    for (size_t y = 0; y < height_; ++y) {
      const float* above = &raw[(y + height_ - 1) % height_ * width_];
      const float* here = &raw[y * width_];
      const float* below = &raw[(y + 1) % height_ * width_];
      for (size_t x = 0; x < width_; ++x) mixed[x + 1] = above[x] + 2 * here[x] + below[x];
      mixed[0] = mixed[width_];
      mixed[width_ + 1] = mixed[1];
      for (size_t x = 0; x < width_; ++x) {
        const float sum = mixed[x] + 2 * mixed[x + 1] + mixed[x + 2];
        values_[y * width_ + x] = static_cast<int16_t>(sum * (kStepsPerPixel / kMixedDeviation));
      }
    }
  }

  // The values of a row repeat: the one of pixel x is at x & Mask().
  const int16_t* Row(int y) const {
    return &values_[(static_cast<size_t>(y) & (height_ - 1)) * width_];
  }
  size_t Mask() const { return width_ - 1; }

 private:
  static constexpr float kMixedDeviation = 6;  // root of the sum of the squared weights

  static size_t SideFor(int length) {
    return std::bit_ceil(static_cast<size_t>(std::clamp(length, 16, 256)));
  }

  size_t width_, height_;  // powers of two
  std::vector<int16_t> values_;
};

// Values from -1 to 1 that change slowly over the page.
class Clouds {
 public:
  Clouds(int width, int height, int cell, Random& random)
      : cell_(cell), columns_(width / cell + 2) {
    values_.resize(static_cast<size_t>(columns_) * static_cast<size_t>(height / cell + 2));
    for (double& value : values_) value = 2 * random.Unit() - 1;
  }

  double At(int x, int y) const {
    const double* upper = &values_[static_cast<size_t>(y / cell_ * columns_ + x / cell_)];
    const double* lower = upper + columns_;
    const double across = static_cast<double>(x % cell_) / cell_;
    const double down = static_cast<double>(y % cell_) / cell_;
    return std::lerp(std::lerp(upper[0], upper[1], across), std::lerp(lower[0], lower[1], across),
                     down);
  }

 private:
  int cell_, columns_;
  std::vector<double> values_;
};

// The ink that a pixel must have for an edge to end up `steps` further out. Across a straight edge
// the blurred ink falls off like the normal distribution, so each level stands for a distance.
class EdgeLevels {
 public:
  explicit EdgeLevels(double deviation) {
    for (size_t i = 0; i < levels_.size(); ++i) {
      const double distance = (static_cast<double>(i) - kReach) / kStepsPerPixel;
      const double share = std::erfc(distance / deviation / std::numbers::sqrt2) / 2;
      // Ink alone may stay white, and paper alone black, in no case.
      levels_[i] = static_cast<uint8_t>(std::clamp(std::lround(255 * share + 0.5), 5L, 250L));
    }
  }
  int operator[](int steps) const {
    return levels_[static_cast<size_t>(std::clamp(steps, -kReach, kReach) + kReach)];
  }

 private:
  static constexpr int kReach = 4 * kStepsPerPixel;
  std::array<uint8_t, 2 * kReach + 1> levels_;
};

PageImage MoveEdges(const GreyImage& ink, const Wear& wear, double deviation, Random& random) {
  const EdgeLevels levels(deviation);
  const Grain grain(ink.width, ink.height, random);
  const Clouds clouds(ink.width, ink.height, wear.patch, random);
  const int roughness = static_cast<int>(std::lround(wear.roughness * 256));
  PageImage image(ink.width, ink.height);
  for (int y = 0; y < ink.height; ++y) {
    const uint8_t* from = ink.Row(y);
    const int16_t* grain_row = grain.Row(y);
    uint8_t* to = image.Row(y);
    for (int x = 0; x < ink.width; x += 8) {
      const int count = std::min(8, ink.width - x);
      uint64_t eight = 0;
      std::memcpy(&eight, from + x, static_cast<size_t>(count));
      if (eight == 0) continue;
      const double spread = wear.spread + wear.unevenness * clouds.At(x, y);
      const int steps = static_cast<int>(std::lround(spread * kStepsPerPixel));
      int byte = 0;
      for (int i = 0; i < count; ++i) {
        const int stray = grain_row[static_cast<size_t>(x + i) & grain.Mask()] * roughness / 256;
        byte |= (from[x + i] >= levels[steps + stray]) << (7 - i);
      }
      to[x / 8] = static_cast<uint8_t>(byte);
    }
  }
  return image;
}

// Each speck wanders from pixel to pixel: most are small, all are ragged.
void Scatter(PageImage& image, double per_million, int largest, bool ink, Random& random) {
  const double expected = per_million * image.width * image.height / 1e6;
  const auto count = static_cast<int>(expected + random.Unit());
  for (int i = 0; i < count; ++i) {
    int x = random.Below(image.width), y = random.Below(image.height);
    for (int steps = 1 + random.Below(1 + random.Below(largest)); steps > 0; --steps) {
      image.Set(x, y, ink);
      (random.Below(2) == 0 ? x : y) += random.Below(2) * 2 - 1;
    }
  }
}

// Wears `ink` down to what the scanner sees, and answers what it makes of it.
PageImage WearDown(GreyImage& ink, const Warp& warp, const Wear& wear, uint64_t seed) {
  Random random(seed);
  if (!warp.IsNone()) ink = Bend(ink, warp);
  // Edges can move only as far as they are blurred.
  const double reach = std::abs(wear.spread) + wear.unevenness + 2 * wear.roughness;
  const double blur = std::max(wear.blur, reach / 2);
  if (blur > 0) Blur(ink, blur);
  constexpr double kPixelDeviation = 0.29;  // a pixel gathers ink over its own width
  PageImage image = MoveEdges(ink, wear, std::hypot(blur, kPixelDeviation), random);
  Scatter(image, wear.specks, wear.speck_size, true, random);
  Scatter(image, wear.holes, wear.speck_size, false, random);
  return image;
}

// Follows the outermost ink of a character: the corners of its box are mostly empty, and would
// make it too large.
Rect FollowBox(const GreyImage& ink, const Rect& box, const Warp& warp, double spread) {
  Point low = {1e9, 1e9}, high = {-1e9, -1e9};
  const auto include = [&](int x, int y) {
    const Point to = warp.Forward({static_cast<double>(x), static_cast<double>(y)});
    low = {std::min(low.x, to.x), std::min(low.y, to.y)};
    high = {std::max(high.x, to.x), std::max(high.y, to.y)};
  };
  for (int y = box.top; y <= box.bottom; ++y) {
    const uint8_t* row = ink.Row(y);
    int left = box.left, right = box.right;
    while (left <= right && row[left] < 128) ++left;
    while (left <= right && row[right] < 128) --right;
    if (left > right) continue;
    include(left, y);
    include(right, y);
  }
  const auto whole = [](double at) { return static_cast<int32_t>(std::lround(at)); };
  return {std::max(0, whole(low.x - spread)), std::max(0, whole(low.y - spread)),
          std::min(ink.width - 1, whole(high.x + spread)),
          std::min(ink.height - 1, whole(high.y + spread))};
}

}  // namespace

PageImage Worn(const GreyImage& ink, const Wear& wear, uint64_t seed) {
  GreyImage worn = ink;
  return WearDown(worn, Warp(wear, ink.width, ink.height), wear, seed);
}

TextPage Worn(const TextPage& page, const Wear& wear, uint64_t seed) {
  const Warp warp(wear, page.ink.width, page.ink.height);
  TextPage worn;
  worn.dpi = page.dpi;
  worn.ink = page.ink;
  worn.image = WearDown(worn.ink, warp, wear, seed);
  for (TrueChar character : page.chars) {
    const double middle = (character.box.left + character.box.right) / 2.0;
    character.baseline = warp.Forward({middle, character.baseline}).y;
    character.box = FollowBox(page.ink, character.box, warp, wear.spread);
    if (!character.box.IsEmpty()) worn.chars.push_back(character);
  }
  return worn;
}

PageImage PrintedInDots(const PageImage& image, int pitch, int dot) {
  PageImage dotted(image.width, image.height);
  for (int y = 0; y < image.height; y += pitch) {
    for (int x = 0; x < image.width; x += pitch) {
      if (image.Get(x, y)) dotted.Fill({x, y, x + dot - 1, y + dot - 1});
    }
  }
  return dotted;
}

}  // namespace dorvane::testkit
