#include "engine/prep/page_rings.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/run_filter.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"

namespace dorvane {
namespace {

// One side of a convex hull: `ends` are the leftmost pixels of a shape's rows, and become those of
// its hull.
void StretchToHull(EngineVector<int32_t>& ends) {
  EngineVector<size_t> corners;
  const auto is_hollow = [&](size_t first, size_t middle, size_t last) {
    const auto rise = [&](size_t from, size_t to) { return int64_t{ends[to]} - ends[from]; };
    return rise(first, middle) * static_cast<int64_t>(last - first) >=
           rise(first, last) * static_cast<int64_t>(middle - first);
  };
  for (size_t row = 0; row < ends.size(); ++row) {
    while (corners.size() > 1 && is_hollow(corners[corners.size() - 2], corners.back(), row)) {
      corners.pop_back();
    }
    corners.push_back(row);
  }
  for (size_t i = 1; i < corners.size(); ++i) {
    const size_t first = corners[i - 1], last = corners[i];
    const int64_t from = ends[first], rise = ends[last] - from;
    for (size_t row = first + 1; row < last; ++row) {
      ends[row] = static_cast<int32_t>(from + rise * static_cast<int64_t>(row - first) /
                                                  static_cast<int64_t>(last - first));
    }
  }
}

// The convex hull of a shape, in an image like the one it was found in.
Bitmap HullOf(const RunShape& shape, const Bitmap& like) {
  EngineVector<int32_t> left, right;
  for (int32_t y = shape.box.top; y <= shape.box.bottom; ++y) {
    left.push_back(shape.Row(y).front().first);
    right.push_back(-shape.Row(y).back().last);
  }
  StretchToHull(left);
  StretchToHull(right);
  Bitmap hull = BitmapCloneBlank(like);
  for (size_t row = 0; row < left.size(); ++row) {
    BitSpanSet(hull.Row(shape.box.top + static_cast<int32_t>(row)), left[row], -right[row]);
  }
  return hull;
}

int64_t InkWithin(const Bitmap& ink, const Bitmap& area) {
  Bitmap within = BitmapClone(ink);
  MaskKeep(within, area);
  return BitmapCountPixels(within);
}

class RingSearch {
 public:
  RingSearch(const Bitmap& page, const PageRecord& record)
      : page_(page), x_inch_(record.x_resolution), y_inch_(record.y_resolution) {}

  // The components that are large and sparse enough to have a ring.
  CcrResult Candidates() const {
    return CcrExtract(page_, {.least_width = LeastWidth(), .least_height = LeastHeight()},
                      [](const IpFoundComponent& found) {
                        return int64_t{3} * found.pixel_count < int64_t{found.width} * found.height;
                      });
  }

  // The strokes of the rings that a drawing holds, which fills `box` of the page.
  Bitmap RingsOf(const Bitmap& drawing, const Rect& box) const {
    const Bitmap rules = LongRules(drawing);
    Bitmap strokes = BitmapClone(drawing);
    MaskRemove(strokes, rules);
    Bitmap crossings = MaskClosedByBox(strokes, y_inch_ / 25, y_inch_ / 25);
    MaskKeep(crossings, rules);
    MaskAdd(strokes, crossings);

    Bitmap rings = BitmapCloneBlank(drawing);
    const Rect inside = {1, 1, drawing.width() - 2, drawing.height() - 2};
    for (const CcrObject& hole : CcrExtract(strokes, {.connectivity = IpConnectivity::kFour,
                                                     .white = true,
                                                     .with_shapes = true,
                                                     .least_width = LeastWidth(),
                                                     .least_height = LeastHeight()})) {
      if (hole.shape.IsEmpty() || RectIntersection(hole.box, inside) != hole.box) continue;
      const Bitmap hull = HullOf(hole.shape, drawing);
      if (IsRound(hull, hole.box) && HoldsText(hull, drawing, box)) {
        MaskAdd(rings, StrokeAround(hull, drawing));
      }
    }
    MaskRemove(rings, rules);
    return rings;
  }

 private:
  int32_t LeastWidth() const { return x_inch_ * 2 / 5; }
  int32_t LeastHeight() const { return y_inch_ / 5; }

  Bitmap LongRules(const Bitmap& drawing) const {
    Bitmap across = BitmapCloneBlank(drawing), down = BitmapCloneBlank(drawing);
    BitmapRunFilterH(drawing, x_inch_ / 2, across);
    BitmapRunFilterV(drawing, y_inch_ / 2, down);
    MaskAdd(across, down);
    return across;
  }

  // An ellipse covers 79 percent of its box.
  static bool IsRound(const Bitmap& hull, const Rect& box) {
    const int64_t area = 100 * BitmapCountPixels(hull);
    return area >= 70 * RectArea(box) && area <= 87 * RectArea(box);
  }

  // Other ink as high as letters.
  bool HoldsText(const Bitmap& hull, const Bitmap& drawing, const Rect& box) const {
    Bitmap text = BitmapCloneBlank(drawing);
    BitmapCopyRect(page_, box.left, box.top, text.width(), text.height(), text, 0, 0);
    MaskRemove(text, drawing);
    MaskKeep(text, hull);
    return !CcrExtract(text, {.least_height = y_inch_ / 20}).empty();
  }

  // Ink goes all the way round, and not far out. Nothing otherwise.
  Bitmap StrokeAround(const Bitmap& hull, const Bitmap& drawing) const {
    Bitmap area = BitmapClone(hull);
    const int32_t thickest = y_inch_ / 20;
    for (int32_t thickness = 0; thickness < thickest; ++thickness) {
      Bitmap shell = MaskAfter(MorphDilate, area, thickness % 2 == 0 ? kStrelPlus3 : kStrelBox3x3);
      MaskRemove(shell, area);
      const int64_t covered = 100 * InkWithin(shell, drawing), whole = BitmapCountPixels(shell);
      if (thickness == 0 && covered < 80 * whole) break;
      MaskAdd(area, shell);
      if (covered >= 20 * whole) continue;
      MaskRemove(area, MaskAfter(MorphErode, hull, kStrelBox5x5));
      MaskKeep(area, drawing);
      return area;
    }
    return BitmapCloneBlank(drawing);
  }

  const Bitmap& page_;
  const int32_t x_inch_, y_inch_;
};

// The component alone, in an image of its box.
Bitmap DrawingOf(const CcrObject& object, const Bitmap& page) {
  const Rect& box = object.box;
  Bitmap drawing = BitmapForBox(box);
  ExtractComponents({page, box},
                    {.with_shapes = true, .least_width = box.Width(), .least_height = box.Height()},
                    [&](const IpFoundComponent& component) {
                      RunRecordsDraw(component, drawing, {.x0 = box.left, .y0 = box.top});
                      return IpNext::kStop;
                    });
  return drawing;
}

void EraseFromPage(const Bitmap& ink, const Rect& box) {
  for (int32_t y = 0; y < ink.height(); ++y) {
    uint8_t* const row = CurrentPage().Row(box.top + y);
    BitRowVisitRuns(ink.Row(y), 0, ink.width(), [&](int32_t first, int32_t last) {
      BitSpanClear(row, box.left + first, box.left + last);
    });
  }
}

}  // namespace

void ErasePageRings() {
  const Bitmap page = PageView(CurrentPage());
  const RingSearch search(page, CurrentPage());
  for (const CcrObject& object : search.Candidates()) {
    const Bitmap drawing = DrawingOf(object, page);
    EraseFromPage(search.RingsOf(drawing, object.box), object.box);
  }
}

}  // namespace dorvane
