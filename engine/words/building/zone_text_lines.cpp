/*
 * Keeps the lines of a zone in a doubly linked list, sorted by where they stand, with its head in
 * kZoneTextLines. A recognised word first yields an estimate of its reference lines; if that is
 * usable, the word's line is made if need be, filed among the others, and then given a slope from
 * a neighbour if its own is unknown. Filing must come before the slope, since neighbours are found
 * through the list's links. A line may be filed only while it is in no list.
 */
#include "engine/words/building/zone_text_lines.h"

#include <cassert>
#include <utility>

#include "engine/lines/blob.h"
#include "engine/words/building/gap_stats.h"
#include "engine/words/measure/estimate.h"
#include "engine/words/records/word_records.h"

namespace dorvane {
namespace {

// Where a line stands among the others of its zone. An initial reaches down beside those below.
int32_t OrderRow(const TextLineRec& line) {
  const WordChunk* word = line.first_word;
  const bool is_special = word != nullptr && (word->marks & kBlobSpecialFragment) != 0;
  return is_special ? line.box.top : line.box.MiddleY();
}

// Small lines beside a large figure come behind it, or before it where they stand at its left.
bool ComesBefore(const TextLineRec& line, const TextLineRec& other) {
  const bool is_large = line.spacing.letter_height > other.spacing.letter_height;
  const TextLineRec &large = is_large ? line : other, &small = is_large ? other : line;
  // A box 60 high and 10 wide is taken for a rule, since 60 > 50, and is sorted by row alone.
  const bool may_be_rule = large.box.Height() > 5 * large.box.Width();
  const bool is_beside =
      !may_be_rule && large.spacing.letter_height > 2 * small.spacing.letter_height &&
      large.box.top <= small.box.MiddleY() && small.box.MiddleY() <= large.box.bottom &&
      (large.box.right < small.box.left || small.box.right < large.box.left);
  // Equal rows count as before, so a new line goes behind those already filed at its row.
  return is_beside ? line.box.left < other.box.left : OrderRow(line) <= OrderRow(other);
}

// Whether the word's letters really tell where their reference lines run.
bool IsUsable(const Estimate& estimate, const WordChunk& word, int mode) {
  constexpr int kEnoughSamples = 3;
  constexpr int kAnythingWillDo = 1;
  if (mode == kAnythingWillDo) return true;
  const auto has_samples = [&](ReferenceList list) {
    const EstEntry* entry = estimate.lists[list];
    return entry != nullptr && entry->sample_count >= kEnoughSamples;
  };
  if (!has_samples(kBaseline) || (!has_samples(kMeanLine) && !has_samples(kTopLine))) return false;
  // Modes other than 0 need only the samples; mode 0 also compares the word's box with the
  // letters.
  if (mode != 0) return true;

  const int baseline = estimate.lists[kBaseline]->value;
  int top = word.box.top;
  if (estimate.lists[kMeanLine] != nullptr) {
    top = estimate.lists[kMeanLine]->value;
  } else if (estimate.lists[kTopLine] != nullptr) {
    const int height = baseline - estimate.lists[kTopLine]->value;
    top = baseline - (height - height / 4);
  }
  const int height = baseline - top + 1;
  // With baseline 100 and top 80 the height is 21, and the box may measure up to 42 + 10 = 52.
  return top < baseline && word.box.Down() <= 2 * height + height / 2;
}

// Without a slope of its own the line takes that of the nearest line which knows it well.
void BorrowSlope(TextLineRec& line) {
  if (line.estimate != nullptr && line.estimate->slope_quality >= kSlopeRough) return;
  const auto knows_slope = [](const TextLineRec* other) {
    return other->estimate != nullptr && other->estimate->slope_quality > kSlopeRough;
  };
  const TextLineRec* above = line.previous;
  const TextLineRec* below = line.next;
  // Both directions advance together, so nearness counts in lines, not distance, and the line
  // above wins a tie.
  while (above != nullptr || below != nullptr) {
    for (const TextLineRec* other : {above, below}) {
      if (other == nullptr || !knows_slope(other)) continue;
      LineEstimateMark(line, *other->estimate);
      return;
    }
    if (above != nullptr) above = above->previous;
    if (below != nullptr) below = below->next;
  }
}

void WordLineEnsure(WordChunk& word) {
  if (word.line == nullptr) {
    TextLineRec* line = LineAlloc();
    line->first_word = &word;
    line->last_word = &word;
    line->box = word.box;
    word.line = line;
    // The spacing must be there before filing, because ComesBefore compares letter heights.
    GapStats(word, line->spacing);
  }
  ZoneTextLineFile(word.zone_id, *word.line);
  BorrowSlope(*word.line);
}

}  // namespace

void ZoneTextLineFile(int zone, TextLineRec& line) {
  TextLineRec* previous = nullptr;
  TextLineRec* const first = kZoneTextLines.Get(zone);
  for (TextLineRec* other = first; other != nullptr; other = other->next) {
    assert(other != &line);
    // The scan runs to the end: beside large figures the order isn't a plain sorting by row, so
    // the last line that comes before this one decides.
    if (ComesBefore(*other, line)) previous = other;
  }
  line.previous = previous;
  line.next = previous != nullptr ? previous->next : first;
  if (line.next != nullptr) line.next->previous = &line;
  if (previous != nullptr) {
    previous->next = &line;
  } else {
    kZoneTextLines.Set(zone, &line);
  }
}

void ZoneTextLineUnlink(int zone, TextLineRec& line) {
  if (line.previous != nullptr) {
    // A line without a predecessor is the head only if the zone says so; one that was never filed
    // leaves the list alone.
    line.previous->next = line.next;
  } else if (kZoneTextLines.Get(zone) == &line) {
    kZoneTextLines.Set(zone, line.next);
  }
  if (line.next != nullptr) line.next->previous = line.previous;
  line.next = nullptr;
  line.previous = nullptr;
}

bool WordAttachToLine(WordChunk& word, int mode) {
  if ((word.marks & kBlobSpecialFragment) != 0) {
    word.flags = (word.flags & ~kLetterPassDone) | kSpecialOrJoined;
  }
  // The estimate is ours until the line takes it; every other way out frees it.
  Estimate* estimate = EstimateForWord(word, word.box.left);
  if (!IsUsable(*estimate, word, mode)) {
    EstimateFree(estimate);
    return false;
  }
  WordLineEnsure(word);
  Estimate*& known = word.line->estimate;
  if (known == nullptr) {
    known = estimate;
    return true;
  }
  known->box = estimate->box;
  for (int list = 0; list < kReferenceLists; ++list) {
    EstEntry* entry = estimate->lists[list];
    if (entry == nullptr) continue;
    // Only the first entry moves to the line. The rest of its chain stays with the new estimate,
    // and lists the word has nothing for keep the line's old entries.
    estimate->lists[list] = std::exchange(entry->next, nullptr);
    EstEntryFreeList(std::exchange(known->lists[list], entry));
  }
  EstimateFree(estimate);
  return true;
}

}  // namespace dorvane
