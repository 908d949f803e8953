/*
 * Keeps the reading order, the neighbour lists and the link chains of a page's text regions in
 * step while regions are merged or dropped. A merge folds one region's measures into the live head
 * of the other's chain, then either removes it, when the zones could be joined, or hangs it at the
 * chain's end as suppressed. Forget serves both ways and wipes a region out of the order and the
 * neighbour lists. A removed region only leaves the walks and is not freed, so references to it
 * hold. The last part judges whether a region is dirt by its shape, the words around it and a
 * trial recognition.
 */
#include "engine/layout/region_store.h"

#include <algorithm>

namespace dorvane {
namespace {

// When `b` already hangs in another chain, the head of that chain is linked and marked, so that
// its other members come along.
void Suppress(LaRegionStore& store, LATextRgn& a, LATextRgn& b) {
  LATextRgn& live = StoreLiveRegion(store, b);
  LATextRgn& end = StoreLinkChainEnd(a);
  // Linking here would close a ring, and a walk along Link() might never end.
  if (LaIsInChain(live, end)) return;  // they are one already
  if (end.place) end.place->link = &live;
  if (live.place) live.place->suppressed = true;
  // The links stay, since StoreLiveRegion finds the way from a suppressed region to its head by
  // them.
  store.Forget(b, false);
}

// The chain of `a` goes on with what `b` leaves behind.
void TakeChain(LaRegionStore& store, LATextRgn& end, LATextRgn& live, const LATextRgn& b) {
  // If `b` hangs in the chain of `a` already, there is nothing to take over; RemoveText closes the
  // gap it leaves.
  if (!end.place || LaIsInChain(live, end)) return;
  // Here `b` hangs in another chain, whose head is linked as a whole: with x -> b -> c, `a` first
  // gets x, and RemoveText then leads x past `b`, which leaves a -> x -> c.
  if (&live != &b) {
    end.place->link = &live;
    live.place->suppressed = true;
    store.Forget(live, false);
  } else if (b.Link() != nullptr) {
    end.place->link = b.Link();
  }
}

}  // namespace

void LaRegionStore::AddToOrder(LATextRgn& region) {
  order.push_back(&region);
  if (!region.IsGroupable()) anchor = &region;
}

// Without an anchor the whole order goes. An anchor that is no longer in the order cuts nothing.
void LaRegionStore::TruncateOrder() {
  if (anchor == nullptr) {
    order.clear();
    return;
  }
  const auto last = std::find(order.begin(), order.end(), anchor);
  if (last != order.end()) order.erase(last + 1, order.end());
}

bool LaRegionStore::IsInOrder(const LATextRgn& region) const {
  return std::find(order.begin(), order.end(), &region) != order.end();
}

void LaRegionStore::Forget(const LATextRgn& region, bool clear_links) {
  RemoveFromOrder(region);
  for (LATextRgn& other : texts) {
    if (!other.place) continue;
    other.place->Forget(&region);
    // Whoever pointed at the region now points past it: a -> b -> c becomes a -> c.
    if (clear_links && other.place->link == &region) other.place->link = region.Link();
  }
}

void LaRegionStore::RemoveText(LATextRgn& region) {
  Forget(region, true);
  // Lists made earlier may still hold the pointer; LaMergeList skips such entries by this flag.
  region.removed = true;
  texts.Remove(region);
}

LaTextList LaRegionStore::TextsInOrder() const {
  if (!order.empty()) return order;
  LaTextList all;
  for (LATextRgn& region : texts) all.push_back(&region);
  return all;
}

bool LaIsInChain(const LATextRgn& start, const LATextRgn& region) {
  const LATextRgn* link = &start;
  while (link != nullptr && link != &region) link = link->Link();
  return link != nullptr;
}

// Links lead forward only, so each step back searches the texts for the one that links here. The
// climb ends at a region that isn't suppressed, or where nothing links to it.
LATextRgn& StoreLiveRegion(const LaRegionStore& store, LATextRgn& region) {
  LATextRgn* live = &region;
  while (live->IsSuppressed()) {
    LATextRgn* absorber = nullptr;
    for (LATextRgn& other : store.texts) {
      if (other.Link() != live) continue;
      absorber = &other;
      break;
    }
    if (absorber == nullptr) break;
    live = absorber;
  }
  return *live;
}

LATextRgn& StoreLinkChainEnd(LATextRgn& region) {
  LATextRgn* end = &region;
  while (end->Link() != nullptr) end = end->Link();
  return *end;
}

bool LaMergeRegionInto(LaRegionStore& store, LATextRgn& a, LATextRgn& b) {
  LATextRgn& live = StoreLiveRegion(store, b);
  LATextRgn& end = StoreLinkChainEnd(a);
  // The measures gather in the head of the chain, whichever member `a` is, while the zones are
  // joined by the ids of `a` and `b` themselves.
  MergeTextRegions(StoreLiveRegion(store, a), b);
  const bool has_table =
      a.subtype == TextRegionSubtype::kTable || b.subtype == TextRegionSubtype::kTable;
  // ZoneJoin stands last because it acts on the zones: it must not run when a table is involved.
  if (has_table || store.callbacks == nullptr || !store.callbacks->ZoneJoin(a.id, b.id)) {
    Suppress(store, a, b);
    return false;
  }
  TakeChain(store, end, live, b);
  store.RemoveText(b);
  return true;
}

void LaMergeRegionsOnly(LaRegionStore& store, LATextRgn& a, LATextRgn& b) {
  MergeTextRegions(StoreLiveRegion(store, a), b);
  Suppress(store, a, b);
}

void LaMergeList(LaRegionStore& store, const LaTextList& regions) {
  LATextRgn* first = nullptr;
  for (LATextRgn* region : regions) {
    if (region->removed) continue;
    if (first == nullptr) {
      first = region;
      continue;
    }
    // Looked up anew in each round, as the chain of the first grows by what the others bring
    // along.
    LATextRgn& live = StoreLiveRegion(store, *region);
    LATextRgn& end = StoreLinkChainEnd(*first);
    MergeTextRegions(StoreLiveRegion(store, *first), *region);
    TakeChain(store, end, live, *region);
    store.RemoveText(*region);
  }
}

void LaUnitePictures(LAPicRgn& a, LAPicRgn& b) {
  UniteRegions(a, b);
  // It stays among the store's pictures, so a walk over them has to check this flag.
  b.merged = true;
}

namespace {

// Lies where the dark borders of scans lie, and looks like them.
bool IsLikeBorder(const LATextRgn& region, int32_t page_width) {
  constexpr int32_t kEdge = 80, kNearEdge = 63;
  const int32_t edge = page_width <= kEdge ? 0 : kEdge;
  // On a page 2000 wide, the region must begin left of 80 or end right of 1920 to go on.
  if (region.Left() >= edge && region.Right() <= page_width - edge) return false;
  if (region.Height() > 3 * region.Width()) return true;
  if (region.Width() < 3 * region.Height() &&
      (region.Left() < kNearEdge || region.Right() > page_width - kNearEdge)) {
    return true;
  }
  return region.Width() <= 2;
}

// Beside a word as high. The rows of a slip that lies a little askew slope between its items and
// their amounts.
bool StandsBeside(const Rect& box, const LaWord& word) {
  constexpr int32_t kLeastPlay = 2;
  const int32_t play = std::max(kLeastPlay, word.box.Height() / 3);
  const int32_t below_top = box.top - word.box.top;
  const int32_t above_bottom = word.box.bottom - box.bottom;
  // Neither edge may stick out by more than the play, which also limits how tall the box can be.
  // Beside a word 30 high the play is 10 and the box needs a height of 20; moved up by 12, it no
  // longer fits.
  return std::abs(std::min(below_top, above_bottom)) <= play &&
         3 * box.Height() >= 2 * word.box.Height();
}

// Like the number in the first column of a table, or the numbers of several rows.
bool StandsInLines(const LaRegionStore& store, const LATextRgn& region) {
  EngineVector<LaWord> around;
  for (const LATextRgn& other : store.texts) {
    if (&other == &region || other.Top() > region.Bottom() || other.Bottom() < region.Top()) {
      continue;
    }
    std::ranges::copy(store.callbacks->ZoneWords(other.id), std::back_inserter(around));
  }
  const auto stands_in_line = [&around](const Rect& box) {
    return std::ranges::any_of(around,
                               [&box](const LaWord& word) { return StandsBeside(box, word); });
  };
  // The box as a whole is tried first. One that spans several rows fits no single word, so then
  // each of its words must find a partner.
  if (stands_in_line(region.box)) return true;
  const EngineVector<LaWord> words = store.callbacks->ZoneWords(region.id);
  return !words.empty() && std::ranges::all_of(words, stands_in_line, &LaWord::box);
}

// Begins where text of its size right above or below it does, like the name over a message. What a
// scan shows beside its page has edges of its own.
bool StandsInColumn(const LaRegionStore& store, const LATextRgn& region, int32_t page_width) {
  const int32_t height = region.Height();
  const auto is_near = [&region, height](const LaWord& word) {
    // One of the two differences is the distance on the side where the word lies; if neither is
    // positive, they share rows. For a region 30 high, the gap may be 1 to 30 and the word 20 to
    // 45 high.
    const int32_t gap = std::max(word.box.top - region.Bottom(), region.Top() - word.box.bottom);
    return 0 < gap && gap <= height && 2 * height <= 3 * word.box.Height() &&
           2 * word.box.Height() <= 3 * height;
  };
  for (const LATextRgn& other : store.texts) {
    const bool is_aligned = std::abs(other.Left() - region.Left()) <= height / 3;
    if (&other != &region && is_aligned && !IsLikeBorder(other, page_width) &&
        std::ranges::any_of(store.callbacks->ZoneWords(other.id), is_near)) {
      return true;
    }
  }
  return false;
}

}  // namespace

bool LaDropBorderNoise(LaRegionStore& store, LATextRgn& region, int32_t page_width) {
  if (store.callbacks == nullptr) return false;
  const bool is_like_border = IsLikeBorder(region, page_width) && !StandsInLines(store, region) &&
                              !StandsInColumn(store, region, page_width);
  // Away from the edge, a zone with a letter row is kept without a trial; one without such a row
  // is tried, too.
  if (!is_like_border && store.callbacks->ZoneHasLetterRow(region.id)) return false;
  const int32_t certain_characters = is_like_border ? 2 : 0;
  const std::optional<LaTrial> trial =
      store.callbacks->ZoneTrialRecognize(region.id, certain_characters);
  if (!trial) return false;
  // At the edge, two certain characters are needed to stay; elsewhere it is enough that anything
  // was read. A trial without a result has already kept the region.
  if (trial->items_read > 0 && trial->characters_certain >= certain_characters) return false;
  store.callbacks->ZoneReclassify(region.id);
  store.RemoveText(region);
  return true;
}

}  // namespace dorvane
