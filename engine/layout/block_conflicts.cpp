/*
 * Finds text regions of a block that share rows without being stacked or continuing each other,
 * and either takes them out or merges the pieces of one line. The test for a conflict rests on
 * LaRegionsContinue, which looks up missing neighbours of block members and stores them in the
 * regions. Splitting and merging both sort the block by top first, as their loops depend on that
 * order.
 */
#include "engine/layout/block_conflicts.h"

#include <algorithm>
#include <cmath>

#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// Whether other text lies within the common box of two regions.
bool IsParted(const LaPage& page, const LATextRgn& a, const LATextRgn& b) {
  // Other text counts when it takes more than a tenth of the common box in both directions: in a
  // box 500 wide and 200 high it has to share over 50 columns and over 20 rows.
  const int32_t left = std::min(a.Left(), b.Left()), right = std::max(a.Right(), b.Right());
  const int32_t top = std::min(a.Top(), b.Top()), bottom = std::max(a.Bottom(), b.Bottom());
  for (const LATextRgn& other : page.regions.texts) {
    if (&other != &a && &other != &b &&
        LaShared(left, right, other.Left(), other.Right()) * 10 > right - left &&
        LaShared(top, bottom, other.Top(), other.Bottom()) * 10 > bottom - top) {
      return true;
    }
  }
  return false;
}

// Whether one region goes on with the lines of the other.
bool LaRegionsContinue(const LaPage& page, const LaTextBlock& block, LATextRgn& a, LATextRgn& b) {
  constexpr int32_t kFar = 200;  // cells in a row of a table are further apart than words
  if (LaGap(a, b) > kFar) return false;
  const bool overlap = LaOverlapsBoth(a, b);
  const bool both_single = a.weight == 1 && b.weight == 1;
  const bool one_single = a.weight == 1 || b.weight == 1;
  const int32_t more_lines = std::abs(a.weight - b.weight);
  // At least one side must be a single line. Without overlap the other may have up to three lines
  // more, so 1 and 4 can still go on, 1 and 5 cannot.
  if (!one_single || (!overlap && !both_single && more_lines > 3)) return false;
  for (LATextRgn* region : {&a, &b}) {
    // A region outside the block may be left without neighbours, which is why is_beside tests for
    // null.
    if (!region->neighbours && block.Has(*region)) LaRegionFindNeighbours(page, *region);
  }
  const auto is_beside = [](const LATextRgn& region, const LATextRgn& other) {
    return region.neighbours &&
           (region.neighbours->left == &other || region.neighbours->right == &other);
  };
  if (!is_beside(a, b) && !is_beside(b, a)) return false;
  // A region outside the block is no obstacle to a line beside it.
  const auto pitch_of = [&block](const LATextRgn& region) {
    return block.Has(region) ? LaRegionLinePitch(region) : kLaFarFloat;
  };
  // The larger pitch is the measure. With a pitch of 40, tops that are 15 apart give 0.375 and
  // count as level.
  const float pitch = std::trunc(std::max(pitch_of(a), pitch_of(b)));
  const float tops = static_cast<float>(std::abs(a.Top() - b.Top())) / pitch;
  const float bottoms = static_cast<float>(std::abs(a.Bottom() - b.Bottom())) / pitch;
  const bool level = tops < 0.5F || bottoms < 0.5F;
  if (overlap && level) return true;
  if (both_single) {
    // For two single lines one edge may be looser if the other is tight: at pitch 40, bottoms 8
    // apart (0.2) allow tops 30 apart (0.75).
    return (tops < 0.5F && bottoms < 0.5F) || (bottoms < 0.25F && tops < 1.0F) ||
           (tops < 0.25F && bottoms < 1.0F);
  }
  return more_lines <= 3 && level && !IsParted(page, a, b);
}

bool LaBlockConflict(const LaPage& page, const LaTextBlock& block, LATextRgn& a, LATextRgn& b) {
  return LaOverlapsVertically(a, b) && !LaStackedPair(a, b) &&
         !LaRegionsContinue(page, block, a, b);
}

// Which of two regions in each other's way has to go.
LATextRgn& ChooseLoser(LATextRgn& a, LATextRgn& b, int32_t strip_width) {
  // The order of the tests decides. A much longer `b` of more than half the area wins first, then
  // a `b` under a tenth of the strip goes: 59 in a strip of 600. If nothing speaks against `a`,
  // `b` goes, which in the caller is the one further down the list.
  if (b.weight - a.weight >= 2 && b.Area() * 2 > a.Area()) return a;
  if (b.Width() * 10 < strip_width) return b;
  return a.Width() * 10 < strip_width || 2 * a.Width() < b.Width() ? a : b;
}

}  // namespace

