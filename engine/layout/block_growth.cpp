/*
 * Regroups the text that is set apart on a page into columns and tables and merges each group into
 * one region. Regions grow into blocks through their nearest neighbours, and blocks are then
 * joined downwards or across. Rows of three or more blocks become table candidates; what isn't a
 * table is divided again under the stricter rule that no other text may lie between. Reading order
 * has to be settled for the blocks before merging, because merges follow that order and change the
 * regions from which neighbours are found.
 */
#include "engine/layout/block_growth.h"

#include <algorithm>
#include <cmath>

namespace dorvane {
namespace {

constexpr float kForeignShare = 0.1F;  // of a box that other text may take

// How blocks may grow together.
enum class Links { kDown, kAcross, kBoth };
struct Joining {
  Links links = Links::kDown;
  bool lined_up = false;  // along the links
  bool free_box = false;  // no other text in their common box
};

bool Allows(Links links, Links direction) {
  return links == Links::kBoth || links == direction;
}

// The common box of a block and what might be added to it. It copies the edges, so it doesn't
// follow when the block grows afterwards.
struct Sides {
  explicit Sides(const LaTextBlock& block)
      : left(block.left), top(block.top), right(block.right), bottom(block.bottom) {}
  Sides(const LaTextBlock& block, const LARgn& region) : Sides(block) {
    Add(region.Left(), region.Top(), region.Right(), region.Bottom());
  }
  Sides(const LaTextBlock& a, const LaTextBlock& b) : Sides(a) {
    Add(b.left, b.top, b.right, b.bottom);
  }

  void Add(int32_t l, int32_t t, int32_t r, int32_t b) {
    left = std::min(left, l);
    top = std::min(top, t);
    right = std::max(right, r);
    bottom = std::max(bottom, b);
  }

  // Both directions must exceed the share. In a box 400 wide and 1000 high, text that shares 50
  // columns (0.125) but 80 rows (0.08) doesn't take it.
  bool IsTakenBy(const LARgn& text) const {
    return LaRatio(LaShared(left, right, text.Left(), text.Right()), right - left) >
               kForeignShare &&
           LaRatio(LaShared(top, bottom, text.Top(), text.Bottom()), bottom - top) > kForeignShare;
  }

