/*
 * Learns the rows of a text's reference lines and their slope from recognised letters, and reads
 * them back at a chosen column. A letter gives a small estimate, whose entries are merged into or
 * put beside those of a growing one, each list running from left to right. Merging baseline
 * entries also measures the slope, and a slope that becomes good merges further entries and passes
 * to other lines of the zone. For a word, its own letters are weighed against what its line knows.
 * Rows grow downwards, the slope is kept as columns per row, and an entry's value holds at its
 * `first_x`, so reading it elsewhere means shifting it.
 */
#include "engine/words/measure/estimate.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>

#include "engine/classify/character_codes.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/words/measure/raised_print.h"
#include "engine/words/measure/text_extent.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Weights rank the evidence: 1 for a bare box, 2 to 4 for a letter by its confidence. From this
// weight on, a line's baseline overrules a word that contradicts it.
constexpr int kTrustedWeight = 3;

// Lets the early returns below drop an estimate; `release()` hands it to a caller that frees it by
// hand.
struct EstimateDeleter {
  void operator()(Estimate* estimate) const { EstimateFree(estimate); }
};
using OwnedEstimate = std::unique_ptr<Estimate, EstimateDeleter>;

// No text runs steeper than one row in so many columns.
int32_t LeastSlopeDivisor() {
  // With equal resolutions this is 4. A greater divisor means a flatter line, so it is the lower
  // bound for the size of a divisor.
  return 4 * CurrentResolution().y / CurrentResolution().x;
}
int32_t LongBaseline() {
  // At 300 columns per inch this is 1200 columns, the distance that makes a slope good; an eighth
  // of it, 150, is the shortest useful sample.
  return 4 * CurrentResolution().x;
}
// Columns that are so close need no slope to be compared.
int32_t NearDistance() {
  // At 300 columns per inch this is 90 columns.
  return 3 * CurrentResolution().x / 10;
}

// To the nearest integer, halves away from zero.
int32_t DivideRounded(int32_t dividend, int32_t divisor) {
  // Half the divisor is added on the dividend's side, as the division cuts towards zero: 149 / 100
  // gives 199 / 100 = 1, and -150 / 100 gives -200 / 100 = -2. The divisor must not be 0.
  const int32_t half = std::abs(divisor) / 2;
  return (dividend + (dividend < 0 ? -half : half)) / divisor;
}

// Empties the list before its entries are freed. Pointers taken from the list earlier dangle
// afterwards, so callers must read it again.
void DropList(Estimate& estimate, ReferenceList list) {
  EstEntryFreeList(std::exchange(estimate.lists[list], nullptr));
}

void TrustAtLeast(EstEntry& entry, int weight) {
  entry.weight = std::max(entry.weight, weight);
}

// --- Reading ---

// The entry that speaks for a column: the one that covers it; between two the heavier one, then the
// nearer one.
const EstEntry* EntryAt(const EstEntry* entry, int32_t x) {
  // Stops at the first entry that ends at or after the column, which works only while the list is
  // in column order. An empty list leaves both pointers null, and so the result.
  const EstEntry* before = nullptr;
  while (entry != nullptr && entry->last_x < x) {
    before = entry;
    entry = entry->next;
  }
  // Left of the first entry or right of the last one, the nearest end speaks, however far away it
  // is.
  if (entry == nullptr || before == nullptr || x >= entry->first_x) return entry ? entry : before;
  if (before->weight != entry->weight) return before->weight > entry->weight ? before : entry;
  // An equal distance goes to the right entry: between 120 and 200, column 160 is 40 from both.
  return x - before->last_x < entry->first_x - x ? before : entry;
}

int32_t ValueAt(const Estimate& estimate, ReferenceList list, const EstEntry& entry, int32_t x) {
  // A gap is a width and not a row, so the slope doesn't move it.
  return list == kWordGap ? entry.value
                          : EstimateSlopeShift(estimate, x - entry.first_x, entry.value);
}

