// Finds out which body text stands directly above which: one region after the other looks down the
// page, and what it meets on the way covers what lies behind. So all pairs together take about as
// long as comparing their boxes.
#include <algorithm>
#include <bit>

#include "engine/layout/layout_passes.h"
#include "engine/layout/region_relations.h"

namespace dorvane {
namespace {

// Columns of the page that something covers.
class CoveredColumns {
 public:
  // The extra word gives even a width of 0 some room; a width of 128 gets three words, or 192
  // columns.
  explicit CoveredColumns(size_t width) : words_(width / kBits + 1, 0) {}

  void Clear() { std::fill(words_.begin(), words_.end(), 0); }

  void Cover(const LARgn& region) {
    // Clipped to the columns there are. A region wholly outside leaves the first column behind the
    // last, and nothing is marked.
    const int32_t last = static_cast<int32_t>(words_.size()) * kBits - 1;
    ForEachWord(std::max(region.Left(), 0), std::min(region.Right(), last),
                [this](size_t word, uint64_t mask) { words_[word] |= mask; });
  }

  // Unlike Cover, this doesn't clip: the caller must pass columns that lie within the words, as
  // IsFree does.
  int32_t Count(int32_t first, int32_t last) const {
    int32_t count = 0;
    ForEachWord(first, last,
                [&](size_t word, uint64_t mask) { count += std::popcount(words_[word] & mask); });
    return count;
  }

 private:
  static constexpr int32_t kBits = 64;

  template <typename Visit>
  static void ForEachWord(int32_t first, int32_t last, Visit visit) {
    // Goes word by word rather than column by column. From 60 to 70 it visits word 0 with the top
    // 4 bits, then word 1 with the low 7. The count is at least 1, so the shift stays below 64.
    for (int32_t x = first; x <= last;) {
      const int32_t bit = x % kBits;
      const int32_t count = std::min(kBits - bit, last - x + 1);
      visit(x / kBits, (~uint64_t{0} >> (kBits - count)) << bit);
      x += count;
    }
  }

  EngineVector<uint64_t> words_;
};

bool IsHigher(const LATextRgn* a, const LATextRgn* b) {
  return a->Top() < b->Top();
}

class ViewDown {
 public:
  // The obstacles are kept by reference, so they must outlive the view and be sorted by top
  // already.
  ViewDown(LaPage& page, const LaTextList& obstacles)
      : page_(page), obstacles_(obstacles), covered_(page.scan_buffer.size()) {}

  // Starts over for another upper region; without the clearing, the cover of the previous one
  // would hide what this one sees.
  void LookFrom(const LATextRgn& above) {
    above_ = &above;
    covered_.Clear();
    beside_.clear();
    for (LATextRgn* text : obstacles_) {
      if (text->Left() > above.Right() || text->Right() < above.Left()) continue;
      // The upper region is itself among the obstacles. Strict comparisons keep it from counting
      // as standing beside itself.
      const bool spans = text->Top() < above.Top() && text->Bottom() > above.Bottom();
      const bool within = text->Top() > above.Top() && text->Bottom() < above.Bottom();
      if (spans || within) beside_.push_back(text);
    }
    next_ = std::lower_bound(obstacles_.begin(), obstacles_.end(), above_, IsHigher);
  }

  // Whether enough of `below` can be seen. To be asked from top to bottom.
  bool Sees(const LATextRgn& below) {
    // Must run before the tests that return early, because the cover adds up over the calls and
    // next_ never goes back. An obstacle that ends no lower than the upper region covers nothing,
    // which leaves out the upper region too.
    for (; next_ != obstacles_.end() && (*next_)->Top() < below.Top(); ++next_) {
      if ((*next_)->Bottom() > above_->Bottom()) covered_.Cover(**next_);
    }
    if (!LaAbove(page_, *above_, below, true) || !LaAbove(page_, *above_, below, false)) {
      return false;
    }
    if (!IsFree(below, covered_)) return false;
    if (std::none_of(beside_.begin(), beside_.end(),
                     [&](const LATextRgn* text) { return Parts(*text, below); })) {
      return true;
    }
    // Whether text beside parts the two depends on `below`, so its cover goes into a copy. In
    // covered_ it would also hide regions asked about later.
    CoveredColumns covered = covered_;
    for (const LATextRgn* text : beside_) {
      if (Parts(*text, below)) covered.Cover(*text);
    }
    return IsFree(below, covered);
  }

