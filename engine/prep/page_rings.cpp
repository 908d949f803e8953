#include "engine/prep/page_rings.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>

#include "engine/bitmap/bit_rows.h"
#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_changes.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/engine_vector.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_table.h"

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

// The convex hull of a shape.
class Hull {
 public:
  explicit Hull(const RunShape& shape) : box_(shape.box) {
    for (int32_t y = box_.top; y <= box_.bottom; ++y) {
      left_.push_back(shape.Row(y).front().first);
      right_.push_back(-shape.Row(y).back().last);
    }
    StretchToHull(left_);
    StretchToHull(right_);
    for (int32_t& right : right_) right = -right;
  }

  // The area of a shape against its spread tells an ellipse, however it lies: it has 4 pi, the most
  // of all. A box that is askew, whose sides aren't known as rules, has 12.
  bool IsRound() const {
    constexpr double kLeast = 12.4;
    const double x0 = (box_.left + box_.right) / 2.0, y0 = box_.Height() / 2.0;
    double area = 0, x_sum = 0, y_sum = 0, xx = 0, xy = 0, yy = 0;
    for (size_t row = 0; row < left_.size(); ++row) {
      const double n = right_[row] - left_[row] + 1, x = (left_[row] + right_[row]) / 2.0 - x0;
      const double y = static_cast<double>(row) - y0;
      area += n;
      x_sum += n * x;
      y_sum += n * y;
      xx += n * (x * x + (n * n - 1) / 12);
      xy += n * x * y;
      yy += n * y * y;
    }
    const double across = xx - x_sum * x_sum / area, down = yy - y_sum * y_sum / area;
    const double both = xy - x_sum * y_sum / area;
    return area * area >= kLeast * std::sqrt(across * down - both * both);
  }

  // In an image of `part`, which has all of it.
  Bitmap DrawnIn(const Rect& part) const {
    Bitmap hull = BitmapForBox(part);
    for (size_t row = 0; row < left_.size(); ++row) {
      BitSpanSet(hull.Row(box_.top - part.top + static_cast<int32_t>(row)), left_[row] - part.left,
                 right_[row] - part.left);
    }
    return hull;
  }

 private:
  Rect box_;
  EngineVector<int32_t> left_, right_;  // ends of each row
};

int64_t InkWithin(const Bitmap& ink, const Bitmap& area) {
  Bitmap within = BitmapClone(ink);
  MaskKeep(within, area);
  return BitmapCountPixels(within);
}

struct Ring {
  RunShape hull;     // of what it surrounds
  RunShape strokes;  // its ink
};
using Rings = EngineVector<Ring>;

// The ink of an image that fills `box` of the page, as a part of the page.
RunShape PagePart(const Bitmap& ink, const Rect& box) {
  RunShape shape = BitmapToRunShape(ink);
  if (!shape.IsEmpty()) RunShapeExpandX(shape, 0, box.left, box.top);
  return shape;
}

// What a host's zone shows is the host's own.
bool ReachesHostZone(const Rect& box) {
  for (const int zone : ZoneWalk(kEveryZone)) {
    if (ZoneIsOfHost(zone) && RectsOverlap(ZoneGetBox(zone), box)) {
      return true;
    }
  }
  return false;
}

class RingSearch {
 public:
  RingSearch(const Bitmap& page, const PageRecord& record)
      : page_(page), x_inch_(record.x_resolution), y_inch_(record.y_resolution) {}

