/*
 * Measures in how many rows each text zone has marks along the left and right edge of the page,
 * and compares that with the height of its text. MarkSizesFor derives from the zone's line
 * statistics which sizes count as marks, Margins gives the strips to look in, and
 * MarginPartRowCount extracts the ink there and counts its rows. MarginZonesReclassify first walks
 * over all text zones and sums up their areas; classes change only afterwards, since those sums
 * decide whether they change at all.
 */
#include "engine/prep/margin_zones.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <span>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/components.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/shape_drawing.h"
#include "engine/prep/mask_steps.h"
#include "engine/prep/page_strips.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/runtime/median.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"
#include "engine/zones/zoning_labels.h"
#include "ipcore/ip_trig.h"

namespace dorvane {
namespace {

enum class Side { kLeft, kRight };

// Sizes of marks, in pixels, by what is known of the zone's text.
struct MarkSizes {
  int32_t least_width = 0, least_height = 0, greatest_height = 0;
  int32_t large_width = 0, large_height = 0;  // larger than parts of letters
  int32_t text_height = 0;                    // of all lines of the zone
};

MarkSizes MarkSizesFor(int zone, const Rect& box, const PageRecord& page) {
  const int32_t x_resolution = page.x_resolution, y_resolution = page.y_resolution;
  const int32_t width = box.Width(), height = box.Height();
  const ZoneImageStats* const stats = ZoneImageStatsOf(zone);
  int32_t line_height = stats != nullptr ? stats->line_height : 0;
  int32_t line_count = stats != nullptr ? stats->line_count : 0;
  const int32_t run = stats != nullptr ? stats->run_length : 0;

  MarkSizes sizes;
  // Without line statistics, half the zone's height counts as text. At 300 pixels to the inch, a
  // zone 1000 high is taken to have 10 lines of 50 rows, which makes 500 rows of text.
  if (line_height < 1 || line_count < 1) {
    line_height = y_resolution / 6;
    line_count = std::max(height / std::max(2 * line_height, 1), 1);
    sizes.text_height = height / 2;
  } else {
    sizes.text_height = std::min(height, line_count * line_height);
  }

  const int32_t run_down = run * y_resolution / x_resolution;
  const bool is_wide = width >= 3 * x_resolution;
  sizes.least_width = is_wide ? 2 * run : run;
  sizes.least_height = is_wide ? 2 * run_down : run_down;
  if (width < x_resolution) {
    sizes.greatest_height = 2 * y_resolution;
    sizes.large_height = std::max(y_resolution / 24, run_down);
    sizes.large_width = std::max(x_resolution / 24, run);
    return sizes;
  }
  const int32_t part = is_wide ? 20 : 24;
  sizes.greatest_height = std::max({y_resolution / 4, line_height, height / line_count});
  // For example, at 300 pixels to the inch with runs of 4 and lines of 40, a wide zone gets
  // max(15, min(20, 20)) = 20, a narrower one max(12, min(20, 10)) = 12.
  sizes.large_height =
      std::max(y_resolution / part, std::min(5 * run_down, line_height / (is_wide ? 2 : 4)));
  sizes.large_width = std::max(x_resolution / part, std::min(5 * run, line_height / 5));
  return sizes;
}

// The margins of a page, which lean with its text when it was turned.
class Margins {
 public:
  Margins(const PageRecord& page, int32_t angle, int32_t width)
      : page_(page), left_(width), right_(page.width - width - 1), is_turned_(angle != 0) {
    int32_t sine = 0;
    // The sine comes with 15 fractional bits, so 16384 means a half.
    IpSinQ15(nullptr, angle, &sine);
    slope_ = -sine / 32768.0;
  }

  // The inch of the zone's rows along the margin; nothing when the zone stays out of it.
  EngineVector<OrthoPolygon> PartsOf(const Rect& box, Side side) const {
    const int32_t inch = page_.x_resolution;
    const int32_t top_shift = ShiftAt(box.top), bottom_shift = ShiftAt(box.bottom);
    // A turned page can give two parts for one side, one upright and one leaning. They may
    // overlap; the caller draws them into one mask, so shared ink counts once.
    EngineVector<OrthoPolygon> parts;
    const auto add = [&](int32_t top_left, int32_t top_right, int32_t bottom_right,
                         int32_t bottom_left) {
      OrthoPolygon& part = parts.emplace_back();
      part.points = {{top_left, box.top},
                     {top_right, box.top},
                     {bottom_right, box.bottom},
                     {bottom_left, box.bottom}};
      PolygonUpdateBounds(part);
    };
    if (side == Side::kLeft) {
      if (box.left < left_) add(box.left, inch, inch, box.left);
      // The shift is least in the bottom row when the slope is positive, else in the top row. If
      // the zone stays out of the leaning margin there, it does so in its other rows too.
      const int32_t nearest = box.left + (slope_ >= 0 ? bottom_shift : top_shift);
      if (is_turned_ && nearest < left_) add(0, inch - top_shift, inch - bottom_shift, 0);
    } else {
      const int32_t edge = page_.width - 1;
      if (box.right > right_) add(edge + 1 - inch, box.right, box.right, edge + 1 - inch);
      const int32_t nearest = box.right + (slope_ >= 0 ? top_shift : bottom_shift);
      if (is_turned_ && nearest > right_) {
        add(edge - inch - top_shift, edge, edge, edge - inch - bottom_shift);
      }
    }
    return parts;
  }