 private:
  // What stands beside the upper region parts it from one that ends below it, or begins right
  // there.
  bool Parts(const LATextRgn& text, const LATextRgn& below) const {
    constexpr int32_t kJustAbove = 61;
    if (text.Top() < above_->Top()) return text.Bottom() <= below.Bottom();
    // With the text ending at 500, a region that begins at 560 is parted, and one that begins at
    // 561 is not.
    return text.Bottom() < below.Top() && below.Top() - text.Bottom() < kJustAbove;
  }

  bool IsFree(const LATextRgn& below, const CoveredColumns& covered) const {
    const int32_t left = std::max({above_->Left(), below.Left(), 0});
    const int32_t right = std::min(above_->Right(), below.Right());
    const int32_t last = std::min(right, static_cast<int32_t>(page_.scan_buffer.size()) - 1) - 1;
    const int32_t width = std::min(above_->Width(), below.Width());
    // At least 14 percent of the narrower width must be free, rounded. A width of 200 asks for
    // 2850 / 100 = 28 columns; with left 100 and right 200 there are 101 to share, so 73 covered
    // ones pass and 74 don't.
    return right - left + 1 - covered.Count(left, last) >= (width * 14 + 50) / 100;
  }

  LaPage& page_;
  const LaTextList& obstacles_;  // from top to bottom
  LaTextList::const_iterator next_;
  CoveredColumns covered_;
  const LATextRgn* above_ = nullptr;
  LaTextList beside_;
};

}  // namespace

EngineVector<LaTextBelow> LaFindTextBelow(LaPage& page, bool within_groups) {
  // ViewDown takes its width from the scan buffer, so the buffer must be fitted first.
  LaScanBufferFit(page);
  EngineVector<LaTextBelow> texts;
  LaTextList obstacles;
  for (LATextRgn& region : page.regions.texts) {
    if (region.IsBodyText()) texts.push_back({&region, {}});
    if (region.IsBodyText() || LaPartsText(region)) obstacles.push_back(&region);
  }
  std::stable_sort(obstacles.begin(), obstacles.end(), IsHigher);
  // Indices are sorted instead of the texts, which keeps the result in the order of the page's
  // regions while Sees is asked from top to bottom.
  EngineVector<size_t> by_top(texts.size());
  for (size_t i = 0; i < texts.size(); ++i) by_top[i] = i;
  std::stable_sort(by_top.begin(), by_top.end(), [&texts](size_t a, size_t b) {
    return IsHigher(texts[a].region, texts[b].region);
  });
  ViewDown view(page, obstacles);
  EngineVector<size_t> found;
  for (LaTextBelow& text : texts) {
    view.LookFrom(*text.region);
    found.clear();
    for (const size_t i : by_top) {
      const LATextRgn& below = *texts[i].region;
      if (below.Top() <= text.region->Top()) continue;
      // Regions of other groups are skipped as answers but still cover what is behind them, as the
      // obstacles hold all groups.
      if (within_groups && below.group != text.region->group) continue;
      if (view.Sees(below)) found.push_back(i);
    }
    // Back from the order of tops to that of the page's regions.
    std::sort(found.begin(), found.end());
    for (const size_t i : found) text.below.push_back(texts[i].region);
  }
  return texts;
}

// Works in two passes because a link is written to both ends: resetting a region within the second
// pass would wipe links made from an earlier one. Each region in a `below` list must also have an
// entry in `texts`, which is what gives it a place.
void LaLinkNeighbours(const EngineVector<LaTextBelow>& texts) {
  for (const LaTextBelow& text : texts) {
    if (text.region->place) {
      text.region->place->Reset();
    } else {
      text.region->place.emplace();
    }
  }
  for (const LaTextBelow& text : texts) {
    for (LATextRgn* below : text.below) {
      // Matters for pairs that were found without within_groups.
      if (below->group != text.region->group) continue;
      below->place->upper.push_back(text.region);
      text.region->place->lower.push_back(below);
    }
  }
}

}  // namespace dorvane