  int32_t left, top, right, bottom;
};

// Whether `b` stands next to `a` on one side: 0 for no, else the gap plus 1.
struct Link {
  // Kept apart from the gap, so that a link with a gap of 0 or below still counts.
  bool found = false;
  // The smallest distance added so far, as it is; kLaFar until there is one.
  int32_t gap = kLaFar;
  void Add(int32_t distance) {
    found = true;
    gap = std::min(gap, distance);
  }
};

// The links between a region and a member of a block: either may be the nearest to the other.
void FindLinks(const LATextRgn& region, const LATextRgn& member, Links links, Link& link) {
  // Both regions must have had their neighbours looked up, or these are null; CanTake sees to
  // that.
  const LATextRgn::Neighbours& near = *region.neighbours;
  const LATextRgn::Neighbours& its = *member.neighbours;
  // One direction is enough: a small region may have the member as its nearest while the member
  // has something nearer.
  const auto is_linked = [&](const LARgn* of_region, const LARgn* of_member) {
    return of_region == &member || of_member == &region;
  };
  if (Allows(links, Links::kDown)) {
    if (is_linked(near.above, its.below)) link.Add(region.Top() - member.Bottom());
    if (is_linked(near.below, its.above)) link.Add(member.Top() - region.Bottom());
  }
  if (Allows(links, Links::kAcross)) {
    if (is_linked(near.left, its.right)) link.Add(region.Left() - member.Right());
    if (is_linked(near.right, its.left)) link.Add(member.Left() - region.Right());
  }
}

// Whether a region that is linked to a block is close to it, or in line.
bool IsPartOf(const LaTextBlock& block, const LATextRgn& region, int32_t gap) {
  constexpr int32_t kClose = 100;
  // Both edges must be within a tenth of the block's size. For a block 300 wide, a region 20 off
  // at the left and 25 off at the right (0.07 and 0.08) is in line, however far away it is.
  const auto in_line = [](int32_t first, int32_t last, int32_t size) {
    return LaRatio(std::abs(first), size) < 0.1F && LaRatio(std::abs(last), size) < 0.1F;
  };
  return gap < kClose ||
         in_line(region.Top() - block.top, region.Bottom() - block.bottom, block.Height()) ||
         in_line(region.Left() - block.left, region.Right() - block.right, block.Width());
}

// kAdjacent means linked, but neither close nor in line. AreJoinable refuses kNone alone, so being
// adjacent is enough to join blocks.
enum class Fit { kNone, kAdjacent, kTakes };

Fit CanTake(const LaPage& page, const LaTextBlock& block, LATextRgn& region, Links links) {
  LaNeighboursOf(page, region);
  Link link;
  // The first member that settles the matter ends the loop, and a different zone_mark refuses
  // before overlap with that member is considered. Otherwise the links to the members add up to
  // the smallest gap.
  for (LATextRgn* member : block.regions) {
    if (member == &region) return Fit::kTakes;
    if (member->zone_mark != region.zone_mark) return Fit::kNone;
    if (LaOverlapsBoth(region, *member)) return Fit::kTakes;
    LaNeighboursOf(page, *member);
    FindLinks(region, *member, links, link);
  }
  if (!link.found) return Fit::kNone;
  return IsPartOf(block, region, link.gap) ? Fit::kTakes : Fit::kAdjacent;
}

// Whether a region goes on with a column: it stands right above or below a member, as wide as that,
// and each is the nearest to the other.
bool GoesOn(const LaPage& page, const LaTextBlock& column, LATextRgn& region) {
  // Needs a column with at least one member. Comparing with the first is enough, since those added
  // later by Grow had to match it too.
  if (column.regions.front()->zone_mark != region.zone_mark) return false;
  const LATextRgn::Neighbours near = LaNeighboursOf(page, region);
  Link link;
  const auto add = [&](LARgn* neighbour, LARgn* LATextRgn::Neighbours::*back, int32_t gap) {
    LATextRgn* text = LaAsText(neighbour);
    // `back` names the opposite side, so the neighbour has to point back at this region.
    // Neighbours that aren't text drop out here.
    if (text == nullptr || LaNeighboursOf(page, *text).*back != &region) return;
    // Measured against the wider of the two: an overlap of 350 in 400 (0.875) passes, while a
    // region 300 wide under one of 400 reaches 0.75 at best and fails.
    const int32_t width = std::max(text->Right() - text->Left(), region.Right() - region.Left());
    if (LaRatio(LaSpanOverlap(*text, region), width) > 0.8F && column.Has(*text)) link.Add(gap);
  };
  if (near.above != nullptr) {
    add(near.above, &LATextRgn::Neighbours::below, region.Top() - near.above->Bottom());
  }
  if (near.below != nullptr) {
    add(near.below, &LATextRgn::Neighbours::above, near.below->Top() - region.Bottom());
  }
  return link.found && IsPartOf(column, region, link.gap);
}

// Whether two blocks begin or end, or both, at about the same place.
bool AreLinedUp(int32_t starts, int32_t ends, int32_t size) {
  const float start = LaRatio(std::abs(starts), size), end = LaRatio(std::abs(ends), size);
  // Either both edges are within a tenth or one is within a twentieth. At size 400, offsets of 30
  // and 35 pass together, and an offset of 15 passes alone whatever the other edge does.
  return (start < 0.1F && end < 0.1F) || start < 0.05F || end < 0.05F;
}

// Whether other text lies in the common box of two blocks. What overlaps the second doesn't count.
bool IsFreeOfText(const LaPage& page, const LaTextBlock& a, const LaTextBlock& b) {
  const Sides box(a, b);
  for (const LATextRgn& text : page.regions.texts) {
    // Edges that merely touch are no overlap. Because text over `b` is ignored but text over `a`
    // is not, swapping the blocks can change the answer.
    const bool overlaps_b = text.Bottom() > b.top && text.Top() < b.bottom &&
                            text.Right() > b.left && text.Left() < b.right;
    if (!overlaps_b && box.IsTakenBy(text) && !a.Has(text) && !b.Has(text)) return false;
  }
  return true;
}

bool AreJoinable(const LaPage& page, const LaTextBlock& a, const LaTextBlock& b,
                 const Joining& joining) {
  const bool down = Allows(joining.links, Links::kDown);
  const bool across = Allows(joining.links, Links::kAcross);
  // With kBoth the blocks must share columns as well as rows. This cheap test spares the search
  // through the neighbours below.
  if ((down && LaShared(a.left, a.right, b.left, b.right) < 1) ||
      (across && LaShared(a.top, a.bottom, b.top, b.bottom) < 1)) {
    return false;
  }
  // A single region of `b` with a link to `a` is enough.
  const bool is_linked = std::any_of(b.regions.begin(), b.regions.end(), [&](LATextRgn* region) {
    return CanTake(page, a, *region, joining.links) != Fit::kNone;
  });
  if (!is_linked) return false;
  if (joining.lined_up) {
    // The smaller block sets the scale, so a narrow block must line up more exactly. Links
    // downwards compare the left and right edges, links across the top and bottom.
    const int32_t width = std::min(a.Width(), b.Width());
    const int32_t height = std::min(a.Height(), b.Height());
    if (!(down && AreLinedUp(b.left - a.left, b.right - a.right, width)) &&
        !(across && AreLinedUp(b.top - a.top, b.bottom - a.bottom, height))) {
      return false;
    }
  }
  return !joining.free_box || IsFreeOfText(page, a, b);
}

void Join(LaTextBlock& a, std::unique_ptr<LaTextBlock>& b) {
  for (LATextRgn* region : b->regions) a.Add(*region);
  // Counts joins, including those already in `b`: a block made of three has 2.
  a.merged_blocks += b->merged_blocks + 1;
  // Leaves an empty place, so that the indices of a running loop stay valid until RemoveJoined.
  b.reset();
}

void RemoveJoined(LaTextBlocks& blocks) {
  std::erase_if(blocks, [](const auto& block) { return block == nullptr; });
}

void LaJoinBlocks(const LaPage& page, LaTextBlocks& blocks, const Joining& joining) {
  // A block that has grown may reach one that was refused before, so passes repeat until one joins
  // nothing. Each join leaves a block less, which brings this to an end.
  for (bool joined = true; joined;) {
    joined = false;
    for (size_t i = 0; i < blocks.size(); ++i) {
      for (size_t j = i + 1; j < blocks.size(); ++j) {
        if (blocks[i] == nullptr || blocks[j] == nullptr ||
            !AreJoinable(page, *blocks[i], *blocks[j], joining)) {
          continue;
        }
        Join(*blocks[i], blocks[j]);
        joined = true;
      }
    }
    RemoveJoined(blocks);
  }
}

// Takes a block of regions that belong together out of `rest`; null when there are none.
std::unique_ptr<LaTextBlock> Grow(const LaPage& page, LaTextList& rest, bool free_box) {
  // The first region left in `rest` starts the block unconditionally, so a call with a non-empty
  // list always takes something out, and the loop in LaTextBlockPartition ends.
  auto block = std::make_unique<LaTextBlock>();
  const auto is_free = [&](const LATextRgn& region) {
    const Sides box(*block, region);
    for (const LATextRgn& text : page.regions.texts) {
      // Text that overlaps the region itself is no obstacle, or such a region could not be added
      // to a block at all.
      if (&text != &region && !LaOverlapsBoth(text, region) && box.IsTakenBy(text) &&
          !block->Has(text)) {
        return false;
      }
    }
    return true;
  };
  for (bool grown = true; grown;) {
    grown = false;
    // Taken regions are set to null and erased after the pass, as erasing at once would upset the
    // loop. Another pass follows only if something joined the first region, since a longer column
    // may now reach regions it skipped.
    for (LATextRgn*& region : rest) {
      if (region == nullptr) continue;
      const bool is_first = block->regions.empty();
      if (!is_first && (!GoesOn(page, *block, *region) || (free_box && !is_free(*region)))) {
        continue;
      }
      block->Add(*region);
      region = nullptr;
      grown |= !is_first;
    }
    std::erase(rest, nullptr);
  }
  return block->regions.empty() ? nullptr : std::move(block);
}

// Divides the regions set apart into blocks.
LaTextBlocks LaTextBlockPartition(const LaPage& page, const LaTextList& regions, bool free_box) {
  LaTextList rest;
  for (LATextRgn* region : regions) {
    // Regions of other subtypes end up in no block, but still count as foreign text, because those
    // checks go through the page.
    if (region->subtype == TextRegionSubtype::kSetApart) rest.push_back(region);
  }
  LaTextBlocks blocks;
  while (std::unique_ptr<LaTextBlock> block = Grow(page, rest, free_box)) {
    // Numbered before the joins below, so the numbers that remain can have gaps.
    block->strip = static_cast<int32_t>(blocks.size());
    blocks.push_back(std::move(block));
  }
  LaJoinBlocks(page, blocks, {.links = Links::kDown, .lined_up = true, .free_box = free_box});
  return blocks;
}

bool CoverEachOther(const Sides& a, const LaTextBlock& b) {
  // Taken in 64 bits: 50000 by 50000 is 2.5 billion, more than int32_t holds. Measuring by the
  // smaller area lets a small block inside a large one pass; an empty one never does.
  const int64_t smaller =
      std::min(int64_t{a.bottom - a.top} * (a.right - a.left), int64_t{b.Height()} * b.Width());
  const int64_t shared = int64_t{LaShared(a.left, a.right, b.left, b.right)} *
                         LaShared(a.top, a.bottom, b.top, b.bottom);
  return smaller != 0 && LaRatio(shared, smaller) > 0.6F;
}

// Three blocks or more in a row look like a table, unless other text runs through them.
void LaMarkTableBlocks(const LaPage& page, LaTextBlocks& blocks) {
  // Joins downwards have been counted too and would make a tall column look like a row.
  for (auto& block : blocks) block->merged_blocks = 0;
  LaJoinBlocks(page, blocks, {.links = Links::kAcross, .lined_up = true});
  // More than one join means at least three blocks side by side.
  for (auto& block : blocks) block->looks_like_table = block->merged_blocks > 1;
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (blocks[i] == nullptr || !blocks[i]->looks_like_table) continue;
    // Holds the table's box from before it takes others in, so the cover test doesn't loosen as
    // the table grows.
    const Sides box(*blocks[i]);
    for (auto& other : blocks) {
      if (other != nullptr && !other->looks_like_table && CoverEachOther(box, *other) &&
          AreJoinable(page, *blocks[i], *other, {.links = Links::kBoth})) {
        Join(*blocks[i], other);
      }
    }
  }
  RemoveJoined(blocks);
  for (auto& block : blocks) {
    const Sides box(*block);
    // Runs after the joins, when text that was foreign to a candidate may have become part of it.
    // One foreign region in the box is enough to lose the mark.
    for (const LATextRgn& text : page.regions.texts) {
      if (!block->looks_like_table) break;
      if (box.IsTakenBy(text) && !block->Has(text)) block->looks_like_table = false;
    }
  }
}

LATextRgn& MergeAll(LaPage& page, const LaTextBlock& block) {
  // The block must not be empty. The first in reading order takes in the others one by one, so
  // LaTextBlockReadingOrder has to run before.
  LATextRgn& first = *block.regions.front();
  for (size_t i = 1; i < block.regions.size(); ++i) {
    LaMergeRegionInto(page.regions, first, *block.regions[i]);
  }
  return first;
}

void MarkAsTable(LaPage& page, LATextRgn& region) {
  region.SetAndSaveSubtype(TextRegionSubtype::kTable);
  // Has to follow the call above, which sets kTable; this way kSetApart is the subtype that the
  // region ends with.
  region.SetSubtype(TextRegionSubtype::kSetApart);
  if (LaCallbackTable* callbacks = page.regions.callbacks) {
    callbacks->SetZoneFlag(region.id, kTableZone, true);
    callbacks->SetZoneKind(region.id, DocZoneKind::kCaption);
  }
}

}  // namespace