// From the upper list to the lower one; 0 when they can't be compared.
int32_t HeightBetween(const Estimate& estimate, ReferenceList lower_list,
                      ReferenceList upper_list) {
  // Only the first entry of each list is compared.
  const EstEntry* lower = estimate.lists[lower_list];
  const EstEntry* upper = estimate.lists[upper_list];
  if (lower == nullptr || upper == nullptr) return 0;
  const int32_t dx = lower->first_x - upper->first_x;
  int32_t row = upper->value;
  if (std::abs(dx) >= NearDistance()) {
    // Far apart, an unknown slope could account for the whole difference. The 0 makes
    // EstimateBodyHeight try its next pair of lines.
    if (estimate.slope_quality == kSlopeUnknown) return 0;
    row = EstimateSlopeShift(estimate, dx, row);
  }
  // Both border rows count, hence the 1; lines in the wrong order give 0.
  return std::max(lower->value - row + 1, 0);
}

// Whether two entries can be the same reference line.
bool EstEntriesAgree(const Estimate& estimate, const EstEntry& a, const EstEntry& b,
                     ReferenceList list) {
  // The first entry is carried along the slope to the second one's column, so only what the known
  // slope leaves unexplained counts.
  const int32_t difference = std::abs(ValueAt(estimate, list, a, b.first_x) - b.value);
  if (difference < 2) return true;
  // A greater difference must be explicable by a slope and stay small against the type. With a
  // body height of 40 and equal resolutions, 4 rows pass (4 < 5) from 20 columns on (20 / 4 = 5 >
  // 4). A height of 0 lets nothing through here.
  return std::abs(a.first_x - b.first_x) / difference > LeastSlopeDivisor() &&
         difference < EstimateBodyHeight(estimate) >> 3;
}

// --- Slope ---

// Learns from two points of one baseline that lie far enough apart.
void EstimateSlopeSample(Estimate& estimate, const EstEntry& a, const EstEntry& b) {
  const int32_t dx = b.first_x - a.first_x;
  const int32_t dy = b.value - a.value;
  // Over a short distance one row of noise would look like a steep slope.
  if (std::abs(dx) <= LongBaseline() >> 3) return;
  estimate.slope_dx_sum += std::abs(dx);
  // Turning the sign when `b` lies to the left makes a positive sum mean that rows grow to the
  // right, whatever the order of the points.
  estimate.slope_dy_sum += dx < 0 ? -dy : dy;
  ++estimate.slope_samples;
  int32_t divisor = Estimate::kNoSlope;
  if (estimate.slope_dy_sum != 0) {
    // Dividing the sums lets long samples count for more. At 300 columns per inch, 600 columns
    // with 6 rows give 100 and a rough slope; another 800 with 6 give 1400 / 12, rounded to 117,
    // and a good one.
    divisor = DivideRounded(estimate.slope_dx_sum, estimate.slope_dy_sum);
    const int32_t steepness =
        std::clamp(std::abs(divisor), LeastSlopeDivisor(), Estimate::kNoSlope);
    // The sign comes from the sum, since a very steep quotient can round to 0 and lose its own
    // before it is clamped.
    divisor = estimate.slope_dy_sum < 0 ? -steepness : steepness;
  }
  estimate.slope_divisor = divisor;
  estimate.slope_quality = estimate.slope_dx_sum < LongBaseline() ? kSlopeRough : kSlopeGood;
}

// --- Entries ---

void AddSample(EstEntry& into, int32_t value) {
  ++into.sample_count;
  into.sum += value;
  // The mean is cut to an integer: two samples of 50 and one of 53 give 153 / 3 = 51. The sum
  // keeps the remainder for later samples.
  if (value != into.value) into.value = into.sum / into.sample_count;
}

