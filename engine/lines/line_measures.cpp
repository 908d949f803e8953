#include "engine/lines/line_measures.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <numbers>
#include <span>

#include "engine/runtime/engine_vector.h"
#include "engine/runtime/histogram.h"

namespace dorvane {
namespace {

// Run lengths and widths beyond this share the last bin.
constexpr int32_t kMostRunLengths = 300;

// How sharply the rows of the fragments stand apart when the page is sheared: the sum of the
// squares of a row profile. Only boxes count, so a probe costs two steps for each fragment and one
// for each row.
class SkewProfile {
 public:
  SkewProfile(std::span<const FragmentBox> letters, const FragmentBox& box)
      : letters_(letters), box_(box) {
    const double steepest = std::tan(0.20944);  // 12 degrees
    margin_ = static_cast<int32_t>(steepest * (box.right - box.left));
    steps_.resize(static_cast<size_t>(box.bottom - box.top + 3 + 2 * margin_));
  }

  double Score(double angle) { return Score(angle, angle); }

  // For lines that bend in the middle of the page.
  double Score(double left_angle, double right_angle) {
    std::ranges::fill(steps_, 0);
    const double left_tangent = TangentOf(left_angle), right_tangent = TangentOf(right_angle);
    const int32_t half_width = (box_.right - box_.left) / 2;
    for (const FragmentBox& box : letters_) {
      const int32_t column = box.left - box_.left;
      const int32_t left = std::min(column, half_width);
      const auto shift =
          static_cast<int32_t>(left * left_tangent + (column - left) * right_tangent + 0.5);
      ++steps_[static_cast<size_t>(margin_ + shift + box.top - box_.top)];
      --steps_[static_cast<size_t>(margin_ + shift + box.bottom - box_.top + 1)];
    }
    int64_t sum = 0;
    int64_t count = 0;
    for (const int32_t step : steps_) {
      count += step;
      sum += count * count;
    }
    return static_cast<double>(sum);
  }