void LaRegroupPageBlock(LaPage& page, LaTextBlock& page_block) {
  LaTextBlocks blocks = LaTextBlockPartition(page, page_block.regions, false);
  LaMarkTableBlocks(page, blocks);
  // Puts the tables last and keeps the order within both groups.
  const auto tables = std::stable_partition(
      blocks.begin(), blocks.end(), [](const auto& block) { return !block->looks_like_table; });
  LaTextBlock rest;
  // The columns found so far are given up, because they were grown without regard to text in
  // between.
  for (auto block = blocks.begin(); block != tables; ++block) (*block)->MoveAllTo(rest);
  LaTextBlocks texts = LaTextBlockPartition(page, rest.regions, true);
  // Blocks needn't line up this time, as long as their common box is free.
  LaJoinBlocks(page, texts, {.links = Links::kDown, .free_box = true});
  // Orders texts and tables alike before the first merge below, which would change the neighbours
  // that the order rests on.
  for (const auto& block : texts) LaTextBlockReadingOrder(page, *block);
  for (auto block = tables; block != blocks.end(); ++block) LaTextBlockReadingOrder(page, **block);
  for (const auto& block : texts) MergeAll(page, *block);
  for (auto block = tables; block != blocks.end(); ++block) {
    MarkAsTable(page, MergeAll(page, **block));
  }
}

