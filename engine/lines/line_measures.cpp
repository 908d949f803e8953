#include "engine/lines/line_measures.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "engine/fragments/fragment_shape.h"
#include "engine/lines/blob.h"
#include "engine/runtime/engine_vector.h"
#include "engine/runtime/histogram.h"
#include "engine/runtime/median.h"

namespace dorvane {
namespace {

// Run lengths and widths beyond this share the last bin.
constexpr int32_t kMostRunLengths = 300;

// The lengths of the strokes of a line, run by run and fragment by fragment.
struct StrokeWidths {
  Histogram runs;
  Histogram means;
};

void CountStrokes(Fragment& fragment, StrokeWidths& widths) {
  if (fragment.run_count == 0) return;
  const auto mean =
      std::max(static_cast<int32_t>(fragment.pixel_count / fragment.run_count) - 1, 0);
  HistogramCount(widths.means, mean);
  EngineVector<uint32_t>& counts = widths.runs.counts;
  if (fragment.box.Height() >= kMostRunLengths) {
    counts[static_cast<size_t>(std::min(mean, kMostRunLengths - 1))] += fragment.run_count;
    return;
  }
  for (const ShapeRun& run : FragmentGetShape(fragment).runs) {
    ++counts[static_cast<size_t>(std::min(run.last - run.first, kMostRunLengths - 1))];
  }
}

int32_t ThinnestStrokes(const StrokeWidths& widths, uint32_t percent) {
  return std::min(HistogramPercentileCount(widths.runs, percent),
                  HistogramPercentileCount(widths.means, percent));
}

// Letters that touch are one fragment, whose box is as tall as the tallest of them. But most of its
// ink stands between the baseline and the height of an x.
struct Body {
  int32_t Height() const { return bottom - top + 1; }

  int32_t top;
  int32_t bottom;
  uint32_t letters;  // about so many
};

Body BodyOf(Fragment& fragment) {
  const FragmentBox& box = fragment.box;
  Body body = {box.top, box.bottom, 1};
  if (box.Width() < 2 * box.Height()) return body;
  const RunShape& shape = FragmentGetShape(fragment);
  if (shape.IsEmpty()) return body;
  EngineVector<int32_t> ink;  // row by row
  for (int32_t y = box.top; y <= box.bottom; ++y) {
    ink.push_back(0);
    for (const ShapeRun& run : shape.Row(y)) ink.back() += run.last - run.first + 1;
  }
  EngineVector<int32_t> sorted = ink;
  std::ranges::sort(sorted);
  const int32_t least = sorted[sorted.size() * 3 / 4] / 2;  // half of what full rows hold
  const auto is_full = [&](int32_t y) { return ink[static_cast<size_t>(y - box.top)] > least; };
  while (body.top < body.bottom && !is_full(body.top)) ++body.top;
  while (body.bottom > body.top && !is_full(body.bottom)) --body.bottom;
  body.letters = static_cast<uint32_t>(box.Width() / body.Height());
  return body;
}

// How high the dots of a leader are, where they are most of the line; else 0. Letters that have
// filled in look like dots, too, but are higher than most of them, and specks lie anywhere.
int32_t LeaderHeight(const LineRecord& line) {
  EngineVector<int32_t> heights, bottoms;
  int32_t tallest = 0;
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t width = fragment->box.Width(), height = fragment->box.Height();
    tallest = std::max(tallest, height);
    const bool is_round = 3 * std::abs(width - height) <= height + 1;
    if (is_round && MayBeRoundDot(fragment->box, fragment->pixel_count, fragment->run_count)) {
      heights.push_back(height);
      bottoms.push_back(DeskewedRows(*fragment).bottom);
    }
  }
  const size_t most = line.main.size() / 2;
  if (heights.size() <= most) return 0;
  const int32_t highest = 5 * Median(heights) / 4 + 1;
  std::erase_if(heights, [highest](int32_t height) { return height > highest; });
  const int32_t foot = Median(bottoms), largest = *std::ranges::max_element(heights);
  const auto in_row = std::ranges::count_if(
      bottoms, [=](int32_t bottom) { return 2 * std::abs(bottom - foot) <= largest; });
  const bool is_leader = heights.size() > most && static_cast<size_t>(in_row) > most;
  return is_leader && 2 * largest < tallest ? largest : 0;
}

// In a line as short as "-5", half of all that stands there may be marks. Quotation marks are
// higher than others, but hang in its upper half.
int32_t LargestMarkOfShortLine(const LineRecord& line) {
  constexpr size_t kMostFragments = 8;
  if (line.main.size() > kMostFragments) return 0;
  int32_t tallest = 0, hanging = 0;
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t height = fragment->box.Height();
    tallest = std::max(tallest, height);
    if (fragment->box.bottom < line.box.MiddleY()) hanging = std::max(hanging, height);
  }
  return std::max(tallest / 4, hanging);
}

