#include "engine/words/building/gap_stats.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "engine/lines/recognition_resolution.h"
#include "engine/words/building/gap_list.h"

// A gap runs from a right edge to the next left one, and widths and heights are measured likewise,
// one short of a count of pixels.

namespace dorvane {
namespace {

// Bars and brackets are taller than letters.
bool MayBeBar(const Rect& box) {
  return 8 * box.Across() < box.Down();
}

// Quotation marks may be most of a short line, and say nothing of its letters.
int LeastLetterHeight(const BlobRuns& runs, const LineReferences& line) {
  constexpr size_t kShort = 10;
  size_t blobs = 0;
  for (const std::span<const Blob* const> run : runs) blobs += run.size();
  return line.is_known && blobs <= kShort ? 3 * line.x_height / 5 : 0;
}

class LineGaps {
 public:
  LineGaps(const BlobRuns& runs, const LineReferences& line, LineSpacing& spacing);

  WordLimit Measure(const LineReferences& line, double& known_blank);
  void MeasurePlaces(double pitch);

 private:
  void CollectBlobs(std::span<const Blob* const> run);
  void FindLetterSize();
  LineClass FindLineClass() const;
  int TallestLetter(const LineReferences& line) const;
  void SetWordGap(const WordWhite& white);

  const BlobRuns& runs_;
  LineSpacing& spacing_;
  const int least_height_;  // of letters