int32_t LaTextBlockConflictCount(const LaPage& page, const LaTextBlock& block) {
  int32_t count = 0;
  // Counts pairs, not regions: three regions in each other's way make 3.
  for (size_t i = 0; i < block.regions.size(); ++i) {
    for (size_t j = i + 1; j < block.regions.size(); ++j) {
      if (LaBlockConflict(page, block, *block.regions[i], *block.regions[j])) ++count;
    }
  }
  return count;
}

void LaTextBlockSplitOverlaps(const LaPage& page, LaTextBlock& block, LaTextBlock& leftover) {
  const int32_t page_width = page.stats.width;
  const int32_t strip_width = block.strip_columns.end - block.strip_columns.start;
  block.SortByTop();
  LaTextBlock out;
  const LaTextList regions = block.regions;
  for (size_t i = 0; i < regions.size(); ++i) {
    LATextRgn& a = *regions[i];
    // The sort by top lets the loop stop at the first region that begins below `a`. It also stops
    // once `a` itself has been taken out.
    for (size_t j = i + 1; j < regions.size() && regions[j]->Top() <= a.Bottom() && !out.Has(a);
         ++j) {
      LATextRgn& b = *regions[j];
      if (out.Has(b) || !LaBlockConflict(page, block, a, b)) continue;
      // Regions at the page edge go first, whatever their size.
      if (LaEdgeRegion(a, page_width)) {
        out.Add(a);
      } else if (LaEdgeRegion(b, page_width)) {
        out.Add(b);
      } else {
        // Both of a similar pair are noted in the child block, though just one leaves this block.
        if (LaSimilarPair(a, b, {.height = 0.8F, .lines = 0.8F, .width = 0.2F})) {
          if (block.child == nullptr) block.child = std::make_unique<LaTextBlock>();
          block.child->Add(a);
          block.child->Add(b);
        }
        out.Add(ChooseLoser(a, b, strip_width));
      }
    }
  }
  // Waits until the pairs are done, because the conflict test asks the block for its members.
  for (const LATextRgn* region : out.regions) block.Remove(*region);
  out.SortByTop();
  // Walks over a copy, since Remove changes the list. A region put back counts as a member when
  // the next one is tested.
  for (LATextRgn* region : LaTextList(out.regions)) {
    if (region->Left() < block.left || region->Right() > block.right) continue;
    const bool fits = std::none_of(
        block.regions.begin(), block.regions.end(),
        [&](LATextRgn* member) { return LaBlockConflict(page, block, *region, *member); });
    if (!fits) continue;
    block.Add(*region);
    out.Remove(*region);
  }
  out.MoveAllTo(leftover);
}

int32_t LaTextBlockMergeContinuations(LaPage& page, LaTextBlock& block) {
  block.SortByTop();
  int32_t merged = 0;
  // Written as i + 1 so that an empty block doesn't wrap around below zero.
  for (size_t i = 0; i + 1 < block.regions.size();) {
    LATextRgn* a = block.regions[i];
    LATextRgn* b = block.regions[i + 1];
    if (!LaOverlapsVertically(*a, *b) || !LaRegionsContinue(page, block, *a, *b)) {
      ++i;
      continue;
    }
    // The region with the lower id survives, wherever it stands in the block.
    if (a->id > b->id) std::swap(a, b);
    // Comes before the merge, so that the block doesn't hold on to a region that is merged away.
    block.Remove(*b);
    if (LaMergeRegionInto(page.regions, *a, *b)) {
      block.RecomputeBox();
      ++merged;
    }
    // A merge changes who stands next to whom, so the search starts over. It ends because each
    // restart follows the removal of a member.
    i = 0;
  }
  return merged;
}

LaStackNeighbours LaTextBlockStackNeighbours(const LaTextBlock& block, const LATextRgn& region) {
  LaStackNeighbours near;
  int32_t above = kLaFar, below = kLaFar;
  for (LATextRgn* member : block.regions) {
    if (member == &region) continue;
    const int32_t gap_above = region.Top() - member->Bottom();
    const int32_t gap_below = member->Top() - region.Bottom();
    const bool stacked = LaOverlapsVertically(region, *member) && LaStackedPair(region, *member);
    // A stacked member may overlap the region, so its top decides instead of the gap. For a region
    // from 100 to 200, a stacked member from 50 to 110 has gap -10 and beats one that ends at 90
    // with gap 10. Equal gaps keep the earlier member.
    if ((stacked ? member->Top() < region.Top() : gap_above >= 0) && gap_above < above) {
      above = gap_above;
      near.above = member;
    }
    if ((stacked ? region.Bottom() < member->Bottom() : gap_below >= 0) && gap_below < below) {
      below = gap_below;
      near.below = member;
    }
  }
  return near;
}

}  // namespace dorvane
