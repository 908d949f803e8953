/*
 * Keeps the box of a block in step with its list of regions. Adding widens the box, while removing
 * builds it anew, since the box doesn't tell which region gave it a side. Blocks merely point at
 * their regions, so they don't notice when a region's own box changes.
 */
#include "engine/layout/text_block.h"

#include <algorithm>

namespace dorvane {

bool LaTextBlock::Has(const LARgn& region) const {
  return std::find(regions.begin(), regions.end(), &region) != regions.end();
}

void LaTextBlock::Add(LATextRgn& region) {
  if (Has(region)) return;
  regions.push_back(&region);
  Cover(region);
}

void LaTextBlock::Cover(const LATextRgn& region) {
  // Here -1 means unset and would win every minimum, so the first region sets left and top
  // outright. For right and bottom the maximum takes care of it.
  left = left < 0 ? region.Left() : std::min(left, region.Left());
  top = top < 0 ? region.Top() : std::min(top, region.Top());
  right = std::max(right, region.Right());
  bottom = std::max(bottom, region.Bottom());
}

void LaTextBlock::Remove(const LATextRgn& region) {
  if (std::erase(regions, &region) > 0) RecomputeBox();
}

// The target must be another block: given itself, it would add nothing and then be cleared.
void LaTextBlock::MoveAllTo(LaTextBlock& target) {
  for (LATextRgn* region : regions) target.Add(*region);
  regions.clear();
  RecomputeBox();
}

void LaTextBlock::SortByTop() {
  std::stable_sort(regions.begin(), regions.end(),
                   [](const LATextRgn* a, const LATextRgn* b) { return a->Top() < b->Top(); });
}

void LaTextBlock::RecomputeBox() {
  left = right = top = bottom = -1;
  for (const LATextRgn* region : regions) Cover(*region);
}

int32_t LaTextBlock::LineSum() const {
  int32_t sum = 0;
  for (const LATextRgn* region : regions) sum += region->weight;
  return sum;
}

int64_t LaTextBlock::AreaSum() const {
  int64_t sum = 0;
  for (const LATextRgn* region : regions) sum += region->Area();
  return sum;
}

int32_t LaStripSet::UsedStrips() const {
  return static_cast<int32_t>(std::count_if(
      strips.begin(), strips.end(), [](const auto& strip) { return !strip->regions.empty(); }));
}

void LaStripSet::RemoveEmptyStrips() {
  std::erase_if(strips, [](const auto& strip) { return strip->regions.empty(); });
  // Numbers the strips again, so that each one's number is its index in the list.
  for (size_t i = 0; i < strips.size(); ++i) strips[i]->strip = static_cast<int32_t>(i);
}

}  // namespace dorvane
