// An OrthoPolygon is the outline of a zone: a closed line of horizontal and vertical edges.
//
// It runs clockwise on the page, so that the inside lies to the right of whoever walks along it,
// and the last point leads back to the first. Only a clockwise outline contains anything. Points on
// the outline count as inside, except on some edges between two opposite turns.
//
// Only tests call PolygonUnion and PolygonsCross so far.
#ifndef DORVANE_ENGINE_BITMAP_POLYGON_H_
#define DORVANE_ENGINE_BITMAP_POLYGON_H_

#include <cstdint>
#include <limits>
#include <optional>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/rect.h"

namespace dorvane {

struct Point {
  int32_t x, y;

  friend bool operator==(const Point&, const Point&) = default;
};

struct OrthoPolygon {
  Rect bounds;
  EngineVector<Point> points;
};

void PolygonUpdateBounds(OrthoPolygon& polygon);

// Negative when the outline runs counter-clockwise.
int64_t PolygonArea(const OrthoPolygon& polygon);

bool PolygonContainsPoint(Point point, const OrthoPolygon& polygon);

// True when every vertex of `a` lies in `b`.
bool PolygonWithin(const OrthoPolygon& a, const OrthoPolygon& b);

// True when one of the two has vertices both inside and outside the other.
bool PolygonsCross(const OrthoPolygon& a, const OrthoPolygon& b);

// The area that the bounds share, measured between their outer pixels (without + 1).
int64_t PolygonBoundsOverlapArea(const OrthoPolygon& a, const OrthoPolygon& b);

// Which rows the vertices on the outermost columns lie in.
struct SideExtents {
  int32_t right_top, right_bottom, left_top, left_bottom;
};
SideExtents PolygonSideExtents(const OrthoPolygon& polygon);

// How far it is from the point, along its row, to the nearest side of the polygon that faces it:
// to a left side when looking right, to a right side when looking left. Sides behind the point
// count with negative distances. kNoEdge when no side crosses the row.
enum class LookDirection { kLeft, kRight };
inline constexpr int32_t kNoEdge = std::numeric_limits<int16_t>::max();
int32_t PolygonEdgeDistance(Point point, const OrthoPolygon& polygon, LookDirection direction);

// Drops repeated vertices and those on a straight line between their neighbours.
void PolygonRemoveRedundant(OrthoPolygon& polygon);

// The outline around two that overlap; gaps that they enclose are filled. Nothing when every
// vertex of each lies in the other.
std::optional<OrthoPolygon> PolygonUnion(const OrthoPolygon& a, const OrthoPolygon& b);

// Joins the larger outline with the bounds of the smaller one, which are first stretched where a
// gap lies between them. The two must share columns or rows. `axis` says what makes the larger one.
enum class MergeAxis { kHeight, kWidth };
OrthoPolygon PolygonMerge(const OrthoPolygon& a, const OrthoPolygon& b, MergeAxis axis);

// Closes inlets that are no wider than the tolerances.
OrthoPolygon PolygonSimplifySteps(const OrthoPolygon& polygon, int32_t x_tolerance,
                                  int32_t y_tolerance);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_POLYGON_H_