// Until the slope is known well an entry keeps the row of its leftmost sample, later it has the
// mean of all.
void EstEntryMerge(Estimate& estimate, EstEntry& into, EstEntry other, ReferenceList list) {
  constexpr int kMostSamples = 255, kManySamples = 2;
  // The sample needs both original starting columns, so it comes before the span is widened. It
  // may also raise the quality that picks the branch below.
  if (list == kBaseline) EstimateSlopeSample(estimate, into, other);
  const int32_t dx = into.first_x - other.first_x;
  into.first_x = std::min(into.first_x, other.first_x);
  into.last_x = std::max(into.last_x, other.last_x);
  if (list == kWordGap) {
    AddSample(into, other.value);
  } else if (estimate.slope_quality < kSlopeGood) {
    if (dx > 0) {
      // The row must belong to the new leftmost column. The sum is rebuilt as count times value,
      // so that a mean taken later starts from this row.
      into.value = other.value;
      into.sum = into.sample_count * into.value;
    }
    ++into.sample_count;
    into.sum += into.value;
  } else if (into.sample_count < kMostSamples) {
    if (dx > 0) {
      // The old samples are restated at the new left column before the mean is taken. With a
      // divisor of 100, two samples at row 500 and a move of 200 columns to the left give 2 * 498
      // = 996.
      into.sum = EstimateSlopeShift(estimate, -dx, into.value) * into.sample_count;
    } else {
      // The new sample starts no further left, so its row is carried back to the column where this
      // entry's value holds.
      other.value = EstimateSlopeShift(estimate, dx, other.value);
    }
    AddSample(into, other.value);
  }
  TrustAtLeast(into, other.weight);
  // The third sample makes an entry trusted, even if no single letter was read with confidence.
  if (into.sample_count > kManySamples) TrustAtLeast(into, kTrustedWeight);
}

// Merges the entry that follows and frees it.
void MergeNext(Estimate& estimate, EstEntry& entry, ReferenceList list) {
  EstEntry* next = entry.next;
  // The follower is cut out of the chain first; otherwise freeing it as a list would take the
  // entries behind it along. There must be a follower.
  entry.next = std::exchange(next->next, nullptr);
  EstEntryMerge(estimate, entry, *next, list);
  EstEntryFreeList(next);
}

// Merges the new entry into the one at the place, or puts it beside that.
void EstEntryPlace(Estimate& estimate, EstEntry*& place, const EstEntry& entry,
                   ReferenceList list) {
  EstEntry& known = *place;
  // Without a slope, a distant entry on another row may be on the same sloping line or on a
  // different one. It stays separate, which gives EstimateFitSlope its points: 100 columns and 3
  // rows apart are kept as two entries at 300 columns per inch.
  const bool is_far = std::abs(entry.first_x - known.first_x) >= NearDistance() &&
                      std::abs(entry.value - known.value) > 1;
  if (EstEntriesAgree(estimate, known, entry, list) &&
      (estimate.slope_quality != kSlopeUnknown || !is_far)) {
    EstEntryMerge(estimate, known, entry, list);
    return;
  }
  // `place` is the link itself and not a copy, so inserting in front also works at the head of the
  // list. Choosing the side by `first_x` keeps the column order that EntryAt needs.
  EstEntry*& link = known.first_x < entry.first_x ? known.next : place;
  EstEntry* added = EstEntryCreate(entry);
  added->next = std::exchange(link, added);
}

// The neighbour in a list that isn't empty which the new entry may belong to.
EstEntry*& FindPlace(Estimate& estimate, const EstEntry& entry, ReferenceList list) {
  // Returns a link and not an entry, so that EstEntryPlace can insert before it. The walk skips
  // entries while the following one also ends before the new entry begins, which leaves two
  // candidates at most.
  EstEntry** link = &estimate.lists[list];
  while ((*link)->next != nullptr && (*link)->next->last_x < entry.first_x) link = &(*link)->next;
  EstEntry& left = **link;
  if (left.next == nullptr || (left.first_x <= entry.first_x && entry.last_x <= left.last_x)) {
    return *link;
  }
  const EstEntry& right = *left.next;
  const bool touches_left = left.last_x >= entry.first_x;
  const bool touches_right = right.first_x <= entry.last_x;
  // Overlap with just one neighbour decides. With both or neither, agreement of the rows does, the
  // left one being asked first, and at last the narrower gap.
  if (touches_left != touches_right) return touches_left ? *link : left.next;

  if (EstEntriesAgree(estimate, left, entry, list)) return *link;
  if (EstEntriesAgree(estimate, right, entry, list)) return left.next;
  return entry.first_x - left.last_x < right.first_x - entry.last_x ? *link : left.next;
}

// --- Estimates ---

