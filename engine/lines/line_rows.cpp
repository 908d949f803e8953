// Where the text of a line stands: its baseline and mean line, found by where most of its fragments
// begin and end, and what follows from that for its neighbours.
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <utility>

#include "engine/lines/line_bands.h"
#include "engine/lines/line_grouping.h"
#include "engine/lines/profile_runs.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

constexpr int32_t kNoGap = std::numeric_limits<int32_t>::max();

void MeasureExtent(LineRecord& line, int32_t min_text_height) {
  bool has_left = false;
  line.text = {kMaxPageSide, 0};
  for (const SmartFragmentPointer& fragment : line.main) {
    if (!has_left && fragment->box.Height() >= min_text_height / 2) {
      line.left_x = fragment->box.left;
      has_left = true;
    }
    const RowRange rows = DeskewedRows(*fragment);
    line.text = {std::min(line.text.top, rows.top), std::max(line.text.bottom, rows.bottom)};
    line.right_x = fragment->box.right;
  }
}

// The full stops of large print are as high as the letters of small print.
int32_t LeastHeightOfLetters(const LineRecord& line, int32_t min_text_height) {
  EngineVector<int32_t> heights;
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t height = fragment->box.Height();
    if (height >= min_text_height) heights.push_back(height);
  }
  return heights.empty() ? min_text_height
                         : std::max(min_text_height, 2 * Median(std::move(heights)) / 5);
}

// Most letters end on the baseline, and those that don't end below it: so the first large pile of
// bottoms is the baseline. Ascenders begin above the mean line: so the last large pile of tops is
// the mean line. The two must be as far apart as the lowest letters are high.
void FindReferenceRows(LineBuilder& builder, LineRecord& line) {
  line.has_reference_rows = false;
  if (line.main.empty()) return;
  EngineVector<int32_t>& tops = builder.profile;
  EngineVector<int32_t>& bottoms = builder.bottom_counts;
  EngineVector<int32_t>& heights = builder.height_counts;
  const auto [first, last] = line.text;
  std::fill(tops.begin() + first, tops.begin() + last + 1, 0);
  std::fill(bottoms.begin() + first, bottoms.begin() + last + 1, 0);
  std::fill(heights.begin(), heights.begin() + line.text.Height() + 1, 0);
  const int32_t least_height = LeastHeightOfLetters(line, builder.params.min_text_height);
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t height = fragment->box.Height();
    if (height < least_height) continue;
    const RowRange rows = DeskewedRows(*fragment);
    ++tops[static_cast<size_t>(rows.top)];
    ++bottoms[static_cast<size_t>(rows.bottom)];
    ++heights[static_cast<size_t>(height)];
  }

  const ProfileRuns top_runs(tops, first, last);
  const ProfileRuns bottom_runs(bottoms, first, last);
  const ProfileRuns height_runs(heights, 0, line.text.Height());
  const ProfileRun* const baselines = bottom_runs.FirstLarge();
  const ProfileRun* const mean_lines = top_runs.LastLarge();
  const ProfileRun* const x_heights = height_runs.FirstLarge();
  if (baselines == nullptr || mean_lines == nullptr || x_heights == nullptr) return;
  const int32_t height = (x_heights->first + x_heights->last) / 2;
  if (height < baselines->first - mean_lines->last + 1 ||
      height > baselines->last - mean_lines->first + 1) {
    return;
  }
  const auto baseline =
      std::max_element(bottoms.begin() + baselines->first, bottoms.begin() + baselines->last + 1);
  line.baseline_row = static_cast<int32_t>(baseline - bottoms.begin());
  // The lowest of equals.
  line.mean_line_row = mean_lines->last;
  for (int32_t row = mean_lines->last; row >= mean_lines->first; --row) {
    if (tops[static_cast<size_t>(row)] > tops[static_cast<size_t>(line.mean_line_row)]) {
      line.mean_line_row = row;
    }
  }
  line.x_height_rows = line.baseline_row - line.mean_line_row + 1;
  line.has_reference_rows = true;
}

// Between neighbours of about the same size the border of the claims follows their letters instead
// of the bands.
void AdjustClaims(ZoneLineList& lines) {
  for (auto lower = lines.begin(); lower != lines.end(); ++lower) {
    if (lower == lines.begin()) continue;
    const auto upper = std::prev(lower);
    if (!upper->has_reference_rows || !lower->has_reference_rows) continue;
    const int32_t upper_height = upper->x_height_rows;
    const int32_t lower_height = lower->x_height_rows;
    if (std::abs(upper_height - lower_height) >= std::max(upper_height, lower_height) / 4) continue;
    const int32_t middle = (lower->mean_line_row + upper->baseline_row) / 2;
    upper->claim.bottom = std::min(upper->baseline_row + upper_height, middle);
    lower->claim.top = std::max(lower->mean_line_row - lower_height, middle);
  }
}

// --- Thin lines ---

int32_t Reach(const LineRecord& line) {
  return line.text.Down();
}

// A neighbour takes a line that is much thinner than itself and as near. Two accents above each
// other are higher than one, but tall letters beside them reach into their rows.
bool MayTake(const LineRecord& neighbour, const LineRecord& line, int32_t distance) {
  const int32_t limit = distance < 0 ? Reach(neighbour) / 2 : Reach(neighbour) * 2 / 5;
  return Reach(line) < limit && distance < limit;
}

