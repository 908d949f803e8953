#include "engine/words/word_gap_search.h"

#include <algorithm>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/runtime/settings.h"

namespace dorvane {
namespace {

// The widths at which the gaps between words may begin.
struct GapRange {
  int first;
  int last;
  int end;  // empty stretches count up to here

  // Gaps hardly wider than those of letters are none between words.
  int Lowest() const { return first + std::max(first / 4, 1); }
};

// The longest stretch of widths at which no gap occurs.
struct EmptyStretch {
  int start;           // the last width before it
  int previous_start;  // of the longest before this one was found
  int gaps_above = 0;
  int length = 0;
  int longest = 0;  // also of those that lie too low
};

class WordGapSearch {
 public:
  WordGapSearch(const GapMeasures& measures, LineSpacing& spacing)
      : measures_(measures),
        gaps_(measures.gaps),
        spacing_(spacing),
        width_(spacing.letter_width),
        height_(CurrentResolution().Columns(spacing.letter_height)) {}

  int Run();

 private:
  // Between letters that fill their places.
  int WidestLetterGap() const { return 2 * height_ / 5; }

  int FindUpperGap() const;
  int GapPeak(int limit) const;
  int FindLetterGap();
  GapRange FindRange(int above_letters) const;
  EmptyStretch FindEmptyStretch(const GapRange& range, int usual_gap) const;
  bool IsOneWord(const EmptyStretch& stretch) const;
  int FindValley(int start, int limit, int otherwise) const;
  bool PartsBlanks(int word_gap, int words, const GapRange& range) const;
  bool IsFarAboveLetters(int word_gap) const;
  int GapSoonAboveLetters() const;
  bool LeavesLongWords(int word_gap, int words) const;
  int KeepAbove(int least, int word_gap) const;

