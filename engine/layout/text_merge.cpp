// On a page with a single column the text regions become as few as possible: all those whose common
// box holds nothing else.
#include <algorithm>

#include "engine/layout/layout_passes.h"

namespace dorvane {
namespace {

// Whether a region can join a group without closing anything else in.
bool LaMergeFitsBetween(const LATextRgn& region, const LaTextList& group,
                        const LaTextList& obstacles) {
  // The common box is shrunk by this much on each side, so obstacles may reach a little into it.
  // With a right side of 500, an obstacle that starts at 470 is in the way and one at 471 isn't.
  constexpr int32_t kMargin = 30;
  Rect box = region.box;
  for (const LATextRgn* member : group) BoxUnion(box, member->box);
  box = {box.left + kMargin, box.top + kMargin, box.right - kMargin, box.bottom - kMargin};
  return std::none_of(obstacles.begin(), obstacles.end(), [&box](const LATextRgn* obstacle) {
    return obstacle->Right() >= box.left && obstacle->Left() <= box.right &&
           obstacle->Top() <= box.bottom && obstacle->Bottom() >= box.top;
  });
}

void MergeGroup(LaPage& page, const LaTextList& group) {
  // The zones go first: if they can't be merged, as when there are no callbacks, the regions stay
  // apart too.
  if (group.size() > 1 && LaMergeRegionsByZones(page, group)) LaMergeList(page.regions, group);
}

}  // namespace

bool LaSingleColumnTest(LaPage& page) {
  LaSideFlags(page);
  int32_t top = kLaFar, bottom = 0;
  int64_t all_area = 0, free_area = 0, free_height = 0;
  for (const LATextRgn& region : page.regions.texts) {
    if (!region.IsBodyText() || !region.wide || !region.place) continue;
    top = std::min(top, region.Top());
    bottom = std::max(bottom, region.Bottom());
    // A table stretches the span from top to bottom but adds no area or height, so a tall one
    // lowers the share of free height below.
    if (region.subtype == TextRegionSubtype::kTable) continue;
    all_area += region.Area();
    if (region.place->EitherWideSide()) continue;
    free_area += region.Area();
    free_height += region.Height();
  }
  // The first test also keeps the division from a zero. A free area of 7400 out of 10000 gives 74
  // and fails.
  if (all_area < 1 || free_area * 100 / all_area < 75) return false;
  const int32_t span = bottom - top + 1;
  // Heights of free regions must fill half of the span. From 100 to 1099 the span is 1000, so they
  // need to sum to 500.
  return span < 1 || free_height * 100 / span >= 50;
}

bool LaMergeRegionsByZones(LaPage& page, const LaTextList& regions) {
  if (page.regions.callbacks == nullptr) return false;
  EngineVector<uint32_t> zones;
  for (const LATextRgn* region : regions) zones.push_back(region->id);
  return page.regions.callbacks->ZoneListMerge(zones);
}

void LaMergeTextRegions(LaPage& page, bool every_region) {
  LaTextList candidates, obstacles;
  for (LATextRgn& region : page.regions.texts) {
    // Regions dropped here are not obstacles either, so others may be merged across them.
    if (!every_region && !region.IsGroupable()) continue;
    const bool is_protected =
        region.zone_mark || region.subtype == TextRegionSubtype::kTable ||
        (region.subtype == TextRegionSubtype::kList && page.options.keep_lists);
    (is_protected ? obstacles : candidates).push_back(&region);
  }
  if (candidates.size() <= 1) return;
  // With nothing in the way every region would fit, so the rounds below aren't needed.
  if (obstacles.empty()) {
    MergeGroup(page, candidates);
    return;
  }
  std::stable_sort(candidates.begin(), candidates.end(),
                   [](const LATextRgn* a, const LATextRgn* b) { return a->Top() < b->Top(); });
  // Each round takes at least one region away, since the first always joins the empty group; this
  // is what ends the loop. A region that doesn't fit waits for the next round, while later ones
  // may still join the current group. The rest stays sorted by top.
  while (candidates.size() > 1) {
    LaTextList group, rest;
    for (LATextRgn* region : candidates) {
      const bool joins = group.empty() || LaMergeFitsBetween(*region, group, obstacles);
      (joins ? group : rest).push_back(region);
    }
    MergeGroup(page, group);
    candidates = std::move(rest);
  }
}

}  // namespace dorvane