  // Whether a mark reaches to within `reach` pixels of the margin.
  bool Reaches(const Rect& mark, Side side, int32_t reach) const {
    const int32_t shift = ShiftAt(mark.top + mark.Height() / 2);
    return side == Side::kLeft ? std::min(mark.left, mark.left + shift) < left_ + reach
                               : std::max(mark.right, mark.right + shift) > right_ - reach;
  }

 private:
  // Zero at the middle row, with opposite signs above and below: on a page 3000 high with a slope
  // of 0.01, row 500 gives about 10 columns and row 2500 about -10.
  int32_t ShiftAt(int32_t row) const {
    return static_cast<int32_t>((page_.height / 2 - row) * slope_);
  }

  const PageRecord& page_;
  int32_t left_, right_;  // the first column behind the left margin, the last before the right one
  bool is_turned_;
  double slope_ = 0;
};

// Which rows of an area hold some of the boxes.
EngineVector<bool> RowsCovered(std::span<const Rect> boxes, const Rect& area) {
  EngineVector<bool> rows(static_cast<size_t>(area.Height()));
  for (const Rect& box : boxes) {
    const Rect shared = RectIntersection(box, {box.left, area.top, box.right, area.bottom});
    std::fill_n(rows.begin() + (shared.top - area.top), shared.Height(), true);
  }
  return rows;
}

// In a wide zone, marks only count together with the large ink that they belong to.
int32_t RowsOfGroups(std::span<const Rect> marks, std::span<const Rect> large, const Rect& area) {
  EngineVector<int32_t> widths;
  for (const Rect& box : large) widths.push_back(box.Width());
  // There is at least one width: MarginPartRowCount calls this only with marks left in `near`, and
  // each of those is in `large` too.
  const int32_t median = Median(widths);

  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  const int32_t x0 = area.left >> x_shift, y0 = area.top >> y_shift;
  const DrawPlace place = {.x0 = x0, .y0 = y0, .x_shift = -x_shift, .y_shift = -y_shift};
  Bitmap seeds((area.right >> x_shift) - x0 + 1, (area.bottom >> y_shift) - y0 + 1);
  Bitmap groups = BitmapCloneBlank(seeds);
  RectListDraw(marks, seeds, place);
  RectListDraw(large, groups, place);
  const int32_t inch = CurrentPage().x_resolution;
  // Closing the gaps joins neighbouring large ink along the rows; closing the inverse afterwards
  // drops runs too short to be a group. With an inch of 300, a median width of 20 and a shift of
  // 3, the lengths are 7 and 10 cells, the second at most half the strip.
  RunLengthClose(groups, groups, std::max((3 * median) >> x_shift, inch >> (x_shift + 3)));
  Bitmap gaps = MaskInverse(groups);
  RunLengthClose(gaps, gaps, std::min(groups.width() / 2, (4 * median) >> x_shift));
  const Bitmap reached = MaskReached(seeds, MaskInverse(gaps), ReconstructMode::kEightConnected);

  int32_t rows = 0;
  for (int y = 0; y < reached.height(); ++y) {
    rows += RectCountInk({0, y, reached.width() - 1, y}, reached) > 0;
  }
  // A row of cells stands for 1 << y_shift rows of the page.
  return rows << y_shift;
}

// The rows in which the zone has marks along the margin.
int32_t MarginPartRowCount(int zone, const Margins& margins, Side side, const MarkSizes& sizes) {
  const PageRecord& page = CurrentPage();
  const Rect zone_box = ZoneGetBox(zone);
  const EngineVector<OrthoPolygon> parts = margins.PartsOf(zone_box, side);
  Rect area;
  for (const OrthoPolygon& part : parts) BoxUnion(area, part.bounds);
  area = RectIntersection(area, page.Box());
  if (area.IsEmpty()) return 0;

  const int x_shift = ZoningShiftX(1), y_shift = ZoningShiftY(1);
  const Rect cells = {area.left >> x_shift, area.top >> y_shift, area.right >> x_shift,
                      area.bottom >> y_shift};
  // Widened to whole cells: with a shift of 3, columns 13 to 30 are cells 1 to 3, which cover 8 to
  // 31.
  area = {cells.left << x_shift, cells.top << y_shift, ((cells.right + 1) << x_shift) - 1,
          ((cells.bottom + 1) << y_shift) - 1};
  const PolygonPlace place = {x_shift, y_shift, cells.left, cells.top};
  Bitmap mask(cells.Width(), cells.Height());
  Bitmap shape = BitmapCloneBlank(mask);
  for (const OrthoPolygon& part : parts) PolygonFill(part, mask, place);
  ZonePaint(zone, shape, place);
  // Only cells that the zone itself holds stay, so marks in other zones don't count against it.
  MaskKeep(mask, shape);

  const Bitmap image = PageRows(page, 0, page.height);
  const RunShape region = BitmapToRunShape(mask);
  RectList beyond, near, large;
  if (!region.IsEmpty()) {
    const ShapeScale scale = {x_shift, y_shift, cells.left, cells.top};
    for (const CcrObject& mark :
         CcrExtract({image, region, scale}, {.white = ZoneIsInvertedFlag(zone)})) {
      const Rect& box = mark.box;
      if (box.Height() > sizes.greatest_height || box.Height() < sizes.least_height ||
          box.Width() < sizes.least_width) {
        continue;
      }
      // Small marks count in the margin itself; for the sixth of an inch beside it, only large
      // ones do.
      if (margins.Reaches(box, side, 0)) beyond.push_back(box);
      if (box.Height() <= sizes.large_height && box.Width() <= sizes.large_width) continue;
      large.push_back(box);
      if (margins.Reaches(box, side, page.x_resolution / 6)) near.push_back(box);
    }
  }
  const EngineVector<bool> rows = RowsCovered(beyond, area);
  // A large mark near the margin counts only if some of its rows hold a mark within the margin;
  // otherwise it may just be where the text begins.
  std::erase_if(near, [&](const Rect& box) {
    const auto first = rows.begin() + (box.top - area.top);
    return std::find(first, first + box.Height(), true) == first + box.Height();
  });
  if (near.empty()) return 0;
  if (zone_box.Width() > 2 * page.x_resolution) return RowsOfGroups(near, large, area);
  const EngineVector<bool> marked = RowsCovered(near, area);
  return static_cast<int32_t>(std::ranges::count(marked, true));
}

}  // namespace

void MarginZonesReclassify(int32_t angle, int32_t margin) {
  const PageRecord& page = CurrentPage();
  const Margins margins(page, angle, margin);
  EngineVector<std::pair<int, int32_t>> noisy;  // zones and their sides
  int64_t text_area = 0, noisy_area = 0;
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    // Taken back first, so nothing stays from an earlier call, not even in a zone with an empty
    // box.
    ZoneSetInt(zone, ZoneProperty::kMarginSide, 0);
    const Rect box = ZoneGetBox(zone);
    if (box.IsEmpty()) continue;
    const MarkSizes sizes = MarkSizesFor(zone, box, page);
    // At 300 pixels to the inch, a width of 1200 gives 7200 / 1200 = 6, so marks must fill over a
    // sixth of the text's height. Up to three inches it's an eighth, from eight inches on a third.
    const int32_t weight = std::clamp(24 * page.x_resolution / box.Width(), 3, 8);
    const auto is_noise = [&](Side side) {
      return MarginPartRowCount(zone, margins, side, sizes) * weight > sizes.text_height;
    };
    // 1 for left, 2 for right, 3 for both.
    const int32_t sides = (is_noise(Side::kLeft) ? 1 : 0) + (is_noise(Side::kRight) ? 2 : 0);
    text_area += RectArea(box);
    if (sides == 0) continue;
    noisy_area += RectArea(box);
    noisy.emplace_back(zone, sides);
  }
  // When most of the text reaches into the margins, the page was cut tight.
  if (2 * noisy_area > text_area) return;
  for (const auto& [zone, sides] : noisy) {
    ZoneUpdate(zone,
               {{ZoneProperty::kMarginSide, sides}, {ZoneProperty::kClass, ZoneClass::kBlank}});
  }
}

}  // namespace dorvane