// Nothing of a line's text stands so far below its baseline or above its mean line: marks that do
// are a line, such as an asterisk between paragraphs.
bool IsBelowText(const LineRecord& line, const LineRecord& upper) {
  return upper.has_reference_rows &&
         4 * (line.text.top - upper.baseline_row) > 3 * upper.x_height_rows;
}
bool IsAboveText(const LineRecord& line, const LineRecord& lower) {
  return lower.has_reference_rows &&
         4 * (lower.mean_line_row - line.text.bottom) > 5 * lower.x_height_rows;
}

// Letters stand close together, and their rows hold several strokes.
bool LooksLikeText(const LineRecord& line) {
  if (line.main.size() < 2) return false;
  int32_t score = 0;
  int32_t wide_gaps = 2;
  const Fragment* previous = nullptr;
  for (const SmartFragmentPointer& fragment : line.main) {
    if (previous != nullptr) {
      const bool is_wide = fragment->box.left - previous->box.right >= 2 * Reach(line);
      ++(is_wide ? wide_gaps : score);
    }
    const int32_t strokes =
        static_cast<int32_t>(fragment->run_count) / std::max(fragment->box.Height(), 1);
    if (strokes >= 3) score += strokes;
    previous = fragment.get();
  }
  return score > 0 && score >= wide_gaps;
}

// Which neighbour would claim more of the fragments that have no line yet, if it took this one:
// above 0 the upper one, below 0 the lower one.
int32_t CompareClaims(const LineBuilder& builder, const LineRecord& upper, const LineRecord& line,
                      const LineRecord& lower) {
  const RowRange up = {upper.claim.top, std::max(line.claim.bottom, upper.claim.bottom)};
  const RowRange down = {std::min(line.claim.top, lower.claim.top), lower.claim.bottom};
  int32_t balance = 0;
  for (const SmartFragmentPointer& fragment : builder.working) {
    if (fragment->box.Height() < builder.params.min_text_height) continue;
    const RowRange rows = DeskewedRows(*fragment);
    if (rows.bottom < upper.claim.top) continue;
    if (rows.top > lower.claim.bottom) break;
    balance += RangeMostlyCovered(up, rows) - RangeMostlyCovered(down, rows);
  }
  return balance;
}

// From a fragment to the nearest one straight above or below it in a neighbouring line.
int32_t GapTo(const LineRecord& neighbour, const Fragment& fragment, bool is_above) {
  const RowRange rows = DeskewedRows(fragment);
  int32_t gap = kNoGap;
  for (const SmartFragmentPointer& other : neighbour.main) {
    if (other->box.left > fragment.box.right) break;
    if (other->box.right < fragment.box.left) continue;
    const RowRange other_rows = DeskewedRows(*other);
    gap = std::min(gap, is_above ? rows.top - other_rows.bottom : other_rows.top - rows.bottom);
  }
  return gap;
}

// The same question, answered by the gaps to both neighbours.
int32_t CompareGaps(const LineRecord& upper, const LineRecord& line, const LineRecord& lower) {
  int32_t votes = 0;
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t above = GapTo(upper, *fragment, true);
    const int32_t below = GapTo(lower, *fragment, false);
    if (above == kNoGap && below == kNoGap) continue;
    votes += above < below ? 1 : -1;
  }
  return votes;
}

void MergeInto(LineRecord& target, LineRecord& line, bool is_upward) {
  target.main.splice(target.main.end(), line.main);
  FragmentListSortByLeft(target.main);
  for (RowRange LineRecord::*rows : {&LineRecord::claim, &LineRecord::band, &LineRecord::text}) {
    if (is_upward) {
      (target.*rows).bottom = (line.*rows).bottom;
    } else {
      (target.*rows).top = (line.*rows).top;
    }
  }
}

}  // namespace

void LineBuilderMeasureLines(LineBuilder& builder) {
  for (LineRecord& line : builder.lines) {
    MeasureExtent(line, builder.params.min_text_height);
    FindReferenceRows(builder, line);
  }
  AdjustClaims(builder.lines);
}

void LineBuilderMergeThinLines(LineBuilder& builder) {
  ZoneLineList& lines = builder.lines;
  bool is_merged = false;
  LineRecord* upper = nullptr;  // the last one that stayed
  for (auto next = lines.begin(); next != lines.end();) {
    const auto line = next++;
    const bool may_rise = upper != nullptr && upper->band.bottom > 0 &&
                          MayTake(*upper, *line, line->text.top - upper->text.bottom) &&
                          !IsBelowText(*line, *upper);
    const bool may_sink = next != lines.end() &&
                          MayTake(*next, *line, next->text.top - line->text.bottom) &&
                          !IsAboveText(*line, *next);
    if ((!may_rise && !may_sink) || LooksLikeText(*line)) {
      upper = &*line;
      continue;
    }
    bool is_upward = may_rise;
    if (may_rise && may_sink) {
      int32_t votes = CompareClaims(builder, *upper, *line, *next);
      if (votes == 0) votes = CompareGaps(*upper, *line, *next);
      is_upward = votes > 0;
    }
    MergeInto(is_upward ? *upper : *next, *line, is_upward);
    lines.erase(line);
    is_merged = true;
  }
  if (is_merged) AssignToLines(builder.working, builder.params.min_text_height, lines);
}

}  // namespace dorvane