  const GapMeasures& measures_;
  const GapList& gaps_;
  LineSpacing& spacing_;
  const int width_;
  const int height_;  // in columns
};

// Behind the search for the stretch come the lines in which there is none, or in which it parts
// something else than words.
int WordGapSearch::Run() {
  const GapRange range = FindRange(FindLetterGap());
  const int usual_gap = GapPeak(width_ / 2);
  const EmptyStretch stretch = FindEmptyStretch(range, usual_gap);
  if (IsOneWord(stretch)) return gaps_.largest;

  int word_gap = stretch.start;
  int words = stretch.gaps_above;
  if (stretch.longest < 2) {
    word_gap = FindValley(range.first, std::max(range.last, range.end), word_gap);
  }
  if (PartsBlanks(word_gap, words, range) || IsFarAboveLetters(word_gap)) {
    word_gap = GapSoonAboveLetters();
    words = gaps_.CountAbove(word_gap);
  }
  if (LeavesLongWords(word_gap, words)) word_gap = stretch.previous_start;
  word_gap = KeepAbove(std::max(usual_gap + 2, range.Lowest()), word_gap);
  word_gap = std::min(word_gap, 2 * spacing_.letter_height);
  return std::min(gaps_.largest, std::max(word_gap, measures_.min_word_gap));
}

// The widest gap, without up to three that are much wider than all others.
int WordGapSearch::FindUpperGap() const {
  constexpr int kManyGaps = 30, kMuchWider = 40;
  if (gaps_.total < kManyGaps) return gaps_.largest;
  int passed = gaps_.entries[0].count;
  for (size_t i = 1; i < gaps_.Last(); ++i) {
    const int value = gaps_.entries[i].value;
    passed += gaps_.entries[i].count;
    if (passed >= gaps_.total - 3 && gaps_.entries[i + 1].value - value > kMuchWider) {
      return value < 3 ? gaps_.largest : value;
    }
  }
  return gaps_.largest;
}

// The gap that most letters have up to the limit: the middle one or, where widths scatter, the one
// at which most lie together.
int WordGapSearch::GapPeak(int limit) const {
  constexpr int kWideScatter = 4;
  const bool has_clear_middle = measures_.is_rough || gaps_.total < 15 ||
                                gaps_.entries.size() < 6 || PageIsCoarse() || gaps_.largest < 8;
  if (has_clear_middle || InnerDeviation(gaps_) < kWideScatter) return HalfRank(gaps_, limit);
  const int densest = DensestValue(gaps_);
  size_t at = 0;
  while (gaps_.entries[at].value < densest && at < gaps_.Last() &&
         gaps_.entries[at + 1].value <= limit) {
    ++at;
  }
  return gaps_.entries[at].value;
}

// Returns the width from which on word gaps are looked for.
int WordGapSearch::FindLetterGap() {
  constexpr int kFewLettersInInch = 11;
  const bool is_large_type = width_ > 0 && CurrentResolution().x / width_ < kFewLettersInInch;
  // Large type has few words in a line, so that most gaps stand between letters for sure.
  spacing_.letter_gap = GapPeak(is_large_type ? gaps_.largest : FindUpperGap() / 2);
  return spacing_.letter_gap + (is_large_type ? 1 : 0);
}

GapRange WordGapSearch::FindRange(int above_letters) const {
  const int unit = std::max(spacing_.letter_gap, (width_ + 3) / 6);

  // The widest gap that may still be one between letters.
  const int limit = std::min(height_ - height_ / 4, gaps_.largest + 1);
  int last = limit;
  for (const GapEntry& entry : gaps_.entries) {
    if (entry.value < limit) last = entry.value;
  }
  last = std::min(last, std::max(2 * (unit + 1) + unit / 4, WidestLetterGap()));
  last = std::max(last, width_ / 16 + 1);

  // Above it, nothing says any more where words begin: blanks aren't wider than letters, and what
  // lies above the next gap parts wide blanks from narrow ones.
  int end = width_ + width_ / 8 - 1;
  for (const GapEntry& entry : gaps_.entries) {
    if (entry.value <= last) continue;
    end = std::min(end, entry.value);
    break;
  }
  end = std::min({end, std::max(3 * unit, 3 * height_ / 5), 2 * last - above_letters});
  return {std::min(above_letters, last), std::min(last, end - 1), end};
}

// Of equally long ones, the later. None begins below the usual gap.
EmptyStretch WordGapSearch::FindEmptyStretch(const GapRange& range, int usual_gap) const {
  EmptyStretch best{range.Lowest(), range.Lowest()};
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

// Where a line has one kind of gaps, most of them lie right below a stretch that is hardly one.
bool WordGapSearch::IsOneWord(const EmptyStretch& stretch) const {
  if (stretch.longest != 2) return false;
  size_t i = 0;  // where letters overlap, even the largest gap is below 0
  while (i < gaps_.Last() && gaps_.entries[i].value < (gaps_.largest + 1) / 2) ++i;
  int count = 0;
  while (++i < gaps_.entries.size() && gaps_.entries[i].value <= stretch.start) {
    count += gaps_.entries[i].count;
  }
  return count >= 5 * gaps_.total / 12;
}

// In small and in worn print, gaps of all widths occur. Then words begin at the rarest width
// between the peak of the letters and the next one, if there is one.
int WordGapSearch::FindValley(int start, int limit, int otherwise) const {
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
  int valley = otherwise;
  int rarest = peak_count;
  for (int value = start + 1; value < peak; ++value) {
    const int count = gaps_.CountOf(value);
    if (count >= rarest) continue;
    rarest = count;
    valley = value;
  }
  return valley;
}

// In a justified line, blanks differ: some are hardly wider than a gap between letters, others
// twice as wide. If only few gaps lie above the stretch and many below it, it parts wide blanks
// from narrow ones.
bool WordGapSearch::PartsBlanks(int word_gap, int words, const GapRange& range) const {
  constexpr int kFewestWords = 3;
  const int quarter_above = gaps_.CountAbove(range.first) / 4;
  return quarter_above >= kFewestWords && words <= quarter_above && word_gap > WidestLetterGap();
}

// Where letters nearly touch, blanks may be narrow too, and the stretch lies among them.
bool WordGapSearch::IsFarAboveLetters(int word_gap) const {
  return word_gap > spacing_.letter_height / 4 && word_gap > 4 * spacing_.letter_gap;
}

int WordGapSearch::GapSoonAboveLetters() const {
  const int letter_gap = spacing_.letter_gap;
  return letter_gap + (letter_gap <= 3 ? 2 : letter_gap / 2);
}

// The same shows in words of more letters than nearly all have. Then the stretch before is the
// right one.
bool WordGapSearch::LeavesLongWords(int word_gap, int words) const {
  constexpr int kManyLettersInWord = 16;
  words = std::max(words, 1);
  return word_gap >= 2 * spacing_.letter_gap &&
         (gaps_.total + words / 2) / words >= kManyLettersInWord;
}

// A stretch may begin within the peak of the letters, by the chance of a width that doesn't occur.
int WordGapSearch::KeepAbove(int least, int word_gap) const {
  return least < width_ / 4 + word_gap ? std::max(word_gap, least) : word_gap;
}

}  // namespace

int FindWordGap(const GapMeasures& measures, LineSpacing& spacing) {
  return WordGapSearch(measures, spacing).Run();
}

}  // namespace dorvane
