/*
 * Answers geometric questions about two regions, or about one region and its page: which stands
 * above, what lies between, how far they are apart or shifted. Several tests use two measures, the
 * box and the extent in `across` or `down`. At the centre is LaAbove, which counts shared columns,
 * marks obstacles in `page.scan_buffer` and checks how much is left free; the caption and
 * neighbour tests build on it. The buffer belongs to the page, so two such calls on one page
 * mustn't run at the same time.
 */
#include "engine/layout/region_relations.h"

#include <algorithm>
#include <cstdlib>

namespace dorvane {
namespace {

constexpr int32_t kNear = 35;
constexpr int32_t kNearPicture = 86;  // this and the next: what still continues a flow of text
constexpr int32_t kNearText = 149;

// Rounds to the nearest whole for values from 0 up, in 64 bits so that the product can't overflow.
int32_t Percent(int32_t value, int32_t percent) {
  return static_cast<int32_t>((int64_t{value} * percent + 50) / 100);
}

bool OverlapsDown(const LARgn& a, const LARgn& b) {
  return a.Bottom() >= b.Top() && a.Top() <= b.Bottom();
}
bool OverlapsAcross(const LARgn& a, const LARgn& b) {
  return a.Right() >= b.Left() && a.Left() <= b.Right();
}

// The columns that two regions share, and how much of them obstacles leave free.
struct SharedColumns {
  // The start never falls below 0, because columns index the scan buffer. Without shared columns
  // `free` is 0 or less: 0 to 50 and 100 to 150 give 50 - 100 + 1 = -49.
  SharedColumns(const LaExtent& a, const LaExtent& b)
      : start(std::max({a.start, b.start, 0})),
        end(std::min(a.end, b.end)),
        free(end - start + 1) {}
  void Cover(int32_t x) {
    // The last column is never taken off, so 100 to 199 starts with 100 free columns and keeps at
    // least 1.
    if (x >= start && x < end) --free;
  }

  int32_t start;
  int32_t end;
  int32_t free;
};

// What stands between two regions, one above the other, column by column.
class Gap {
 public:
  Gap(LaPage& page, const LARgn& above, const LARgn& below, bool use_extent)
      : page_(page),
        above_(above),
        below_(below),
        use_extent_(use_extent),
        shared_({above.Left(), above.Right()}, {below.Left(), below.Right()}),
        shared_extent_(above.across, below.across) {
    // With extents in use the range spans both measures, since one pass over the buffer serves the
    // two counts. It is then cut to the size of the buffer.
    start_ = use_extent ? std::min(shared_.start, shared_extent_.start) : shared_.start;
    end_ = use_extent ? std::max(shared_.end, shared_extent_.end) : shared_.end;
    end_ = std::min(end_, static_cast<int32_t>(page.scan_buffer.size()) - 1);
  }

  // Whether the regions share enough columns, each with its own measure of the narrower one.
  bool IsWide(int32_t width_percent, int32_t extent_percent) const {
    // Passing one of the measures is enough. Where the narrower region is 200 wide, 28 percent
    // asks for 56 free columns.
    const int32_t width = std::min(above_.Width(), below_.Width());
    const int32_t extent = std::min(above_.across.Width(), below_.across.Width());
    return shared_.free >= Percent(width, width_percent) ||
           (use_extent_ && shared_extent_.free >= Percent(extent, extent_percent));
  }

  void PlaceObstacles(const LaObstacles& obstacles) {
    // 1 marks a free column and 0 a covered one. The refill has to come first: Cover skips columns
    // that are 0, so marks from an earlier call would hide obstacles.
    if (end_ > start_) {
      std::fill(page_.scan_buffer.begin() + start_, page_.scan_buffer.begin() + end_, 1);
    }
    // Text as a whole goes before the list of candidates, which is read only without it.
    if (obstacles.text) {
      for (const LATextRgn& text : page_.regions.texts) {
        const bool parts = text.IsBodyText() || obstacles.any_text || LaPartsText(text);
        if (parts && Holds(text)) Cover(text);
      }
    } else if (obstacles.candidates != nullptr) {
      for (const LATextRgn* text : *obstacles.candidates) {
        if (text->IsBodyText() && Holds(*text)) Cover(*text);
      }
    }
    if (obstacles.pictures) {
      for (const LAPicRgn& picture : page_.regions.pictures) {
        if (!picture.merged && IsOther(picture) && picture.Bottom() > above_.Bottom() &&
            picture.Top() < below_.Top()) {
          Cover(picture);
        }
      }
    }
    if (obstacles.rulings || obstacles.linked_rulings) PlaceRulings(obstacles);
  }