  // Rings are looked for in components that are large and sparse enough to have one, and have two
  // runs or more on as many rows. Slanted lines have one, and boxes that may be the whole page.
  Rings FindRings(const CcrResult& pieces) const {
    Rings rings;
    const auto may_have_ring = [this](const Rect& box, int64_t ink, int32_t runs) {
      return box.Width() >= LeastWidth() && runs - box.Height() >= LeastHeight() &&
             3 * ink < RectArea(box) && !ReachesHostZone(box);
    };
    // Few pages have any, so these are taken one by one. Only they are as large as their box.
    for (const CcrObject& piece : pieces) {
      const Rect& box = piece.box;
      if (!may_have_ring(box, piece.pixel_count, piece.run_count)) continue;
      ExtractComponents(
          {page_, box},
          {.with_shapes = true, .least_width = box.Width(), .least_height = box.Height()},
          [&](const IpFoundComponent& found) {
            Bitmap drawing = BitmapForBox(box);
            RunRecordsDraw(found, drawing, {.x0 = box.left, .y0 = box.top});
            AddRings(drawing, box, rings);
            return IpNext::kGoOn;
          });
    }
    return rings;
  }

 private:
  // Adds the rings that a drawing holds, which fills `box` of the page.
  void AddRings(const Bitmap& drawing, const Rect& box, Rings& rings) const {
    const Bitmap rules = MaskLongRuns(drawing, x_inch_ / 2, y_inch_ / 2);
    Bitmap strokes = BitmapClone(drawing);
    MaskRemove(strokes, rules);
    if (BitmapIsEmpty(strokes)) return;  // as of frames
    Bitmap crossings = MaskClosedByBox(strokes, y_inch_ / 25, y_inch_ / 25);
    MaskKeep(crossings, rules);
    MaskAdd(strokes, crossings);

    const Rect whole = {0, 0, drawing.width() - 1, drawing.height() - 1};
    const Rect inside = RectGrown(whole, -1, -1);
    const int32_t reach = 2 * ThickestStroke();
    for (const CcrObject& hole : CcrExtract(strokes, {.connectivity = IpConnectivity::kFour,
                                                     .white = true,
                                                     .with_shapes = true,
                                                     .least_width = LeastWidth(),
                                                     .least_height = LeastHeight()})) {
      if (hole.shape.IsEmpty() || RectIntersection(hole.box, inside) != hole.box) continue;
      const Hull outline(hole.shape);
      if (!outline.IsRound()) continue;
      const Rect part = RectIntersection(RectGrown(hole.box, reach, reach), whole);
      const Rect on_page = {box.left + part.left, box.top + part.top, box.left + part.right,
                            box.top + part.bottom};
      const Bitmap hull = outline.DrawnIn(part), ink = MaskPart(drawing, part);
      if (!HoldsText(hull, ink, on_page)) continue;
      Bitmap stroke = StrokeAround(hull, ink);
      MaskRemove(stroke, MaskPart(rules, part));
      if (BitmapIsEmpty(stroke)) continue;
      rings.push_back({PagePart(hull, on_page), PagePart(stroke, on_page)});
    }
  }

  int32_t LeastWidth() const { return x_inch_ * 2 / 5; }
  int32_t LeastHeight() const { return y_inch_ / 5; }
  int32_t ThickestStroke() const { return y_inch_ / 10; }

  // Other ink as high as letters.
  bool HoldsText(const Bitmap& hull, const Bitmap& drawing, const Rect& box) const {
    Bitmap text = MaskPart(page_, box);
    MaskRemove(text, drawing);
    MaskKeep(text, hull);
    return !CcrExtract(text, {.least_height = y_inch_ / 20}).empty();
  }

