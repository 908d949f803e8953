#include "engine/words/gap_stats.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "engine/lines/blob.h"
#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/settings.h"

// The gaps of a line are counted by their width. Most of them stand between letters and make a
// peak; above it, the longest stretch of widths at which no gap occurs is where word gaps begin. A
// gap runs from a right edge to the next left one, and widths and heights are measured likewise,
// one short of a count of pixels.

namespace dorvane {
namespace {

struct GapEntry {
  int value = 0;
  int count = 0;
};

// How often each value occurs, in ascending order.
struct GapList {
  size_t Last() const { return entries.size() - 1; }

  void Add(int value, int count = 1) {
    total += count;
    largest = entries.empty() ? value : std::max(largest, value);
    auto place = std::lower_bound(entries.begin(), entries.end(), value,
                                  [](const GapEntry& entry, int v) { return entry.value < v; });
    if (place == entries.end() || place->value != value) place = entries.insert(place, {value, 0});
    place->count += count;
  }

  int CountUpTo(int value) const {
    int count = 0;
    for (const GapEntry& entry : entries) {
      if (entry.value > value) break;
      count += entry.count;
    }
    return count;
  }
  int CountAbove(int value) const { return total - CountUpTo(value); }

  int CountOf(int value) const { return CountUpTo(value) - CountUpTo(value - 1); }

  EngineVector<GapEntry> entries;
  int total = 0;
  int largest = 0;
};

// The first entry at which more than `rank` values have passed, but none above the limit unless it
// is the very first.
size_t WalkToRank(const GapList& list, int rank, int limit = INT_MAX) {
  size_t at = 0;
  for (int passed = list.entries[0].count;
       passed <= rank && at < list.Last() && list.entries[at + 1].value <= limit;) {
    passed += list.entries[++at].count;
  }
  return at;
}

// A little above the middle, so that the larger of two common values wins.
int UpperMiddleRank(const GapList& list) {
  return (list.total + 1) / 2 + (list.total + 1) / 16;
}

int HalfRank(const GapList& list, int limit) {
  const int half = (list.total + 1) / 2;
  return list.entries[WalkToRank(list, half + half / 8, limit)].value;
}

// The most values that lie within one of each other's neighbours.
int PeakMass(const GapList& list) {
  int most = 0;
  for (size_t i = 0; i < list.entries.size(); ++i) {
    const GapEntry& entry = list.entries[i];
    int mass = entry.count;
    if (i > 0 && entry.value - list.entries[i - 1].value <= 1) mass += list.entries[i - 1].count;
    if (i < list.Last() && list.entries[i + 1].value - entry.value <= 1) {
      mass += list.entries[i + 1].count;
    }
    most = std::max(most, mass);
  }
  return most;
}

// The last value of the densest stretch of four.
int DensestValue(const GapList& list) {
  constexpr int kWindow = 3;
  int densest = list.entries[0].value;
  int most = 0;
  for (size_t first = 0; first < list.Last(); ++first) {
    int count = 0;
    size_t end = first;
    for (; end < list.Last() && list.entries[end].value <= list.entries[first].value + kWindow;
         ++end) {
      count += list.entries[end].count;
    }
    if (count >= most) {
      most = count;
      densest = list.entries[end - 1].value;
    }
  }
  return densest;
}

// How much the values scatter that lie between the lowest eighth and the widest step in the upper
// half.
int InnerDeviation(const GapList& list) {
  const int total = list.total;
  const int low = std::max(total / 8, 2);
  int high = std::max(total - total / 4 - total / 8, low);
  int widest_step = 1;
  int passed = 0;
  for (size_t i = 0; i < list.Last(); ++i) {
    passed += list.entries[i].count;
    if (passed > total - total / 8 - 1) break;
    const int step = list.entries[i + 1].value - list.entries[i].value;
    if (passed >= total / 2 && step > widest_step) {
      widest_step = step;
      high = passed;
    }
  }
  int64_t count = 0;
  int64_t sum = 0;
  int64_t square_sum = 0;
  passed = 0;
  for (const GapEntry& entry : list.entries) {
    passed += entry.count;
    if (passed < low || passed > high) continue;
    count += entry.count;
    sum += int64_t{entry.value} * entry.count;
    square_sum += int64_t{entry.value} * entry.value * entry.count;
  }
  if (count == 0) return 0;
  const int64_t mean = sum / count;
  const int64_t variance = square_sum / count - mean * mean;
  return variance > 0 ? static_cast<int>(std::sqrt(static_cast<double>(variance))) : 0;
}

// Many narrow characters, like a 1, are printed in the middle of a wider place.
int SlackBeside(const Rect& box) {
  const bool is_narrow = 10 * (box.Across() + 1) < 4 * (box.Down() + 1);
  return is_narrow ? (box.Down() + 8) / 16 : 0;
}

// The widths from which on a line's word gaps may begin.
struct GapRange {
  int first;
  int last;
  int end;  // empty stretches count up to here
};

// The longest stretch of widths at which no gap occurs.
struct EmptyStretch {
  int start;           // the last width before it
  int previous_start;  // of the longest before this one was found
  int gaps_above = 0;
  int length = 0;
  int longest = 0;  // also of those that lie too low
};

class LineGaps {
 public:
  explicit LineGaps(LineSpacing& spacing) : spacing_(spacing) {}

