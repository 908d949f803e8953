/*
 * Parts lines of large type, such as headings wider than the column below, from text zones made of
 * several boxes. The largest box of a zone is taken for its column, and LargeTypeSearch looks
 * through each band that reaches an inch or more beyond it. BoxText measures the type and finds
 * the gaps. Lines found become zones of their own and are cut out of the old one.
 */
#include "engine/prep/large_type.h"

#include <algorithm>
#include <utility>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/morphology.h"
#include "engine/bitmap/rect_list.h"
#include "engine/bitmap/run_shape.h"
#include "engine/prep/zone_image_stats.h"
#include "engine/zones/page_record.h"
#include "engine/zones/zone_filter.h"
#include "engine/zones/zone_shape.h"
#include "engine/zones/zone_table.h"

namespace dorvane {
namespace {

// The text in a box of the page, its letters joined to words.
class BoxText {
 public:
  BoxText(const Bitmap& ink, const ReductionShifts& shifts, const Rect& box)
      : shifts_(shifts), left_(box.left >> shifts.x) {
    const int32_t top = box.top >> shifts.y;
    words_ = Bitmap((box.right >> shifts.x) - left_ + 1, (box.bottom >> shifts.y) - top + 1);
    BitmapBlit(ink, left_, top, words_.width(), words_.height(), words_, 0, 0, kIpBlitOr);
    // A fifteenth of an inch: 20 pixels at 300 dpi, or 2 cells at a shift of 3. In a narrow box
    // the gap is kept below the width.
    const int32_t letter_gap = (CurrentPage().x_resolution / 15) >> shifts.x;
    RunLengthClose(words_, words_, std::min(letter_gap, words_.width() - 1));
  }

  // In reduced rows, which will do because heights are only compared with others taken at the same
  // shifts.
  int32_t TypeHeight() const { return ColumnRunMedian(words_, IpRunMeasure::kBlack); }

  // What white parts from top to bottom, in columns of the page.
  EngineVector<ShapeRun> Parts() const {
    // Rounded up to whole groups of eight: 21 columns get 24 entries.
    EngineVector<int32_t> profile((static_cast<size_t>(words_.width()) + 7) / 8 * 8);
    BitmapColumnProfile(words_, {0, 0, words_.width() - 1, words_.height() - 1}, profile);
    EngineVector<ShapeRun> parts;
    bool is_inside = false;
    for (int32_t x = 0; x < words_.width(); ++x) {
      const bool has_ink = profile[static_cast<size_t>(x)] != 0;
      const int32_t column = (left_ + x) << shifts_.x;
      if (has_ink && !is_inside) parts.push_back({column, column});
      // A part ends with the last page column of its cell: at a shift of 3, cell 12 reaches from
      // 96 to 103.
      if (has_ink) parts.back().last = column + (1 << shifts_.x) - 1;
      is_inside = has_ink;
    }
    return parts;
  }

 private:
  ReductionShifts shifts_;
  int32_t left_;
  Bitmap words_;
};

class LargeTypeSearch {
 public:
  LargeTypeSearch(const Bitmap& ink, const ReductionShifts& shifts, const Rect& column)
      : ink_(ink), shifts_(shifts), column_(column) {}

  // The line of large type that begins or ends far outside the column and fills the height of the
  // band; empty without one.
  Rect FindIn(const Rect& band) {
    const int32_t least_reach = CurrentPage().x_resolution;
    // A band that reaches out on both sides is searched from the left.
    const bool is_left = column_.left - band.left >= least_reach;
    if (!is_left && band.right - column_.right < least_reach) return {};
    EngineVector<ShapeRun> parts = BoxText(ink_, shifts_, band).Parts();
    // The search starts at the outer end, so for a band reaching right the parts run from right to
    // left.
    if (!is_left) std::ranges::reverse(parts);
    const auto end = std::ranges::find_if_not(parts, [&](const ShapeRun& part) {
      return IsLarge({part.first, band.top, part.last, band.bottom});
    });
    // Either the outermost part isn't large or the band has no ink.
    if (end == parts.begin()) return {};
    Rect line = band;
    // The cut goes through the middle of the gap: between a large part ending at 200 and a small
    // one from 261, the line ends at 230.
    if (end != parts.end() && is_left) line.right = (end[-1].last + end->first) / 2;
    if (end != parts.end() && !is_left) line.left = (end->last + end[-1].first) / 2;
    return line.Width() >= least_reach ? line : Rect();
  }

 private:
  bool IsLarge(const Rect& box) {
    if (type_height_ == 0) type_height_ = BoxText(ink_, shifts_, column_).TypeHeight();
    // One and a half times the column's type: against 6 rows, 9 are large and 8 aren't.
    return 2 * BoxText(ink_, shifts_, box).TypeHeight() >= 3 * type_height_;
  }

  const Bitmap& ink_;
  const ReductionShifts shifts_;
  const Rect column_;
  int32_t type_height_ = 0;  // of the column; measured when it's asked for
};

bool MayHoldColumn(int zone) {
  // A zone of a single box has no band that could reach beyond its column.
  return ZoneRectList(zone).size() > 1 && ZoneGetType(zone) == ZoneType::kPlain &&
         !ZoneIsOfHost(zone) && !ZoneIsInvertedFlag(zone);
}

}  // namespace

void ZonesPartLargeType(const Bitmap& ink, const ReductionShifts& shifts) {
  for (const int zone : ZoneWalk(ZoneClass::kText)) {
    if (!MayHoldColumn(zone)) continue;
    const RectList bands = RunShapeToRectList(RectListToRunShape(ZoneRectList(zone)));
    // The column is among the bands too, but reaches nowhere beyond itself, so FindIn returns
    // nothing for it.
    LargeTypeSearch search(ink, shifts, *std::ranges::max_element(bands, {}, RectArea));
    RectList column = bands;
    for (const Rect& band : bands) {
      const Rect line = search.FindIn(band);
      if (line.IsEmpty()) continue;
      // One pixel more on each side keeps the old zone from touching the new one. The loop runs
      // over `bands`, which stays whole while `column` is cut.
      RectListSubtractBox(column, RectGrown(line, 1, 1));
      ZoneUpdate(kNewZone, {{ZoneProperty::kClass, ZoneClass::kText}}, RectList{line});
    }
    if (column != bands) ZoneUpdate(zone, {}, std::move(column));
  }
}

}  // namespace dorvane