 private:
  bool IsOther(const LARgn& region) const { return &region != &above_ && &region != &below_; }

  bool Holds(const LATextRgn& text) const {
    constexpr int32_t kJustAbove = 61;
    // A text that begins above both regions and ends below both runs past them and doesn't part
    // them.
    if (!IsOther(text) || (text.Top() < above_.Top() && text.Bottom() > below_.Bottom())) {
      return false;
    }
    if (text.Bottom() > above_.Bottom() && text.Top() < below_.Top()) return true;
    // Text within the rows of the upper region counts too if it ends shortly before the lower one.
    // With the upper from 100 to 300 and the lower from 320, a text from 250 to 290 is 30 away and
    // counts; one from 200 to 250 is 70 away and doesn't.
    return above_.Top() < text.Top() && text.Bottom() < above_.Bottom() &&
           text.Bottom() < below_.Top() && below_.Top() - text.Bottom() < kJustAbove;
  }

  void PlaceRulings(const LaObstacles& obstacles) {
    for (const LAHRulingRgn& ruling : page_.regions.h_rulings) {
      const bool parts = (ruling.link_b != 0 && obstacles.linked_rulings) ||
                         (ruling.link_b == 0 && !ruling.in_frame && obstacles.rulings);
      // Unlike pictures, rulings still count when they lie less than 35 units outside the gap.
      if (parts && IsOther(ruling) && ruling.Bottom() + kNear > above_.Bottom() &&
          ruling.Top() < below_.Top() + kNear) {
        Cover(ruling);
      }
    }
  }

  void Cover(const LARgn& obstacle) {
    const LaExtent columns =
        use_extent_ ? obstacle.across : LaExtent{obstacle.Left(), obstacle.Right()};
    const int32_t last = std::min(columns.end, end_ - 1);
    for (int32_t x = std::max(columns.start, start_); x <= last; ++x) {
      // A column under two obstacles is taken off once.
      if (page_.scan_buffer[x] == 0) continue;
      page_.scan_buffer[x] = 0;
      shared_.Cover(x);
      shared_extent_.Cover(x);
    }
  }

  LaPage& page_;
  const LARgn& above_;
  const LARgn& below_;
  bool use_extent_;
  SharedColumns shared_;
  SharedColumns shared_extent_;
  int32_t start_;
  int32_t end_;
};

}  // namespace

bool LaPartsText(const LATextRgn& region) {
  return region.subtype == TextRegionSubtype::kSetApart && region.aux && region.aux->join;
}

// The sums are twice the centres, so `dx` and `dy` are doubled distances. The centre of `b` has to
// lie at least a quarter as far down as across, or lower by half the smaller height: 100 across
// and 25 down just passes with 4 * 50 >= 200.
bool LaAboveGeom(const LARgn& a, const LARgn& b) {
  if (a.Top() >= b.Top()) return false;
  const int32_t dx = std::abs(b.LeftPlusRight() - a.LeftPlusRight());
  const int32_t dy = b.TopPlusBottom() - a.TopPlusBottom();
  return 4 * dy >= dx || dy >= std::min(a.Height(), b.Height());
}

// The first step asks for the right order and for shared columns, 28 percent of the box or 52 of
// the extent. The second places the obstacles and asks that 14 percent is still free; it is left
// out when no kind of obstacle is asked for.
bool LaAbove(LaPage& page, const LARgn& a, const LARgn& b, bool use_extent,
             const LaObstacles& obstacles) {
  if (!LaAboveGeom(a, b)) return false;
  Gap gap(page, a, b, use_extent);
  if (!gap.IsWide(28, 52)) return false;
  if (!obstacles.text && !obstacles.pictures && !obstacles.rulings && !obstacles.linked_rulings) {
    return true;
  }
  gap.PlaceObstacles(obstacles);
  return gap.IsWide(14, 14);
}

// Across, a region reaches here from the start of its extent to the right side of its box.
// Touching counts as overlapping.
bool LaExtentsOverlap(const LARgn& a, const LARgn& b) {
  return OverlapsDown(a, b) && b.Right() >= a.across.start && b.across.start <= a.Right();
}

// The shared part of the boxes as a rounded percentage of the smaller area. Regions that overlap
// in their extents alone get 0, and an area below 1 gives 100, which also avoids dividing by zero.
int32_t LaOverlapPercent(const LARgn& a, const LARgn& b) {
  if (!LaExtentsOverlap(a, b)) return 0;
  const int64_t area = std::min(a.Area(), b.Area());
  if (area < 1) return 100;
  const int64_t width =
      std::max(std::min(a.Right(), b.Right()) - std::max(a.Left(), b.Left()) + 1, 0);
  const int64_t height =
      std::max(std::min(a.Bottom(), b.Bottom()) - std::max(a.Top(), b.Top()) + 1, 0);
  return static_cast<int32_t>((area / 2 + width * height * 100) / area);
}

// The boxes have to share about 28 percent of the narrower width: a width of 101 asks for (100 *
// 28 + 78) / 100 = 28. With `lenient` the extents get a second chance at 52 percent, unless one
// region ends, box and extent, before the box of the other begins.
bool LaHorizontalOverlapOk(const LARgn& a, const LARgn& b, bool lenient) {
  const int32_t right = std::min(a.Right(), b.Right());
  const int32_t width = std::min(a.Width(), b.Width()) - 1;
  if (right - std::max(a.Left(), b.Left()) >= (width * 28 + 78) / 100) return true;
  if (!lenient || (a.Right() < b.Left() && a.across.end < b.Left()) ||
      (b.Right() < a.Left() && b.across.end < a.Left())) {
    return false;
  }
  const int32_t reach = std::min(a.Right() - a.across.start, b.Right() - b.across.start);
  return right - std::max(a.across.start, b.across.start) >= (reach * 52 + 102) / 100;
}

// The reach depends on the kind: a picture has to start less than 86 units below, a caption or
// set-apart text less than 149, and body text counts at whatever distance LaAbove accepts. A
// picture may overlap the region, a caption may not.
bool LaNeighbourBelow(LaPage& page, const LATextRgn& region) {
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged && picture.Bottom() >= region.Bottom() &&
        picture.Top() - region.Bottom() < kNearPicture &&
        LaHorizontalOverlapOk(region, picture, true)) {
      return true;
    }
  }
  for (const LATextRgn& text : page.regions.texts) {
    if (&text == &region) continue;
    const int32_t gap = text.Top() - region.Bottom();
    const bool beside_flow =
        text.subtype == TextRegionSubtype::kCaption || text.subtype == TextRegionSubtype::kSetApart;
    if (beside_flow && gap >= 0 && gap < kNearText && LaHorizontalOverlapOk(region, text, true)) {
      return true;
    }
    if (text.IsBodyText() && LaAbove(page, region, text, false)) return true;
  }
  return false;
}

