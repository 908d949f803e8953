#include "engine/bitmap/polygon.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>

namespace dorvane {
namespace {

using Outline = std::span<const Point>;

// Most rules for horizontal and for vertical edges are the same but for the coordinates.
struct Axis {
  bool vertical;

  int32_t Along(Point point) const { return vertical ? point.y : point.x; }
  int32_t Across(Point point) const { return vertical ? point.x : point.y; }
  void SetAlong(Point& point, int32_t value) const { (vertical ? point.y : point.x) = value; }
};

Axis AxisOf(Point from, Point to) {
  return {from.x == to.x};
}

size_t Next(Outline outline, size_t i) {
  return i + 1 < outline.size() ? i + 1 : 0;
}
size_t Previous(Outline outline, size_t i) {
  return (i == 0 ? outline.size() : i) - 1;
}

// Calls visit(from, to) for every edge.
template <typename Visit>
void VisitEdges(Outline outline, Visit visit) {
  for (size_t i = 0; i < outline.size(); ++i) visit(outline[i], outline[Next(outline, i)]);
}

bool IsBetween(int32_t value, int32_t a, int32_t b) {
  return a <= b ? a <= value && value <= b : b <= value && value <= a;
}

// True when the point lies on the horizontal or vertical step from a to b, ends included.
bool IsOnStep(Point point, Point a, Point b) {
  return IsBetween(point.x, a.x, b.x) && IsBetween(point.y, a.y, b.y);
}

// Positive when a way from a over b to c turns clockwise at b, 0 when it goes on along its line.
int64_t Turn(Point a, Point b, Point c) {
  return int64_t{b.x - a.x} * (c.y - b.y) - int64_t{b.y - a.y} * (c.x - b.x);
}

// Every edge whose extent includes the point's coordinate votes whether the point lies on its inner
// side. Inside a clockwise outline there is one vote more for it than against it on each of the
// four sides, outside there is a balance. Where the outline passes the point's own row or column in
// a step, both edges at the step's ends vote, and the step takes one vote back.
int CrossingCount(Point point, Outline outline) {
  int count = 0;
  for (size_t i = 0; i < outline.size(); ++i) {
    const size_t end = Next(outline, i);
    const Point from = outline[i], to = outline[end];
    const Axis axis = {from.y != to.y};
    const int32_t along = axis.Along(point), across = axis.Across(point);

    if (IsBetween(along, axis.Along(from), axis.Along(to))) {
      const bool forward = axis.Along(from) <= along && along <= axis.Along(to);
      const bool inside_beyond = forward != axis.vertical;  // at larger coordinates than the edge's
      const int32_t depth = inside_beyond ? across - axis.Across(from) : axis.Across(from) - across;
      count += depth < 0 ? -1 : 1;
    }
    if (across == axis.Across(from)) {
      const int32_t before = axis.Across(outline[Previous(outline, i)]);
      const int32_t after = axis.Across(outline[Next(outline, end)]);
      const bool rises = before < across && across < after;
      const bool falls = before > across && across > after;
      if (rises || falls) {
        const bool beyond = along >= std::max(axis.Along(from), axis.Along(to));
        count += (rises == beyond) != axis.vertical ? 1 : -1;
      }
    }
  }
  return count;
}

bool Contains(Outline outline, Point point) {
  return outline.size() >= 4 && CrossingCount(point, outline) == 4;
}

// The first vertex that lies outside `outline`.
std::optional<size_t> FirstOutside(Outline vertices, Outline outline) {
  for (size_t i = 0; i < vertices.size(); ++i) {
    if (!Contains(outline, vertices[i])) return i;
  }
  return std::nullopt;
}

// Looks where the step from `here` to `target` first enters `other`, moves `here` to that place and
// answers the end of the edge that it met. `with_target`: an edge right at the target counts, too.
std::optional<size_t> PolygonTraceStep(Point& here, Point target, Outline other, bool with_target) {
  if (here == target) return std::nullopt;
  const Axis axis = AxisOf(here, target);
  const int32_t start = axis.Along(here), at = axis.Across(here);
  const int32_t length = std::abs(axis.Along(target) - start);
  const bool forward = start < axis.Along(target);
  const bool rising = forward == axis.vertical;  // the way that edges run which lead inside

  std::optional<size_t> entered;
  int32_t nearest = 0;
  for (size_t i = 0; i < other.size(); ++i) {
    const Point from = other[Previous(other, i)], to = other[i];
    const int32_t distance = forward ? axis.Along(to) - start : start - axis.Along(to);
    if (axis.Along(from) != axis.Along(to) || distance < 0 || distance > length) continue;
    const int32_t begin = axis.Across(from), end = axis.Across(to);
    if (rising ? at < begin || at > end : at > begin || at < end) continue;
    if (distance == length ? !with_target : at == end) continue;
    if (!entered || distance < nearest || (distance == nearest && !forward)) {
      entered = i;
      nearest = distance;
    }
  }
  if (entered) axis.SetAlong(here, axis.Along(other[*entered]));
  return entered;
}

// Walks along `current` from a vertex outside `other`, and changes to the other outline wherever it
// enters that one, until it's back or has written `most_points`.
EngineVector<Point> TraceUnion(Outline current, size_t start, Outline other, size_t most_points) {
  const Point first = current[start];
  EngineVector<Point> traced = {first};
  traced.reserve(most_points);
  Point here = first;
  size_t next = Next(current, start);
  while (traced.size() < most_points) {
    const Point before = here, target = current[next];
    const bool turns_inward = Turn(here, target, current[Next(current, next)]) >= 0;
    if (const auto entered = PolygonTraceStep(here, target, other, turns_inward)) {
      std::swap(current, other);
      next = *entered;
    } else {
      here = target;
      next = Next(current, next);
    }
    // With edges that fall on each other, the way may lead straight on over the first vertex.
    if (before != first && IsOnStep(first, before, here)) break;
    traced.push_back(here);
  }
  return traced;
}

// Moves the sides of a box that lies apart from the outline up to the sides that face it.
Rect StretchTowards(const Rect& box, const OrthoPolygon& polygon) {
  constexpr int32_t kFar = std::numeric_limits<int32_t>::max();
  Rect near = {-kFar, -kFar, kFar, kFar};
  VisitEdges(polygon.points, [&](Point from, Point to) {
    if (from.y == to.y) {
      if (!IsBetween(box.left, from.x, to.x) && !IsBetween(box.right, from.x, to.x)) return;
      if (from.x >= to.x && from.y <= box.top) near.top = std::max(near.top, from.y);
      if (from.x <= to.x && from.y >= box.bottom) near.bottom = std::min(near.bottom, from.y);
    } else {
      if (!IsBetween(box.top, from.y, to.y) && !IsBetween(box.bottom, from.y, to.y)) return;
      if (from.y <= to.y && from.x <= box.left) near.left = std::max(near.left, from.x);
      if (from.y >= to.y && from.x >= box.right) near.right = std::min(near.right, from.x);
    }
  });
  // The corners of a box that is wider or taller than the polygon face no side of it.
  const Rect& bounds = polygon.bounds;
  if (box.left < bounds.left && box.right > bounds.right) {
    if (box.bottom < bounds.top) near.bottom = bounds.top;
    if (box.top > bounds.bottom) near.top = bounds.bottom;
  }
  if (box.top < bounds.top && box.bottom > bounds.bottom) {
    if (box.right < bounds.left) near.right = bounds.left;
    if (box.left > bounds.right) near.left = bounds.right;
  }
  return {near.left == -kFar ? box.left : near.left, near.top == -kFar ? box.top : near.top,
          near.right == kFar ? box.right : near.right,
          near.bottom == kFar ? box.bottom : near.bottom};
}

// A vertex on the outermost side of the outline that lies beyond the box; `outside` is one that
// lies outside it.
size_t OutermostVertex(Outline outline, Point outside, const Rect& box) {
  const auto by_x = [](Point a, Point b) { return a.x < b.x; };
  const auto by_y = [](Point a, Point b) { return a.y < b.y; };
  const auto begin = outline.begin(), end = outline.end();
  const auto vertex = outside.x < box.left    ? std::min_element(begin, end, by_x)
                      : outside.x > box.right ? std::max_element(begin, end, by_x)
                      : outside.y >= box.top  ? std::max_element(begin, end, by_y)
                                              : std::min_element(begin, end, by_y);
  return static_cast<size_t>(vertex - begin);
}

struct StepEdge {
  size_t end;     // the edge's second vertex
  int32_t place;  // of the edge, along the step
};

// The nearest edge ahead of the step from `previous` to `corner` that closes an inlet beginning at
// the corner. Only every second edge, from `parity` on, runs across the step.
std::optional<StepEdge> PolygonFindStepEdge(Point previous, Point corner, Outline outline,
                                            size_t parity, int32_t x_tolerance,
                                            int32_t y_tolerance) {
  const Axis axis = AxisOf(previous, corner);
  const bool forward = axis.Along(previous) < axis.Along(corner);
  const bool rising = forward == axis.vertical;  // the way that edges run which face the step
  const int32_t at = axis.Across(previous);
  int32_t nearest = axis.vertical ? y_tolerance : x_tolerance;

  std::optional<StepEdge> found;
  for (size_t i = parity; i < outline.size(); i += 2) {
    const Point from = outline[Previous(outline, i)];
    const int32_t begin = axis.Across(from), end = axis.Across(outline[i]);
    if (rising ? at < begin || at > end : at > begin || at < end) continue;
    const int32_t gap =
        forward ? axis.Along(from) - axis.Along(corner) : axis.Along(corner) - axis.Along(from);
    if (gap < 0 || gap > nearest || (found && gap == nearest && begin != at)) continue;
    nearest = gap;
    found = {i, axis.Along(from)};
  }
  return found;
}

// Goes once around the outline and, at convex corners, straight on across narrow inlets.
EngineVector<Point> CloseInlets(Outline outline, int32_t x_tolerance, int32_t y_tolerance) {
  EngineVector<Point> closed = {outline[0]};
  Point corner = outline[1];
  for (size_t i = 2; i < outline.size(); ++i) {
    const Point previous = closed.back();
    Point next = outline[i];
    if (Turn(previous, corner, next) > 0) {
      const auto edge =
          PolygonFindStepEdge(previous, corner, outline, i % 2, x_tolerance, y_tolerance);
      if (edge && (edge->end > i || edge->end == 0)) {
        AxisOf(previous, corner).SetAlong(corner, edge->place);
        i = edge->end;
        next = outline[i];
      }
    }
    closed.push_back(corner);
    if (i == 0) return closed;
    corner = next;
  }
  closed.push_back(corner);
  return closed;
}

// Mirrors the outline at the diagonal and keeps it clockwise, and its first vertex in place.
void Transpose(EngineVector<Point>& points) {
  std::reverse(points.begin() + 1, points.end());
  for (Point& point : points) std::swap(point.x, point.y);
}

}  // namespace

void PolygonUpdateBounds(OrthoPolygon& polygon) {
  if (polygon.points.empty()) return;
  polygon.bounds = {};
  for (const Point& point : polygon.points) {
    BoxUnion(polygon.bounds, {point.x, point.y, point.x, point.y});
  }
}

int64_t PolygonArea(const OrthoPolygon& polygon) {
  int64_t twice = 0;
  VisitEdges(polygon.points, [&twice](Point from, Point to) {
    twice += int64_t{from.x} * to.y - int64_t{to.x} * from.y;
  });
  return twice >> 1;
}

bool PolygonContainsPoint(Point point, const OrthoPolygon& polygon) {
  return Contains(polygon.points, point);
}

bool PolygonWithin(const OrthoPolygon& a, const OrthoPolygon& b) {
  return !FirstOutside(a.points, b.points);
}

bool PolygonsCross(const OrthoPolygon& a, const OrthoPolygon& b) {
  if (a.bounds.bottom < b.bounds.top || b.bounds.bottom < a.bounds.top ||
      a.bounds.right < b.bounds.left || b.bounds.right < a.bounds.left) {
    return false;
  }
  const auto lies_across = [](Outline vertices, Outline outline) {
    const auto inside = std::count_if(vertices.begin(), vertices.end(), [outline](Point vertex) {
      return Contains(outline, vertex);
    });
    return inside != 0 && static_cast<size_t>(inside) != vertices.size();
  };
  return lies_across(a.points, b.points) || lies_across(b.points, a.points);
}

int64_t PolygonBoundsOverlapArea(const OrthoPolygon& a, const OrthoPolygon& b) {
  const int32_t width =
      std::min(a.bounds.right, b.bounds.right) - std::max(a.bounds.left, b.bounds.left);
  const int32_t height =
      std::min(a.bounds.bottom, b.bounds.bottom) - std::max(a.bounds.top, b.bounds.top);
  return width < 1 || height < 1 ? 0 : int64_t{width} * height;
}

SideExtents PolygonSideExtents(const OrthoPolygon& polygon) {
  SideExtents extents = {kNoEdge, 0, kNoEdge, 0};
  for (const Point& point : polygon.points) {
    if (point.x == polygon.bounds.right) {
      extents.right_top = std::min(extents.right_top, point.y);
      extents.right_bottom = std::max(extents.right_bottom, point.y);
    }
    if (point.x == polygon.bounds.left) {
      extents.left_top = std::min(extents.left_top, point.y);
      extents.left_bottom = std::max(extents.left_bottom, point.y);
    }
  }
  return extents;
}

int32_t PolygonEdgeDistance(Point point, const OrthoPolygon& polygon, LookDirection direction) {
  int32_t nearest = kNoEdge;
  VisitEdges(polygon.points, [&](Point from, Point to) {
    if (from.x != to.x || !IsBetween(point.y, from.y, to.y)) return;
    if (direction == LookDirection::kRight) {
      if (from.y > to.y) nearest = std::min(nearest, from.x - point.x);
    } else {
      if (from.y < to.y) nearest = std::min(nearest, point.x - from.x);
    }
  });
  return nearest;
}

void PolygonRemoveRedundant(OrthoPolygon& polygon) {
  const EngineVector<Point> points = std::move(polygon.points);
  polygon.points.clear();
  if (points.empty()) return;
  if (points.size() <= 2) {
    polygon.points.assign(points.begin(),
                          points.front() == points.back() ? points.begin() + 1 : points.end());
    return;
  }
  Point previous = points.back();
  for (size_t i = 0; i < points.size(); ++i) {
    const Point point = points[i], next = points[Next(points, i)];
    if ((previous.x == next.x || previous.y == next.y) && IsOnStep(point, previous, next)) continue;
    polygon.points.push_back(point);
    previous = point;
  }
}

std::optional<OrthoPolygon> PolygonUnion(const OrthoPolygon& a, const OrthoPolygon& b) {
  OrthoPolygon result;
  result.bounds = a.bounds;
  BoxUnion(result.bounds, b.bounds);
  const size_t most_points = a.points.size() + b.points.size() + 5;
  for (const auto& [outline, other] : {std::pair(&b.points, &a.points), {&a.points, &b.points}}) {
    for (size_t i = 0; i < outline->size(); ++i) {
      if (Contains(*other, (*outline)[i])) continue;
      // A vertex in a gap that the two enclose only leads around that gap, and from one between
      // edges that fall on each other the way may never come back.
      result.points = TraceUnion(*outline, i, *other, most_points);
      if (result.points.size() == most_points) continue;
      PolygonRemoveRedundant(result);
      if (PolygonArea(result) > 0) return result;
    }
  }
  return std::nullopt;
}

OrthoPolygon PolygonMerge(const OrthoPolygon& a, const OrthoPolygon& b, MergeAxis axis) {
  const auto extent = [axis](const Rect& bounds) {
    return axis == MergeAxis::kWidth ? bounds.Across() : bounds.Down();
  };
  const bool a_is_small = extent(a.bounds) <= extent(b.bounds);
  const OrthoPolygon& large = a_is_small ? b : a;
  Rect box = a_is_small ? a.bounds : b.bounds;
  const auto corners = [&box] {
    return EngineVector<Point>{
        {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
  };
  const EngineVector<Point> small_corners = corners();
  if (std::none_of(small_corners.begin(), small_corners.end(),
                   [&large](Point corner) { return PolygonContainsPoint(corner, large); })) {
    box = StretchTowards(box, large);
  }

  OrthoPolygon result = {box, corners()};
  BoxUnion(result.bounds, large.bounds);
  const auto outside =
      std::find_if(large.points.begin(), large.points.end(), [&box](const Point& point) {
        return point.x < box.left || point.x > box.right || point.y < box.top ||
               point.y > box.bottom;
      });
  if (outside == large.points.end()) return result;
  result.points = TraceUnion(large.points, OutermostVertex(large.points, *outside, box),
                             result.points, large.points.size() + 8);
  PolygonRemoveRedundant(result);
  return result;
}

OrthoPolygon PolygonSimplifySteps(const OrthoPolygon& polygon, int32_t x_tolerance,
                                  int32_t y_tolerance) {
  OrthoPolygon result = polygon;
  if (result.points.size() < 4) return result;
  const auto top_left = std::min_element(
      result.points.begin(), result.points.end(),
      [](const Point& a, const Point& b) { return a.y != b.y ? a.y < b.y : a.x < b.x; });
  std::rotate(result.points.begin(), top_left, result.points.end());
  result.points = CloseInlets(result.points, x_tolerance, y_tolerance);
  PolygonRemoveRedundant(result);
  // A flat outline may have nothing left to close.
  if (result.points.size() < 4) return result;

  Transpose(result.points);
  result.points = CloseInlets(result.points, y_tolerance, x_tolerance);
  Transpose(result.points);
  PolygonRemoveRedundant(result);
  return result;
}

}  // namespace dorvane