 private:
  std::span<const FragmentBox> letters_;
  const FragmentBox box_;
  int32_t margin_;  // how far the steepest shear moves a row, up or down
  EngineVector<int32_t> steps_;
};

struct ScoredAngle {
  double angle;
  double score;
};

// The maximum between -12 and 12 degrees, by golden section.
ScoredAngle FindBestAngle(SkewProfile& profile, double tolerance) {
  const double root = std::sqrt(5.0);
  const double shorter = (3.0 - root) / 2.0;
  const double longer = (root - 1.0) / 2.0;
  const auto probe = [&profile](double angle) { return ScoredAngle{angle, profile.Score(angle)}; };
  double low = -12.0, high = 12.0;
  ScoredAngle left = probe(low + (high - low) * shorter);
  ScoredAngle right = probe(low + (high - low) * longer);
  while (high - low > tolerance) {
    if (left.score > right.score) {
      high = right.angle;
      right = left;
      left = probe(low + (high - low) * shorter);
    } else {
      low = left.angle;
      left = right;
      right = probe(low + (high - low) * longer);
    }
  }
  return left.score > right.score ? left : right;
}

double SkewOf(std::span<const FragmentBox> letters) {
  constexpr size_t kFewestLetters = 50;
  constexpr size_t kFewestForSteepText = 150;
  FragmentBox box;
  for (const FragmentBox& letter : letters) BoxUnion(box, letter);
  const int32_t width = box.right - box.left;
  if (letters.size() < kFewestLetters || width == 0 || box.top == box.bottom) return 0;

  SkewProfile profile(letters, box);
  const double tolerance = std::atan(2.0 / width) * 180.0 / std::numbers::pi;
  ScoredAngle best = FindBestAngle(profile, tolerance);
  if (std::abs(best.angle) < tolerance || std::abs(best.angle) > 7.0) best.angle = 0;
  if (!(best.score > profile.Score(0))) best.angle = 0;

  // The search may have climbed the wrong hill; most pages lie nearly straight.
  if (std::abs(best.angle) > 0.5) {
    double angle = -0.5;
    for (int i = 0; i < 10; ++i, angle += 0.1) {
      const double score = profile.Score(angle);
      if (score > best.score) best = {angle, score};
    }
  }
  if (best.angle > 2.0 && letters.size() < kFewestForSteepText) return 0;
  return best.angle;
}

// Lines that bend, as those of an open book, rise on one side of the page and fall on the other.
// The search over all letters finds the slope of one side; the lines as a whole run between the
// two.
double SkewOfBentLines(std::span<FragmentBox> letters, double angle) {
  constexpr double kSharperWhenBent = 1.1;
  FragmentBox box;
  for (const FragmentBox& letter : letters) BoxUnion(box, letter);
  const int32_t middle = box.MiddleX();
  const auto right = std::partition(letters.begin(), letters.end(), [&](const FragmentBox& letter) {
    return letter.left < middle;
  });
  const double left_angle = SkewOf({letters.begin(), right});
  const double right_angle = SkewOf({right, letters.end()});
  SkewProfile profile(letters, box);
  const bool is_bent =
      profile.Score(left_angle, right_angle) > kSharperWhenBent * profile.Score(angle);
  return is_bent ? (left_angle + right_angle) / 2 : angle;
}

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

// Dots and accents don't say how tall letters are, however many there are. In a line with a leader
// most fragments are its dots, and the tallest ones tell.
int32_t LargestMark(const Histogram& heights, int32_t median) {
  constexpr int32_t kFourPoints = 4 * 300 / 72;
  constexpr uint32_t kFewestLetters = 3;
  int32_t tall = heights.highest;
  while (tall > median && HistogramSumRange(heights, tall, -1) < kFewestLetters) --tall;
  if (tall > 3 * median) return std::max(tall / 3, median);
  return std::max(std::min(median / 4, kFourPoints), 5);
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

}  // namespace

double TangentOf(double degrees) {
  return std::tan(degrees * std::numbers::pi / 180.0);
}

double SkewAngleFromFragments(const FragmentVector& fragments) {
  EngineVector<FragmentBox> letters;
  for (const SmartFragmentPointer& fragment : fragments) letters.push_back(fragment->box);
  const double angle = SkewOf(letters);
  return angle != 0 ? SkewOfBentLines(letters, angle) : 0;
}

RowRange ApplySkewToFragments(FragmentList& fragments, double angle) {
  const FragmentBox box = BoundingBox(fragments);
  const double tangent = TangentOf(angle);
  // Offsets stay positive for everything in the box.
  const int32_t base =
      tangent < 0 ? static_cast<int32_t>(std::abs(tangent) * box.right + 0.5) + 1 : 1;
  RowRange rows = box.IsEmpty() ? RowRange{} : RowRange{box.top, box.bottom};
  for (SmartFragmentPointer& fragment : fragments) {
    const int32_t centre = fragment->box.MiddleX();
    fragment->row_offset = static_cast<int32_t>(centre * tangent + 0.5) + base;
    const RowRange deskewed = DeskewedRows(*fragment);
    rows = {std::min(rows.top, deskewed.top), std::max(rows.bottom, deskewed.bottom)};
  }
  return rows;
}

void LineComputeReferences(LineRecord& line, double angle) {
  line.box = BoundingBox(line.main);
  const int32_t height = line.box.Height();
  Histogram heights, bottoms;
  HistogramResize(heights, height + 1);
  HistogramResize(bottoms, height);
  for (const SmartFragmentPointer& fragment : line.main) {
    HistogramCount(heights, fragment->box.Height());
  }

  LineReferences& references = line.references;
  references = {};
  references.is_known = true;
  references.top = line.box.top;
  references.bottom = line.box.bottom;
  references.skew = static_cast<float>(angle);
  references.median_height = HistogramPercentileCount(heights, 50);

  const int32_t small = LargestMark(heights, references.median_height);
  const uint32_t small_count = HistogramSumRange(heights, 0, small);
  references.x_height = references.median_height;
  if (const uint32_t count = heights.total; count != 0) {
    const uint32_t percent = ((count - small_count) / 2 + small_count) * 100 / count;
    references.x_height = HistogramPercentileCount(heights, percent);
  }

  StrokeWidths widths;
  HistogramResize(widths.runs, kMostRunLengths);
  HistogramResize(widths.means, kMostRunLengths);
  for (SmartFragmentPointer& fragment : line.main) {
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

void LineMoveFragmentToSecondary(LineRecord& line, FragmentList::iterator fragment) {
  LeaveWord(line.word_starts, fragment, line.main.end());
  LeaveWord(line.gap_starts, fragment, line.main.end());
  line.secondary.splice(line.secondary.end(), line.main, fragment);
}

}  // namespace dorvane
