// The regions of a page, by kind. A LaPage holds one; the passes walk it:
//
//   for (LATextRgn& region : store.texts) ...        // what has been removed is left out
//
// A walk bears that regions are added and removed meanwhile.
#ifndef DORVANE_ENGINE_LAYOUT_REGION_STORE_H_
#define DORVANE_ENGINE_LAYOUT_REGION_STORE_H_

#include <cstdint>
#include <memory>
#include <utility>

#include "engine/layout/callback_table.h"
#include "engine/layout/region.h"

namespace dorvane {

// Owns regions, in the order in which they were added. A removed one stays in memory, and out of
// all walks.
template <typename T>
class RegionArray {
 public:
  class Walk {
   public:
    Walk(const RegionArray& array, size_t index) : array_(array), index_(index) { Skip(); }
    T& operator*() const { return *array_.entries_[index_].region; }
    Walk& operator++() {
      ++index_;
      Skip();
      return *this;
    }
    bool operator!=(std::default_sentinel_t) const { return index_ < array_.entries_.size(); }

   private:
    void Skip() {
      while (index_ < array_.entries_.size() && !array_.entries_[index_].present) ++index_;
    }

    const RegionArray& array_;
    size_t index_;
  };

  Walk begin() const { return Walk(*this, 0); }
  std::default_sentinel_t end() const { return {}; }

  T& Add(std::unique_ptr<T> region) {
    entries_.push_back({std::move(region), true});
    return *entries_.back().region;
  }
  template <typename... Args>
  T& New(Args&&... args) {
    return Add(std::make_unique<T>(std::forward<Args>(args)...));
  }
  void Remove(const T& region) {
    for (Entry& entry : entries_) {
      if (entry.region.get() == &region) entry.present = false;
    }
  }
  T* Find(uint32_t id) const {
    for (T& region : *this) {
      if (region.id == id) return &region;
    }
    return nullptr;
  }
  int32_t Count() const {
    int32_t count = 0;
    for ([[maybe_unused]] const T& region : *this) ++count;
    return count;
  }

 private:
  struct Entry {
    std::unique_ptr<T> region;
    bool present;
  };
  EngineVector<Entry> entries_;
};

struct LaRegionStore {
  // Appends to the reading order. What isn't body text stays when the order is cut back.
  void AddToOrder(LATextRgn& region);
  void RemoveFromOrder(const LATextRgn& region) { std::erase(order, &region); }
  void TruncateOrder();  // back to the last region that stays
  bool IsInOrder(const LATextRgn& region) const;

  // Takes a region out of the order and out of all lists of neighbours; with `clear_links` also out
  // of the chains.
  void Forget(const LATextRgn& region, bool clear_links);
  void RemoveText(LATextRgn& region);

  // The regions in reading order, or as they were added as long as there is none.
  LaTextList TextsInOrder() const;

  RegionArray<LAPicRgn> pictures;  // also those that have been merged into another
  RegionArray<LATextRgn> texts;    // tables among them
  LaTextList order;                // the reading order
  EngineVector<LATableRgn*> tables;
  RegionArray<LAHRulingRgn> h_rulings;
  RegionArray<LAVRulingRgn> v_rulings;
  RegionArray<LAFrameRgn> frames;
  RegionArray<LACellRgn> cells;
  EngineVector<LACellRgn*> ordered_cells;  // as the grids of their tables have them
  LaCallbackTable* callbacks = nullptr;    // null: the zones stay as they are
  const LATextRgn* anchor = nullptr;       // the last region in the order that isn't body text
};

// The region that stands for a suppressed one: itself, or what has absorbed it.
LATextRgn& StoreLiveRegion(const LaRegionStore& store, LATextRgn& region);
LATextRgn& StoreLinkChainEnd(LATextRgn& region);
// Whether `region` follows `start` in its chain, or is it.
bool LaIsInChain(const LATextRgn& start, const LATextRgn& region);

// Folds `b` into `a`. Their zones are joined when the callback table allows it, and `b` is removed
// (true); else `b` is suppressed: it stays a zone of its own in the chain of `a`.
bool LaMergeRegionInto(LaRegionStore& store, LATextRgn& a, LATextRgn& b);
// As above, but never touches the zones.
void LaMergeRegionsOnly(LaRegionStore& store, LATextRgn& a, LATextRgn& b);
// Folds the listed regions into the first, whose zone has taken in all others.
void LaMergeList(LaRegionStore& store, const LaTextList& regions);
void LaUnitePictures(LAPicRgn& a, LAPicRgn& b);

// Drops a region at the left or right edge of the page, with its zone, when it looks like dirt.
bool LaDropBorderNoise(LaRegionStore& store, LATextRgn& region, int32_t page_width);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LAYOUT_REGION_STORE_H_