namespace {

// How far apart two regions are that follow each other; kLaFar when they don't.
int32_t FollowingDistance(const LATextRgn& a, const LATextRgn& b) {
  const auto is_next = [&](const LATextRgn::Neighbours& near, const LATextRgn& other, bool across) {
    // `across` is given as true for regions that share rows: those follow each other left and
    // right, the rest above and below.
    return across ? near.left == &other || near.right == &other
                  : near.above == &other || near.below == &other;
  };
  const bool down = LaOverlapsVertically(a, b), across = LaOverlapsHorizontally(a, b);
  if (down && across) return 0;
  // After the test above, equal flags mean that the two share neither rows nor columns.
  if (down == across || (!is_next(*a.neighbours, b, down) && !is_next(*b.neighbours, a, down))) {
    return kLaFar;
  }
  // The space between facing edges: columns 0 to 100 and 130 to 200 give 130 - 100 = 30.
  const int32_t gap = down ? std::max(a.Left(), b.Left()) - std::min(a.Right(), b.Right())
                           : std::max(a.Top(), b.Top()) - std::min(a.Bottom(), b.Bottom());
  return std::max(gap, 0);
}

// What is covered by something else comes last.
LATextRgn* FindStart(const LaTextList& regions) {
  // Covered regions get their turn only if there is nothing else, so null comes back for an empty
  // list alone. Of those equally far left, the first wins.
  for (const bool covered : {false, true}) {
    LATextRgn* start = nullptr;
    for (LATextRgn* region : regions) {
      if ((covered || !LaForeignOverlap(*region)) &&
          (start == nullptr || region->Left() < start->Left())) {
        start = region;
      }
    }
    if (start != nullptr) return start;
  }
  return nullptr;
}

}  // namespace

