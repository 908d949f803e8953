// The order in which the regions of a page are read.
//
// Body text flows down the graph of neighbours: a region is followed by those directly below it,
// each as soon as everything directly above it has been read. On the way a region and the single
// one below it may become one.
#include <algorithm>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_pairs.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// Regions with equal keys keep the order they came in.
template <typename Key>
void SortBy(LaTextList& regions, Key key) {
  std::stable_sort(regions.begin(), regions.end(),
                   [key](const LATextRgn* a, const LATextRgn* b) { return key(*a) < key(*b); });
}

// Whether `c` has to wait for `other`.
bool IsBlockedBy(const LATextRgn& c, const LATextRgn& other) {
  // A region waits for what lies above it, but not for one that encloses it; the enclosing one
  // waits instead. So an inset is read before the text around it.
  return (LaAboveOverlaps(other, c) && !LaContains(other, c)) || LaContains(c, other);
}

// A region without a place counts as having nothing above it, so FlowStarts takes it for a start.
size_t UpperCount(const LATextRgn& region) {
  return region.place ? region.place->upper.size() : 0;
}

// The regions at which the text of each group begins.
LaTextList FlowStarts(const LaPage& page) {
  // A negative count would turn into a huge size here.
  EngineVector<LaTextList> starts(std::max(page.group_count, 0));
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsBodyText() && region.group >= 0 && region.group < page.group_count &&
        UpperCount(region) == 0) {
      starts[region.group].push_back(&region);
    }
  }
  // Groups are joined in ascending order. LaGroupOrderPass relies on that, as its group counter
  // only goes up.
  LaTextList all;
  for (LaTextList& group : starts) {
    const LaTextList sorted = LaSortStarts(std::move(group));
    all.insert(all.end(), sorted.begin(), sorted.end());
  }
  return all;
}

// A region below two others is reached from both; it parts the flow unless it belongs to both.
bool IsCommonEnd(LaPage& page, const LATextRgn& a, const LATextRgn& b, const LATextRgn& other) {
  // The sum of top and bottom is twice the middle, so `other` must have its middle below that of
  // `b`. Its two upper regions must be just `a` and `b`.
  if (other.removed || other.TopPlusBottom() <= b.TopPlusBottom() || UpperCount(other) != 2) {
    return false;
  }
  const LaTextList& upper = other.place->upper;
  const auto has = [&upper](const LATextRgn& region) {
    return std::find(upper.begin(), upper.end(), &region) != upper.end();
  };
  return has(a) && has(b) && LaAbove(page, a, other, false) && LaAbove(page, a, b, false);
}

// Whether `b`, one of the regions directly below `a`, continues it.
bool LaFlowJoinTest(LaPage& page, const LATextRgn& a, const LATextRgn& b, const LaTextList& lower) {
  // Plain text and lists may continue each other, unless lists are to be kept; then both must be
  // of the same subtype. `b` may have nothing but `a` above it, since text from a second column
  // would otherwise be lost from the flow. `lower` must contain `b`, as the other of two is found
  // by comparing pointers.
  if (!page.options.flow_joins || b.removed || b.IsSuppressed()) return false;
  const bool b_is_plain =
      b.subtype == TextRegionSubtype::kPlain || b.subtype == TextRegionSubtype::kList;
  if (a.subtype != b.subtype && (!b_is_plain || page.options.keep_lists)) return false;
  if (a.subtype != TextRegionSubtype::kPlain && a.subtype != TextRegionSubtype::kList) return false;
  if (UpperCount(b) != 1 || a.Link() != nullptr || LaBlockedBetween(page, a, b)) return false;
  if (lower.size() == 1) return true;
  return lower.size() == 2 && IsCommonEnd(page, a, b, *(lower[0] == &b ? lower[1] : lower[0]));
}

// Both walk the same way and may merge; kPlace also puts each region into the order before it goes
// on.
enum class Flow { kJoin, kPlace };

