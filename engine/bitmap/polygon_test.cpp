/*
 * Checks the outline functions against painted images, which give the answer independently.
 * OutlineOf traces random regions of cells into clockwise outlines, and Painted turns an outline
 * back into pixels, so that unions, merges and simplified outlines can be compared with the same
 * work done on images by Together and Covers. Small outlines with areas and vertices worked out by
 * hand cover the starts, gaps and flat shapes that need a particular layout. Each random test
 * seeds its own generator with a fixed number, so a failure comes back on the next run.
 */
#include "engine/bitmap/polygon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <utility>

#include "testkit/page_image.h"

namespace dorvane {
namespace {

using testkit::PageImage;

// With 4 units to a cell there are coordinates between the cell corners. The tests need them for
// points off the outline and for outlines shifted by half a cell.
constexpr int kCells = 12, kCellSize = 4;
// Outlines reach coordinate 48, or 50 when shifted by 2, and both fit into these 52 pixels.
constexpr int kSide = kCells * kCellSize + 4;

// Fills what the ink encloses.
void FillHoles(PageImage& cells) {
  // A rim of one blank cell lets the search from (0, 0) walk around ink that touches the border.
  // Cell (x, y) therefore sits at (x + 1, y + 1) here.
  PageImage outside(cells.width + 2, cells.height + 2);
  std::vector<Point> open = {{0, 0}};
  while (!open.empty()) {
    const Point p = open.back();
    open.pop_back();
    if (p.x < 0 || p.y < 0 || p.x >= outside.width || p.y >= outside.height) continue;
    // Stopping at visited cells is what ends the loop. The rim asks for cells at -1 and at the
    // width, which have to read as blank.
    if (outside.Get(p.x, p.y) || cells.Get(p.x - 1, p.y - 1)) continue;
    outside.Set(p.x, p.y);
    // Without diagonal steps, a gap whose ink touches only at corners still counts as enclosed.
    for (const Point step : {Point{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
      open.push_back({p.x + step.x, p.y + step.y});
    }
  }
  for (int y = 0; y < cells.height; ++y) {
    for (int x = 0; x < cells.width; ++x) cells.Set(x, y, !outside.Get(x + 1, y + 1));
  }
}

// Looks for windows of 2 x 2 cells in which each diagonal is uniform and the two differ, as in
// "#." above ".#". The outline would pass the middle of such a window twice, and OutlineOf, which
// keeps one edge per starting corner, would lose one of the two that leave it.
bool HasCornerContact(const PageImage& cells) {
  for (int y = -1; y < cells.height; ++y) {
    for (int x = -1; x < cells.width; ++x) {
      const bool a = cells.Get(x, y), b = cells.Get(x + 1, y), c = cells.Get(x, y + 1);
      if (a != b && a != c && a == cells.Get(x + 1, y + 1)) return true;
    }
  }
  return false;
}

// Overlapping boxes without holes, whose outline is one line that never meets itself.
PageImage RandomRegion(std::mt19937& random) {
  const auto below = [&random](int limit) {
    return static_cast<int>(random() % static_cast<unsigned>(limit));
  };
  for (;;) {
    PageImage cells(kCells, kCells);
    Point at = {below(kCells), below(kCells)};
    for (int count = 1 + below(5); count > 0; --count) {
      // The box contains `at` and reaches at most 3 cells from it, so it has at least one cell.
      const Rect box = {std::max(0, at.x - below(4)), std::max(0, at.y - below(4)),
                        std::min(kCells - 1, at.x + below(4)),
                        std::min(kCells - 1, at.y + below(4))};
      cells.Fill(box);
      // The next box contains a cell of this one, which keeps the region in one piece.
      at = {box.left + below(box.Width()), box.top + below(box.Height())};
    }
    FillHoles(cells);
    if (!HasCornerContact(cells)) return cells;
  }
}

// The outline of the cells, moved to the right and down by `offset`.
OrthoPolygon OutlineOf(const PageImage& cells, int offset = 0) {
  // Leads from the start of each unit edge to its end, with the ink on the right. A single cell at
  // (0, 0) gives (0, 0), (1, 0), (1, 1), (0, 1) and back, which is clockwise on the page.
  std::map<std::pair<int, int>, std::pair<int, int>> edges;
  for (int y = 0; y < cells.height; ++y) {
    for (int x = 0; x < cells.width; ++x) {
      if (!cells.Get(x, y)) continue;
      if (!cells.Get(x, y - 1)) edges[{x, y}] = {x + 1, y};
      if (!cells.Get(x + 1, y)) edges[{x + 1, y}] = {x + 1, y + 1};
      if (!cells.Get(x, y + 1)) edges[{x + 1, y + 1}] = {x, y + 1};
      if (!cells.Get(x - 1, y)) edges[{x, y + 1}] = {x, y};
    }
  }
  OrthoPolygon polygon;
  // There must be ink, or no first edge exists. The walk follows one closed line, so a second
  // region or a hole would be left out unnoticed.
  const auto first = edges.begin()->first;
  auto at = first;
  do {
    polygon.points.push_back({offset + at.first * kCellSize, offset + at.second * kCellSize});
    at = edges.at(at);
  } while (at != first);
  // The walk recorded a point at each cell corner, also in the middle of straight edges.
  PolygonRemoveRedundant(polygon);
  PolygonUpdateBounds(polygon);
  return polygon;
}

// The cells between the coordinates that the polygon encloses, outline included on the top and
// left.
PageImage Painted(const OrthoPolygon& polygon) {
  PageImage image(kSide, kSide);
  // Each vertical edge flips the pixels from its column to the right, so a pixel ends up inked
  // when an odd number of edges lies at or left of it. A box from 0 to 4 turns on at column 0 and
  // off at column 4 in rows 0 to 3: 16 pixels, which is also its area. The direction of the
  // outline makes no difference here.
  for (size_t i = 0; i < polygon.points.size(); ++i) {
    const Point a = polygon.points[i], b = polygon.points[(i + 1) % polygon.points.size()];
    if (a.x != b.x) continue;
    for (int y = std::min(a.y, b.y); y < std::max(a.y, b.y); ++y) {
      for (int x = a.x; x < kSide; ++x) image.Set(x, y, !image.Get(x, y));
    }
  }
  return image;
}

// What a union should look like: the ink of either, with holes filled because PolygonUnion fills
// enclosed gaps. Bytes are paired by index, so both images need the same size.
PageImage Together(PageImage a, const PageImage& b) {
  for (size_t i = 0; i < a.bytes.size(); ++i) a.bytes[i] |= b.bytes[i];
  FillHoles(a);
  return a;
}

// True when `a` has all the ink of `b`; the sizes must agree here, too.
bool Covers(const PageImage& a, const PageImage& b) {
  for (size_t i = 0; i < a.bytes.size(); ++i) {
    if ((b.bytes[i] & ~a.bytes[i]) != 0) return false;
  }
  return true;
}

// The points are taken as they come, so the caller has to list them clockwise.
OrthoPolygon PolygonOf(EngineVector<Point> points) {
  OrthoPolygon polygon = {{}, std::move(points)};
  PolygonUpdateBounds(polygon);
  return polygon;
}

OrthoPolygon BoxPolygon(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  return PolygonOf({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

TEST(Polygon, ContainsAndMeasuresWhatItsOutlineEncloses) {
  std::mt19937 random(1);
  for (int i = 0; i < 500; ++i) {
    const PageImage cells = RandomRegion(random);
    const OrthoPolygon polygon = OutlineOf(cells);
    OrthoPolygon reversed = polygon;
    std::reverse(reversed.points.begin(), reversed.points.end());
    // Each cell counts 4 * 4 = 16.
    ASSERT_EQ(PolygonArea(polygon), cells.InkCount() * kCellSize * kCellSize);
    ASSERT_EQ(PolygonArea(reversed), -PolygonArea(polygon));

    for (int y = 1; y < kSide; y += 2) {  // never on the outline
      for (int x = 1; x < kSide; x += 2) {
        // Odd coordinates fall between the multiples of 4 on which the edges lie: 5 is in cell 5 /
        // 4 = 1. From 49 on the cell is 12, beyond the grid, where nothing may be contained.
        ASSERT_EQ(PolygonContainsPoint({x, y}, polygon), cells.Get(x / kCellSize, y / kCellSize));
        ASSERT_FALSE(PolygonContainsPoint({x, y}, reversed));
      }
    }
  }
}

// With an offset of 0 many edges fall on each other.
TEST(Polygon, UnionRunsAroundBothWithoutTheGapsBetweenThem) {
  std::mt19937 random(2);
  for (int i = 0; i < 400; ++i) {
    const OrthoPolygon a = OutlineOf(RandomRegion(random));
    // Odd rounds shift `b` by half a cell, so that none of its edges falls on one of `a`.
    const OrthoPolygon b = OutlineOf(RandomRegion(random), i % 2 * 2);
    const PageImage image_a = Painted(a), image_b = Painted(b);
    const PageImage both = Together(image_a, image_b);
    // Regions that share no pixel and enclose no gap simply add up, even if they touch.
    if (image_a.InkCount() + image_b.InkCount() == both.InkCount()) continue;  // apart
    const auto united = PolygonUnion(a, b);
    ASSERT_TRUE(united);
    ASSERT_EQ(Painted(*united), both) << image_a.ToText() << '\n' << image_b.ToText();
    ASSERT_EQ(united->bounds, (PolygonOf(united->points).bounds));
  }
}

TEST(Polygon, UnionStartsOutsideTheFirstOutline) {
  const OrthoPolygon box = BoxPolygon(0, 0, 10, 10);
  const auto united = PolygonUnion(box, BoxPolygon(5, 5, 15, 15));
  ASSERT_TRUE(united);
  // The corner (5, 5) of the second box lies in the first, so the walk starts at its next one,
  // (15, 5). It changes to the first box at (5, 10) and returns to the second at (10, 5).
  const EngineVector<Point> expected = {{15, 5}, {15, 15}, {5, 15}, {5, 10},
                                        {0, 10}, {0, 0},   {10, 0}, {10, 5}};
  EXPECT_EQ(united->points, expected);
  EXPECT_FALSE(PolygonUnion(box, box));
}

TEST(Polygon, UnionStartsAgainWhereAVertexLeadsNowhere) {
  // In the first case `b` begins at (15, 18), outside `a` but in a gap that the union fills, so
  // the outer outline does not pass there. In the second, (20, 20) lies on an edge of `a` between
  // a left and a right turn, where a point may count as outside.
  const struct {
    const char* start;
    OrthoPolygon a, b;
    // The first is the full box of `a`, 1200, and the strip of `b` beyond column 30, 150. The
    // second adds up to 240 + 400 + 100 = 740.
    int64_t area;
  } cases[] = {
      {"in a gap that the two enclose",
       PolygonOf({{0, 0}, {30, 0}, {30, 10}, {10, 10}, {10, 30}, {30, 30}, {30, 40}, {0, 40}}),
       PolygonOf({{15, 18}, {25, 18}, {25, 5}, {35, 5}, {35, 35}, {25, 35}, {25, 22}, {15, 22}}),
       30 * 40 + 5 * 30},
      {"on an edge of the other",
       PolygonOf({{0, 0}, {24, 0}, {24, 10}, {20, 10}, {20, 30}, {0, 30}}),
       BoxPolygon(10, 20, 20, 40), 24 * 10 + 20 * 20 + 10 * 10},
  };
  for (const auto& c : cases) {
    const auto united = PolygonUnion(c.a, c.b);
    ASSERT_TRUE(united) << c.start;
    EXPECT_EQ(PolygonArea(*united), c.area) << c.start;
  }
}

TEST(Polygon, MergeLosesNothingOfEither) {
  std::mt19937 random(3);
  int stretched = 0;
  for (int i = 0; i < 400; ++i) {
    const OrthoPolygon a = OutlineOf(RandomRegion(random));
    const OrthoPolygon b = OutlineOf(RandomRegion(random), i % 2 * 2);
    // Repeats the choice by height that the merge has to make; in a tie `b` is the larger one.
    const bool a_is_small = a.bounds.Height() <= b.bounds.Height();
    const OrthoPolygon& large = a_is_small ? b : a;
    const Rect box = (a_is_small ? a : b).bounds;
    const bool beside = box.right <= large.bounds.left || box.left >= large.bounds.right;
    const bool above_or_below = box.bottom <= large.bounds.top || box.top >= large.bounds.bottom;
    // PolygonMerge requires shared columns or rows.
    if (beside && above_or_below) continue;

    const OrthoPolygon corners = BoxPolygon(box.left, box.top, box.right, box.bottom);
    const PageImage both = Together(Painted(large), Painted(corners));
    const PageImage merged = Painted(PolygonMerge(a, b, MergeAxis::kHeight));
    // With a corner in the larger outline the box needs no stretching, and the result must match
    // pixel for pixel. Otherwise stretching may add pixels, and only losses are checked.
    const bool meets =
        std::any_of(corners.points.begin(), corners.points.end(),
                    [&large](const Point& corner) { return PolygonContainsPoint(corner, large); });
    if (meets) {
      ASSERT_EQ(merged, both);
    } else {
      ASSERT_TRUE(Covers(merged, both));
      ++stretched;
    }
  }
  // Guards against random pairs that hardly ever reach the stretched case.
  EXPECT_GT(stretched, 50);
}

TEST(Polygon, MergeReachesALargerOutlineAcrossTheGap) {
  // The first box is stretched left from 50 to 40 and adds 20 * 5 = 100, the second down from -3
  // to 0 and adds 50 * 9 = 450.
  const struct {
    const char* name;
    OrthoPolygon small;
    EngineVector<Point> merged;
  } cases[] = {
      {"beside",
       BoxPolygon(50, 10, 60, 15),
       {{0, 0}, {40, 0}, {40, 10}, {60, 10}, {60, 15}, {40, 15}, {40, 40}, {0, 40}}},
      {"above, and wider on both sides",
       BoxPolygon(-5, -9, 45, -3),
       {{0, 0}, {-5, 0}, {-5, -9}, {45, -9}, {45, 0}, {40, 0}, {40, 40}, {0, 40}}},
      {"within", BoxPolygon(5, 5, 35, 9), {{0, 0}, {40, 0}, {40, 40}, {0, 40}}},
  };
  for (const auto& c : cases) {
    const OrthoPolygon merged = PolygonMerge(c.small, BoxPolygon(0, 0, 40, 40), MergeAxis::kHeight);
    // The starting vertex is left open, so the vertices are compared as a set. The signed area
    // catches a wrong order or direction that this would miss.
    EXPECT_EQ(PolygonArea(merged), PolygonArea({{}, c.merged})) << c.name;
    EXPECT_TRUE(std::is_permutation(merged.points.begin(), merged.points.end(), c.merged.begin(),
                                    c.merged.end()))
        << c.name;
  }
  // By width the flat outline is the larger one, and its box takes in the other.
  EXPECT_EQ(
      PolygonMerge(BoxPolygon(0, 0, 9, 40), BoxPolygon(0, 0, 40, 9), MergeAxis::kWidth).points,
      PolygonMerge(BoxPolygon(0, 0, 40, 9), BoxPolygon(0, 0, 9, 40), MergeAxis::kWidth).points);
}

TEST(Polygon, SimplifyClosesInletsUpToTheTolerance) {
  // An inlet 3 high enters from the left, one 5 wide from the top.
  const OrthoPolygon polygon = PolygonOf({{0, 0},
                                          {20, 0},
                                          {20, 10},
                                          {25, 10},
                                          {25, 0},
                                          {40, 0},
                                          {40, 40},
                                          {0, 40},
                                          {0, 23},
                                          {10, 23},
                                          {10, 20},
                                          {0, 20}});
  const OrthoPolygon box = BoxPolygon(0, 0, 40, 40);
  // Both inlets are 10 deep and take 30 and 50 from 1600. With (5, 2) only the one from the top
  // closes: 1600 - 30 = 1570.
  const struct {
    int x_tolerance, y_tolerance;
    int64_t area;
  } cases[] = {{5, 3, 1600}, {5, 2, 1570}, {4, 3, 1550}, {4, 2, 1520}, {0, 0, 1520}};
  for (const auto& c : cases) {
    const OrthoPolygon simple = PolygonSimplifySteps(polygon, c.x_tolerance, c.y_tolerance);
    EXPECT_EQ(PolygonArea(simple), c.area) << c.x_tolerance << ' ' << c.y_tolerance;
    EXPECT_EQ(simple.bounds, polygon.bounds);
  }

  std::mt19937 random(4);
  for (int i = 0; i < 1000; ++i) {
    const OrthoPolygon region = OutlineOf(RandomRegion(random));
    const int tolerance = static_cast<int>(random() % 20);
    const OrthoPolygon simple = PolygonSimplifySteps(region, tolerance, tolerance);
    // Closing inlets may add area but must not lose any, nor add vertices.
    ASSERT_TRUE(Covers(Painted(simple), Painted(region))) << Painted(region).ToText();
    ASSERT_LE(simple.points.size(), region.points.size());
  }
}

TEST(Polygon, ComparesOutlines) {
  const OrthoPolygon box = BoxPolygon(0, 0, 20, 20);
  // The box that begins at column 20 shares just an edge: two of its vertices count as inside, so
  // the outlines cross although the bounds overlap by 0. An outline without points lies within
  // anything, as no vertex speaks against it.
  const struct {
    OrthoPolygon other;
    bool within, crosses;
    int64_t bounds_overlap;
  } cases[] = {
      {BoxPolygon(5, 5, 15, 15), true, false, 100},
      {BoxPolygon(10, 10, 30, 30), false, true, 100},
      {BoxPolygon(30, 0, 40, 20), false, false, 0},
      {BoxPolygon(20, 0, 40, 20), false, true, 0},
      {BoxPolygon(-5, -5, 25, 25), false, false, 400},
      {{}, true, false, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(PolygonWithin(c.other, box), c.within) << c.other.bounds.left;
    EXPECT_EQ(PolygonsCross(box, c.other), c.crosses) << c.other.bounds.left;
    EXPECT_EQ(PolygonsCross(c.other, box), c.crosses) << c.other.bounds.left;
    EXPECT_EQ(PolygonBoundsOverlapArea(box, c.other), c.bounds_overlap) << c.other.bounds.left;
  }
}

TEST(Polygon, LooksForSidesAlongARow) {
  // A step on the left: its side lies at 10 above row 20 and at 0 below.
  const OrthoPolygon step = PolygonOf({{10, 0}, {40, 0}, {40, 50}, {0, 50}, {0, 20}, {10, 20}});
  EXPECT_EQ(PolygonEdgeDistance({-5, 10}, step, LookDirection::kRight), 15);
  // Both left sides end in row 20, and the nearer one, at 0, counts.
  EXPECT_EQ(PolygonEdgeDistance({-5, 20}, step, LookDirection::kRight), 5);
  // The side at 0 lies 3 behind the point.
  EXPECT_EQ(PolygonEdgeDistance({3, 30}, step, LookDirection::kRight), -3);
  EXPECT_EQ(PolygonEdgeDistance({45, 30}, step, LookDirection::kLeft), 5);
  EXPECT_EQ(PolygonEdgeDistance({45, 51}, step, LookDirection::kLeft), kNoEdge);

  // Only the outermost columns count, here 0 and 40, so the side at 10 has no influence on
  // left_top.
  const SideExtents extents = PolygonSideExtents(step);
  EXPECT_EQ(extents.left_top, 20);
  EXPECT_EQ(extents.left_bottom, 50);
  EXPECT_EQ(extents.right_top, 0);
  EXPECT_EQ(extents.right_bottom, 50);
}

TEST(Polygon, DropsRedundantVertices) {
  // In the second case the first vertex is redundant, between the last and the second across the
  // end of the list, so the outline starts at (10, 0) afterwards.
  const struct {
    EngineVector<Point> points, kept;
  } cases[] = {
      {{{0, 0}, {5, 0}, {10, 0}, {10, 10}, {0, 10}}, {{0, 0}, {10, 0}, {10, 10}, {0, 10}}},
      {{{5, 0}, {10, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}, {{10, 0}, {10, 10}, {0, 10}, {0, 0}}},
      {{{3, 3}, {3, 3}}, {{3, 3}}},
      {{{3, 3}, {3, 4}}, {{3, 3}, {3, 4}}},
      {{{3, 3}}, {{3, 3}}},
      {{}, {}},
  };
  for (const auto& c : cases) {
    OrthoPolygon polygon = {{}, c.points};
    PolygonRemoveRedundant(polygon);
    EXPECT_EQ(polygon.points, c.kept);
    // Outlines that are flat or have no area at all survive the closing of inlets, too.
    PolygonSimplifySteps({{}, c.points}, 5, 5);
  }
  // Runs back and forth within one row, with tolerances as wide as the whole line. The call only
  // has to return.
  PolygonSimplifySteps(PolygonOf({{0, 0}, {9, 0}, {5, 0}, {2, 0}, {7, 0}, {1, 0}}), 9, 9);
}

}  // namespace
}  // namespace dorvane