void LaTextBlockReadingOrder(const LaPage& page, LaTextBlock& block) {
  // A region that waits for its turn, and how near it is to what has been read.
  struct Waiting {
    LATextRgn* region;
    bool is_covered;
    int32_t distance = kLaFar;
    size_t after = 0;  // the place of the nearest one
  };
  // FollowingDistance uses the stored neighbours without a test for null, so they are looked up
  // here for the whole block.
  for (LATextRgn* region : block.regions) LaNeighboursOf(page, *region);
  EngineVector<Waiting> rest;
  for (LATextRgn* region : block.regions) rest.push_back({region, LaForeignOverlap(*region)});
  LaTextList ordered;
  // Covered regions wait while something else can be reached. Once let in, they compete with the
  // others to the end.
  bool hold_back = true;
  const auto read = [&](const LATextRgn* next) {
    std::erase_if(rest, [next](const Waiting& waiting) { return waiting.region == next; });
    for (Waiting& waiting : rest) {
      const int32_t distance = FollowingDistance(*waiting.region, *next);
      // At equal distance the earlier place is kept.
      if (distance < waiting.distance) {
        waiting.distance = distance;
        // `next` isn't in `ordered` yet, so the size is the place it is about to get. Calling
        // push_back before read would shift this by one.
        waiting.after = ordered.size();
      }
    }
  };
  const auto find_nearest = [&] {
    const Waiting* nearest = nullptr;
    for (const Waiting& waiting : rest) {
      if (waiting.distance == kLaFar || (hold_back && waiting.is_covered)) continue;
      // Of two regions at distance 20, the one that follows place 0 is read before the one that
      // follows place 3.
      if (nearest == nullptr || std::pair(waiting.distance, waiting.after) <
                                    std::pair(nearest->distance, nearest->after)) {
        nearest = &waiting;
      }
    }
    return nearest == nullptr ? nullptr : nearest->region;
  };
  for (LATextRgn* next = FindStart(block.regions); next != nullptr;) {
    read(next);
    ordered.push_back(next);
    next = find_nearest();
    if (next == nullptr && hold_back) {
      hold_back = false;
      next = find_nearest();
    }
  }
  // Regions that no chain of neighbours reaches are still in `rest`. The block then keeps its old
  // order, so none of its members is lost.
  if (rest.empty()) block.regions = std::move(ordered);
}

}  // namespace dorvane
