/*
 * Keeps running averages of positions and distances, decides whether a value or another average is
 * near enough to one, and counts who refers to them. An average starts unlisted, held by page
 * records. Once it is permanent it stands in one of the lists of LearntFormats(), where later
 * values and averages find it by font and range. Page and permanent references are counted apart,
 * and releasing the last of both frees the average. The tolerances are shared state that
 * FaTolerancesWiden changes for every caller until FaTolerancesRestore.
 */
#include "engine/document/fuzzy_average.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/document/document_queries.h"
#include "engine/document/page_document.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr int32_t kTabTolerance = 3, kWideTabTolerance = 6;

struct {
  Pool<FuzzyAverage> averages{"fuzzy average", kFormatAnalysisLifetime, 100};
  // Indexed by the integer value of FuzzyType, so the order must follow that enum.
  std::array<int32_t, kFuzzyTypes> tolerances = {
      1, kTabTolerance, kTabTolerance, kTabTolerance, 4, 16, 1, kTabTolerance};  // quarter units
} g_state;

constexpr FuzzyType kTabTypes[] = {FuzzyType::kFirstLineLeft, FuzzyType::kOtherLinesLeft,
                                   FuzzyType::kFirstTab, FuzzyType::kTabPosition};

void SetTabTolerance(int32_t tolerance) {
  for (const FuzzyType type : kTabTypes) g_state.tolerances[static_cast<int>(type)] = tolerance;
}

bool IsVertical(FuzzyType type) {
  return type == FuzzyType::kLineSpacing || type == FuzzyType::kParagraphDistance;
}

FuzzyAverage*& ListHead(FuzzyType type) {
  return LearntFormats().averages[FuzzyListOf(type)];
}

// The type must be set already, since it selects the list. The permanent count restarts at zero
// here, so a caller takes its reference afterwards.
void ListAdd(FuzzyAverage& average) {
  FuzzyAverage*& head = ListHead(average.type);
  average.next = head;
  average.permanent_references = 0;
  head = &average;
}

int32_t UnitOf(const FuzzyAverage& average) {
  const DocFont& font = DocFontOrDefault(average.font);
  // Character widths are in hundredths and get rounded: 2540 becomes 25.
  return IsVertical(average.type) ? font.line_height : (font.char_width + 50) / 100;
}

bool SpanFits(int32_t low, int32_t high, const FuzzyAverage& average) {
  // The whole span must stay below twice the tolerance: with 3, a span of 5 quarters fits and one
  // of 6 doesn't.
  return FuzzyToQuarterUnits(high - low, average) <
         2 * g_state.tolerances[static_cast<int>(average.type)];
}

// As FaCompatible, for the types that have a tolerance.
bool Agree(const FuzzyAverage& a, const FuzzyAverage& b) {
  const int32_t unit_a = UnitOf(a), unit_b = UnitOf(b);
  // Fonts must differ by less than a quarter of the smaller unit. For 25 and 20 the limit is 5, so
  // a difference of 5 is refused; 25 and 23 pass.
  if (std::abs(unit_a - unit_b) >= std::min(unit_a, unit_b) >> 2) return false;
  const FuzzyAverage& large = unit_a >= unit_b ? a : b;
  const FuzzyAverage& small = unit_a >= unit_b ? b : a;
  // Tabs with a different `extra` never agree, not even when one has no samples, because this
  // comes before the test of the means.
  if (large.type == FuzzyType::kTabPosition && large.extra != small.extra) return false;
  if (FuzzyAverageMean(a) < 0 || FuzzyAverageMean(b) < 0) return true;
  // The ends of the larger font's range are tested one at a time against the other, whose smaller
  // unit makes the same distance count for more quarters.
  return FaValueAccepts(large.min, small) && FaValueAccepts(large.max, small);
}

bool HasTolerance(const FuzzyAverage& average) {
  return average.type != FuzzyType::kFlushRight && average.type != FuzzyType::kRightFit;
}

// Negative bounds count as unset and are passed over. Adding counts and sums weighs the mean by
// samples. The range of a tab position can widen here, which sampling doesn't do.
void FuzzyAverageMerge(const FuzzyAverage& source, FuzzyAverage& target) {
  if (source.max >= 0) target.max = std::max(target.max, source.max);
  if (source.min >= 0) target.min = target.min < 0 ? source.min : std::min(target.min, source.min);
  if (source.type == FuzzyType::kRightFit && source.extra >= 0) {
    target.extra = target.extra < 0 ? source.extra : std::min(target.extra, source.extra);
  }
  target.count += source.count;
  target.sum += source.sum;
}

}  // namespace