// Drops reference lines that lie too close to each other to be two.
void EstimateSanitize(Estimate& estimate) {
  // Least distances in rows. Only the first entry of each list is checked, and without a baseline
  // nothing can be judged, so all lists stay.
  constexpr int kLeastCapital = 6, kLeastBody = 4, kLeastDescender = 2, kLeastAscender = 2;
  const EstEntry* base = estimate.lists[kBaseline];
  if (base == nullptr) return;
  const EstEntry* top = estimate.lists[kTopLine];
  const EstEntry* mean = estimate.lists[kMeanLine];
  if (top != nullptr && mean == nullptr) {
    if (top->value > base->value - kLeastCapital) DropList(estimate, kTopLine);
  } else if (top != nullptr && top->value > mean->value - kLeastAscender) {
    // The weight decides, then the number of samples. On a tie both conditions below hold and both
    // lines go, as nothing tells which one is wrong.
    const auto worth = [](const EstEntry& entry) {
      return std::pair(entry.weight, entry.sample_count);
    };
    // Both worths are copied before either list is dropped, because dropping frees the entries
    // they are read from.
    const auto top_worth = worth(*top), mean_worth = worth(*mean);
    if (top_worth <= mean_worth) DropList(estimate, kTopLine);
    if (mean_worth <= top_worth) DropList(estimate, kMeanLine);
  }
  // The lists may have been dropped above, so the old pointers can't be used any more.
  top = estimate.lists[kTopLine];
  mean = estimate.lists[kMeanLine];
  // No type has such small letters, but an index may be a word of its own.
  const bool is_of_index = top != nullptr && mean != nullptr &&
                           5 * (base->value - mean->value) < 2 * (base->value - top->value);
  // With the baseline at 100 and the top line at 60, a mean line at 85 goes (5 * 15 = 75 < 2 * 40
  // = 80), while one at 84 stays (80 isn't less than 80).
  if (mean != nullptr && (is_of_index || mean->value > base->value - kLeastBody)) {
    DropList(estimate, kMeanLine);
  }
  const EstEntry* bottom = estimate.lists[kBottomLine];
  if (bottom != nullptr && bottom->value < base->value + kLeastDescender) {
    DropList(estimate, kBottomLine);
  }
}

// How high all readings of the letter agree to reach; 0 where they don't.
struct LetterExtent {
  int top = 0;
  int bottom = 0;
};
// The first reading sets both edges, and a later one that differs clears the edge for good. One
// raised or lowered reading spoils both, since its height says nothing about the line.
LetterExtent CommonExtent(const Letter& letter) {
  LetterExtent common;
  for (const Guess* guess = letter.guesses; guess != nullptr; guess = guess->next) {
    if ((guess->marks & (kRaisedReading | kLoweredReading)) != 0) return {};
    const LetterExtent extent{StringAttrClassLow(guess->Text()),
                              StringAttrClassHigh(guess->Text())};
    if (guess == letter.guesses) common = extent;
    if (extent.top != common.top) common.top = 0;
    if (extent.bottom != common.bottom) common.bottom = 0;
  }
  return common;
}

// Null when the letter's readings don't tell which reference lines it touches.
OwnedEstimate EstimateFromLetter(const WordChunk& word, const Letter& letter) {
  // Small raised or lowered print would put the lines at wrong rows.
  if (IsInRaisedPrint(word, letter.box) || IsInIndex(word, letter)) return nullptr;
  const LetterExtent extent = CommonExtent(letter);
  OwnedEstimate estimate;
  // Creates the estimate only when there is a line to note, so a letter that touches none gives
  // null and not an empty estimate. A confidence of 599 weighs 2, 600 weighs 3 and 800 weighs 4.
  const auto add = [&](ReferenceList list, int32_t row) {
    if (estimate == nullptr) {
      estimate.reset(EstimateCreate());
      estimate->box = letter.box;
    }
    const int confidence = letter.guesses->confidence;
    estimate->lists[list] = EstEntryCreate(EstEntry{.value = row,
                                                    .sum = row,
                                                    .first_x = letter.box.left,
                                                    .last_x = letter.box.right,
                                                    .weight = confidence < 600   ? 2
                                                              : confidence < 800 ? 3
                                                                                 : 4,
                                                    .sample_count = 1});
  };
  if (extent.top == kTopAtXLine) add(kMeanLine, letter.box.top);
  if (extent.top == kTopAtCapitalLine) add(kTopLine, letter.box.top);
  if (extent.bottom == kBottomAtBaseline) add(kBaseline, letter.box.bottom);
  if (extent.bottom == kBottomAtDescender) add(kBottomLine, letter.box.bottom);
  return estimate;
}