  // Ink goes all the way round, and not far out, even where the pen went round twice. Nothing
  // otherwise.
  Bitmap StrokeAround(const Bitmap& hull, const Bitmap& drawing) const {
    Bitmap area = BitmapClone(hull);
    for (int32_t thickness = 0; thickness < ThickestStroke(); ++thickness) {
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

// A round stamp has two rims with an inscription between them.
class Stamp {
 public:
  Stamp(const Ring& outer, const Ring& inner, const PageRecord& page)
      : outer_(outer),
        inner_(inner),
        x_inch_(page.x_resolution),
        y_inch_(page.y_resolution),
        box_(RectIntersection(RectGrown(outer.hull.box, x_inch_ / 4, y_inch_ / 4), page.Box())) {}

  static bool AreRims(const Ring& outer, const Ring& inner) {
    const Rect &out = outer.hull.box, &in = inner.hull.box;
    return RectIntersection(in, out) == in && in != out && 2 * in.Width() > out.Width() &&
           10 * std::abs(in.left + in.right - out.left - out.right) < out.Width() &&
           10 * std::abs(in.top + in.bottom - out.top - out.bottom) < out.Height();
  }

  bool Has(const Ring& ring) const { return &ring == &outer_ || &ring == &inner_; }

  // Whether there is no print beside it.
  bool StandsAlone(const Bitmap& page) const {
    Bitmap stamp = BitmapForBox(box_);
    Draw(outer_.hull, stamp);
    Draw(outer_.strokes, stamp);
    Bitmap others = MaskPart(page, box_);
    MaskRemove(others, MaskAfter(MorphDilate, stamp, kStrelBox5x5));
    const auto is_print = [this](const IpFoundComponent& found) {
      return std::max(found.width, found.height) >= y_inch_ / 30;
    };
    return CcrExtract(others, {}, is_print).empty();
  }

  // Letters that go round can't be read. Print below the stamp stands in lines.
  void EraseInscription(const Bitmap& page) const {
    Bitmap between = BitmapForBox(box_), middle = BitmapForBox(box_);
    Draw(outer_.hull, between);
    Draw(inner_.hull, middle);
    MaskRemove(between, middle);
    Bitmap ink = MaskPart(page, box_);
    MaskRemove(ink, MaskLongRuns(ink, x_inch_ / 2, y_inch_ / 2));
    const CcrResult letters = CcrExtract(ink, {.with_shapes = true});
    for (const CcrObject& letter : letters) {
      if (10 * RunShapeCountInk(letter.shape, between) < 9 * letter.pixel_count) continue;
      if (StandsInLine(letter.box, letters)) continue;
      RunShape shape = letter.shape;
      RunShapeExpandX(shape, 0, box_.left, box_.top);
      PageErase(shape);
    }
  }

 private:
  void Draw(const RunShape& part, Bitmap& image) const {
    RunShapeDraw(part, image, {.x0 = box_.left, .y0 = box_.top});
  }

  // Only two or three letters of an inscription are on one level.
  bool StandsInLine(const Rect& letter, const CcrResult& letters) const {
    constexpr ptrdiff_t kFewest = 4;
    const int32_t level = y_inch_ / 100, reach = x_inch_ / 4;
    const auto is_on_line = [&](const CcrObject& other) {
      return std::abs(other.box.left - letter.left) <= reach &&
             (std::abs(other.box.bottom - letter.bottom) <= level ||
              std::abs(other.box.top - letter.top) <= level);
    };
    return std::ranges::count_if(letters, is_on_line) >= kFewest;
  }

  const Ring &outer_, &inner_;
  const int32_t x_inch_, y_inch_;
  const Rect box_;
};

}  // namespace

bool ErasePageRings(const CcrResult& pieces) {
  const Bitmap page = PageView(CurrentPage());
  const Rings rings = RingSearch(page, CurrentPage()).FindRings(pieces);
  EngineVector<Stamp> over_print, pictures;
  for (const Ring& outer : rings) {
    for (const Ring& inner : rings) {
      if (!Stamp::AreRims(outer, inner)) continue;
      const Stamp stamp(outer, inner, CurrentPage());
      (stamp.StandsAlone(page) ? pictures : over_print).push_back(stamp);
    }
  }
  for (const Ring& ring : rings) {
    const auto has_ring = [&ring](const Stamp& stamp) { return stamp.Has(ring); };
    if (std::ranges::none_of(pictures, has_ring)) PageErase(ring.strokes);
  }
  for (const Stamp& stamp : over_print) stamp.EraseInscription(page);
  return !rings.empty();
}

}  // namespace dorvane
