#include "engine/classify/hull_features.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace dorvane {
namespace {

// One side of the hull in one row, and where the hull goes from there: columns a row, in the
// direction of the walk (down on the right side, up on the left).
struct Edge {
  int column = 0;
  float slope = 0;
};
using Side = EngineVector<Edge>;

struct Hull {
  Side left;
  Side right;
};

struct Vector {
  float x, y;
};

Hull MeasureInk(const ByteMap& glyph) {
  const auto rows = static_cast<size_t>(glyph.height);
  Hull hull{Side(rows, {glyph.width - 1}), Side(rows, {0})};
  for (int y = 0; y < glyph.height; ++y) {
    const uint8_t* row = glyph.Row(y);
    for (int x = 0; x < glyph.width; ++x) {
      if (row[x] == 0) continue;
      hull.left[y].column = std::min(hull.left[y].column, x);
      hull.right[y].column = x;
    }
  }
  return hull;
}

// The first and last row that touch the border of the glyph. Without any, the ends of the side the
// other way round, so that the hull is drawn over all rows.
struct Touching {
  int first, last;
};

// Between rows that touch the border, the hull is the border.
Touching StraightenBorder(Side& side, int border) {
  const auto touches = [border](const Edge& edge) { return edge.column == border; };
  const auto first = std::find_if(side.begin(), side.end(), touches);
  if (first == side.end()) return {static_cast<int>(side.size()) - 1, 0};
  const auto last = std::find_if(side.rbegin(), side.rend(), touches).base();
  std::fill(first, last, Edge{border});
  return {static_cast<int>(first - side.begin()), static_cast<int>(last - side.begin()) - 1};
}

// Draws the hull from row `begin` to row `end`, up or down: from each of its corners on to the row
// that lies farthest out. `sign` turns its slopes into the direction of the walk.
void DrawHull(Side& side, int begin, int end, int width, int sign) {
  const int step = begin < end ? 1 : -1;
  while (begin != end) {
    const auto from = static_cast<float>(side[begin].column);
    float steepest = static_cast<float>(-width);
    int corner = begin + step;
    for (int row = begin + step; row != end + step; row += step) {
      const auto rise = static_cast<float>(side[row].column - side[begin].column);
      const float slope = rise / static_cast<float>(row - begin);
      if (slope > steepest) {
        steepest = slope;
        corner = row;
      }
    }
    for (int row = begin; row != corner; row += step) {
      const float column = from + steepest * static_cast<float>(row - begin) + 0.5f;
      side[row] = {static_cast<int>(column), static_cast<float>(sign) * steepest};
    }
    begin = corner;
  }
}

Hull MakeHull(const ByteMap& glyph) {
  Hull hull = MeasureInk(glyph);
  const int bottom = glyph.height - 1;
  const Touching right = StraightenBorder(hull.right, glyph.width - 1);
  const Touching left = StraightenBorder(hull.left, 0);
  DrawHull(hull.right, 0, right.first, glyph.width, 1);
  DrawHull(hull.right, right.last, bottom, glyph.width, 1);
  DrawHull(hull.left, bottom, left.last, glyph.width, -1);
  DrawHull(hull.left, left.first, 0, glyph.width, -1);
  return hull;
}

float Distance(float x, float y) {
  return static_cast<float>(std::sqrt(double{x * x + y * y}));
}

int TopRightRow(const Hull& hull, int width, int height) {
  int corner = 0;
  auto nearest = static_cast<float>(height);
  for (int y = 0; y < height / 3; ++y) {
    const float x = 0.75f * static_cast<float>(width - hull.right[y].column - 1);
    const float distance = Distance(x, static_cast<float>(y));
    if (distance < nearest) {
      nearest = distance;
      corner = y;
    }
  }
  return corner;
}

int BottomLeftRow(const Hull& hull, int height) {
  int corner = height - 1;
  auto nearest = static_cast<float>(height);
  for (int y = height - 1; y >= 0; --y) {
    const float x = 0.5f * static_cast<float>(hull.left[y].column);
    const float distance = Distance(x, static_cast<float>(height - 1 - y));
    if (distance < nearest) {
      nearest = distance;
      corner = y;
    }
  }
  return corner;
}

// Walks along the hull and measures how far the ink lies below it.
class HullWalk {
 public:
  HullWalk(const ByteMap& glyph, const Hull& hull) : glyph_(glyph), hull_(hull) {}