// The last resort. A box shows neither baseline nor mean line, and weight 1 keeps its rows below
// those of a letter.
OwnedEstimate EstimateFromBox(const WordChunk& word) {
  OwnedEstimate estimate(EstimateCreate());
  estimate->box = word.box;
  const auto entry = [&word](int32_t row) {
    return EstEntryCreate(EstEntry{.value = row,
                                   .sum = row,
                                   .first_x = word.box.left,
                                   .last_x = word.box.right,
                                   .weight = 1,
                                   .sample_count = 1});
  };
  estimate->lists[kTopLine] = entry(word.box.top);
  estimate->lists[kBottomLine] = entry(word.box.bottom);
  return estimate;
}

// The sums go along with the divisor, so that later samples refine the same slope and don't start
// afresh.
void TakeSlope(Estimate& estimate, const Estimate& source) {
  estimate.slope_divisor = source.slope_divisor;
  estimate.slope_quality = source.slope_quality;
  estimate.slope_samples = source.slope_samples;
  estimate.slope_dx_sum = source.slope_dx_sum;
  estimate.slope_dy_sum = source.slope_dy_sum;
}

// What a line knows at one column.
OwnedEstimate EstimateAtX(const Estimate& line, int32_t x) {
  const int32_t inch = CurrentResolution().x;
  OwnedEstimate estimate(EstimateCreate());
  estimate->box = line.box;
  TakeSlope(*estimate, line);
  for (int i = 0; i < kReferenceLists; ++i) {
    const auto list = static_cast<ReferenceList>(i);
    const EstEntry* known = EntryAt(line.lists[list], x);
    if (known == nullptr) continue;
    int32_t weight = known->weight;
    // Carrying a row far with a poor slope is a guess, so the weight is capped by the slope's
    // quality. With a good slope only more than two inches beyond the entry lowers it, to 2 at
    // most.
    if (line.slope_quality < kSlopeGood && std::abs(known->first_x - x) > NearDistance()) {
      weight = std::min<int32_t>(line.slope_quality, weight);
    } else if (known->first_x - x > 2 * inch || x - known->last_x > 2 * inch) {
      weight = std::min(weight, 2);
    }
    estimate->lists[list] = EstEntryCreate(EstEntry{.value = ValueAt(line, list, *known, x),
                                                    .sum = known->value * known->sample_count,
                                                    .first_x = x,
                                                    .last_x = std::max(x, known->last_x),
                                                    .weight = weight,
                                                    .sample_count = known->sample_count});
  }
  EstimateSanitize(*estimate);
  return estimate;
}

// Once the slope is known, entries agree that looked like different lines before.
void EstimateMergeAgreeing(Estimate& estimate) {
  for (int i = 0; i < kReferenceLists; ++i) {
    const auto list = static_cast<ReferenceList>(i);
    for (EstEntry* entry = estimate.lists[list]; entry != nullptr && entry->next != nullptr;) {
      if (EstEntriesAgree(estimate, *entry, *entry->next, list)) {
        // Stays on the same entry after a merge, because the widened entry may agree with its new
        // follower as well.
        MergeNext(estimate, *entry, list);
      } else {
        entry = entry->next;
      }
    }
  }
}

// The slope has become better known: the other lines of the zone get it, too, unless they have one.
void EstimateRefine(Estimate& estimate, const WordChunk& word) {
  if (estimate.slope_quality < kSlopeGood) return;
  EstimateMergeAgreeing(estimate);
  for (TextLineRec* line = kZoneTextLines.Get(word.zone_id); line != nullptr; line = line->next) {
    // Lines with a rough or good slope keep it. A line without an estimate gets one that holds
    // only the slope.
    if (line->estimate == nullptr || line->estimate->slope_quality < kSlopeRough) {
      LineEstimateMark(*line, estimate);
    }
  }
}

