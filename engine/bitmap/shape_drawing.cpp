/*
 * Records are scaled, moved and cut to the image, then turned into pairs of a 32-bit word and a
 * mask, which a small visitor uses to set, clear or count bits. Run shapes and components share
 * one path through VisitShape, boxes take VisitBox, and both end in VisitWords. Polygons are first
 * broken into spans of columns, which go to VisitWords too. VisitWords does not check the image's
 * limits, so columns and rows must be cut before it is called.
 */
#include "engine/bitmap/shape_drawing.h"

#include <algorithm>
#include <bit>
#include <cassert>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/components.h"

namespace dorvane {
namespace {

// The pixels that a stretch of the record covers along one axis.
constexpr ShapeRun Placed(ShapeRun run, int shift, int32_t origin) {
  // The shift rounds down, also below zero, so each reduced pixel that the run touches is kept: 5
  // to 9 at shift -2 gives 1 to 2 before the origin is taken off.
  if (shift < 0) return {(run.first >> -shift) - origin, (run.last >> -shift) - origin};
  // The end is the pixel before the next block: 2 to 3 at shift 2 gives 8 to 15.
  return {run.first * (1 << shift) - origin, (run.last + 1) * (1 << shift) - 1 - origin};
}

// A run wholly outside comes back with first > last, such as {50, 47} for {50, 60} and size 48.
// Callers take that as empty.
constexpr ShapeRun Cut(ShapeRun run, int32_t size) {
  return {std::max(run.first, 0), std::min(run.last, size - 1)};
}

// Calls visit(word, mask) for the words that hold the columns; the mask has the bits of those.
template <typename Word, typename Visit>
void VisitWords(Word* words, ShapeRun columns, PixelOrder order, Visit visit) {
  if (columns.first > columns.last) return;
  Word* const first = words + columns.first / 32;
  Word* const last = words + columns.last / 32;
  // The masks are built with the leftmost pixel in the highest bit, and PixelWord brings them into
  // the bitmap's order. For columns 3 to 40 the first mask holds columns 3 to 31 and the second 32
  // to 40.
  const uint32_t from_first = PixelWord(~0u >> columns.first % 32, order);
  const uint32_t to_last = PixelWord(~0u << (31 - columns.last % 32), order);
  // Within one word both limits apply at once. Two visits would set bits outside the run and count
  // others twice.
  if (first == last) {
    visit(*first, from_first & to_last);
    return;
  }
  visit(*first, from_first);
  for (Word* word = first + 1; word < last; ++word) visit(*word, ~0u);
  visit(*last, to_last);
}

// The same for all words under a box of the image.
template <typename BitmapType, typename Visit>
void VisitBox(BitmapType& bitmap, const Rect& box, Visit visit) {
  const ShapeRun columns = Cut({box.left, box.right}, bitmap.width());
  const ShapeRun rows = Cut({box.top, box.bottom}, bitmap.height());
  for (int32_t y = rows.first; y <= rows.last; ++y) {
    VisitWords(bitmap.Words(y), columns, bitmap.order(), visit);
  }
}

// A component, to be read like a RunShape.
struct ComponentRows {
  // The reference must outlive this view, and it stands before the box because the box is
  // initialized from it.
  const IpFoundComponent& component;
  Rect box = BoxOf(component);

