/*
 * Settles column conflicts on a page by trying several strip divisions for a group and letting the
 * chosen one decide how its table zones are marked. LaRun calls the analysis and then the margin
 * step. The analysis builds cell blocks, returns early when they show no conflict, and otherwise
 * asks DivideGroup for a winner per conflicting group. Leftover regions of the winners and
 * set-apart regions without a group go into one page-wide block for regrouping. Table zones are
 * then looked up in the winners by group index, so groups and columns may be reset only at the
 * end.
 */
#include "engine/layout/text_analysis.h"

#include <algorithm>

#include "engine/layout/block_growth.h"
#include "engine/layout/layout_passes.h"
#include "engine/layout/strip_sets.h"

namespace dorvane {
namespace {

using StripSets = EngineVector<std::unique_ptr<LaStripSet>>;

bool IsTableZone(const LaPage& page, const LATextRgn& region) {
  // Without callbacks no region counts as a table zone; MarkTableZone relies on this test when it
  // dereferences the pointer.
  return page.regions.callbacks != nullptr &&
         page.regions.callbacks->ZoneFlag(region.id, kTableZone);
}

LaTextList TextOf(const LaPage& page, int32_t group) {
  LaTextList regions;
  for (LATextRgn* region : page.regions.TextsInOrder()) {
    if (region->group == group) regions.push_back(region);
  }
  return regions;
}

// The most lines, up to five, that regions with half of the text have.
int32_t LeastSeedLines(const LaPage& page, const LaTextList& regions) {
  for (int32_t least = 5; least >= 1; --least) {
    int64_t all = 0, large = 0;
    for (const LATextRgn* region : regions) {
      if (LaEdgeRegion(*region, page.stats.width)) continue;
      all += region->weight;
      if (region->weight >= least) large += region->weight;
    }
    if (all == 0) return 0;
    // Exactly half isn't enough. Weights 4, 3, 1 and 1 sum to 9: at 4 the test is 8 > 9 and fails,
    // at 3 it is 14 > 9, so 3 is returned.
    if (2 * large > all) return least;
  }
  return 0;
}

// The best way to divide a group, finished; null when there is none.
std::unique_ptr<LaStripSet> DivideGroup(LaPage& page, const LaTextBlocks& cells, int32_t group) {
  constexpr int kMostSeeds = 100;  // a page has fewer columns, and noise thousands of regions
  const size_t most_candidates = page.regions.texts.Count() + 10;
  StripSets candidates;
  if (auto set = LaStripSetFromCells(page, cells, group)) candidates.push_back(std::move(set));
  const LaTextList regions = TextOf(page, group);
  int32_t least_lines = LeastSeedLines(page, regions);
  // A set made from the cells doesn't count as found, so seeds are tried in any case, with ever
  // shorter regions until a round yields a set.
  for (bool found = false; least_lines >= 1 && !found; --least_lines) {
    int seeds = 0;
    for (LATextRgn* seed : regions) {
      // Looking at one candidate may change the boxes of the next.
      if (seed->subtype == TextRegionSubtype::kTable || seed->weight < least_lines ||
          LaEdgeRegion(*seed, page.stats.width)) {
        continue;
      }
      if (++seeds > kMostSeeds) break;
      auto set = LaStripSetFromSeed(page, *seed);
      if (set == nullptr || candidates.size() >= most_candidates) continue;
      candidates.push_back(std::move(set));
      found = true;
    }
  }
  // Undoes the last step of the loop header: a set found at 3 leaves 2 behind, and 3 is what the
  // later steps need.
  ++least_lines;
  if (candidates.empty()) return nullptr;
  auto best = LaChooseCandidate(std::move(candidates), least_lines < 3);
  LaStripSetDissolveOdd(page, *best);
  LaStripSetJoinLeftover(page, *best);
  LaStripSetFinish(page, *best, least_lines);
  return best;
}

// A table's zone stays one. Outside the columns it's set apart.
void MarkTableZone(LaPage& page, LATextRgn& region, bool is_outside) {
  LaCallbackTable& callbacks = *page.regions.callbacks;
  region.SetAndSaveSubtype(TextRegionSubtype::kTable);
  callbacks.SetZoneFlag(region.id, kTableZone, true);
  if (is_outside) region.SetSubtype(TextRegionSubtype::kSetApart);
  callbacks.SetZoneKind(region.id, is_outside ? DocZoneKind::kCaption : DocZoneKind::kText);
}

void LaTextAnalysis(LaPage& page) {
  const LaTextBlocks cells = LaBuildCellBlocks(page);
  // Returning here leaves groups and columns as they are, since the reset comes last.
  if (LaCellConflictCount(page, cells).Sum() == 0) return;
  for (LATextRgn* region : page.regions.TextsInOrder()) {
    if (!IsTableZone(page, *region)) continue;
    const TextRegionSubtype subtype = region->subtype;
    region->SetAndSaveSubtype(TextRegionSubtype::kTable);
    region->SetSubtype(subtype);  // forgets the picture of a caption
  }
  for (LATextRgn& region : page.regions.texts) {
    if (LaEdgeRegion(region, page.stats.width)) region.SetApart(LaReason::kPageEdge);
  }
  int32_t groups = 0;
  // One more than the largest group index, so that winners can be indexed by group.
  for (const auto& cell : cells) groups = std::max(groups, cell->group + 1);
  StripSets winners(groups);
  LaTextBlock apart;  // of the whole page
  for (int32_t group = 0; group < groups; ++group) {
    // A group without conflicts keeps a null winner, and the table pass below skips it.
    if (LaGroupConflictCount(page, cells, group).Sum() == 0) continue;
    winners[group] = DivideGroup(page, cells, group);
    if (winners[group] == nullptr) continue;
    for (LATextRgn* region : winners[group]->leftover.regions) apart.Add(*region);
  }
  for (LATextRgn& region : page.regions.texts) {
    if (region.subtype == TextRegionSubtype::kSetApart && region.group < 0) apart.Add(region);
  }
  LaRegroupPageBlock(page, apart);
  for (LATextRgn& region : page.regions.texts) {
    // Both bounds must be tested before the group is used as an index into winners.
    if (region.group < 0 || region.group >= groups || winners[region.group] == nullptr ||
        !IsTableZone(page, region)) {
      continue;
    }
    MarkTableZone(page, region, LaStripSetLookup(*winners[region.group], region) < 0);
  }
  for (LATextRgn& region : page.regions.texts) {
    region.first_in_group = false;
    region.group = region.column = -1;
  }
}

}  // namespace

// Uses the count that LaTextAnalysis starts with, so zero means that LaRun would go straight to
// the margin step.
int32_t LaTextConflictQuery(const LaPage& page) {
  return LaCellConflictCount(page, LaBuildCellBlocks(page)).Sum();
}

void LaRun(LaPage& page) {
  LaTextAnalysis(page);
  LaMarginStep(page);
}

}  // namespace dorvane