// A baseline of several entries that lie on one straight line tells the slope, and every list can
// become one entry.
void EstimateFitSlope(Estimate& estimate) {
  const EstEntry* first = estimate.lists[kBaseline];
  // Two points always lie on a line, so only a third entry can confirm the slope.
  if (first == nullptr || first->next == nullptr || first->next->next == nullptr) return;
  const int32_t tolerance = EstimateBodyHeight(estimate) >> 3;
  int32_t divisor = 0, dx_sum = 0;
  for (const EstEntry* entry = first->next; entry != nullptr; entry = entry->next) {
    const int32_t dx = first->first_x - entry->first_x;
    const int32_t dy = first->value - entry->value;
    dx_sum += dx;
    if (entry == first->next) {
      // The first pair proposes the divisor and the others must fit it. From (100, 500) to (300,
      // 502) it is -200 / -2 = 100; an entry at (500, 504) then predicts -400 / 100 = -4, which is
      // its `dy`.
      divisor = dy != 0 ? DivideRounded(dx, dy) : 0;
      if (divisor == 0) divisor = Estimate::kNoSlope;
    } else if (std::abs(DivideRounded(dx, divisor) - dy) > tolerance) {
      return;
    }
  }
  if (std::abs(dx_sum) < LongBaseline() >> 3) return;
  estimate.slope_divisor = divisor;
  // Sums that give back the divisor with the least possible weight, so real samples soon outweigh
  // them. The merges of the baseline below add such samples, and these raise the quality.
  estimate.slope_dx_sum = std::abs(divisor);
  estimate.slope_dy_sum = divisor < 0 ? -1 : 1;
  for (int i = 0; i < kReferenceLists; ++i) {
    const auto list = static_cast<ReferenceList>(i);
    EstEntry* entry = estimate.lists[list];
    while (entry != nullptr && entry->next != nullptr) MergeNext(estimate, *entry, list);
  }
}

// --- Gaps between words ---

void AddWordGap(const WordChunk& left, const WordChunk& right, Estimate& estimate) {
  const RecognitionResolution& resolution = CurrentResolution();
  // The flag must be set in both words: a wrongly read neighbour may have its box, and so the gap,
  // in the wrong place.
  if ((left.flags & right.flags & kMatchedLexicon) == 0) return;
  const int32_t gap = right.box.left - left.box.right;
  const int32_t height = EstimateBodyHeight(estimate);
  // One and a half body heights, turned from rows into columns: 60 for a height of 40 at equal
  // resolutions. Wider gaps are taken for something other than a word space, and overlapping boxes
  // have none.
  const int32_t widest = (height + height / 2) * resolution.x / resolution.y;
  if (gap < 0 || gap > widest) return;
  const EstEntry entry{.value = gap,
                       .sum = gap,
                       .first_x = left.box.right,
                       .last_x = right.box.left,
                       .weight = kTrustedWeight,
                       .sample_count = 1};
  // Gaps share a single entry that averages them, wherever they lie on the line.
  if (EstEntry* known = estimate.lists[kWordGap]) {
    EstEntryMerge(estimate, *known, entry, kWordGap);
  } else {
    estimate.lists[kWordGap] = EstEntryCreate(entry);
  }
}

}  // namespace

void LineEstimateMark(TextLineRec& line, const Estimate& source) {
  if (line.estimate == nullptr) line.estimate = EstimateCreate();
  // The borrowed slope counts as rough, and the sums stay as they are, so the line's first sample
  // of its own replaces the divisor. EstimateRefine calls this only for lines below rough, as a
  // good slope would be lowered.
  line.estimate->slope_quality = kSlopeRough;
  line.estimate->slope_divisor = source.slope_divisor;
}

ReferenceValue EstimateValueAt(ReferenceList list, const Estimate& estimate, int32_t x) {
  constexpr int kMostOutside = 2;
  const EstEntry* entry = EntryAt(estimate.lists[list], x);
  if (entry == nullptr) return {};
  const bool is_inside = entry->first_x <= x && x <= entry->last_x;
  return {ValueAt(estimate, list, *entry, x),
          is_inside ? entry->weight : std::min(entry->weight, kMostOutside)};
}