// Dots and accents don't say how tall letters are, however many there are.
int32_t LargestMark(const LineRecord& line, int32_t median) {
  constexpr int32_t kFourPoints = 4 * 300 / 72;
  return std::max(
      {LeaderHeight(line), LargestMarkOfShortLine(line), std::min(median / 4, kFourPoints), 5});
}

// When the fragment that a word starts with leaves the line, the word starts with the next one, or
// is gone if it has no other.
void LeaveWord(LineRecord::Starts& starts, FragmentList::const_iterator fragment,
               FragmentList::const_iterator end) {
  const auto start = std::ranges::find(starts, fragment);
  if (start == starts.end()) return;
  const auto successor = std::next(fragment);
  const auto next_start = std::next(start);
  if (successor == end || (next_start != starts.end() && *next_start == successor)) {
    starts.erase(start);
  } else {
    *start = successor;
  }
}

// Counts letters that touch one by one, all as high as most of their ink.
void CountTouchingLetters(const EngineVector<Fragment*>& letters, int32_t median_height,
                          Histogram& heights) {
  for (Fragment* fragment : letters) {
    const int32_t height = fragment->box.Height();
    if (2 * height < median_height) continue;  // a bar
    const Body body = BodyOf(*fragment);
    if (body.letters < 2) continue;
    --heights.counts[static_cast<size_t>(height)];
    heights.counts[static_cast<size_t>(body.Height())] += body.letters;
  }
  HistogramUpdateTotals(heights);
}

// Blurred accents touch their letters. Where many do, most letters are higher than an x, but still
// many are as low as one.
int32_t WithoutAccents(const Histogram& heights, int32_t small, int32_t height) {
  constexpr int32_t kLowest = 70, kHighest = 87;  // percent of a letter with its accent
  const int32_t lowest = std::max(small + 1, height * kLowest / 100);
  const int32_t highest = height * kHighest / 100;
  if (lowest > highest) return height;
  const uint32_t low = HistogramSumRange(heights, lowest, highest);
  if (4 * low < heights.total - HistogramSumRange(heights, 0, small)) return height;
  int32_t x_height = lowest;
  for (uint32_t lower = 0; 2 * lower < low; ++x_height) {
    lower += heights.counts[static_cast<size_t>(x_height)];
  }
  return x_height;
}

// Of the line's letters. 0 where none of them tells.
FragmentRuns MeanRuns(const LineRecord& line) {
  struct Mean {
    void Add(int32_t value) {
      if (value <= 0) return;
      sum += value;
      ++count;
    }
    int32_t Get() const { return count == 0 ? 0 : sum / count; }

    int32_t sum = 0;
    int32_t count = 0;
  };
  Mean strokes, gaps;
  for (const SmartFragmentPointer& fragment : line.main) {
    const int32_t half_height = fragment->box.Height() / 2;
    if (half_height <= line.x_height_rows / 3) continue;
    const FragmentRuns runs = FragmentRunStats(*fragment, half_height);
    strokes.Add(runs.run);
    gaps.Add(runs.gap);
  }
  return {.run = strokes.Get(), .gap = gaps.Get()};
}

