#include "engine/words/gap_stats.h"

#include <algorithm>
#include <climits>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/gap_list.h"
#include "engine/words/word_gap_search.h"

// A gap runs from a right edge to the next left one, and widths and heights are measured likewise,
// one short of a count of pixels.

namespace dorvane {
namespace {

// Many narrow characters, like a 1, are printed in the middle of a wider place.
int SlackBeside(const Rect& box) {
  const bool is_narrow = 10 * (box.Across() + 1) < 4 * (box.Down() + 1);
  return is_narrow ? (box.Down() + 8) / 16 : 0;
}

// Bars and brackets are taller than letters.
bool MayBeBar(const Rect& box) {
  return 8 * box.Across() < box.Down();
}

class LineGaps {
 public:
  LineGaps(const BlobRuns& runs, LineSpacing& spacing);

  WordLimit Measure(const LineReferences& line);
  void MeasurePlaces(double pitch);

 private:
  void CollectBlobs(std::span<const Blob* const> run);
  void FindLetterSize();
  LineClass FindLineClass() const;
  void AddTouchingLetters();

  WordLimit MeasureByWhite(const LineReferences& line);
  int TallestLetter(const LineReferences& line) const;
  WordLimit MeasureByGaps(int stroke_width);
  bool IsDotted() const;
  void RemoveGapsOfDots();
  int MinWordGap() const;

  void SetLaterLimits();
  int FindFloor() const;
  bool WordGapStandsOut() const;

  // Too few to make a peak.
  bool HasFewGaps() const { return gaps_.total < 14; }

  // "A B C": no gap is one between letters.
  bool HasOnlyWordGaps() const {
    const int widest_letter_gap = 2 * CurrentResolution().Columns(spacing_.letter_height) / 5;
    return least_gap_ != INT_MAX && least_gap_ > widest_letter_gap;
  }

  const BlobRuns& runs_;
  LineSpacing& spacing_;