int32_t FuzzyAverageMean(const FuzzyAverage& average) {
  if (average.count < 1) return kDocUnset;
  // Half the count is added to round to the nearest: 100 and 103 give (203 + 1) / 2 = 102.
  return static_cast<int32_t>((average.sum + average.count / 2) / average.count);
}
int32_t FuzzyAverageQuarterMean(const FuzzyAverage& average) {
  return FuzzyToQuarterUnits(FuzzyAverageMean(average), average);
}

// Doesn't test whether the value fits; callers do that first where it matters. A tab position
// keeps the range of its first sample, so a row of small steps can't drag along what it accepts,
// though its mean still moves.
void FuzzyAverageSample(int32_t value, FuzzyAverage& average) {
  if (average.min == kDocUnset) {
    average.min = average.max = value;
  } else if (average.type != FuzzyType::kTabPosition) {
    average.min = std::min(average.min, value);
    average.max = std::max(average.max, value);
  }
  ++average.count;
  average.sum += value;
}

bool FaValueAccepts(int32_t value, const FuzzyAverage& average) {
  // Inside the range a value always fits, even if merging has made the range wider than the
  // tolerance allows.
  if (average.min <= value && value <= average.max) return true;
  return SpanFits(std::min(average.min, value), std::max(average.max, value), average);
}

bool FaRangeClose(int32_t x, int32_t y, const FuzzyAverage& average) {
  constexpr int32_t kFourCharacters = 16;
  const DocSpan range = RightFitRange(average);
  // Zero when the spans overlap. For a range of 480 to 500 and a span of 510 to 530 it is 510 -
  // 500 = 10.
  const int32_t gap = std::max({range.start - y, x - range.end, 0});
  return gap < QuarterCharsToTenthMm(kFourCharacters, average.font);
}

DocSpan RightFitRange(const FuzzyAverage& average) {
  // Merging keeps the largest `max` and the smallest `extra`, so either can be the lower end.
  return {std::min(average.max, average.extra), std::max(average.max, average.extra)};
}

bool FaCompatible(const FuzzyAverage* a, const FuzzyAverage* b) {
  // Only the type of `a` is looked at, so both should be averages of the same kind.
  return a == nullptr || b == nullptr || !HasTolerance(*a) || Agree(*a, *b);
}

void FaTolerancesWiden() {
  SetTabTolerance(kWideTabTolerance);
}
void FaTolerancesRestore() {
  // Sets the normal value instead of undoing one step, so a single call ends any number of
  // widenings.
  SetTabTolerance(kTabTolerance);
}

// --- Owners ---

FuzzyAverage* FuzzyAverageNew(FuzzyType type, int32_t font) {
  return g_state.averages.New(FuzzyAverage{.type = type, .font = font});
}

void FuzzyAverageDelete(FuzzyAverage* average) {
  if (average->IsListed()) {
    // The search has no end test: a listed average must be in the list that its type selects, so
    // the type mustn't change to one of another list meanwhile.
    FuzzyAverage** link = &ListHead(average->type);
    while (*link != average) link = &(*link)->next;
    *link = average->next;
  }
  g_state.averages.Free(average);
}

void FuzzyAverageHold(FuzzyAverage*& slot, FuzzyAverage* average, bool is_permanent) {
  // What the slot held before is overwritten without being released, so release it first.
  slot = average;
  if (average != nullptr) {
    ++(is_permanent ? average->permanent_references : average->page_references);
  }
}

void FuzzyAverageRelease(FuzzyAverage*& slot, bool is_permanent) {
  // The slot is emptied before the average can be freed, so it never keeps a pointer to a freed
  // one.
  FuzzyAverage* average = std::exchange(slot, nullptr);
  if (average == nullptr) return;
  --(is_permanent ? average->permanent_references : average->page_references);
  if (average->page_references == 0 && average->permanent_references <= 0) {
    FuzzyAverageDelete(average);
  }
}

void FuzzyValueSet(FuzzyAverage*& value, FuzzyAverage* average) {
  // Without this, releasing the last reference could free the very average that is about to be
  // held.
  if (average == value) return;
  FuzzyAverageRelease(value, true);
  // An unlisted average leaves the value empty; the old one is gone by then.
  if (average != nullptr && average->IsListed()) FuzzyAverageHold(value, average, true);
}