// The fragments that tell where the line runs. In a short one, half of all may be raised, as in a
// price, and these say nothing of it. Specks are lower.
EngineVector<Fragment*> StandingFragments(LineRecord& line) {
  EngineVector<Fragment*> all, standing;
  for (SmartFragmentPointer& fragment : line.main) {
    all.push_back(&*fragment);
    const Rect& box = fragment->box;
    const bool is_raised = !standing.empty() && IsRaisedBeside(box, standing.back()->box) &&
                           4 * box.Height() >= standing.back()->box.Height();
    if (!is_raised) standing.push_back(&*fragment);
  }
  return 4 * standing.size() <= 3 * all.size() ? standing : all;
}

}  // namespace

bool IsRaisedBeside(const Rect& raised, const Rect& character) {
  const int32_t height = character.Height();
  return 8 * std::abs(raised.top - character.top) <= height &&
         3 * (character.bottom - raised.bottom) >= height;
}

void LineComputeReferences(LineRecord& line) {
  line.box = BoundingBox(line.main);
  const int32_t height = line.box.Height();
  Histogram heights, bottoms;
  HistogramResize(heights, height + 1);
  HistogramResize(bottoms, height);
  const EngineVector<Fragment*> standing = StandingFragments(line);
  for (const Fragment* fragment : standing) {
    HistogramCount(heights, fragment->box.Height());
  }

  LineReferences& references = line.references;
  references = {};
  references.is_known = true;
  references.top = line.box.top;
  references.bottom = line.box.bottom;
  references.median_height = HistogramPercentileCount(heights, 50);

  const int32_t small = LargestMark(line, references.median_height);
  CountTouchingLetters(standing, references.median_height, heights);
  const uint32_t small_count = HistogramSumRange(heights, 0, small);
  references.x_height = references.median_height;
  if (const uint32_t count = heights.total; count != 0) {
    const uint32_t lower_half = std::max((count - small_count) / 2, 1U);
    const uint32_t percent = (lower_half + small_count) * 100 / count;
    references.x_height = HistogramPercentileCount(heights, percent);
  }

  references.x_height = WithoutAccents(heights, small, references.x_height);

  StrokeWidths widths;
  HistogramResize(widths.runs, kMostRunLengths);
  HistogramResize(widths.means, kMostRunLengths);
  for (Fragment* fragment : standing) {
    const int32_t fragment_height = fragment->box.Height();
    if (fragment_height > 3 * references.x_height / 4) {
      HistogramCount(bottoms, fragment->box.bottom - line.box.top);
    }
    if (fragment_height > small) CountStrokes(*fragment, widths);
  }
  HistogramUpdateTotals(widths.runs);

  references.baseline = line.box.top + HistogramPercentileCount(bottoms, 50);
  references.median_stroke_width_by_count = HistogramPercentileCount(widths.runs, 50) + 1;
  references.median_stroke_width = HistogramPercentile(widths.runs, 50) + 1;
  references.stroke_width_2_percent = ThinnestStrokes(widths, 2);
  references.stroke_width_5_percent = ThinnestStrokes(widths, 5);
}

bool TellsXHeight(const LineReferences& line) {
  return line.is_known && 6 * line.x_height < 5 * (line.baseline - line.top + 1);
}

int32_t LeastXHeight(const LineReferences& line) {
  return TellsXHeight(line) ? line.x_height : 3 * line.x_height / 4;
}

void LineMoveFragmentToSecondary(LineRecord& line, FragmentList::iterator fragment) {
  LeaveWord(line.word_starts, fragment, line.main.end());
  LeaveWord(line.gap_starts, fragment, line.main.end());
  line.secondary.splice(line.secondary.end(), line.main, fragment);
}

bool FragmentStrokeOutlier(Fragment& fragment, LineRecord& line) {
  if (!line.has_reference_rows) return false;
  if (!line.mean_runs) line.mean_runs = MeanRuns(line);
  const FragmentRuns runs = FragmentRunStats(fragment, fragment.box.Height() / 2);
  const auto [stroke, gap] = *line.mean_runs;
  return (stroke != 0 && runs.run > 2 * stroke) || (gap != 0 && runs.gap > 2 * gap + gap / 2);
}

}  // namespace dorvane