  void RightSideDown(int first, int end) {
    for (int y = first; y < end; ++y) SideStep(hull_.right, y, 1);
  }
  void LeftSideUp(int first, int end) {
    for (int y = first; y > end; --y) SideStep(hull_.left, y, -1);
  }
  void Bottom() { Across(glyph_.height - 1, hull_.right, -1); }
  void Top() { Across(0, hull_.left, 1); }

  // Adds the depths to nine stretches of equal length.
  void AddTo(float* stretches) const {
    constexpr int kStretches = 9;
    const float step = kStretches / static_cast<float>(depths_.size());
    float place = 0;  // its rounding is part of the features
    for (const int depth : depths_) {
      stretches[std::min(static_cast<int>(place), kStretches - 1)] += static_cast<float>(depth);
      place += step;
    }
  }
  size_t size() const { return depths_.size(); }

 private:
  bool IsInk(int x, int y) const { return glyph_.Row(y)[x] != 0; }

  void SideStep(const Side& side, int y, int direction) {
    const int jump = std::abs(side[y].column - side[y + direction].column);
    const Vector start{static_cast<float>(side[y].column), static_cast<float>(y)};
    Probe(start, {side[y].slope, static_cast<float>(direction)}, std::max(1, jump));
  }

  // A top or bottom of two pixels counts only when it begins hollow.
  void Across(int y, const Side& from, int direction) {
    const int length = hull_.right[y].column - hull_.left[y].column;
    if (length < 1 || (length == 1 && IsInk(from[y].column, y))) return;
    const Vector start{static_cast<float>(from[y].column), static_cast<float>(y)};
    Probe(start, {static_cast<float>(direction * length), 0}, length);
  }

  // Measures `count` depths from `start` on, evenly spread over the way `along`.
  void Probe(Vector start, Vector along, int count) {
    const auto parts = static_cast<float>(count);
    const Vector inward{-along.y / parts, along.x / parts};
    for (int i = 0; i < count; ++i) {
      const auto part = static_cast<float>(i);
      depths_.push_back(
          Depth({start.x + part * along.x / parts, start.y + part * along.y / parts}, inward));
    }
  }

  // A march that meets no ink before it leaves the hull again counts half.
  int Depth(Vector start, Vector inward) const {
    int x = static_cast<int>(start.x), y = static_cast<int>(start.y);
    if (IsInk(x, y)) return 0;
    for (int depth = 0;; ++depth) {
      const auto steps = static_cast<float>(depth + 1);
      const int next_x = static_cast<int>(start.x + steps * inward.x);
      const int next_y = static_cast<int>(start.y + steps * inward.y);
      if (next_x == x && next_y == y) continue;
      x = next_x;
      y = next_y;
      const bool inside =
          y >= 0 && y < glyph_.height && x > hull_.left[y].column && x < hull_.right[y].column;
      if (!inside) return depth / 2;
      if (IsInk(x, y)) return depth;
    }
  }

  const ByteMap& glyph_;
  const Hull& hull_;
  EngineVector<int> depths_;
};

}  // namespace

HullDepths NnHullFeatures(const ByteMap& glyph) {
  const Hull hull = MakeHull(glyph);
  const int bottom = glyph.height - 1;
  const int top_right = TopRightRow(hull, glyph.width, glyph.height);
  const int bottom_left = BottomLeftRow(hull, glyph.height);

  HullWalk there(glyph, hull);
  there.RightSideDown(top_right, bottom);
  there.Bottom();
  there.LeftSideUp(bottom, bottom_left);
  HullWalk back(glyph, hull);
  back.LeftSideUp(bottom_left, 0);
  back.Top();
  back.RightSideDown(0, top_right);

  HullDepths depths{};
  there.AddTo(depths.data());
  back.AddTo(depths.data() + 9);
  const auto probes = static_cast<float>(there.size() + back.size());
  const double width = glyph.width, height = glyph.height;
  const auto diagonal = static_cast<float>(std::sqrt(height * height + width * width + 0.00001));
  if (probes > 0) {
    for (float& depth : depths) depth *= 18 / (0.5f * diagonal * probes);
  }
  return depths;
}

}  // namespace dorvane
