// Whether the columns at the foot of one group go on at the head of the next.
#include <algorithm>

#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

constexpr size_t kMostColumns = 10;
constexpr int32_t kNear = 71;

// The wide regions of a group without a wide one next to them on the given side, left to right.
LaTextList OuterRegions(const LaPage& page, int32_t group, LaTextList LaIdListBlock::*side) {
  LaTextList regions;
  for (LATextRgn& text : page.regions.texts) {
    if (regions.size() < kMostColumns && text.IsBodyText() && text.wide && text.group == group &&
        !(text.place && LaHasWide(*text.place.*side))) {
      regions.push_back(&text);
    }
  }
  std::stable_sort(regions.begin(), regions.end(),
                   [](const LATextRgn* a, const LATextRgn* b) { return a->Left() < b->Left(); });
  return regions;
}

// As many columns above as below: each stands above its own, and above no other.
bool StandInPairs(LaPage& page, const LaTextList& upper, const LaTextList& lower) {
  const auto crosses = [&page](const LATextRgn& a, const LATextRgn& b, bool use_extent) {
    return LaAbove(page, a, b, use_extent) &&
           !LaAbove(page, a, b, true, {.text = true, .pictures = true});
  };
  for (size_t i = 0; i < upper.size(); ++i) {
    if (!LaAbove(page, *upper[i], *lower[i], true) ||
        !LaAbove(page, *upper[i], *lower[i], true, {.rulings = true})) {
      return false;
    }
    if (i + 1 == upper.size()) break;
    if (crosses(*upper[i], *lower[i + 1], false) || crosses(*upper[i + 1], *lower[i], true)) {
      return false;
    }
  }
  return true;
}

// The first column of `many` that the first of `few` may continue; the ones before it have no
// match.
size_t FirstMatch(const LaTextList& many, const LATextRgn& first) {
  size_t i = 0;
  while (i < many.size() && many[i]->Left() + kNear < first.Left()) ++i;
  if (i == many.size() || first.across.start + kNear < many.front()->Right() ||
      !LaColumnsAligned(*many[i], first)) {
    return many.size();
  }
  return i;
}

// Whether the column that has no match lies beyond the last matched one.
bool LiesBeyond(const LATextRgn& last, const LATextRgn& rest) {
  return last.across.end <= rest.Left() + kNear;
}

// More columns on one side: those that have a match must be aligned.
bool AreAligned(const LaTextList& upper, const LaTextList& lower) {
  size_t a = 0, b = 0;
  const int32_t offset = upper[0]->Left() - lower[0]->Left();
  if (offset < -kNear) {
    a = FirstMatch(upper, *lower[0]);
    if (a == upper.size()) return false;
    ++a, ++b;
  } else if (offset > kNear) {
    b = FirstMatch(lower, *upper[0]);
    if (b == lower.size()) return false;
    ++a, ++b;
  }
  for (; a < upper.size() && b < lower.size(); ++a, ++b) {
    if (std::abs(upper[a]->Left() - lower[b]->Left()) > kNear ||
        std::abs(upper[a]->Right() - lower[b]->Right()) > kNear) {
      return false;
    }
  }
  if (b == lower.size()) return a == upper.size() || LiesBeyond(*lower.back(), *upper[a]);
  return LiesBeyond(*upper.back(), *lower[b]);
}

}  // namespace

bool LaParallelGroups(LaPage& page, int32_t group) {
  const LaTextList upper = OuterRegions(page, group, &LaIdListBlock::lower);
  const LaTextList lower = OuterRegions(page, group + 1, &LaIdListBlock::upper);
  if (upper.size() == lower.size()) return upper.size() < 3 && StandInPairs(page, upper, lower);
  return !upper.empty() && !lower.empty() && AreAligned(upper, lower);
}

}  // namespace dorvane
