/*
 * Decides whether a small region that has been set aside belongs with the text or lists around it.
 * The tests look at two kinds of neighbours: those in the stack of the text block, and those
 * nearest on the page, which may lie outside it. They weigh gaps against line pitch, compare edges
 * and centres, and leave out neighbours that are set aside themselves where these can't vouch for
 * a region. Nothing is moved or merged here; each function only answers yes or no.
 */
#include "engine/layout/small_regions.h"

#include <algorithm>
#include <cmath>

namespace dorvane {
namespace {

// Plain text of exactly ten lines still counts as small, while a list must have fewer.
constexpr int32_t kMostLines = 10;

bool IsPlain(const LATextRgn* region) {
  return region != nullptr && region->subtype == TextRegionSubtype::kPlain;
}
bool IsList(const LATextRgn* region) {
  return region != nullptr && region->subtype == TextRegionSubtype::kList;
}

bool IsLinedUp(const LATextRgn& a, const LATextRgn& b) {
  return LaEdgeAligned(a, b) || LaCentredWithin(a, b) || LaCentredWithin(b, a);
}

bool HaveSamePitch(const LATextRgn& a, const LATextRgn& b) {
  const float pitch = LaRegionLinePitch(b);
  return pitch > 0 && std::abs((LaRegionLinePitch(a) - pitch) / pitch) < 0.1F;
}

// Whether `other` is text that a region set aside may go on with.
bool MayContinue(const LaSetAside& aside, const LATextRgn& region, const LATextRgn& other) {
  return !aside.Has(&other) && other.zone_mark == region.zone_mark &&
         !LaOverlapsVertically(region, other);
}

// Between two blocks of plain text in the same pitch: belongs to the nearer one.
bool StandsBetween(const LaSetAside& aside, const LATextRgn& region, const LATextRgn& above,
                   const LATextRgn& below) {
  // From three lines on, gaps smaller than the neighbours' own pitches suffice. A neighbour
  // outside the block gets a far value for its pitch, so that its side doesn't decide.
  if (region.weight >= 3) {
    const float above_pitch = aside.block.Has(above) ? LaRegionLinePitch(above) : kLaFarFloat;
    const float below_pitch = aside.block.Has(below) ? LaRegionLinePitch(below) : kLaFarFloat;
    if (above_pitch > static_cast<float>(region.Top() - above.Bottom()) &&
        below_pitch > static_cast<float>(below.Top() - region.Bottom())) {
      return true;
    }
  }
  if (!HaveSamePitch(region, below) || !HaveSamePitch(region, above)) return false;
  // The region must cover the middle of the gap. With text ending at 100 and going on at 200, one
  // from 130 to 170 with a pitch of 25 passes, as 100 < 5 * 25; one from 105 to 145 misses the
  // middle at 150.
  const int32_t middle = (above.Bottom() + below.Top()) / 2;
  return below.Top() - above.Bottom() < 5 * static_cast<int32_t>(LaRegionLinePitch(region)) &&
         region.Top() < middle && region.Bottom() > middle;
}

// The nearest member above and below that a list might go with.
struct ListNeighbour {
  const LATextRgn* region = nullptr;
  int32_t gap = kLaFar;
  bool is_outside = false;