  GapMeasures measures_;
  GapList& gaps_ = measures_.gaps;
  EngineVector<Neighbours> neighbours_;  // on both sides of each gap
  GapList small_gaps_;                   // beside low blobs
  GapList centre_distances_;
  GapList widths_;
  GapList heights_;
  GapList bar_heights_;
  int small_blob_count_ = 0;
  int small_height_sum_ = 0;
  int least_gap_ = INT_MAX;  // between letters, without the slack beside narrow ones
};

LineGaps::LineGaps(const BlobRuns& runs, LineSpacing& spacing) : runs_(runs), spacing_(spacing) {
  spacing_ = {};
  spacing_.letter_width = runs.front().front()->box.Across();
  for (const std::span<const Blob* const> run : runs) CollectBlobs(run);
  FindLetterSize();
}

void LineGaps::CollectBlobs(std::span<const Blob* const> run) {
  const int min_height = CurrentResolution().min_char_height;
  Rect last = run.front()->box;  // the last accepted blob, with those that were merged into it
  const Blob* rightmost = run.front();  // of them
  const auto count_size = [&] {
    widths_.Add(last.Across());
    (MayBeBar(last) ? bar_heights_ : heights_).Add(last.Down());
  };
  for (const Blob* blob : run.subspan(1)) {
    const Rect& box = blob->box;
    const int gap = box.left - last.right;
    const int narrower = std::min(box.Across(), last.Across());
    const bool is_low = box.Down() < min_height;
    const bool last_is_low = last.Down() < min_height;
    if (gap > 0 && is_low && last_is_low && 4 * box.Down() > box.Across()) {
      last.top = box.top;
      last.bottom = box.bottom;
      continue;
    }
    if (is_low) {
      ++small_blob_count_;
      small_height_sum_ += box.Down();
    }
    if ((is_low || last_is_low) && gap >= 0 && gap < 4) small_gaps_.Add(gap);
    if (gap <= 0 && -gap >= narrower / 8 + narrower / 4) {
      if (box.right > last.right) rightmost = blob;
      last.right = std::max(last.right, box.right);
      last.top = std::min(last.top, box.top);
      last.bottom = std::max(last.bottom, box.bottom);
      continue;
    }
    gaps_.Add(gap);
    neighbours_.push_back({rightmost, blob});
    rightmost = blob;
    if (!is_low && !last_is_low) {
      least_gap_ = std::min(least_gap_, gap - SlackBeside(box) - SlackBeside(last));
    }
    if (!last_is_low) {
      centre_distances_.Add((box.left - last.left + box.right - last.right) >> 1);
      count_size();
    }
    last = box;
  }
  if (last.Down() >= min_height) count_size();
}

void LineGaps::FindLetterSize() {
  if (!HasFewGaps() || heights_.total == 0) {
    for (const GapEntry& bar : bar_heights_.entries) heights_.Add(bar.value, bar.count);
  }
  if (heights_.total == 0) return;
  spacing_.letter_height = heights_.entries[WalkToRank(heights_, UpperMiddleRank(heights_))].value;
  const int height = CurrentResolution().Columns(spacing_.letter_height);
  size_t at = WalkToRank(widths_, UpperMiddleRank(widths_), height);
  if (widths_.entries[at].value <= height / 2 && at < widths_.Last()) ++at;
  spacing_.letter_width = widths_.entries[at].value;
}

LineClass LineGaps::FindLineClass() const {
  if (gaps_.total == 0 || centre_distances_.total == 0) return kUndecidedLine;
  const int lead = PeakMass(centre_distances_) - PeakMass(gaps_);
  const bool has_overlaps = gaps_.CountUpTo(-1) > gaps_.total / 4;
  if (lead > (has_overlaps ? 6 : 1)) return kFixedPitchLine;
  return lead >= -2 ? kUndecidedLine : kProportionalLine;
}

void LineGaps::AddTouchingLetters() {
  const int wide = CurrentResolution().Columns(spacing_.letter_height + spacing_.letter_height / 2);
  if (widths_.total == 0 || wide <= 0) return;
  int count = 0;
  int sum = 0;
  for (const GapEntry& entry : widths_.entries) {
    if (entry.value < wide) continue;
    count += entry.count;
    sum += entry.value * entry.count;
  }
  if (count > 0 && 4 * count >= widths_.total) gaps_.Add(0, sum / wide);
}

// --- Lines without a peak ---

// Words are told apart by white, and the spacing follows them.
WordLimit LineGaps::MeasureByWhite(const LineReferences& line) {
  const int tallest = TallestLetter(line);
  if (tallest <= 0) {  // dots and dashes
    spacing_.word_gap = std::min(gaps_.largest, MinWordGap());
    SetLaterLimits();
    return {spacing_.word_gap, std::nullopt};
  }
  const WordWhite white(neighbours_, std::max(CurrentResolution().Columns(tallest), 1));
  GapList letter_gaps, word_gaps;
  for (const Neighbours& neighbours : neighbours_) {
    const int gap = neighbours.right->box.left - neighbours.left->box.right;
    (white.Parts(neighbours) ? word_gaps : letter_gaps).Add(gap);
  }
  const bool has_letters = letter_gaps.total > 0;
  spacing_.letter_gap = has_letters ? HalfRank(letter_gaps, INT_MAX)
                                    : CurrentResolution().Columns(spacing_.letter_height) / 8;
  const int widest = has_letters ? letter_gaps.largest : spacing_.letter_gap;
  if (word_gaps.total == 0) {
    spacing_.word_gap = widest;
    SetLaterLimits();
  } else {
    // Known words are neither joined nor split again.
    const int narrowest = word_gaps.entries.front().value;
    spacing_.word_gap = (widest + narrowest) / 2;
    spacing_.wide_word_gap = std::max((narrowest - 2) * 8 / 9, 0);
    spacing_.word_gap_floor = std::max(spacing_.word_gap, widest + 1);
  }
  return {spacing_.word_gap, white};
}

// Above the baseline, as capitals are high.
int LineGaps::TallestLetter(const LineReferences& line) const {
  int tallest = 0;
  for (const std::span<const Blob* const> run : runs_) {
    for (const Blob* blob : run) {
      const Rect& box = blob->box;
      if (MayBeBar(box) || box.Down() > 2 * spacing_.letter_height) continue;
      const int bottom = line.is_known ? std::min(box.bottom, line.baseline) : box.bottom;
      tallest = std::max(tallest, bottom - box.top);
    }
  }
  return tallest > 0 ? tallest : spacing_.letter_height;  // "III"
}

// --- Others ---

WordLimit LineGaps::MeasureByGaps(int stroke_width) {
  const bool has_heavy_strokes =
      stroke_width > 8 && stroke_width * 100 / (spacing_.letter_width + 1) > 30;
  const bool is_dotted = IsDotted();
  if (is_dotted) RemoveGapsOfDots();
  measures_.is_rough = is_dotted || has_heavy_strokes;
  measures_.min_word_gap = MinWordGap();
  spacing_.word_gap = FindWordGap(measures_, spacing_);
  SetLaterLimits();
  return {is_dotted ? (spacing_.word_gap + spacing_.wide_word_gap) / 2 : spacing_.word_gap,
          std::nullopt};
}

// Whether the print is made of single dots.
bool LineGaps::IsDotted() const {
  constexpr int kManyDots = 21, kLeastHeight = 11;
  return small_blob_count_ >= kManyDots &&
         small_height_sum_ * 4 / small_blob_count_ < spacing_.letter_height &&
         spacing_.letter_height >= kLeastHeight;
}

void LineGaps::RemoveGapsOfDots() {
  for (const GapEntry& small : small_gaps_.entries) {
    for (GapEntry& entry : gaps_.entries) {
      if (entry.value == small.value) entry.count = std::max(entry.count - small.count, 0);
    }
    gaps_.total -= small.count;
  }
}

int LineGaps::MinWordGap() const {
  const RecognitionResolution& resolution = CurrentResolution();
  const int tall_line = 5 * resolution.y / 72;
  const int gap =
      spacing_.letter_height > tall_line ? resolution.min_letter_gap : resolution.x / 58;
  return std::max(gap, spacing_.letter_width / 15);
}

// --- What later passes may change ---

// Words may still be joined up to the wide word gap, and split from the floor on.
void LineGaps::SetLaterLimits() {
  const int word_gap = spacing_.word_gap;
  spacing_.wide_word_gap = word_gap + (word_gap + 4) / 8 + 1;
  spacing_.word_gap_floor = WordGapStandsOut() ? FindFloor() : word_gap + 2;
}

// Below the word gap, the floor takes in an eighth more gaps, but at least one.
int LineGaps::FindFloor() const {
  const int letter_gap = spacing_.letter_gap;
  const int word_gap = spacing_.word_gap;
  const int word_gaps = gaps_.CountAbove(word_gap);
  const int target = word_gaps + std::max(1, (word_gaps + 4) / 8);
  const int low =
      std::min(std::max({word_gap - word_gap / 4, letter_gap, (spacing_.letter_width + 2) / 4}),
               word_gap - 1);
  if (word_gap == measures_.min_word_gap) {
    const int floor = word_gap - 1;
    return letter_gap >= low - 1 ? std::max(floor, low + 1) : floor;
  }
  int floor = word_gap;
  while (floor > low) {
    const int above = gaps_.CountAbove(floor--);
    if (above >= target) break;
  }
  return std::max(floor, low + 1);
}

// Whether the word gap is much wider than that of letters, or no other gap lies near it.
bool LineGaps::WordGapStandsOut() const {
  const int letter_gap = spacing_.letter_gap;
  const int word_gap = spacing_.word_gap;
  if (word_gap > letter_gap / 2 + 2 * letter_gap) return true;
  const GapEntry* below = nullptr;
  const GapEntry* above = nullptr;
  for (const GapEntry& entry : gaps_.entries) {
    if (entry.value < word_gap) below = &entry;
    if (entry.value > word_gap) {
      above = &entry;
      break;
    }
  }
  const int step = below != nullptr ? word_gap - below->value : 0;
  const int wide_step = letter_gap + letter_gap / 2;
  if (above == nullptr) return step >= wide_step;
  return below == nullptr || (step > 1 && step >= letter_gap / 2) ||
         (above->value - word_gap < wide_step && below->count < 3);
}

// --- All lines ---

WordLimit LineGaps::Measure(const LineReferences& line) {
  spacing_.line_class = FindLineClass();
  AddTouchingLetters();
  if (gaps_.total == 0) return {};
  const bool has_peak = !HasFewGaps() && !HasOnlyWordGaps();
  return has_peak ? MeasureByGaps(line.median_stroke_width) : MeasureByWhite(line);
}

// Between characters in neighbouring places, there is never as much white as a place is wide.
void LineGaps::MeasurePlaces(double pitch) {
  spacing_.line_class = kFixedPitchLine;
  if (gaps_.total > 0) spacing_.letter_gap = HalfRank(gaps_, static_cast<int>(pitch));
  spacing_.word_gap = spacing_.word_gap_floor = static_cast<int>(pitch * 15 / 16);
  // Words that were cut at a free place aren't to be joined again.
  spacing_.wide_word_gap = 0;
}

}  // namespace

WordLimit GapStats(const BlobRuns& runs, const LineReferences& line, LineSpacing& spacing) {
  return LineGaps(runs, spacing).Measure(line);
}

void FixedPitchStats(const BlobRuns& runs, double pitch, LineSpacing& spacing) {
  LineGaps(runs, spacing).MeasurePlaces(pitch);
}

std::optional<int> GapStats(const WordChunk& word, LineSpacing& spacing) {
  if (word.blobs == nullptr || (word.flags & kSpecialOrJoined) != 0) return std::nullopt;
  EngineVector<const Blob*> blobs;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) blobs.push_back(blob);
  const LineReferences line = word.line != nullptr ? word.line->references : LineReferences{};
  return GapStats({std::span<const Blob* const>(blobs)}, line, spacing).gap;
}

}  // namespace dorvane