// This isn't a mirror of LaNeighbourBelow: set-apart text doesn't count, and body text has to be
// in the same group, so the result depends on the grouping.
bool LaNeighbourAbove(LaPage& page, const LATextRgn& region) {
  for (const LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged && region.Top() >= picture.Top() &&
        region.Top() - picture.Bottom() < kNearPicture &&
        LaHorizontalOverlapOk(region, picture, true)) {
      return true;
    }
  }
  for (const LATextRgn& text : page.regions.texts) {
    if (&text == &region) continue;
    const int32_t gap = region.Top() - text.Bottom();
    if (text.subtype == TextRegionSubtype::kCaption && gap >= 0 && gap < kNearText &&
        LaHorizontalOverlapOk(region, text, true)) {
      return true;
    }
    if (text.IsBodyText() && text.group == region.group && LaAbove(page, text, region, false)) {
      return true;
    }
  }
  return false;
}

bool LaEdgesAligned(const LARgn& a, const LARgn& b) {
  if (&a == &b) return false;
  const bool tops = std::abs(a.Top() - b.Top()) <= kNear;
  const bool bottoms = std::abs(a.Bottom() - b.Bottom()) <= kNear;
  if (tops && bottoms) return true;
  if (bottoms) {  // the lower one has room to reach up as far as the other
    return (a.Top() < b.Top() && a.Top() >= b.down.start - kNear) ||
           (a.Top() > b.Top() && b.Top() >= a.down.start - kNear);
  }
  if (!tops) return false;
  // The shorter one needs room to reach down to the other's bottom: with 100 to 300 beside 110 to
  // 500, the first needs a `down.end` of at least 465.
  return (a.Bottom() < b.Bottom() && b.Bottom() <= a.down.end + kNear) ||
         (a.Bottom() > b.Bottom() && a.Bottom() <= b.down.end + kNear);
}