  // Returns the gap above which a new word starts.
  WordLimit Measure(const BlobRuns& runs, const LineReferences& line);
  void MeasurePlaces(const BlobRuns& runs, double pitch);

 private:
  void CollectSizes(const BlobRuns& runs);
  void CollectBlobs(std::span<const Blob* const> run);
  int TallestLetter(const BlobRuns& runs, const LineReferences& line) const;
  WordLimit MeasureShortLine(const BlobRuns& runs, const LineReferences& line);
  void FindLetterSize();
  LineClass FindLineClass() const;
  void AddTouchingLetters();
  void RemoveGapsOfDots();
  int FindMinWordGap() const;
  int FindUpperGap() const;
  int GapPeak(int limit) const;
  bool HasLetterGaps() const;
  bool HasOnlyLetterGaps() const;
  int FindLetterGap();
  GapRange FindRange(int above_letters) const;
  EmptyStretch FindEmptyStretch(const GapRange& range, int lowest, int usual_gap) const;
  bool HasOneKindOfGaps(const EmptyStretch& stretch) const;
  int ValleyBefore(int start, int limit) const;
  int FindWordGap();
  void Finish();

  // Too few to make a peak.
  bool HasFewGaps() const { return gaps_.total < 16; }

  // A few gaps make no peak, but some stand between letters for sure.
  bool HasCloseLetters() const { return HasFewGaps() && least_gap_ <= WidestLetterGap(); }

  // Between letters that fill their places.
  int WidestLetterGap() const { return 2 * Columns(spacing_.letter_height) / 5; }

  int Columns(int rows) const {
    const RecognitionResolution& resolution = CurrentResolution();
    return (rows * resolution.x + resolution.y / 2) / resolution.y;
  }

  LineSpacing& spacing_;

  GapList gaps_;
  EngineVector<Neighbours> neighbours_;  // on both sides of each gap
  GapList small_gaps_;  // beside low blobs
  GapList centre_distances_;
  GapList widths_;
  GapList heights_;
  GapList bar_heights_;
  int small_blob_count_ = 0;
  int small_height_sum_ = 0;

