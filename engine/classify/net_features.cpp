#include "engine/classify/net_features.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/classify/hull_features.h"

namespace dorvane {
namespace {

constexpr uint8_t kInk = 1;
constexpr uint8_t kTracedInk = 2;

struct Point {
  friend bool operator==(const Point&, const Point&) = default;

  int x, y;
};
using Contour = EngineVector<Point>;

// Fills the lower left or lower right corner of diagonal steps, so that a contour doesn't leave a
// thin slanted stroke halfway. A pixel that was filled may ask for the next one.
void CloseDiagonals(ByteMap& map) {
  const int last = map.width - 1;
  const auto close = [&map](int x, int y, int side) {
    const uint8_t* row = map.Row(y);
    uint8_t* below = map.Row(y + 1);
    if (row[x] != 0 && below[x] == 0 && row[x + side] == 0 && below[x + side] != 0) below[x] = kInk;
  };
  for (int y = 0; y + 1 < map.height; ++y) {
    for (int x = 1; x < last; ++x) {
      close(x, y, -1);
      close(x, y, 1);
    }
  }
  for (int y = 0; y + 1 < map.height; ++y) {
    close(0, y, 1);
    close(last, y, -1);
  }
}

// Walks around the ink from `start`, turning left on ink and right beside it, and marks the ink it
// treads on.
Contour SquareTrace(ByteMap& map, Point start) {
  constexpr Point kSteps[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
  constexpr int kRight = 0, kLeft = 2;
  const auto capacity =
      static_cast<size_t>(std::max(4, map.height)) * static_cast<size_t>(std::max(4, map.width));
  Contour contour;
  Point at = start;
  int direction = kRight;
  for (size_t i = 0; i < 4 * capacity && contour.size() < capacity; ++i) {
    uint8_t& pixel = map.Row(at.y)[at.x];
    if (pixel != 0) {
      if (contour.empty() || contour.back() != at) contour.push_back(at);
      pixel = kTracedInk;
    }
    direction = (direction + (pixel != 0 ? 3 : 1)) % 4;
    Point next;
    for (;; direction = (direction + 1) % 4) {
      next = {at.x + kSteps[direction].x, at.y + kSteps[direction].y};
      if (next.x >= 0 && next.y >= 0 && next.x < map.width && next.y < map.height) break;
    }
    at = next;
    if (at != start) continue;
    if (contour.size() == 1 ? direction == kRight : direction != kLeft) break;
  }
  return contour;
}

// The contours long enough to count; none when there are too many. Uses the map up.
EngineVector<Contour> TraceContours(ByteMap& map) {
  constexpr size_t kTooMany = 25;
  for (uint8_t& pixel : map.pixels) pixel = pixel != 0 ? kInk : 0;
  CloseDiagonals(map);
  const auto shortest = static_cast<size_t>(std::max(5, (map.height + map.width) / 7));
  EngineVector<Contour> contours;
  for (int y = 0; y < map.height; ++y) {
    uint8_t previous = 0;
    for (int x = 0; x < map.width; ++x) {
      const uint8_t pixel = map.Row(y)[x];
      if (previous == 0 && pixel == kInk) {
        Contour contour = SquareTrace(map, {x, y});
        if (contour.size() > shortest) contours.push_back(std::move(contour));
        if (contours.size() == kTooMany) return {};
      }
      previous = pixel;
    }
  }
  return contours;
}

// A step along a contour: how it moves in x and y (0 back, 1 not, 2 forward), and its direction.
struct Step {
  static constexpr int kNowhere = 10;  // counts for another zone, but only where a contour closes

  Step(Point from, Point to) : x(to.x - from.x), y(to.y - from.y) {
    constexpr uint8_t kDirections[3][3] = {{3, 2, 1}, {4, kNowhere, 0}, {5, 6, 7}};
    if (std::abs(x) <= 2 && std::abs(y) <= 2) {
      x = (x > 0) - (x < 0) + 1;
      y = (y > 0) - (y < 0) + 1;
      direction = kDirections[y][x];
    }
  }

  int x, y;
  int direction = kNowhere;
};

// One axis of the grid of 3 x 3 zones.
struct ZoneAxis {
  explicit ZoneAxis(int length) {
    const float third = static_cast<float>(length) / 3.0f;
    bounds[1] = static_cast<int>(third);
    bounds[2] = static_cast<int>(2 * third);
  }
  void Place(int position) { zone = position >= bounds[2] ? 2 : position >= bounds[1] ? 1 : 0; }
  // A contour changes zones one by one, and late: only with a step in the right direction.
  void Follow(int position, int move) {
    if (move <= 0 && position < bounds[zone]) {
      --zone;
    } else if (move >= 2 && zone < 2 && position >= bounds[zone + 1]) {
      ++zone;
    }
  }

  int bounds[3] = {};
  int zone = 0;
};

constexpr int kDirectionCounts = 72;
// The last zone's count for kNowhere lies behind all others.
using DirectionCounts = std::array<uint8_t, kDirectionCounts + 3>;

// The counts wrap at 256: large glyphs have been learnt that way.
void CountDirections(const Contour& contour, ZoneAxis columns, ZoneAxis rows,
                     DirectionCounts& counts) {
  constexpr size_t kStride = 2;  // points from the start of a step to its end
  columns.Place(contour[0].x);
  rows.Place(contour[0].y);
  for (size_t i = 0; i < contour.size(); ++i) {
    const bool closes = i + kStride >= contour.size();
    const Step step(contour[i], contour[(i + kStride) % contour.size()]);
    if (step.direction != Step::kNowhere || closes) {
      ++counts[static_cast<size_t>((rows.zone * 3 + columns.zone) * 8 + step.direction)];
    }
    columns.Follow(contour[i].x, step.x);
    rows.Follow(contour[i].y, step.y);
  }
}

// A share from 0 to 1 as a byte.
uint8_t ToByte(float share, float one) {
  return share >= one ? 255 : static_cast<uint8_t>(double{share * (255 / one)} + 0.5);
}

bool ContourFeatures(ByteMap map, NnFeatures& features) {
  const EngineVector<Contour> contours = TraceContours(map);
  if (contours.empty()) return false;
  DirectionCounts counts{};
  size_t points = 0;
  for (const Contour& contour : contours) {
    CountDirections(contour, ZoneAxis(map.width), ZoneAxis(map.height), counts);
    points += contour.size();
  }
  const uint8_t largest = *std::max_element(counts.begin(), counts.begin() + kDirectionCounts);
  const float factor = largest > 0 ? 255.0f / largest : 0;
  for (size_t i = 0; i < kDirectionCounts; ++i) {
    features[i] = static_cast<uint8_t>(counts[i] * factor);
  }
  constexpr float kLongest = 5;  // in perimeters of a line as high as the glyph
  features[kDirectionCounts] =
      ToByte(static_cast<float>(points) / static_cast<float>(2 * map.height), kLongest);
  return true;
}

// Glyphs of one or two pixels in width or height are drawn larger, for contours need some room.
ByteMap WithRoomForContours(const ByteMap& glyph) {
  constexpr int kSmallestSide = 3;
  const int side = std::min(glyph.width, glyph.height);
  if (side >= kSmallestSide) return glyph;
  const int factor = side == 1 ? 3 : 2;
  ByteMap larger(factor * glyph.width, factor * glyph.height);
  for (int y = 0; y < larger.height; ++y) {
    for (int x = 0; x < larger.width; ++x) {
      larger.Row(y)[x] = glyph.Row(y / factor)[x / factor] != 0;
    }
  }
  return larger;
}

// Gives hairs paper on both sides, so that they keep a shape at all.
ByteMap NnExtremeAspectPad(ByteMap map) {
  const float ratio = static_cast<float>(map.width) / static_cast<float>(map.height);
  int width = map.width, height = map.height;
  if (ratio > 1000) height = static_cast<int>(width / 0.8);
  if (ratio < 0.0001f) width = static_cast<int>(height * 0.8);
  if (width == map.width && height == map.height) return map;
  // Beyond this it's a rule across the page, and its paper would take all memory.
  constexpr int64_t kMostPixels = 1 << 24;
  if (int64_t{width} * height > kMostPixels) return {};
  ByteMap padded(width, height);
  ByteMapPaste(map, padded, (width - map.width) / 2, (height - map.height) / 2);
  return padded;
}

}  // namespace

bool NnFeatureVector(const ByteMap& glyph, NnFeatures& features) {
  features = {};
  if (glyph.IsEmpty()) return false;
  ByteMap map = NnExtremeAspectPad(WithRoomForContours(glyph));
  if (map.IsEmpty() || !ContourFeatures(std::move(map), features)) return false;
  const HullDepths depths = NnHullFeatures(glyph);
  for (size_t i = 0; i < depths.size(); ++i)
    features[kNnContourFeatures + i] = ToByte(depths[i], 1);
  return true;
}

bool NnGlyphInput(const ByteMap& glyph, NnValues& input) {
  NnFeatures features;
  if (!NnFeatureVector(glyph, features)) return false;
  input = {};
  for (size_t i = 0; i < features.size(); ++i) input[i] = 2 * features[i];
  return true;
}

bool NnForwardGlyph(const NeuralNet& net, const ByteMap& glyph, NnValues& outputs) {
  NnValues input;
  if (!NnGlyphInput(glyph, input)) return false;
  outputs = NnForward(net, input);
  return true;
}

}  // namespace dorvane