  std::span<const ShapeRun> Row(int32_t y) const {
    // Unlike RunShape::Row this has no check of y, so only rows of the box may be asked for.
    const uint32_t* const row = &component.rows[static_cast<size_t>(y - box.top)];
    return component.runs.subspan(row[0], row[1] - row[0]);
  }
};

// The same for all words under the runs of a shape.
template <typename Shape, typename BitmapType, typename Visit>
void VisitShape(const Shape& shape, BitmapType& bitmap, const DrawPlace& place, Visit visit) {
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    // A row of the shape is placed as a run of length one: at shift 1, row 3 covers rows 6 and 7.
    // When reducing, several rows can fall on the same image row and visit the same bits again,
    // which does no harm to setting them.
    const ShapeRun rows = Cut(Placed({y, y}, place.y_shift, place.y0), bitmap.height());
    for (int32_t row = rows.first; row <= rows.last; ++row) {
      for (const ShapeRun& run : shape.Row(y)) {
        VisitWords(bitmap.Words(row), Cut(Placed(run, place.x_shift, place.x0), bitmap.width()),
                   bitmap.order(), visit);
      }
    }
  }
}

constexpr auto kSetBits = [](uint32_t& word, uint32_t mask) { word |= mask; };
constexpr auto kClearBits = [](uint32_t& word, uint32_t mask) { word &= ~mask; };

// Neither horizontal nor seen from below: it leads from its upper end down.
struct SlopedEdge {
  int32_t first_row, end_row;  // of the image
  int32_t x;                   // of the upper end, unscaled
  int64_t x_step, y_step;      // x moves by their quotient from row to row

  // Counted from the upper end rather than added up row by row, so no rounding error builds up and
  // rows above the image need no steps. From x = 11 with a quotient of -11/11, row 6 gives 5. The
  // division rounds towards the upper end's x.
  int32_t XAt(int32_t row) const {
    return x + static_cast<int32_t>(x_step * (row - first_row) / y_step);
  }
};

}  // namespace

void RunShapeDraw(const RunShape& shape, Bitmap& bitmap, const DrawPlace& place) {
  VisitShape(shape, bitmap, place, kSetBits);
}

void RunRecordsDraw(const IpFoundComponent& component, Bitmap& bitmap, const DrawPlace& place) {
  VisitShape(ComponentRows{component}, bitmap, place, kSetBits);
}

void RectDraw(const Rect& box, Bitmap& bitmap, const DrawPlace& place) {
  // Must come before scaling: the empty stretch 5 to 4 at shift -2 would become 1 to 1 and draw a
  // pixel.
  if (box.IsEmpty()) return;
  const ShapeRun columns = Placed({box.left, box.right}, place.x_shift, place.x0);
  const ShapeRun rows = Placed({box.top, box.bottom}, place.y_shift, place.y0);
  RowsFillBox(bitmap, {columns.first, rows.first, columns.last, rows.last});
}

void RectListDraw(std::span<const Rect> boxes, Bitmap& bitmap, const DrawPlace& place) {
  for (const Rect& box : boxes) RectDraw(box, bitmap, place);
}

void RowsFillBox(Bitmap& bitmap, const Rect& box) {
  VisitBox(bitmap, box, kSetBits);
}

void RowsClearBox(Bitmap& bitmap, const Rect& box) {
  VisitBox(bitmap, box, kClearBits);
}

int64_t RunShapeCountInk(const RunShape& shape, const Bitmap& bitmap, const DrawPlace& place) {
  // At x_shift -2 the runs 0 to 0 and 2 to 2 would both land on pixel 0 and count it twice.
  assert(place.x_shift >= 0 && place.y_shift >= 0);  // runs would share pixels
  int64_t ink = 0;
  VisitShape(shape, bitmap, place,
             [&ink](uint32_t word, uint32_t mask) { ink += std::popcount(word & mask); });
  return ink;
}

int64_t RectCountInk(const Rect& box, const Bitmap& bitmap) {
  const ShapeRun columns = Cut({box.left, box.right}, bitmap.width());
  const ShapeRun rows = Cut({box.top, box.bottom}, bitmap.height());
  // The columns may be negative here, and the casts below would make huge indexes of them.
  if (columns.first > columns.last) return 0;
  const size_t first = static_cast<size_t>(columns.first) / 32;
  const size_t last = static_cast<size_t>(columns.last) / 32;
  // Whole words are counted and the ink on either side of the box is taken off again. For columns
  // 3 to 40 that is columns 0 to 2 and 41 to 63. The two masks never overlap, so a box within one
  // word needs no case of its own.
  const uint32_t before = PixelWord(~(~0u >> columns.first % 32), bitmap.order());
  const uint32_t behind = PixelWord(~(~0u << (31 - columns.last % 32)), bitmap.order());
  int64_t ink = 0;
  for (int32_t y = rows.first; y <= rows.last; ++y) {
    const uint32_t* const words = bitmap.Words(y);
    ink += BitCountInk({words + first, last - first + 1}) - std::popcount(words[first] & before) -
           std::popcount(words[last] & behind);
  }
  return ink;
}

