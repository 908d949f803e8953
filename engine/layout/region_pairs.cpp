/*
 * Finds the nearest region on each of the four sides of a text region, and tells whether two
 * regions are stacked, centred, aligned or alike. The result of a search is kept in
 * `region.neighbours` as pointers to the page's regions, and this code renews it only when
 * LaRegionFindNeighbours runs for that region again. LaNeighboursOf searches on first use, while
 * LaForeignOverlap and LaChainAligned just read what is there and give false without it, so a
 * search has to come before them.
 */
#include "engine/layout/region_pairs.h"

#include <algorithm>
#include <cmath>

namespace dorvane {
namespace {

constexpr float kAligned = 0.1F;

float SmallerShare(int32_t a, int32_t b) {
  return LaRatio(std::min(a, b), std::max(a, b));
}

// The nearest region on one side: one that begins beyond a gap, and one that overlaps.
struct Nearest {
  // A distance of 1 or more is a gap, anything less an overlap. The smallest of each kind is kept,
  // and on a tie the one offered first.
  void Offer(LARgn& region, int32_t distance) {
    if (distance >= 1 && distance < gap) {
      gap = distance;
      apart = &region;
    } else if (distance < 1 && -distance < overlap) {
      overlap = -distance;
      overlapping = &region;
    }
  }
  // The region beyond the gap wins if nothing overlaps or the gap is under 60. Next to an
  // overlapping region, a gap of 40 still picks the one apart, and a gap of 80 the overlapping
  // one.
  LARgn* Best() const {
    constexpr int32_t kNear = 60;
    return apart != nullptr && (overlapping == nullptr || gap < kNear) ? apart : overlapping;
  }

  LARgn* apart = nullptr;
  LARgn* overlapping = nullptr;
  int32_t gap = kLaFar;
  int32_t overlap = kLaFar;
};

bool IsIn(const LaTextList& list, const LARgn& region) {
  return std::find(list.begin(), list.end(), &region) != list.end();
}

}  // namespace

void LaRegionFindNeighbours(const LaPage& page, LATextRgn& region) {
  Nearest left, right, above, below;
  const int32_t quarter_height = (region.Bottom() - region.Top()) / 4;
  const int32_t quarter_width = (region.Right() - region.Left()) / 4;
  const auto offer = [&](LARgn& other) {
    if (&other == &region) return;
    // A region beside this one has to share more than a quarter of this one's height. One that
    // reaches out on both sides is offered to both.
    if (LaVerticalOverlapAmount(region, other) > quarter_height) {
      if (other.Left() < region.Left()) left.Offer(other, region.Left() - other.Right());
      if (other.Right() > region.Right()) right.Offer(other, other.Left() - region.Right());
    }
    if (LaSpanOverlap(region, other) > quarter_width) {
      if (other.Top() < region.Top()) above.Offer(other, region.Top() - other.Bottom());
      if (other.Bottom() > region.Bottom()) below.Offer(other, other.Top() - region.Bottom());
    }
  };
  for (LAPicRgn& picture : page.regions.pictures) {
    if (!picture.merged) offer(picture);
  }
  for (LATextRgn& text : page.regions.texts) offer(text);
  for (LAHRulingRgn& ruling : page.regions.h_rulings) offer(ruling);
  for (LAVRulingRgn& ruling : page.regions.v_rulings) offer(ruling);
  region.neighbours = {left.Best(), right.Best(), above.Best(), below.Best()};
}

const LATextRgn::Neighbours& LaNeighboursOf(const LaPage& page, LATextRgn& region) {
  if (!region.neighbours) LaRegionFindNeighbours(page, region);
  return *region.neighbours;
}

LATextRgn* LaAsText(LARgn* neighbour) {
  // Stored neighbours may have been removed since the search, hence the check.
  auto* text = dynamic_cast<LATextRgn*>(neighbour);
  return text == nullptr || text->removed ? nullptr : text;
}

// The two need more than 80 percent of the narrower width in common, and neither may lie wholly
// within the rows of the other. A width of 0 gives false.
bool LaStackedPair(const LARgn& a, const LARgn& b) {
  const int32_t width = std::min(a.Right() - a.Left(), b.Right() - b.Left());
  return width != 0 && LaRatio(LaSpanOverlap(a, b), width) > 0.8F &&
         LaVerticalOverlapAmount(a, b) < std::min(a.Bottom() - a.Top(), b.Bottom() - b.Top());
}

// The sums are twice the centres, hence the half: 30 to 60 within 0 to 100 gives 10 / 100 / 2 =
// 0.05, which is below the limit of 0.1.
bool LaCentredWithin(const LARgn& a, const LARgn& b) {
  return a.Left() >= b.Left() && a.Right() <= b.Right() &&
         LaRatio(std::abs(a.LeftPlusRight() - b.LeftPlusRight()), b.Right() - b.Left()) / 2 <
             kAligned;
}

bool LaEdgeAligned(const LARgn& a, const LARgn& b) {
  const int32_t width = std::max(a.Width(), b.Width());
  return LaRatio(std::abs(a.Left() - b.Left()), width) < kAligned ||
         LaRatio(std::abs(a.Right() - b.Right()), width) < kAligned;
}

bool LaSimilarPair(const LATextRgn& a, const LATextRgn& b, const LaSimilarity& least) {
  return LaRatio(LaVerticalOverlapAmount(a, b), std::max(a.Height(), b.Height())) > least.height &&
         SmallerShare(a.weight, b.weight) > least.lines &&
         SmallerShare(a.Width(), b.Width()) > least.width;
}

// Looks at the four stored neighbours, not at the whole page. Removed text doesn't count, while a
// picture or ruling does.
bool LaForeignOverlap(const LATextRgn& region) {
  if (!region.neighbours) return false;
  const LATextRgn::Neighbours& near = *region.neighbours;
  for (LARgn* other : {near.left, near.right, near.above, near.below}) {
    if (other == nullptr || !LaOverlapsBoth(*other, region)) continue;
    const auto* text = dynamic_cast<const LATextRgn*>(other);
    if (text == nullptr || (!text->removed && text->subtype != region.subtype)) return true;
  }
  return false;
}

bool LaEdgeRegion(const LARgn& region, int32_t page_width) {
  return region.Width() < 100 && (region.Right() > page_width - 10 || region.Left() < 10);
}

bool LaChainAligned(const LATextRgn& a, LATextRgn& b, const LaTextList& excluded,
                    const LaTextBlock& block) {
  if (!a.neighbours || !b.neighbours) return false;
  using Side = LARgn* LATextRgn::Neighbours::*;
  const auto walk = [&](Side side) {
    // A region may name one as above that names it as above, too.
    LaTextList passed;
    LATextRgn* region = &b;
    while (region != nullptr && !IsIn(passed, *region) && LaSpanOverlap(a, *region) >= 1 &&
           block.Has(*region) && !IsIn(excluded, *region)) {
      if (LaEdgeAligned(a, *region)) return true;
      // The walk searches for nothing itself, so a region without stored neighbours ends it.
      if (!region->neighbours) return false;
      passed.push_back(region);
      region = LaAsText((*region->neighbours).*side);
    }
    return false;
  };
  const Side above = &LATextRgn::Neighbours::above, below = &LATextRgn::Neighbours::below;
  // The nearest region needn't be mutual, so a link from either of the two is enough.
  const bool is_linked = a.neighbours->above == &b || b.neighbours->below == &a ||
                         a.neighbours->below == &b || b.neighbours->above == &a;
  return is_linked && (walk(above) || walk(below));
}

}  // namespace dorvane