void FuzzySlotAdd(int32_t value, FuzzyAverage*& slot, FuzzyType type, int32_t font,
                  bool is_permanent) {
  // An average without samples has no range yet and takes any value.
  if (slot != nullptr && slot->count > 0 && !FaValueAccepts(value, *slot)) {
    FuzzyAverageRelease(slot, is_permanent);
  }
  if (slot == nullptr) {
    // A permanent slot shares a listed average where one fits, so the sample below counts for all
    // its holders. A page slot gets one of its own.
    FuzzyAverage* average = is_permanent ? PermFuzzyFind(value, type, font) : nullptr;
    if (average == nullptr) {
      average = FuzzyAverageNew(type, font);
      if (is_permanent) ListAdd(*average);
    }
    FuzzyAverageHold(slot, average, is_permanent);
  }
  FuzzyAverageSample(value, *slot);
}

// An unlisted average has this one holder.
void FuzzySlotMakePermanent(FuzzyAverage*& slot) {
  FuzzyAverage* average = slot;
  if (average == nullptr) return;
  if (!average->IsListed()) {
    FuzzyAverage* listed = PermFuzzyFindCompatible(*average);
    if (listed != nullptr) {
      // Must come before the release, which frees the unlisted average.
      FuzzyAverageMerge(*average, *listed);
      FuzzyAverageRelease(slot, false);
      FuzzyAverageHold(slot, listed, true);
      return;
    }
    ListAdd(*average);
  }
  // Already listed or just listed: the page reference turns into a permanent one.
  ++average->permanent_references;
  --average->page_references;
}

void FuzzySlotMerge(FuzzyAverage*& source, bool source_is_permanent, FuzzyAverage*& target) {
  if (source == nullptr) return;
  if (target == nullptr) {
    if (!source_is_permanent) FuzzySlotMakePermanent(source);
    // The reference moves along with the pointer, so no count changes.
    target = std::exchange(source, nullptr);
    return;
  }
  // A listed source adds no samples: both slots may name the same average, and merging would then
  // count its samples twice.
  if (!source->IsListed()) FuzzyAverageMerge(*source, *target);
  FuzzyAverageRelease(source, source_is_permanent);
}

// --- Permanent averages ---

// Left edges and first tabs are one kind of place.
int FuzzyListOf(FuzzyType type) {
  // The three types share one list, so a search for one of them can return an average of another.
  const bool is_left = type == FuzzyType::kFirstLineLeft || type == FuzzyType::kFirstTab;
  return static_cast<int>(is_left ? FuzzyType::kOtherLinesLeft : type);
}

FuzzyAverage* PermFuzzyAverageAdd(int32_t value, FuzzyType type, int32_t font) {
  FuzzyAverage* average = PermFuzzyFind(value, type, font);
  if (average == nullptr) {
    average = FuzzyAverageNew(type, font);
    ListAdd(*average);
  }
  FuzzyAverageSample(value, *average);
  // No reference is counted for the caller, who has to hold the average to keep it.
  return average;
}

FuzzyAverage* PermFuzzyFind(int32_t value, FuzzyType type, int32_t font) {
  FuzzyAverage* near = nullptr;
  for (FuzzyAverage* average = ListHead(type); average != nullptr; average = average->next) {
    if (average->font != font) continue;
    if (average->min <= value && value <= average->max) return average;
    // The first near one is only remembered, because a later average may contain the value
    // outright.
    if (near == nullptr && FaValueAccepts(value, *average)) near = average;
  }
  return near;
}

FuzzyAverage* PermFuzzyFindCompatible(const FuzzyAverage& average) {
  FuzzyAverage* near = nullptr;
  for (FuzzyAverage* other = ListHead(average.type); other != nullptr; other = other->next) {
    if (other->font != average.font) continue;
    // Containing the range isn't enough for tabs, and this shortcut bypasses the test of `extra`
    // in Agree.
    const bool is_same_tab =
        average.type != FuzzyType::kTabPosition || average.extra == other->extra;
    if (is_same_tab && other->min <= average.min && average.max <= other->max) return other;
    if (near == nullptr && (!HasTolerance(average) || Agree(*other, average))) near = other;
  }
  return near;
}

void PermFuzzyListsFree() {
  PageDocument& document = CurrentDocument();
  // The averages below are deleted whatever their reference counts, so the document's own pointers
  // are cleared first. Other slots must not be used afterwards.
  document.paragraph_distance = nullptr;
  document.list_left_margin = document.list_right_margin = nullptr;
  document.next_list_left_margin = document.next_list_right_margin = nullptr;
  // `head` refers to the list's own head, which each deletion moves on until it is null.
  for (FuzzyAverage*& head : LearntFormats().averages) {
    while (head != nullptr) FuzzyAverageDelete(head);
  }
}

}  // namespace dorvane