std::optional<int32_t> BaselineUnder(const TextLineRec& line, const Letter& letter) {
  if (line.estimate != nullptr) {
    const ReferenceValue baseline = EstimateValueAt(kBaseline, *line.estimate, letter.box.left);
    if (baseline.weight > 0) return baseline.value;
  }
  const LineReferences& references = line.references;
  // Only small marks use the neighbouring line's baseline: with an x-height of 20, a letter of 10
  // rows does and one of 11 doesn't.
  const bool is_mark = references.is_known && 2 * letter.box.Height() <= references.x_height;
  return is_mark ? std::optional(references.baseline) : std::nullopt;
}

bool StandsOnBaseline(const TextLineRec& line, const Letter& letter) {
  const std::optional<int32_t> baseline = BaselineUnder(line, letter);
  // The tolerance grows with the letter, from 1 row for a small dot to 4 for a letter of 24 rows.
  return baseline && std::abs(*baseline - letter.box.bottom) <= letter.box.Height() / 8 + 1;
}

int32_t EstimateSlopeShift(const Estimate& estimate, int32_t dx, int32_t row) {
  // Without a usable slope the row is taken as level, which also keeps a zero out of the division.
  if (estimate.slope_quality == kSlopeUnknown || estimate.slope_divisor == 0) return row;
  return row + DivideRounded(dx, estimate.slope_divisor);
}

int32_t EstimateBodyHeight(const Estimate& estimate) {
  // The pairs are tried from the most direct to the least, each scaled to the height from top line
  // to baseline: 40 rows from bottom to top line count as 30, and 32 from baseline to mean line as
  // 40.
  if (const int32_t height = HeightBetween(estimate, kBaseline, kTopLine)) return height;
  if (const int32_t height = HeightBetween(estimate, kBottomLine, kTopLine)) return height * 3 / 4;
  if (const int32_t height = HeightBetween(estimate, kBottomLine, kMeanLine)) return height;
  if (const int32_t height = HeightBetween(estimate, kBaseline, kMeanLine)) return height * 5 / 4;
  const Rect& box = estimate.box;
  if (box.IsEmpty()) return 0;
  const int32_t width = box.Across();
  const int32_t top =
      EstimateSlopeShift(estimate, estimate.slope_divisor < 0 ? -width : width, box.top);
  return std::max(box.bottom - top, 0) * 3 / 4;
}

// Adding letters can make the slope good, in which case EstimateRefine also writes it to other
// lines of the zone.
Estimate* EstimateForWord(WordChunk& word, int32_t x) {
  OwnedEstimate known;
  if (word.line != nullptr && word.line->estimate != nullptr) {
    known = EstimateAtX(*word.line->estimate, x);
  }
  OwnedEstimate estimate;
  Letter* letter = word.letters;
  // The step to the next letter runs before the condition is tested again, so `letter` ends up
  // behind the one that gave the estimate and the later loop doesn't add that one twice.
  for (; letter != nullptr && estimate == nullptr; letter = letter->next) {
    estimate = EstimateFromLetter(word, *letter);
  }
  if (estimate == nullptr) {
    if (known == nullptr) known = EstimateFromBox(word);
    return known.release();
  }

  EstimateSanitize(*estimate);
  // The line's slope must be in place before more letters are added, since it decides which of
  // their rows agree.
  if (known != nullptr) TakeSlope(*estimate, *known);
  for (; letter != nullptr; letter = letter->next) EstimateAddLetter(word, *letter, *estimate);
  if ((word.flags & kMatchedLexicon) != 0) {
    for (EstEntry* entry : estimate->lists) {
      if (entry != nullptr) TrustAtLeast(*entry, kTrustedWeight);
    }
  }
  if (known == nullptr) return estimate.release();

  for (int i = 0; i < kReferenceLists; ++i) {
    const auto list = static_cast<ReferenceList>(i);
    const EstEntry* own = estimate->lists[list];
    const EstEntry* of_line = known->lists[list];
    if (own == nullptr || of_line == nullptr || EstEntriesAgree(*estimate, *own, *of_line, list)) {
      continue;
    }
    // A single contradiction settles the whole word: lines from two conflicting sources are not
    // mixed. The line wins only with a trusted baseline.
    const EstEntry* baseline = known->lists[kBaseline];
    const bool trusts_line = baseline != nullptr && baseline->weight >= kTrustedWeight;
    return (trusts_line ? known : estimate).release();
  }
  for (int i = 0; i < kReferenceLists; ++i) {
    const EstEntry* own = estimate->lists[i];
    const EstEntry* of_line = known->lists[i];
    // Where both agree, each list comes from the heavier source, and the word keeps its own on a
    // tie. Swapping leaves the replaced list in `known`, which frees it.
    if (of_line != nullptr && of_line->weight > (own != nullptr ? own->weight : 0)) {
      std::swap(estimate->lists[i], known->lists[i]);
    }
  }
  return estimate.release();
}