void PolygonFill(const OrthoPolygon& polygon, Bitmap& bitmap, const PolygonPlace& place) {
  PolygonScanConvert(polygon.points, place, bitmap.width(), bitmap.height(),
                     [&bitmap](ShapeRun columns, int32_t row) {
                       VisitWords(bitmap.Words(row), columns, bitmap.order(), kSetBits);
                     });
}

void PolygonScanConvert(std::span<const Point> points, const PolygonPlace& place, int32_t width,
                        int32_t height, IpFunctionRef<void(ShapeRun columns, int32_t row)> span) {
  const auto column_of = [&](int32_t x) { return (x >> place.x_shift) - place.x0; };
  const auto row_of = [&](int32_t y) { return (y >> place.y_shift) - place.y0; };
  EngineVector<SlopedEdge> edges;
  int32_t bottom = -1;
  for (size_t i = 0; i < points.size(); ++i) {
    // The last point is joined to the first, so the outline is closed without repeating a point.
    Point from = points[i], to = points[(i + 1) % points.size()];
    bottom = std::max(bottom, row_of(from.y));
    if (from.y == to.y) {
      const auto [left, right] = std::minmax({column_of(from.x), column_of(to.x)});
      const int32_t row = row_of(from.y);
      const ShapeRun columns = Cut({left, right}, width);
      if (columns.first <= columns.last && row >= 0 && row < height) span(columns, row);
      continue;
    }
    if (from.y > to.y) std::swap(from, to);
    // After reduction an edge may start and end in the same row. It is kept here, but the sweep
    // drops it before it can count as a crossing.
    edges.push_back({row_of(from.y), row_of(to.y), from.x,
                     int64_t{to.x - from.x} * (1 << place.y_shift), to.y - from.y});
  }
  std::sort(edges.begin(), edges.end(),
            [](const SlopedEdge& a, const SlopedEdge& b) { return a.first_row < b.first_row; });

  if (edges.empty()) return;

  EngineVector<SlopedEdge> crossing;
  EngineVector<int32_t> crossed_at;
  auto next = edges.begin();
  // Only rows strictly inside the image and above the lowest point are swept. A box with rows 0 to
  // 5 gets rows 1 to 4 here, while rows 0 and 5 come from its horizontal edges.
  for (int32_t row = std::max(1, next->first_row); row < std::min(bottom, height - 1); ++row) {
    for (; next != edges.end() && next->first_row <= row; ++next) crossing.push_back(*next);
    // An edge is gone in its end row, where the one below it begins, so a corner on the side
    // counts as one crossing. Dropping after adding also clears edges that ended above the first
    // row swept.
    std::erase_if(crossing, [row](const SlopedEdge& edge) { return edge.end_row <= row; });
    crossed_at.clear();
    for (const SlopedEdge& edge : crossing) crossed_at.push_back(edge.XAt(row));
    std::sort(crossed_at.begin(), crossed_at.end());
    // Sorted crossings alternate between entering and leaving the polygon, so the first pairs with
    // the second, the third with the fourth. Gaps between pairs stay white.
    for (size_t i = 0; i + 1 < crossed_at.size(); i += 2) {
      const int32_t left = column_of(crossed_at[i]), right = column_of(crossed_at[i + 1]);
      if (right >= 1 && left < width) span(Cut({left, right}, width), row);
    }
  }
}

}  // namespace dorvane