// Looks at the strip between the two, over the rows they share. A text or vertical ruling blocks
// it when it fits into the strip across and covers at least 11 percent of these rows, 22 of 200.
// Without shared rows the gap counts as clear.
bool LaGapClear(const LaPage& page, const LARgn& a, const LARgn& b) {
  const int32_t top = std::max(a.Top(), b.Top());
  const int32_t bottom = std::min(a.Bottom(), b.Bottom());
  const int32_t left = std::min(a.Right(), b.Right());
  const int32_t right = std::max(a.Left(), b.Left());
  if (bottom < top) return true;
  const int32_t need = (bottom - top + 1) * 11 / 100;
  const auto blocks = [&](const LARgn& region) {
    return region.Left() >= left && region.Right() <= right &&
           std::min(region.Bottom(), bottom) - std::max(region.Top(), top) >= need;
  };
  for (const LATextRgn& text : page.regions.texts) {
    if (blocks(text)) return false;
  }
  for (const LAVRulingRgn& ruling : page.regions.v_rulings) {
    if (blocks(ruling)) return false;
  }
  return true;
}

// A caption is flat and close: at a width of 400 it may be 72 high, start up to 25 units below the
// picture and stick out by less than 9 percent.
bool LaCaptionBelow(LaPage& page, const LARgn& picture, const LATextRgn& text) {
  return LaAbove(page, picture, text, false) && text.Height() * 100 <= text.Width() * 18 &&
         text.Top() - picture.Bottom() <= 25 && LaOutsidePercent(picture, text) < 9;
}

// How far `b` sticks out of `a`, as a percentage of `b`: across if they share columns, else down.
// A `b` that is 400 wide and reaches 20 past the left side gives 5. A size of 0 gives 0.
int32_t LaOutsidePercent(const LARgn& a, const LARgn& b) {
  const bool across = OverlapsAcross(a, b);
  const int32_t outside =
      across ? std::max(a.Left() - b.Left(), 0) + std::max(b.Right() - a.Right(), 0)
             : std::max(a.Top() - b.Top(), 0) + std::max(b.Bottom() - a.Bottom(), 0);
  const int32_t whole = across ? b.Width() : b.Height();
  return whole == 0 ? 0 : outside * 100 / whole;
}

bool LaPictureBetween(const LaPage& page, const LARgn& a, const LARgn& b) {
  if (OverlapsDown(a, b)) return false;
  const int32_t top = std::min(a.Bottom(), b.Bottom());
  const int32_t bottom = std::max(a.Top(), b.Top());
  const int32_t left = std::max(a.Left(), b.Left());
  const int32_t right = std::min(a.Right(), b.Right());
  for (const LAPicRgn& picture : page.regions.pictures) {
    // The picture has to touch the rows between the two and cover the columns they share, measured
    // by `saved_across`.
    if (!picture.merged && picture.Top() <= bottom && picture.Bottom() >= top &&
        picture.saved_across.start <= left && picture.saved_across.end >= right) {
      return true;
    }
  }
  return false;
}

// Both edges are added up, so this is twice the shift of the centre: 15 units at a width of 100
// give 30.
int32_t LaOffsetPercent(const LARgn& a, const LARgn& b) {
  return std::abs((a.Left() - b.Left()) + (a.Right() - b.Right())) * 100 / std::max(b.Width(), 1);
}

bool LaAboveOverlaps(const LARgn& a, const LARgn& b) {
  if (a.Top() >= b.Top()) return false;
  const auto percent = [](int32_t shared, int32_t whole) {
    return whole < 1 ? shared : (shared * 100 + whole / 2) / whole;
  };
  const int32_t across = percent(
      std::max(std::min(a.Right(), b.Right()) - std::max(a.Left(), b.Left()) + 1, 0), b.Width());
  const int32_t down = percent(
      std::max(std::min(a.Bottom(), b.Bottom()) - std::max(a.Top(), b.Top()) + 1, 0), b.Height());
  // The shared part has to be at least 28 percent of the width of `b`, and no smaller a share of
  // its width than of its height.
  return across >= 28 && across >= down;
}

// Besides enclosing `b`, `a` needs its centre lower, so `b` sits towards its top; equal rows give
// false.
bool LaContains(const LARgn& a, const LARgn& b) {
  return a.Left() < b.Left() && a.Right() > b.Right() && a.Top() <= b.Top() &&
         a.Bottom() >= b.Bottom() && a.TopPlusBottom() > b.TopPlusBottom();
}

bool LaColumnsAligned(const LARgn& a, const LARgn& b) {
  return std::abs(a.Left() - b.Left()) <= 100 && std::abs(a.Right() - b.Right()) <= 100;
}

bool LaWideOffsetPair(const LATextRgn& region, const LaTextList& list) {
  if (!region.wide) return false;
  for (const LATextRgn* other : list) {
    // The two share 35 rows or more, and their centres are at least 15 percent of the other's
    // width apart.
    if (other != &region && other->wide && region.Bottom() - other->Top() >= kNear &&
        other->Bottom() - region.Top() >= kNear && LaOffsetPercent(region, *other) >= 30) {
      return true;
    }
  }
  return false;
}