void EstimateAddLetter(WordChunk& word, Letter& letter, Estimate& estimate) {
  const OwnedEstimate added = EstimateFromLetter(word, letter);
  if (added == nullptr) return;
  EstimateSanitize(*added);
  // Placing an entry can already raise the quality by merging baselines, so it is noted
  // beforehand.
  const uint16_t old_quality = estimate.slope_quality;
  BoxUnion(estimate.box, letter.box);
  for (int i = 0; i < kReferenceLists; ++i) {
    const auto list = static_cast<ReferenceList>(i);
    const EstEntry* entry = added->lists[list];
    if (entry == nullptr) continue;
    if (estimate.lists[list] == nullptr) {
      estimate.lists[list] = EstEntryCreate(*entry);
    } else {
      EstEntryPlace(estimate, FindPlace(estimate, *entry, list), *entry, list);
    }
  }
  if (estimate.slope_quality < kSlopeGood) EstimateFitSlope(estimate);
  // Only a rise leads to refining, so the lines of the zone aren't walked for each letter.
  if (estimate.slope_quality > old_quality) EstimateRefine(estimate, word);
}

// The first letter of a leader stands at one end of the baseline that its dots follow.
void EstimateAddWordBox(WordChunk& word, Estimate& estimate) {
  if (word.letters == nullptr) return;
  const Rect& first = word.letters->box;
  // The edge compared is the one where the slope stretches the word's box beyond its first letter:
  // the top when the row rises to the right, else the bottom. If the top goes from 100 to 94 over
  // 600 columns, the divisor is -100.
  const bool rises = word.box.top < first.top;
  const EstEntry left{.value = rises ? first.top : first.bottom, .first_x = word.box.left};
  const EstEntry right{.value = rises ? word.box.top : word.box.bottom, .first_x = word.box.right};
  const uint16_t old_quality = estimate.slope_quality;
  // The two ends serve the slope alone and enter no list, so they need only a column and a row.
  EstimateSlopeSample(estimate, left, right);
  if (estimate.slope_quality > old_quality) EstimateRefine(estimate, word);
}

// The widest gap allowed depends on the body height, so letters should have been added before.
// With a height of 0 only words that touch would count.
void EstimateAddNeighbours(const WordChunk& word, Estimate& estimate) {
  if (word.previous != nullptr) AddWordGap(*word.previous, word, estimate);
  if (word.next != nullptr) AddWordGap(word, *word.next, estimate);
}

void LetterStatsAdd(const Letter& letter, const Guess& guess, Estimate& estimate) {
  const std::string_view text = guess.Text();
  const auto length = static_cast<int32_t>(text.size());
  int32_t pieces = 0;
  // Adds up the pieces expected for the text, byte by byte; a letter made of more pieces than that
  // is counted as falling short, by the difference.
  for (const char character : text) pieces += CharWeight(static_cast<uint8_t>(character));
  estimate.character_count += length;
  estimate.confidence_sum += guess.confidence;
  if (pieces < letter.piece_count) {
    estimate.short_count += length;
    estimate.shortfall_sum += letter.piece_count - pieces;
  }
  // Lengths are in bytes. A reading of several adds its length, and a single one whose letter is
  // cut on the right adds 2.
  if (length > 1) {
    estimate.multi_count += length;
  } else if (letter.HasFlags(kCutRight)) {
    estimate.multi_count += 2;
  }
}

}  // namespace dorvane