  GapList gaps_;
  EngineVector<Neighbours> neighbours_;  // on both sides of each gap
  GapList centre_distances_;
  GapList widths_;
  GapList heights_;
  GapList bar_heights_;
};

LineGaps::LineGaps(const BlobRuns& runs, const LineReferences& line, LineSpacing& spacing)
    : runs_(runs), spacing_(spacing), least_height_(LeastLetterHeight(runs, line)) {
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
    if (last.Down() < least_height_) return;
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
    if (gap <= 0 && -gap >= narrower / 8 + narrower / 4) {
      if (EndsBehind(box, rightmost->box)) rightmost = blob;
      last.right = std::max(last.right, box.right);
      last.top = std::min(last.top, box.top);
      last.bottom = std::max(last.bottom, box.bottom);
      continue;
    }
    gaps_.Add(gap);
    neighbours_.push_back({rightmost, blob});
    rightmost = blob;
    if (!last_is_low) {
      centre_distances_.Add((box.left - last.left + box.right - last.right) >> 1);
      count_size();
    }
    last = box;
  }
  if (last.Down() >= min_height) count_size();
}

void LineGaps::FindLetterSize() {
  constexpr int kManyGaps = 14;
  if (gaps_.total >= kManyGaps || heights_.total == 0) {
    for (const GapEntry& bar : bar_heights_.entries) heights_.Add(bar.value, bar.count);
  }
  if (heights_.total == 0) return;
  spacing_.letter_height = heights_.entries[WalkToRank(heights_, UpperMiddleRank(heights_))].value;
  const int height = CurrentResolution().Columns(spacing_.letter_height);
  size_t at = WalkToRank(widths_, UpperMiddleRank(widths_), height);
  // "Ill | All | Will": most are strokes, which are far narrower than other letters.
  while (4 * widths_.entries[at].value <= height && at < widths_.Last()) ++at;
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

// Above the baseline, as capitals are high. Pages lie askew, so the letters beside a J tell better
// than the line where its foot begins.
int LineGaps::TallestLetter(const LineReferences& line) const {
  int tallest = 0;
  for (const std::span<const Blob* const> run : runs_) {
    for (size_t i = 0; i < run.size(); ++i) {
      const Rect& box = run[i]->box;
      if (MayBeBar(box) || box.Down() > 2 * spacing_.letter_height) continue;
      int beside = 0;
      for (size_t k = i - std::min<size_t>(i, 1); k < std::min(i + 2, run.size()); ++k) {
        const Rect& other = run[k]->box;
        if (k != i && 2 * other.Down() > box.Down()) beside = std::max(beside, other.bottom);
      }
      int bottom = line.is_known ? std::min(box.bottom, line.baseline) : box.bottom;
      if (beside > box.MiddleY()) bottom = std::min(bottom, beside);
      tallest = std::max(tallest, bottom - box.top);
    }
  }
  return tallest > 0 ? tallest : spacing_.letter_height;  // "III"
}

// The later passes that join and cut words know gaps only.
void LineGaps::SetWordGap(const WordWhite& white) {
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
    spacing_.wide_word_gap = widest + (widest + 4) / 8 + 1;
    spacing_.word_gap_floor = widest + 2;
    return;
  }
  // Known words aren't split again. A blank that is narrower than others may be none.
  const int narrowest = word_gaps.entries.front().value;
  spacing_.word_gap = (widest + narrowest) / 2;
  const int usual = HalfRank(word_gaps, narrowest * 3 / 2);
  spacing_.wide_word_gap = std::max(((spacing_.word_gap + usual) / 2 - 1) * 8 / 9, 0);
  spacing_.word_gap_floor = std::max(spacing_.word_gap, widest + 1);
}

WordLimit LineGaps::Measure(const LineReferences& line, double& known_blank) {
  spacing_.line_class = FindLineClass();
  if (gaps_.total == 0) return {};
  const int tallest = TallestLetter(line);
  if (tallest <= 0) {  // dots and dashes
    spacing_.word_gap = std::min(gaps_.largest, CurrentResolution().x / 58);
    return {spacing_.word_gap, std::nullopt};
  }
  WordWhite white(neighbours_, std::max(CurrentResolution().Columns(tallest), 1), known_blank);
  SetWordGap(white);
  return {spacing_.word_gap, std::move(white)};
}

// Between characters in neighbouring places, there is never as much white as a place is wide.
void LineGaps::MeasurePlaces(double pitch) {
  spacing_.line_class = kFixedPitchLine;
  spacing_.is_typed = true;
  if (gaps_.total > 0) spacing_.letter_gap = HalfRank(gaps_, static_cast<int>(pitch));
  spacing_.word_gap = spacing_.word_gap_floor = static_cast<int>(pitch * 15 / 16);
  // Words that were cut at a free place aren't to be joined again.
  spacing_.wide_word_gap = 0;
}

bool StandsOver(const Rect& mark, const Rect& letter) {
  return mark.bottom < letter.top && 5 * mark.Height() < 2 * letter.Height() &&
         mark.MiddleX() >= letter.left && mark.MiddleX() <= letter.right;
}

bool StandsBelowHook(const Rect& letter, const Rect& hook) {
  return letter.left > hook.left + hook.Width() / 3 && letter.top > hook.top + hook.Height() / 8 &&
         2 * letter.Height() > hook.Height() && 8 * letter.bottom > 7 * hook.bottom + hook.top;
}

}  // namespace

bool EndsBehind(const Rect& next, const Rect& letter) {
  return next.right > letter.right ? !StandsOver(next, letter) : StandsBelowHook(next, letter);
}

WordLimit GapStats(const BlobRuns& runs, const LineReferences& line, double& known_blank,
                   LineSpacing& spacing) {
  return LineGaps(runs, line, spacing).Measure(line, known_blank);
}

void FixedPitchStats(const BlobRuns& runs, double pitch, LineSpacing& spacing) {
  LineGaps(runs, {}, spacing).MeasurePlaces(pitch);
}

std::optional<int> GapStats(const WordChunk& word, LineSpacing& spacing) {
  if (word.blobs == nullptr || (word.flags & kSpecialOrJoined) != 0) return std::nullopt;
  EngineVector<const Blob*> blobs;
  for (const Blob* blob = word.blobs; blob != nullptr; blob = blob->next) blobs.push_back(blob);
  const LineReferences line = word.line != nullptr ? word.line->references : LineReferences{};
  double known_blank = 0;
  return GapStats({std::span<const Blob* const>(blobs)}, line, known_blank, spacing).gap;
}

}  // namespace dorvane