bool LaVerticalOverlapPair(const LaTextList& list) {
  int32_t largest = 0, second = 0;
  for (const LATextRgn* region : list) {
    // Keeps the two largest line counts: 3, 9 and 5 leave 9 and 5. If the second is below 4, the
    // list has no two regions long enough to compare.
    second = std::max(second, std::min(largest, region->weight));
    largest = std::max(largest, region->weight);
  }
  if (second < 4) return false;
  for (size_t i = 0; i < list.size(); ++i) {
    for (size_t j = i + 1; j < list.size(); ++j) {
      const LATextRgn& a = *list[i];
      const LATextRgn& b = *list[j];
      const int32_t shared = a.Bottom() - std::max(a.Top(), b.Top()) + 1;
      if (shared * 100 >= std::max(a.Height(), b.Height()) * 60) return true;
    }
  }
  return false;
}

bool LaBlockedBetween(const LaPage& page, const LATextRgn& a, const LATextRgn& b) {
  if (a.Left() < b.Left() && a.Bottom() - b.Top() >= kNear && b.Bottom() - a.Top() >= kNear) {
    return true;
  }
  // The search below is for an `a` that begins at least 107 units to the right of `b`. It looks
  // for a text beside `a` that begins further left, reaches the left side of `b` and isn't in the
  // chain of `a`.
  if (a.Left() - b.Left() < 107) return false;
  for (const LATextRgn& other : page.regions.texts) {
    if (&other != &a && &other != &b && other.IsGroupable() && OverlapsDown(other, a) &&
        other.Left() < a.Left() && other.Right() >= b.Left() && !LaIsInChain(other, a)) {
      return true;
    }
  }
  return false;
}

// The larger of the distances across and down, not their sum: 30 to the right and 50 below gives
// 50.
int32_t LaGap(const LARgn& a, const LARgn& b) {
  if (LaExtentsOverlap(a, b)) return 0;
  return std::max(
      {a.Left() - b.Right(), b.Left() - a.Right(), a.Top() - b.Bottom(), b.Top() - a.Bottom(), 0});
}

// Measured to the far side of `b`, which is how much `a` would have to grow to take it in: an `a`
// that ends at 100 and a `b` from 120 to 180 beside it give 80.
int32_t LaEdgeGap(const LARgn& a, const LARgn& b) {
  if (LaExtentsOverlap(a, b)) return 0;
  int32_t gap = 0;
  if (b.Left() > a.Right()) gap = b.Right() - a.Right();
  if (b.Right() < a.Left()) gap = a.Left() - b.Left();
  if (b.Top() > a.Bottom()) gap = std::max(gap, b.Bottom() - a.Bottom());
  if (b.Bottom() < a.Top()) gap = std::max(gap, a.Top() - b.Top());
  return gap;
}

// Side by side, the tops and bottoms are compared, otherwise the left and right sides.
int32_t LaNearestEdgeGap(const LARgn& a, const LARgn& b) {
  if (OverlapsDown(a, b)) {
    return std::min(std::abs(a.Top() - b.Top()), std::abs(a.Bottom() - b.Bottom()));
  }
  return std::min(std::abs(a.Left() - b.Left()), std::abs(a.Right() - b.Right()));
}

// The size of `b` in the direction in which the two follow each other, as a percentage of its
// other size: 80 wide and 40 high gives 200 beside `a`, but 50 below it.
int32_t LaAspectPercent(const LARgn& a, const LARgn& b) {
  return OverlapsDown(a, b) ? b.Width() * 100 / std::max(b.Height(), 1)
                            : b.Height() * 100 / std::max(b.Width(), 1);
}

// Height counts for regions side by side, width for stacked and for overlapping ones.
int32_t LaCrossSize(const LARgn& a, const LARgn& b) {
  return !LaExtentsOverlap(a, b) && OverlapsDown(a, b) ? a.Height() : a.Width();
}

bool LaTallRegion(const LaPage& page, const LARgn& region) {
  return region.Height() * 100 >= 51 * page.stats.ContentHeight();
}

// All three limits have to hold: under 60 percent of the page's area, up to 92 of its width and up
// to 98 of its height.
bool LaNotPageSized(const LaPage& page, const LARgn& region) {
  return region.Area() * 10 < int64_t{page.stats.width} * page.stats.height * 6 &&
         region.Width() * 100 <= page.stats.width * 92 &&
         region.Height() * 100 <= page.stats.height * 98;
}

bool LaHasWide(const LaTextList& regions) {
  return std::any_of(regions.begin(), regions.end(),
                     [](const LATextRgn* region) { return region->wide; });
}

}  // namespace dorvane