// Goes depth first and merges on the way back: with three regions in a column, the third joins the
// second before the second joins the first. The list below is a sorted copy, so merging doesn't
// disturb the loop.
void LaFlowVisit(LaPage& page, LATextRgn& region, Flow flow) {
  if (flow == Flow::kPlace) page.regions.AddToOrder(region);
  if (!region.place || region.place->lower.empty()) return;
  const LaTextList lower = LaSortStarts(region.place->lower);
  for (LATextRgn* next : lower) {
    if (next->removed || !next->place) continue;
    next->place->placed.push_back(&region);
    // The last of the upper regions to arrive opens the way. Below two columns, the first arrival
    // makes 1 of 2 and turns back, the second makes 2 of 2 and goes on. Nothing here empties
    // `placed`, so a second walk needs places that are new.
    if (next->place->placed.size() != next->place->upper.size()) continue;
    LaFlowVisit(page, *next, flow);
    if (LaFlowJoinTest(page, region, *next, lower)) LaMergePair(page, region, *next);
  }
}

void AppendBySubtype(LaPage& page, std::initializer_list<TextRegionSubtype> subtypes) {
  for (LATextRgn* region : LaCollectBySubtype(page, subtypes)) {
    if (!region->IsSuppressed()) page.regions.AddToOrder(*region);
  }
}

// The headline right above text in larger type on top of the columns, which leads into them. Null
// when there is none, or when the columns begin further up: then it's a quote from them.
const LATextRgn* FindHeadline(LaPage& page, const LATextRgn& lead) {
  constexpr int32_t kLineHeight = 71;
  if (lead.size * 25 <= LaPageTextSize(page) * 6) return nullptr;  // a fifth larger
  const LATextRgn* headline = nullptr;
  // Looks only at what is already in the order, so the body text has to be placed before. For a
  // lead from 400 to 600, text counts if it begins at 329 or above. If it reaches below 500, the
  // middle of the lead, it runs on beside it and there is no headline. Otherwise the one that ends
  // lowest is taken, if its type is larger than that of the lead.
  for (const LATextRgn* text : page.regions.order) {
    if (!text->IsBodyText() || !LaOverlapsHorizontally(*text, lead) ||
        text->Top() > lead.Top() - kLineHeight) {
      continue;
    }
    if (text->Bottom() > lead.TopPlusBottom() / 2) return nullptr;
    if (headline == nullptr || text->Bottom() > headline->Bottom()) headline = text;
  }
  return headline != nullptr && headline->size > lead.size ? headline : nullptr;
}

// Captions and what is set apart follow the text, but a lead follows its headline.
void PlaceApart(LaPage& page) {
  LaTextList& order = page.regions.order;
  for (LATextRgn* region :
       LaCollectBySubtype(page, {TextRegionSubtype::kCaption, TextRegionSubtype::kSetApart})) {
    if (region->IsSuppressed()) continue;
    const LATextRgn* headline =
        region->subtype == TextRegionSubtype::kSetApart ? FindHeadline(page, *region) : nullptr;
    if (headline == nullptr) {
      page.regions.AddToOrder(*region);
    } else {
      // The headline was found in this same order, so the search can't miss and the place after it
      // exists.
      order.insert(std::find(order.begin(), order.end(), headline) + 1, region);
    }
  }
}

// Picks up body text that the flow never reached, for instance regions that wait for each other.
void AppendGroupRest(LaPage& page, int32_t group) {
  for (LATextRgn& region : page.regions.texts) {
    if (region.group == group && region.IsBodyText() && !page.regions.IsInOrder(region)) {
      page.regions.AddToOrder(region);
    }
  }
}

}  // namespace

// Takes the leftmost region that waits for no other, again and again. If one at 300 stands above
// one at 100 and a free one begins at 50, they come out as 50, 300, 100. With equal left edges the
// earlier in the input goes first.
LaTextList LaSortStarts(LaTextList regions) {
  const size_t count = regions.size();
  EngineVector<int32_t> blockers(count, 0);
  for (size_t i = 0; i < count; ++i) {
    for (size_t j = 0; j < count; ++j) {
      if (i != j && IsBlockedBy(*regions[i], *regions[j])) ++blockers[i];
    }
  }
  LaTextList sorted;
  sorted.reserve(count);
  EngineVector<bool> taken(count, false);
  while (sorted.size() < count) {
    size_t next = count;
    for (size_t i = 0; i < count; ++i) {
      if (taken[i] || blockers[i] > 0) continue;
      if (next == count || regions[i]->Left() < regions[next]->Left()) next = i;
    }
    // All that are left wait for each other, as two with the same box may. Taking the first of
    // them breaks the circle and keeps the loop from running forever.
    if (next == count) next = std::find(taken.begin(), taken.end(), false) - taken.begin();
    taken[next] = true;
    sorted.push_back(regions[next]);
    for (size_t i = 0; i < count; ++i) {
      // The same test that raised the counts lowers them, so the boxes must not change during the
      // sort.
      if (!taken[i] && IsBlockedBy(*regions[i], *regions[next])) --blockers[i];
    }
  }
  return sorted;
}

