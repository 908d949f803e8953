/*
 * Builds candidates for dividing a group of regions into strips, and picks one. Body text is first
 * sorted into cells by group and column. A candidate is then made from the cells of a group, or
 * from a seed region whose width is repeated across the page. What its strips can't take moves to
 * the set's leftover, and a set whose strips still have conflicts inside is given up. The choice
 * compares these leftovers by lines or area. A dissolved strip stays in the set, empty, until
 * RemoveEmptyStrips is called.
 */
#include "engine/layout/strip_sets.h"

#include <algorithm>
#include <cmath>

namespace dorvane {
namespace {

constexpr int32_t kMostGroups = 50, kMostColumns = 25;

int32_t Rounded(float value) {
  return static_cast<int32_t>(value + 0.5F);
}

// How many strips of ordinary width a page has room for.
int32_t ExpectedStrips(const LaPage& page) {
  // A page 2000 wide gives 4.75, rounded to 5.
  constexpr float kStripsPerUnit = 0.0023741690F;
  return Rounded(static_cast<float>(page.stats.width) * kStripsPerUnit);
}

bool SpansConflict(const LaTextBlock& a, const LaTextBlock& b) {
  const int32_t width = std::max(a.Width(), b.Width());
  return width != 0 && LaRatio(LaShared(a.left, a.right, b.left, b.right), width) > 0.1F;
}

LaConflicts CountConflicts(const LaPage& page, const EngineVector<LaTextBlock*>& cells) {
  constexpr size_t kManyColumns = 6;
  LaConflicts count;
  for (size_t i = 0; i < cells.size(); ++i) {
    for (size_t j = i + 1; j < cells.size(); ++j) {
      if (SpansConflict(*cells[i], *cells[j])) ++count.columns;
    }
  }
  // Six columns or more add one conflict, even if they lie side by side.
  if (cells.size() >= kManyColumns) ++count.columns;
  for (LaTextBlock* cell : cells) {
    count.regions += LaTextBlockConflictCount(page, *cell);
  }
  return count;
}

// The strip that a region sticks out of least. -1 when that is more than the tolerance.
template <typename Span>
int32_t FindStrip(const LaStripSet& set, const LARgn& region, float tolerance, Span span) {
  int32_t best = kLaFar, width = 1, index = -1;
  for (size_t i = 0; i < set.strips.size(); ++i) {
    const LaExtent strip = span(*set.strips[i]);
    // Negative for a region that lies inside. For a strip from 100 to 500 and a region from 80 to
    // 480 it is 20, or 0.05 of the width, which a tolerance of 0.1 allows.
    const int32_t outside = std::max(strip.start - region.Left(), region.Right() - strip.end);
    if (outside >= best) continue;
    best = outside;
    width = strip.end - strip.start;
    index = static_cast<int32_t>(i);
  }
  return index >= 0 && width != 0 && tolerance > LaRatio(best, width) ? index : -1;
}

bool HasConflicts(const LaPage& page, LaStripSet& set) {
  int32_t conflicts = 0;
  for (auto& strip : set.strips) {
    conflicts += LaTextBlockConflictCount(page, *strip);
  }
  return conflicts > 0;
}

void Dissolve(LaStripSet& set, LaTextBlock& strip) {
  strip.MoveAllTo(set.leftover);
}

float WidthDifference(const LaTextBlock& a, const LaTextBlock& b) {
  return LaRatio(std::abs(a.Width() - b.Width()), std::min(a.Width(), b.Width()));
}

// Of two strips of different width the smaller one goes.
void KeepLarger(LaStripSet& set) {
  LaTextBlock& a = *set.strips[0];
  LaTextBlock& b = *set.strips[1];
  if (a.Width() == b.Width() || WidthDifference(a, b) < 0.1F) return;
  LaTextBlock& narrow = a.Width() < b.Width() ? a : b;
  LaTextBlock& wide = a.Width() < b.Width() ? b : a;
  // The narrow strip wins only with more than 1.3 times the area: 1400 against 1000 keeps it, 1200
  // doesn't.
  const bool narrow_is_full = narrow.AreaSum() * 10 > wide.AreaSum() * 13;
  Dissolve(set, narrow_is_full ? wide : narrow);
}

// Of several strips those go that differ from the width of most.
void KeepCommonWidth(LaStripSet& set) {
  const auto differing = [&set](const LaTextBlock& strip) {
    EngineVector<LaTextBlock*> others;
    for (auto& other : set.strips) {
      if (other.get() != &strip && WidthDifference(strip, *other) > 0.1F) {
        others.push_back(other.get());
      }
    }
    return others;
  };
  // The strip with the fewest others that differ from it sets the measure; on a tie, the one with
  // less differing area. Of widths 400, 410, 600 and 405 the first has only 600 against it, so
  // that one goes.
  EngineVector<LaTextBlock*> odd;
  int64_t odd_area = 0;
  for (size_t i = 0; i < set.strips.size(); ++i) {
    const EngineVector<LaTextBlock*> others = differing(*set.strips[i]);
    int64_t area = 0;
    for (const LaTextBlock* other : others) area += other->AreaSum();
    if (i > 0 && std::pair(others.size(), area) >= std::pair(odd.size(), odd_area)) continue;
    odd = others;
    odd_area = area;
  }
  for (LaTextBlock* strip : odd) Dissolve(set, *strip);
}

// How far the strips of a seeded set reach beyond the seed: half the gap to text, all of it to a
// rule.
int32_t RoomBeside(const LATextRgn& seed, LARgn* neighbour, bool on_left) {
  // -1 means that this side gives no measure: nothing is there, or neither text nor a rule.
  if (neighbour == nullptr) return -1;
  const int32_t gap = on_left ? seed.Left() - neighbour->Right() : neighbour->Left() - seed.Right();
  if (dynamic_cast<LAVRulingRgn*>(neighbour) != nullptr) return gap;
  return LaAsText(neighbour) != nullptr ? gap / 2 : -1;
}

void AddEqualStrips(const LaPage& page, LATextRgn& seed, LaStripSet& set) {
  const int32_t width = seed.Width();
  const int32_t margin = width / 20;
  const LATextRgn::Neighbours& near = LaNeighboursOf(page, seed);
  int32_t left = RoomBeside(seed, near.left, true);
  int32_t right = RoomBeside(seed, near.right, false);
  // A side without a measure copies the other; if both lack one, they fall back on the margin.
  if (left >= 1 && right < 0) right = left;
  if (right >= 1 && left < 0) left = right;
  if (left < 0) left = margin;
  if (right < 0) right = margin;
  // A seed at 150, 400 wide, with text 40 away on both sides has a margin of 20 and a room of 20,
  // so the pitch is 480 and the start 110. On a page 1600 wide, 3 strips follow from 110 on.
  // Adding 0.25 before cutting off the fraction admits a strip once three quarters of it fit.
  const int32_t pitch = width + 2 * margin + left + right;
  const int32_t start = seed.Left() - margin - left;
  const int32_t first = start - static_cast<int32_t>(LaRatio(start, pitch) + 0.25F) * pitch;
  const auto count = static_cast<int32_t>(LaRatio(page.stats.width - first, pitch) + 0.25F);
  // Leaving the set without strips makes LaStripSetFromSeed return null.
  if (count > static_cast<int32_t>(LaStripSet::kMostStrips)) return;
  for (int32_t i = 0; i < count; ++i) {
    auto strip = std::make_unique<LaTextBlock>();
    strip->strip = i;
    strip->strip_columns = {first + i * pitch, first + (i + 1) * pitch - 1};
    set.strips.push_back(std::move(strip));
  }
}

void AssignRegions(const LaPage& page, LaStripSet& set) {
  constexpr float kSeededTolerance = 0.25F;
  // Regions skipped here end up in neither a strip nor the leftover, so they don't count against
  // the candidate.
  for (LATextRgn* region : page.regions.TextsInOrder()) {
    if (region->group != set.group || region->subtype == TextRegionSubtype::kTable ||
        region->subtype == TextRegionSubtype::kFooter ||
        region->subtype == TextRegionSubtype::kHeader ||
        region->subtype == TextRegionSubtype::kCaption || LaEdgeRegion(*region, page.stats.width)) {
      continue;
    }
    const int32_t index = FindStrip(set, *region, kSeededTolerance,
                                    [](const LaTextBlock& strip) { return strip.strip_columns; });
    (index < 0 ? set.leftover : *set.strips[index]).Add(*region);
  }
}

struct Sums {
  int64_t lines = 0;
  int64_t area = 0;
};
Sums SumOf(const LaTextBlock& block) {
  return {block.LineSum(), block.AreaSum()};
}

const LATextRgn* Heaviest(const LaTextBlock& block) {
  const LATextRgn* heaviest = nullptr;
  for (const LATextRgn* region : block.regions) {
    if (heaviest == nullptr ||
        std::pair(region->weight, region->Area()) > std::pair(heaviest->weight, heaviest->Area())) {
      heaviest = region;
    }
  }
  return heaviest;
}

using Candidates = EngineVector<std::unique_ptr<LaStripSet>>;

// A candidate that leaves a few lines more than the first, but much less area, may be better.
size_t FindBetter(const Candidates& candidates) {
  const LaStripSet& first = *candidates[0];
  const Sums left = SumOf(first.leftover);
  Sums all = left;
  for (const auto& strip : first.strips) {
    const Sums sums = SumOf(*strip);
    all.lines += sums.lines;
    all.area += sums.area;
  }
  // The caller has sorted by leftover lines, so the first candidate leaves the fewest. Another may
  // leave a tenth of all lines more, within 3 to 30: of 120 lines, 12.
  const int64_t few_lines = std::clamp<int64_t>((all.lines + 5) / 10, 3, 30);
  const int64_t small_area = (all.area + 5) / 10;
  size_t best = 0;
  Sums fewest = left;
  for (size_t i = 0; i < candidates.size(); ++i) {
    const Sums sums = SumOf(candidates[i]->leftover);
    if (sums.lines > left.lines && sums.lines - left.lines <= few_lines &&
        sums.area < fewest.area) {
      best = i;
      fewest = sums;
    }
  }
  if (best == 0) return 0;
  const LaStripSet& other = *candidates[best];
  // No gain if over half the area is still left and a long region is part of it. This leftover has
  // more lines than the first one's, so it isn't empty and Heaviest finds a region.
  if (LaRatio(fewest.area, left.area) > 0.5F && Heaviest(other.leftover)->weight > few_lines) {
    return 0;
  }
  const auto alike = [&candidates](const LaStripSet& set) {
    return std::count_if(candidates.begin(), candidates.end(), [&set](const auto& candidate) {
      return candidate->strips.size() == set.strips.size();
    });
  };
  // With another number of strips, the first wins if sets with its number are more than twice as
  // common.
  if (other.strips.size() != first.strips.size() && alike(first) > 2 * alike(other)) return 0;
  // Saving a tenth of the area or less isn't worth more than 3 extra lines.
  if (left.area - fewest.area <= small_area && fewest.lines - left.lines > 3) return 0;
  return best;
}

bool HasTooManyStrips(const LaPage& page, const LaStripSet& set) {
  // With 5 strips expected, a set has too many from 6 strips on, if at least 4 are in use.
  const int32_t expected = std::max(ExpectedStrips(page), 3);
  const int32_t used = std::max(Rounded(static_cast<float>(expected) * 0.6F), 1);
  return set.UsedStrips() > used && static_cast<int32_t>(set.strips.size()) > expected;
}

// Whether regions nearly as tall as the strips are left over.
bool HasTallLeftover(const LaPage& page, const LaStripSet& set) {
  const int32_t used = set.UsedStrips();
  if (set.strips.size() < 6 || used == 0 ||
      used <= Rounded(0.6F * static_cast<float>(ExpectedStrips(page)))) {
    return false;
  }
  int64_t height = 0;
  for (const auto& strip : set.strips) {
    if (!strip->regions.empty()) height += strip->Height();
  }
  // With filled strips 1000 high on average, two leftover regions taller than 800 are enough.
  const auto tall = static_cast<int32_t>(static_cast<float>(height / used) * 0.8F);
  const LaTextList& leftover = set.leftover.regions;
  return std::count_if(leftover.begin(), leftover.end(), [tall](const LATextRgn* region) {
           return region->Bottom() - region->Top() > tall;
         }) >= 2;
}

}  // namespace

LaTextBlocks LaBuildCellBlocks(const LaPage& page) {
  LaTextBlocks cells;
  // One slot for each pair of group and column: group 2, column 3 is at 2 * 25 + 3 = 53. The slots
  // point to blocks owned by `cells`, which stay where they are when that list grows.
  EngineVector<LaTextBlock*> known(kMostGroups * kMostColumns, nullptr);
  for (LATextRgn* region : page.regions.TextsInOrder()) {
    if (!region->IsBodyText() || region->group < 0 || region->group >= kMostGroups ||
        region->column < 0 || region->column >= kMostColumns) {
      continue;
    }
    LaTextBlock*& cell = known[region->group * kMostColumns + region->column];
    if (cell == nullptr) {
      cells.push_back(std::make_unique<LaTextBlock>());
      cell = cells.back().get();
      cell->group = region->group;
      cell->strip = region->column;
    }
    cell->Add(*region);
  }
  return cells;
}

LaConflicts LaGroupConflictCount(const LaPage& page, const LaTextBlocks& cells, int32_t group) {
  EngineVector<LaTextBlock*> members;
  for (const auto& cell : cells) {
    if (cell->group == group) members.push_back(cell.get());
  }
  return CountConflicts(page, members);
}

LaConflicts LaCellConflictCount(const LaPage& page, const LaTextBlocks& cells) {
  constexpr size_t kMostCells = 25;
  EngineVector<EngineVector<LaTextBlock*>> groups(kMostGroups);
  for (size_t i = 0; i < std::min(cells.size(), kMostCells); ++i) {
    // The group serves as an index, so it must be within 0 to 49, as LaBuildCellBlocks ensures.
    // Cells after the first 25 aren't counted.
    groups[cells[i]->group].push_back(cells[i].get());
  }
  LaConflicts all;
  for (const EngineVector<LaTextBlock*>& group : groups) {
    const LaConflicts count = CountConflicts(page, group);
    all.columns += count.columns;
    all.regions += count.regions;
  }
  return all;
}

int32_t LaStripSetLookup(const LaStripSet& set, const LARgn& region) {
  return FindStrip(set, region, 0.1F, [](const LaTextBlock& strip) {
    return LaExtent{strip.left, strip.right};
  });
}

std::unique_ptr<LaStripSet> LaStripSetFromCells(const LaPage& page, const LaTextBlocks& cells,
                                                int32_t group) {
  auto set = std::make_unique<LaStripSet>();
  set->group = group;
  for (const auto& cell : cells) {
    if (cell->group != group) continue;
    auto strip = std::make_unique<LaTextBlock>();
    strip->group = cell->group;
    strip->strip = cell->strip;
    // The regions are shared but the block is new, so what is taken out below stays in the cells
    // for other candidates.
    for (LATextRgn* region : cell->regions) strip->Add(*region);
    set->strips.push_back(std::move(strip));
  }
  for (auto& strip : set->strips) {
    LaTextBlockSplitOverlaps(page, *strip, set->leftover);
  }
  // Conflicts are counted after the split had its chance to clear them. Empty strips go before the
  // model test, which numbers the borders by the strips' places in the set.
  if (HasConflicts(page, *set)) return nullptr;
  LaStripSetResolveOverlaps(*set);
  set->RemoveEmptyStrips();
  if (set->strips.size() >= 2 && !LaStripModelTest(page, *set)) {
    if (set->strips.size() == 2) {
      KeepLarger(*set);
    } else {
      KeepCommonWidth(*set);
    }
    set->RemoveEmptyStrips();
  }
  return set->strips.empty() ? nullptr : std::move(set);
}

std::unique_ptr<LaStripSet> LaStripSetFromSeed(const LaPage& page, LATextRgn& seed) {
  auto set = std::make_unique<LaStripSet>();
  set->group = seed.group;
  AddEqualStrips(page, seed, *set);
  if (set->strips.empty()) return nullptr;
  AssignRegions(page, *set);
  for (auto& strip : set->strips) {
    LaTextBlockSplitOverlaps(page, *strip, set->leftover);
  }
  // Strips that got no region stay in the set, unlike in LaStripSetFromCells, so its size may
  // exceed UsedStrips.
  return HasConflicts(page, *set) ? nullptr : std::move(set);
}

std::unique_ptr<LaStripSet> LaChooseCandidate(Candidates candidates, bool by_area) {
  // At least one candidate is needed. If each fills just one strip, the least area left over
  // decides alone, without FindBetter.
  by_area |= std::all_of(candidates.begin(), candidates.end(),
                         [](const auto& set) { return set->UsedStrips() == 1; });
  const auto rest = [by_area](const std::unique_ptr<LaStripSet>& set) {
    return by_area ? set->leftover.AreaSum() : set->leftover.LineSum();
  };
  // Stable, so among equals the caller's order decides.
  std::stable_sort(candidates.begin(), candidates.end(),
                   [&rest](const auto& a, const auto& b) { return rest(a) < rest(b); });
  return std::move(candidates[by_area ? 0 : FindBetter(candidates)]);
}

void LaStripSetDissolveOdd(const LaPage& page, LaStripSet& set) {
  if (!HasTooManyStrips(page, set) && !HasTallLeftover(page, set)) return;
  for (auto& strip : set.strips) Dissolve(set, *strip);
  // The leftover now holds the whole set, so the text of the former strips is set apart along with
  // what was left before.
  for (LATextRgn* region : set.leftover.regions) {
    if (region->subtype == TextRegionSubtype::kPlain ||
        region->subtype == TextRegionSubtype::kList) {
      region->SetApart(LaReason::kOddColumn);
    }
  }
}

}  // namespace dorvane