  bool is_dotted_ = false;  // print of single dots
  bool has_heavy_strokes_ = false;
  int min_word_gap_ = 0;
  int least_gap_ = INT_MAX;  // between letters, without the slack beside narrow ones
};

void LineGaps::CollectBlobs(std::span<const Blob* const> run) {
  const int min_height = CurrentResolution().min_char_height;
  Rect last = run.front()->box;  // the last accepted blob, with those that were merged into it
  const Blob* rightmost = run.front();  // of them
  const auto count_size = [&] {
    widths_.Add(last.Across());
    // A bar is taller than letters.
    const bool may_be_bar = 8 * last.Across() < last.Down();
    (may_be_bar ? bar_heights_ : heights_).Add(last.Down());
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
  const int height = Columns(spacing_.letter_height);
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
  const int wide = Columns(spacing_.letter_height + spacing_.letter_height / 2);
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

void LineGaps::RemoveGapsOfDots() {
  for (const GapEntry& small : small_gaps_.entries) {
    for (GapEntry& entry : gaps_.entries) {
      if (entry.value == small.value) entry.count = std::max(entry.count - small.count, 0);
    }
    gaps_.total -= small.count;
  }
}

int LineGaps::FindMinWordGap() const {
  const RecognitionResolution& resolution = CurrentResolution();
  const int tall_line = 5 * resolution.y / 72;
  const int gap =
      spacing_.letter_height > tall_line ? resolution.min_letter_gap : resolution.x / 58;
  const int least = std::max(gap, spacing_.letter_width / 15);
  return HasFewGaps() ? std::max(least, Columns(spacing_.letter_height) / 4) : least;
}

// The widest gap, without up to three that are much wider than all others.
int LineGaps::FindUpperGap() const {
  if (gaps_.total < 30) return gaps_.largest;
  int passed = gaps_.entries[0].count;
  for (size_t i = 1; i < gaps_.Last(); ++i) {
    const int value = gaps_.entries[i].value;
    passed += gaps_.entries[i].count;
    if (passed >= gaps_.total - 3 && gaps_.entries[i + 1].value - value > 40) {
      return value < 3 ? gaps_.largest : value;
    }
  }
  return gaps_.largest;
}

int LineGaps::GapPeak(int limit) const {
  const bool is_plain = is_dotted_ || has_heavy_strokes_ || gaps_.total < 15 ||
                        gaps_.entries.size() < 6 || PageIsCoarse() || gaps_.largest < 8;
  if (is_plain || InnerDeviation(gaps_) < 4) return HalfRank(gaps_, limit);
  const int densest = DensestValue(gaps_);
  size_t at = 0;
  while (gaps_.entries[at].value < densest && at < gaps_.Last() &&
         gaps_.entries[at + 1].value <= limit) {
    ++at;
  }
  return gaps_.entries[at].value;
}

// The rarest width between the peak of the letter gaps and the next one.
int LineGaps::ValleyBefore(int start, int limit) const {
  constexpr int kNone = -1;
  int peak = start;
  int peak_count = 0;
  bool has_risen = false;
  for (size_t i = 0; i < gaps_.entries.size() && gaps_.entries[i].value <= limit; ++i) {
    const GapEntry& entry = gaps_.entries[i];
    if (entry.value <= start || entry.count <= peak_count) continue;
    peak = entry.value;
    peak_count = entry.count;
    const int next_count = i < gaps_.Last() ? gaps_.entries[i + 1].count : 0;
    if (next_count > entry.count) {
      has_risen = true;
    } else if (!has_risen) {
      peak_count = 0;
    }
  }
  int valley = kNone;
  int rarest = peak_count;
  for (int value = start + 1; value < peak; ++value) {
    const int count = gaps_.CountOf(value);
    if (count >= rarest) continue;
    rarest = count;
    valley = value;
  }
  return valley;
}

// False in "A B C" and "7 C   9 D": all gaps are too wide for one word. True in "S P A C E D   O U
// T", where wider gaps set words of some length apart.
bool LineGaps::HasLetterGaps() const {
  constexpr int kFewestLettersInWord = 3;
  if (least_gap_ == INT_MAX || least_gap_ <= WidestLetterGap()) return true;
  const int usual_gap = gaps_.entries[WalkToRank(gaps_, gaps_.total / 2)].value;
  const int word_gaps = gaps_.CountAbove(3 * usual_gap / 2);
  return word_gaps > 0 && gaps_.total + 1 >= kFewestLettersInWord * (word_gaps + 1);
}

// True in a single word: most gaps are alike, and none is too wide between letters.
bool LineGaps::HasOnlyLetterGaps() const {
  constexpr int kFewestGaps = 3;
  return HasFewGaps() && gaps_.total >= kFewestGaps && gaps_.largest <= WidestLetterGap() &&
         4 * gaps_.CountAbove(gaps_.largest / 2) >= 3 * gaps_.total;
}

// Returns the width from which on word gaps are looked for.
int LineGaps::FindLetterGap() {
  constexpr int kFewLettersInInch = 11;
  const int width = spacing_.letter_width;
  int& letter_gap = spacing_.letter_gap;
  const int widest = FindUpperGap() / 2;
  letter_gap = GapPeak(HasCloseLetters() ? std::min(widest, WidestLetterGap()) : widest);
  int above_letters = letter_gap;
  if (!HasFewGaps() && width > 0 && CurrentResolution().x / width < kFewLettersInInch) {
    letter_gap = GapPeak(gaps_.largest);
    above_letters = letter_gap + 1;
  }
  return above_letters;
}

GapRange LineGaps::FindRange(int above_letters) const {
  const int width = spacing_.letter_width;
  const int height = Columns(spacing_.letter_height);
  const int unit = std::max(spacing_.letter_gap, (width + 3) / 6);

  // The widest gap that may still be one between letters.
  const int limit = std::min(height - height / 4, gaps_.largest + 1);
  int last = limit;
  for (const GapEntry& entry : gaps_.entries) {
    if (entry.value < limit) last = entry.value;
  }
  last = std::min(last, std::max(2 * (unit + 1) + unit / 4, WidestLetterGap()));
  last = std::max(last, width / 16 + 1);

  int end = width + width / 8 - 1;
  for (const GapEntry& entry : gaps_.entries) {
    if (entry.value <= last) continue;
    end = std::min(end, entry.value);
    break;
  }
  end = std::min(end, std::max(3 * unit, 3 * height / 5));
  end = std::min(end, 2 * last - above_letters);
  // In "Item 8     50" the widest stretch lies above the gap between words.
  if (HasCloseLetters()) {
    end = std::min(end, std::max(WidestLetterGap(), above_letters) + 1);
  }
  return {std::min(above_letters, last), std::min(last, end - 1), end};
}

// Of equally long ones, the later. None begins below the usual gap.
EmptyStretch LineGaps::FindEmptyStretch(const GapRange& range, int lowest, int usual_gap) const {
  EmptyStretch best{lowest, lowest};
  for (int from = range.first; from <= range.last;) {
    const int above = gaps_.CountAbove(from);
    int to = from + 1;
    while (to < range.end && above >= 1 && gaps_.CountAbove(to) == above) ++to;
    const int length = to - from;
    best.longest = std::max(best.longest, length);
    if (length >= best.length && from >= usual_gap) {
      best.previous_start = std::exchange(best.start, from);
      best.gaps_above = above;
      best.length = length;
    }
    from = to;
  }
  return best;
}

// Most gaps lie right below a stretch that is hardly one.
bool LineGaps::HasOneKindOfGaps(const EmptyStretch& stretch) const {
  if (stretch.longest != 2) return false;
  size_t i = 0;  // where letters overlap, even the largest gap is below 0
  while (i < gaps_.Last() && gaps_.entries[i].value < (gaps_.largest + 1) / 2) ++i;
  int count = 0;
  while (++i < gaps_.entries.size() && gaps_.entries[i].value <= stretch.start) {
    count += gaps_.entries[i].count;
  }
  return count >= 5 * gaps_.total / 12;
}

int LineGaps::FindWordGap() {
  constexpr int kManyLettersInWord = 16;
  const int width = spacing_.letter_width;
  const int height = spacing_.letter_height;
  if (!HasLetterGaps()) {
    spacing_.letter_gap = Columns(height) / 8;
    return least_gap_ / 2;
  }
  const GapRange range = FindRange(FindLetterGap());
  if (HasOnlyLetterGaps()) return gaps_.largest;
  const int letter_gap = spacing_.letter_gap;
  const int usual_gap = HasFewGaps() ? letter_gap : GapPeak(width / 2);
  const int lowest = range.first + std::max(range.first / 4, 1);
  const EmptyStretch stretch = FindEmptyStretch(range, lowest, usual_gap);
  if (HasOneKindOfGaps(stretch)) return gaps_.largest;

  int word_gap = stretch.start;
  int words = stretch.gaps_above;
  if (stretch.longest < 2 && !HasFewGaps()) {
    const int valley = ValleyBefore(range.first, std::max(range.last, range.end));
    if (valley >= 0) word_gap = valley;
  }
  const int quarter_above = gaps_.CountAbove(range.first) / 4;
  const bool has_few_words =
      quarter_above >= 3 && words <= quarter_above && word_gap > WidestLetterGap();
  if (has_few_words || (word_gap > height / 4 && word_gap > 4 * letter_gap)) {
    word_gap = letter_gap + (letter_gap <= 3 ? 2 : letter_gap / 2);
    words = gaps_.CountAbove(word_gap);
  }
  words = std::max(words, 1);
  if (word_gap >= 2 * letter_gap && (gaps_.total + words / 2) / words >= kManyLettersInWord) {
    word_gap = stretch.previous_start;
  }
  const int least = std::max(usual_gap + 2, lowest);
  if (least < width / 4 + word_gap) word_gap = std::max(word_gap, least);
  return std::min(gaps_.largest, std::max(std::min(word_gap, 2 * height), min_word_gap_));
}

// The lowest gap at which a word may still be split.
void LineGaps::Finish() {
  const int letter_gap = spacing_.letter_gap;
  const int word_gap = spacing_.word_gap;
  spacing_.wide_word_gap = word_gap + (word_gap + 4) / 8 + 1;

  const int word_gaps = gaps_.CountAbove(word_gap);
  const int target = word_gaps + std::max(1, (word_gaps + 4) / 8);
  const int low =
      std::min(std::max({word_gap - word_gap / 4, letter_gap, (spacing_.letter_width + 2) / 4}),
               word_gap - 1);
  int floor = word_gap;
  while (floor > low) {
    const int above = gaps_.CountAbove(floor--);
    if (above >= target) break;
  }
  const bool is_minimum = word_gap == min_word_gap_;
  if (is_minimum) floor = min_word_gap_ - 1;
  if (!is_minimum || letter_gap >= low - 1) floor = std::max(floor, low + 1);
  spacing_.word_gap_floor = floor;

  if (word_gap > letter_gap / 2 + 2 * letter_gap) return;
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
  bool keeps_floor = step >= wide_step;
  if (above != nullptr) {
    keeps_floor = below == nullptr || (step > 1 && step >= letter_gap / 2) ||
                  (above->value - word_gap < wide_step && below->count < 3);
  }
  if (!keeps_floor) spacing_.word_gap_floor = word_gap + 2;
}

void LineGaps::CollectSizes(const BlobRuns& runs) {
  spacing_ = {};
  spacing_.letter_width = runs.front().front()->box.Across();
  for (const std::span<const Blob* const> run : runs) CollectBlobs(run);
  FindLetterSize();
}

int LineGaps::TallestLetter(const BlobRuns& runs, const LineReferences& line) const {
  int tallest = 0;
  for (const std::span<const Blob* const> run : runs) {
    for (const Blob* blob : run) {
      const Rect& box = blob->box;
      const bool may_be_bar = 8 * box.Across() < box.Down();
      if (may_be_bar || box.Down() > 2 * spacing_.letter_height) continue;
      const int bottom = line.is_known ? std::min(box.bottom, line.baseline) : box.bottom;
      tallest = std::max(tallest, bottom - box.top);
    }
  }
  return tallest;
}

WordLimit LineGaps::MeasureShortLine(const BlobRuns& runs, const LineReferences& line) {
  const int tallest = TallestLetter(runs, line);
  if (tallest <= 0) {
    spacing_.word_gap = gaps_.largest;
    Finish();
    return {spacing_.word_gap, std::nullopt};
  }
  const WordWhite white(neighbours_, Columns(tallest));
  GapList letter_gaps;
  int narrowest = INT_MAX;
  for (const Neighbours& neighbours : neighbours_) {
    const int gap = neighbours.right->box.left - neighbours.left->box.right;
    if (white.Parts(neighbours)) {
      narrowest = std::min(narrowest, gap);
    } else {
      letter_gaps.Add(gap);
    }
  }
  const bool has_letters = letter_gaps.total > 0;
  spacing_.letter_gap =
      has_letters ? HalfRank(letter_gaps, INT_MAX) : Columns(spacing_.letter_height) / 8;
  const int widest = has_letters ? letter_gaps.largest : spacing_.letter_gap;
  if (narrowest == INT_MAX) {
    spacing_.word_gap = widest;
    Finish();
  } else {
    spacing_.word_gap = (widest + narrowest) / 2;
    spacing_.wide_word_gap = std::max((narrowest - 2) * 8 / 9, 0);
    spacing_.word_gap_floor = std::max(spacing_.word_gap, widest + 1);
  }
  return {spacing_.word_gap, white};
}

WordLimit LineGaps::Measure(const BlobRuns& runs, const LineReferences& line) {
  CollectSizes(runs);
  spacing_.line_class = FindLineClass();
  AddTouchingLetters();
  if (gaps_.total == 0) return {0, std::nullopt};
  if (HasFewGaps()) return MeasureShortLine(runs, line);

  const int stroke_width = line.median_stroke_width;
  has_heavy_strokes_ = stroke_width > 8 && stroke_width * 100 / (spacing_.letter_width + 1) > 30;
  is_dotted_ = small_blob_count_ >= 21 &&
               small_height_sum_ * 4 / small_blob_count_ < spacing_.letter_height &&
               spacing_.letter_height >= 11;
  if (is_dotted_) RemoveGapsOfDots();
  min_word_gap_ = FindMinWordGap();
  spacing_.word_gap = FindWordGap();
  Finish();
  return {is_dotted_ ? (spacing_.word_gap + spacing_.wide_word_gap) / 2 : spacing_.word_gap,
          std::nullopt};
}

// Between characters in neighbouring places, there is never as much white as a place is wide.
void LineGaps::MeasurePlaces(const BlobRuns& runs, double pitch) {
  CollectSizes(runs);
  spacing_.line_class = kFixedPitchLine;
  if (gaps_.total > 0) spacing_.letter_gap = HalfRank(gaps_, static_cast<int>(pitch));
  spacing_.word_gap = spacing_.word_gap_floor = static_cast<int>(pitch * 15 / 16);
  // Words that were cut at a free place aren't to be joined again.
  spacing_.wide_word_gap = 0;
}

}  // namespace

WordLimit GapStats(const BlobRuns& runs, const LineReferences& line, LineSpacing& spacing) {
  return LineGaps(spacing).Measure(runs, line);
}

void FixedPitchStats(const BlobRuns& runs, double pitch, LineSpacing& spacing) {
  LineGaps(spacing).MeasurePlaces(runs, pitch);
}

std::optional<int> GapStats(const WordChunk& word, LineSpacing& spacing) {
  if (word.blobs == nullptr || (word.flags & kSpecialOrJoined) != 0) return std::nullopt;
  EngineVector<const Blob*> blobs;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) blobs.push_back(blob);
  const LineReferences line = word.line != nullptr ? word.line->references : LineReferences{};
  return GapStats({std::span<const Blob* const>(blobs)}, line, spacing).gap;
}

}  // namespace dorvane