  void Offer(const LATextRgn& other, int32_t distance, bool outside) {
    // A negative distance means an overlap or the other side. On a tie the earlier offer stays, so
    // members of the block win over outside ones.
    if (distance >= 0 && distance < gap) *this = {&other, distance, outside};
  }
};

}  // namespace

bool LaSmallRegionJoinsStack(const LaSetAside& aside, LATextRgn& region, int32_t least_lines) {
  if (region.weight > kMostLines) return false;
  const auto [stack_above, stack_below] = LaTextBlockStackNeighbours(aside.block, region);
  const LATextRgn* above = stack_above;
  const LATextRgn* below = stack_below;
  const LATextRgn::Neighbours& near = LaNeighboursOf(aside.page, region);
  LARgn* near_above = near.above;
  LARgn* near_below = near.below;
  if (near_above != nullptr && near_below != nullptr && above != nullptr && below != nullptr &&
      !aside.Has(LaAsText(near_above)) && !aside.Has(LaAsText(near_below))) {
    const int32_t gap_above = region.Top() - near_above->Bottom();
    const int32_t gap_below = near_below->Top() - region.Bottom();
    const auto pitch = static_cast<int32_t>(LaRegionLinePitch(region));
    if (pitch < gap_above || pitch < gap_below) {  // it goes with the nearer one alone
      // With a pitch of 30 and gaps of 50 above and 20 below, the upper side is dropped; with 35
      // and 20 both stay. The page neighbour goes along with the stack neighbour, or
      // goes_on_beside could bring that side back.
      if (2 * gap_below < gap_above) {
        above = nullptr;
        near_above = nullptr;
      } else if (2 * gap_above < gap_below) {
        below = nullptr;
        near_below = nullptr;
      }
    }
  }
  const auto goes_on = [&](const LATextRgn* other) {
    return IsPlain(other) && other->weight >= least_lines && MayContinue(aside, region, *other) &&
           LaGoesOnAcross(region, *other, [&] {
             return IsLinedUp(region, *other) ||
                    LaChainAligned(region, const_cast<LATextRgn&>(*other), aside.excluded,
                                   aside.block);
           });
  };
  if (goes_on(above) || goes_on(below)) return true;
  const auto goes_on_beside = [&](LARgn* neighbour, const LATextRgn* tried) {
    const LATextRgn* text = LaAsText(neighbour);
    // The stack neighbour has been tried already, so only a different member of the block is worth
    // a look.
    return text != nullptr && text != tried && aside.block.Has(*text) &&
           (region.Top() > text->Bottom() || text->Top() > region.Bottom()) && goes_on(text);
  };
  if (goes_on_beside(near_above, above) || goes_on_beside(near_below, below)) return true;
  // A side dropped above is null and not plain, so this last test needs both sides still in play.
  return IsPlain(above) && IsPlain(below) && !aside.Has(above) && !aside.Has(below) &&
         StandsBetween(aside, region, *above, *below);
}

bool LaRegionAlignsWithBlock(const LaSetAside& aside, const LATextRgn& region) {
  // Three percent of the width, rounded: at a width of 500 the edges may differ by up to 14. Below
  // a width of 17 it is zero, and nothing counts as aligned.
  const auto tolerance = static_cast<int32_t>(0.03F * static_cast<float>(region.Width()) + 0.5F);
  int32_t all = 0, aligned = 0;
  for (const LATextRgn* member : aside.block.regions) {
    if (member == &region || member->weight < 5 || aside.Has(member)) continue;
    all += member->weight;
    if (std::abs(member->Left() - region.Left()) < tolerance &&
        std::abs(member->Right() - region.Right()) < tolerance) {
      aligned += member->weight;
    }
  }
  // Members count by their lines: 12 aligned of 20 are enough, 10 are not. Without any member to
  // compare, the answer is no.
  return 2 * aligned > all;
}

bool LaSubtype8RegionAttaches(const LaSetAside& aside, const LATextRgn& region,
                              const LaTextBlock& other) {
  if (!IsList(&region) || region.weight >= kMostLines) return false;
  ListNeighbour above, below;
  int32_t lines_below = 0;
  const auto offer = [&](const LATextRgn& member, bool is_outside) {
    above.Offer(member, region.Top() - member.Bottom(), is_outside);
    below.Offer(member, member.Top() - region.Bottom(), is_outside);
  };
  for (const LATextRgn* member : aside.block.regions) {
    if (member == &region) continue;
    offer(*member, false);
    if (IsPlain(member) && member->Top() > region.Bottom() && !aside.Has(member)) {
      lines_below += member->weight;
    }
  }
  // No plain text of the block follows below, so the list attaches without looking at its
  // neighbours.
  if (lines_below == 0) return true;
  for (const LATextRgn* member : other.regions) {
    if (LaSpanOverlap(region, *member) > 0) offer(*member, true);
  }
  const float pitch = LaRegionLinePitch(region);
  const auto attaches = [&](const ListNeighbour& near, bool by_its_pitch) {
    // Only the nearest region on each side is asked; if it isn't a list, one farther away doesn't
    // help. A list of the same block must be set aside as well.
    if (!IsList(near.region) || (!near.is_outside && !aside.Has(near.region))) return false;
    const auto gap = static_cast<float>(near.gap);
    const bool is_near_its_lines = !near.is_outside || LaRegionLinePitch(*near.region) > gap;
    // Downwards the lower list's pitch counts too: a gap of 28 is too wide for a pitch of 25 here,
    // but an outside list below with a pitch of 30 bridges it. A list of the same block set aside
    // below attaches at any gap.
    return pitch > gap || (by_its_pitch && is_near_its_lines) ||
           (aside.block.Has(*near.region) && HaveSamePitch(region, *near.region));
  };
  return attaches(above, false) || attaches(below, true);
}

bool LaSubtype1JoinsSubtype8(const LaSetAside& aside, const LATextRgn& region) {
  if (!IsPlain(&region) || region.weight > kMostLines) return false;
  const auto [above, below] = LaTextBlockStackNeighbours(aside.block, region);
  // Sharing rows with either neighbour settles it, whatever its subtype, and must be asked first:
  // MayContinue turns down overlapping regions.
  for (const LATextRgn* other : {above, below}) {
    if (other != nullptr && LaOverlapsVertically(region, *other)) return true;
  }
  for (const LATextRgn* other : {above, below}) {
    if (IsList(other) && MayContinue(aside, region, *other) &&
        LaGoesOnAcross(region, *other, [&] { return IsLinedUp(region, *other); })) {
      return true;
    }
  }
  return false;
}

bool LaSmallRegionBetweenNeighbours(const LaSetAside& aside, LATextRgn& region) {
  if ((!IsPlain(&region) && !IsList(&region)) || !region.zone_mark || region.weight > 1) {
    return false;
  }
  const LATextRgn::Neighbours& near = LaNeighboursOf(aside.page, region);
  const auto [above, below] = LaTextBlockStackNeighbours(aside.block, region);
  // The nearest on the page and in the block must be the same region, and one side is enough. The
  // null checks keep two missing neighbours from passing as equal.
  return (above != nullptr && near.above == above && !aside.Has(above)) ||
         (below != nullptr && near.below == below && !aside.Has(below));
}

}  // namespace dorvane