LaTextList LaCollectBySubtype(LaPage& page, std::initializer_list<TextRegionSubtype> subtypes) {
  LaTextList found;
  for (LATextRgn& region : page.regions.texts) {
    if (std::find(subtypes.begin(), subtypes.end(), region.subtype) == subtypes.end()) continue;
    // Marked even if the caller then leaves the region out as suppressed.
    region.first_in_group = true;
    found.push_back(&region);
  }
  // The list of subtypes must not be empty, and its first entry alone decides how all of them are
  // sorted.
  const TextRegionSubtype first = *subtypes.begin();
  if (first == TextRegionSubtype::kCaption || first == TextRegionSubtype::kSetApart) {
    SortBy(found, [](const LATextRgn& region) {
      // Height counts four times as much as the place across: a caption 100 further down ranks
      // like one 400 further right.
      return 4 * region.TopPlusBottom() + region.LeftPlusRight();
    });
  } else {
    SortBy(found, [](const LATextRgn& region) { return region.Left(); });
  }
  return found;
}

void LaFlowJoinPass(LaPage& page) {
  for (LATextRgn* start : FlowStarts(page)) {
    // An earlier walk may have merged this start into another region.
    if (!start->removed) LaFlowVisit(page, *start, Flow::kJoin);
  }
  LaStatsCollectText(page);
}

void LaGroupOrderPass(LaPage& page) {
  const LaTextList starts = FlowStarts(page);
  int32_t previous_group = -1;
  for (LATextRgn* start : starts) {
    if (start->group != previous_group) start->first_in_group = true;
    previous_group = start->group;
  }
  int32_t group = 0;
  for (LATextRgn* start : starts) {
    // Finishes the groups before this one. With starts in groups 0 and 2, the rest of 0 and of 1
    // goes in before the first start of 2; the loop at the end does the same for the last groups.
    for (; group < start->group; ++group) AppendGroupRest(page, group);
    if (!start->removed) LaFlowVisit(page, *start, Flow::kPlace);
  }
  for (; group < page.group_count; ++group) AppendGroupRest(page, group);
  LaStatsCollectText(page);
}

void LaReadingOrderPass(LaPage& page, bool complete) {
  if (page.options.flow_joins) {
    // Joining changes what stands directly above and below, so the neighbours are found anew after
    // each round, and the second may join what the first made possible.
    for (int round = 0; round < 2; ++round) {
      LaFlowJoinPass(page);
      LaNeighbourPass(page);
    }
  }
  LaExtentsAll(page);
  LaNeighbourPass(page);
  // Two calls, as a single one would mix both subtypes by their left edges.
  AppendBySubtype(page, {TextRegionSubtype::kSeparate});
  AppendBySubtype(page, {TextRegionSubtype::kHeader});
  LaGroupOrderPass(page);
  if (complete) LaReadingOrderComplete(page);
}

// Needs the body text in the order already, because a lead is put after its headline there. The
// loop at the end catches what no earlier step has placed.
void LaReadingOrderComplete(LaPage& page) {
  PlaceApart(page);
  AppendBySubtype(page, {TextRegionSubtype::kFooter});
  for (LATextRgn& region : page.regions.texts) {
    if (region.place && !region.IsSuppressed() && !page.regions.IsInOrder(region)) {
      page.regions.AddToOrder(region);
    }
  }
}

void LaMarginRegionMerge(LaPage& page) {
  for (const TextRegionSubtype subtype : {TextRegionSubtype::kHeader, TextRegionSubtype::kFooter}) {
    for (const LaPosition position : {LaPosition::kLeft, LaPosition::kCentre, LaPosition::kRight}) {
      LaTextList regions;
      for (LATextRgn& region : page.regions.texts) {
        if (region.subtype == subtype && region.position == position) regions.push_back(&region);
      }
      // From top to bottom, so that the topmost region takes in the others in the order they are
      // read. With none or one there is nothing to merge.
      SortBy(regions, [](const LATextRgn& region) { return region.Top(); });
      for (size_t i = 1; i < regions.size(); ++i) LaMergePair(page, *regions[0], *regions[i]);
    }
  }
  LaStatsCollectText(page);
}

}  // namespace dorvane
