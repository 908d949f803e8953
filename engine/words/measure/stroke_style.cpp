#include "engine/words/measure/stroke_style.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "engine/classify/character_codes.h"

namespace dorvane {
namespace {

// Slopes, means and errors of lines are in 1024ths of a pixel.
constexpr int kOne = 1024;
constexpr int kMostShift = 3;  // the edge of one stroke moves by less from row to row

// Slants are counted in bins: 64 is upright, lower ones lean to the right.
constexpr int kFirstSlant = 32, kLastSlant = 73;

int SlantBin(int64_t slope) {
  return static_cast<int>((slope + 1032) >> 4);
}
void CountSlant(StrokeStyle::Histogram& slants, int bin, int last, int count) {
  if (bin >= kFirstSlant && bin <= last) slants[static_cast<size_t>(bin)] += count;
}

struct LineFit {
  int64_t slope = 0;
  int64_t mean = 0;
  int64_t error = 0;  // mean deviation
};

// Fits a line to the edge of runs that follow each other; of an even number all but the last.
LineFit FitEdge(std::span<const StrokeRun> runs, int32_t StrokeRun::*edge) {
  constexpr int kNoSlope = 9999;
  const int64_t n = static_cast<int64_t>(runs.size() - (runs.size() + 1) % 2);
  runs = runs.first(static_cast<size_t>(n));
  int64_t sum = 0, moment = 0;
  int64_t i = -(n / 2);
  for (const StrokeRun& run : runs) {
    sum += run.*edge;
    moment += i++ * run.*edge;
  }
  LineFit fit{.slope = n > 1 ? moment * 12 * kOne / (n * n * n - n) : kNoSlope,
              .mean = sum * kOne / n};
  if (n == 1) return fit;
  i = -(n / 2);
  for (const StrokeRun& run : runs) {
    fit.error += std::abs(int64_t{run.*edge} * kOne - fit.mean - fit.slope * i++);
  }
  fit.error /= n;
  return fit;
}

bool Touch(const StrokeRun& a, const StrokeRun& b) {
  return a.left < b.right && b.left < a.right;
}
bool MovesLittle(const StrokeRun& a, const StrokeRun& b) {
  return std::abs(a.left - b.left) < kMostShift && std::abs(a.right - b.right) < kMostShift;
}

int64_t Sum(const StrokeStyle::Histogram& bins, int first, int end) {
  return first < end ? std::accumulate(bins.begin() + first, bins.begin() + end, int64_t{0}) : 0;
}

struct Segment;

// The segments above or below a segment. There may be more than two; those don't matter.
struct NextSegments {
  void Add(int segment) {
    if (count < 2) segments[count] = segment;
    ++count;
  }

  int segments[2] = {};
  int count = 0;
};

// A piece of a letter that is one run wide, and whose edges run on without a step.
struct Segment {
  int Width() const { return right - left; }
  int Rows() const { return last_row - first_row + 1; }

  int first_row = 0;
  int last_row = 0;
  int left = 0;
  int right = 0;
  int first_run = 0;
  NextSegments above{};
  NextSegments below{};
  bool is_used = false;  // as the end of a stroke
};

}  // namespace

// Cuts a letter into segments, takes the long ones for strokes, and follows each to its ends: a
// serif is a short wide segment that a stroke runs into.
class StrokeEnds {
 public:
  StrokeEnds(const StrokeLetter& letter, StrokeStyle& style) : letter_(letter), style_(style) {}

  void Measure() {
    if (!FindSegments()) return;
    int64_t rows = 0, slopes = 0;
    for (int i = 0; i < count_; ++i) {
      Segment& stroke = segments_[static_cast<size_t>(i)];
      if (5 * stroke.Rows() < letter_.height || 2 * stroke.Rows() < stroke.Width()) continue;
      TakeRuns(stroke);
      const LineFit left = FitEdge(stroke_runs_, &StrokeRun::left);
      const LineFit right = FitEdge(stroke_runs_, &StrokeRun::right);
      const int64_t slope = (left.slope + right.slope) / 2;
      const int64_t error = std::max(left.error, right.error);
      if (std::abs(slope) > kOne || error > 2 * kOne || IsUncertainHeight()) continue;
      if (error <= kOne / 2 && (letter_.style & kUprightStrokes) != 0) {
        rows += stroke.Rows();
        slopes += stroke.Rows() * slope;
      }
      left_ = left.mean;
      right_ = right.mean;
      if ((letter_.style & kTopSerifs) != 0) Count(FindTop(stroke), top_);
      if ((letter_.style & kBottomSerifs) != 0) Count(FindBottom(stroke), bottom_);
    }
    if (rows > 0) {
      CountSlant(style_.strokes_, SlantBin(slopes / rows), kLastSlant, static_cast<int>(rows));
    }
    if ((letter_.style & kOneSerif) != 0) {
      CountEnd(top_, true);
      CountEnd(bottom_, false);
    }
  }

 private:
  static constexpr int kMostSegments = 98;
  static constexpr size_t kMostRunsInRow = 99;
  static constexpr int kEndRows = 3;  // so near to its top or bottom a letter ends

  // How wide a stroke ends; 0 when that can't be told.
  struct End {
    int width = 0;
    int joined_width = 0;  // with the end of the stroke that it meets there
  };

  // --- Segments ---

  // False for what can't be a letter.
  bool FindSegments() {
    const std::span<const StrokeRun> runs = letter_.runs;
    segment_of_.resize(runs.size());
    next_run_.assign(runs.size(), -1);
    size_t above = 0, above_end = 0;
    for (size_t row = 0; row < runs.size();) {
      size_t end = row;
      while (end < runs.size() && runs[end].row == runs[row].row) ++end;
      if (end - row > kMostRunsInRow) return false;
      if (above_end > 0 && runs[above].row + 1 != runs[row].row) above = above_end;
      for (size_t i = row; i < end; ++i) {
        if (!PlaceRun(i, above, above_end, row, end)) return false;
      }
      above = row;
      above_end = row = end;
    }
    return count_ > 0;
  }

  // Adds a run to the segment above it, or begins a new one. The runs above stand from `above` on.
  bool PlaceRun(size_t i, size_t above, size_t above_end, size_t row, size_t row_end) {
    const std::span<const StrokeRun> runs = letter_.runs;
    const StrokeRun& run = runs[i];
    size_t touched = 0;
    size_t first = above_end;
    for (size_t a = above; a < above_end; ++a) {
      if (!Touch(runs[a], run)) continue;
      if (touched++ == 0) first = a;
    }
    if (touched == 1 && MovesLittle(runs[first], run)) {
      const auto is_below = [&](const StrokeRun& other) { return Touch(runs[first], other); };
      if (std::count_if(runs.begin() + static_cast<long>(row),
                        runs.begin() + static_cast<long>(row_end), is_below) == 1) {
        segment_of_[i] = segment_of_[first];
        next_run_[first] = static_cast<int>(i);
        Segment& segment = SegmentOf(first);
        segment.last_row = run.row;
        segment.left = std::min(segment.left, run.left);
        segment.right = std::max(segment.right, run.right);
        return true;
      }
    }
    if (count_ == kMostSegments) return false;
    segment_of_[i] = count_;
    Segment& segment = segments_[static_cast<size_t>(count_)];
    segment = {.first_row = run.row,
               .last_row = run.row,
               .left = run.left,
               .right = run.right,
               .first_run = static_cast<int>(i)};
    for (size_t a = first; a < above_end; ++a) {
      if (!Touch(runs[a], run)) continue;
      segment.above.Add(segment_of_[a]);
      SegmentOf(a).below.Add(count_);
    }
    ++count_;
    return true;
  }

  Segment& SegmentOf(size_t run) { return segments_[static_cast<size_t>(segment_of_[run])]; }

  void TakeRuns(const Segment& segment) {
    stroke_runs_.clear();
    for (int i = segment.first_run; i >= 0; i = next_run_[static_cast<size_t>(i)]) {
      stroke_runs_.push_back(letter_.runs[static_cast<size_t>(i)]);
    }
  }

  // The strokes of "fi" end at different heights. Between those of small letters and of capitals
  // nobody knows which characters end there.
  bool IsUncertainHeight() const {
    const int ascent = letter_.capital_height - letter_.x_height;
    const int above = letter_.height - letter_.x_height;
    return letter_.is_several && above > ascent / 3 && above * 128 < ascent * 109;
  }

  // --- Ends of strokes ---

  bool IsWide(const Segment& segment) const {
    return int64_t{segment.Width()} * kOne > 3 * (right_ - left_);
  }

  // On one side it goes no further than the stroke: an arm of the letter, no serif.
  bool IsFlush(const Segment& segment) const {
    const auto is_near = [this](int column, int64_t edge) {
      const int64_t position = (edge + kOne / 2) / kOne;
      return 2 * kOne * std::abs(column - position) <= right_ - left_;
    };
    return is_near(segment.left, left_) || is_near(segment.right, right_);
  }

  End FindTop(Segment& stroke) {
    const bool may_meet = (letter_.care & kTopSerifsMeet) != 0;
    if (stroke.is_used || 3 * stroke.first_row > letter_.height ||
        (stroke.above.count > 1 && stroke.first_row > kEndRows && !may_meet)) {
      return {};
    }
    const size_t rows = std::min<size_t>(stroke_runs_.size(), kEndRows);
    return Follow(stroke, std::span(stroke_runs_).first(rows), &Segment::above, &Segment::below,
                  may_meet);
  }

  End FindBottom(Segment& stroke) {
    const bool may_meet = (letter_.care & kBottomSerifsMeet) != 0;
    if (stroke.is_used || 3 * stroke.last_row < 2 * letter_.height ||
        (stroke.below.count > 1 && RowsBelow(stroke) > kEndRows && !may_meet)) {
      return {};
    }
    const size_t rows = std::min<size_t>(stroke_runs_.size(), kEndRows);
    return Follow(stroke, std::span(stroke_runs_).last(rows), &Segment::below, &Segment::above,
                  may_meet);
  }

  int RowsBelow(const Segment& segment) const { return letter_.height - 1 - segment.last_row; }

  // Goes on from the stroke's outermost runs as long as there is one way.
  End Follow(Segment& stroke, std::span<const StrokeRun> outermost, NextSegments Segment::*onward,
             NextSegments Segment::*back, bool may_meet) {
    End end;
    for (const StrokeRun& run : outermost) end.width = std::max(end.width, run.Width());
    int from = -1;
    int at = static_cast<int>(&stroke - segments_.data());
    bool is_arm = false;
    while (!is_arm && (segments_[static_cast<size_t>(at)].*onward).count == 1) {
      from = at;
      at = (segments_[static_cast<size_t>(at)].*onward).segments[0];
      const Segment& segment = segments_[static_cast<size_t>(at)];
      if (segment.is_used) return {};
      end.width = std::max(end.width, segment.Width());
      is_arm = IsWide(segment) && IsFlush(segment);
    }
    Segment& last = segments_[static_cast<size_t>(at)];
    const bool is_top = onward == &Segment::above;
    const int rows_beyond = is_top ? last.first_row : RowsBelow(last);
    if (from >= 0 && (is_arm || (last.*onward).count > 1) &&
        (rows_beyond > kEndRows || IsWide(last))) {
      return {};
    }
    const bool is_at_end =
        is_top ? 4 * last.first_row < letter_.height : 4 * last.last_row > 3 * letter_.height;
    if (!is_at_end) return {};
    last.is_used = true;
    end.joined_width = end.width;
    if (const NextSegments& met = last.*back; may_meet && met.count > 1) {
      const int other = met.segments[met.segments[0] == from ? 1 : 0];
      end.joined_width =
          std::max(end.width, segments_[static_cast<size_t>(other)].right - stroke.left);
    }
    return end;
  }

  void Count(const End& end, End& widest) {
    if ((letter_.style & kOneSerif) == 0) {
      CountEnd(end, &widest == &top_);
      return;
    }
    widest.width = std::max(widest.width, end.width);
    widest.joined_width = std::max(widest.joined_width, end.joined_width);
  }

  void CountEnd(const End& end, bool is_top) {
    if (end.width == 0) return;
    const auto bin = [](int width) {
      return static_cast<size_t>(std::min(width, StrokeStyle::kBins - 1));
    };
    ++(is_top ? style_.tops_ : style_.bottoms_)[bin(end.width)];
    ++(is_top ? style_.joined_tops_ : style_.joined_bottoms_)[bin(end.joined_width)];
    if (!is_top && (letter_.care & kBottomNeverPlain) != 0) ++style_.never_plain_[bin(end.width)];
  }

  const StrokeLetter& letter_;
  StrokeStyle& style_;
  std::array<Segment, kMostSegments> segments_;
  int count_ = 0;
  EngineVector<int> segment_of_;  // each run
  EngineVector<int> next_run_;    // of the same segment
  EngineVector<StrokeRun> stroke_runs_;
  int64_t left_ = 0;  // the edges of the stroke that is followed
  int64_t right_ = 0;
  End top_;  // the widest ones
  End bottom_;
};

void StrokeStyle::Add(const StrokeLetter& letter) {
  if (letter.runs.empty() || letter.height < letter.capital_height / 2 ||
      letter.height >= 6 * letter.capital_height / 5) {
    return;
  }
  if ((letter.style & (kUprightStrokes | kTopSerifs | kBottomSerifs)) != 0) {
    StrokeEnds(letter, *this).Measure();
  }
  if ((letter.style & (kStraightLeftEdge | kStraightRightEdge)) != 0) AddEdgeSlants(letter);
  if ((letter.style & kSymmetric) != 0) AddWholeSlant(letter);
}

// By the outline of the letter's left or right side, where it runs straight.
void StrokeStyle::AddEdgeSlants(const StrokeLetter& letter) {
  constexpr int kShortest = 5, kMostError = 768;
  const bool is_left = (letter.style & kStraightLeftEdge) != 0;
  EngineVector<StrokeRun> outline;
  for (const StrokeRun& run : letter.runs) {
    if (outline.empty() || outline.back().row != run.row) {
      outline.push_back(run);
    } else {
      outline.back().right = run.right;
    }
  }
  const auto edge = is_left ? &StrokeRun::left : &StrokeRun::right;
  const int margin = letter.x_height / 16;
  int64_t rows = 0, bins = 0;
  for (size_t first = 0; first < outline.size();) {
    size_t end = first + 1;
    while (end < outline.size() &&
           std::abs(outline[end].*edge - outline[end - 1].*edge) < kMostShift) {
      ++end;
    }
    const int length = static_cast<int>(end - first);
    if (length > letter.x_height / 4 && length - 2 * margin >= kShortest) {
      const int kept = length - 2 * margin;
      const LineFit fit = FitEdge(std::span(outline).subspan(first + static_cast<size_t>(margin),
                                                             static_cast<size_t>(kept)),
                                  edge);
      if (fit.error <= kMostError) {
        const int used = kept - (kept + 1) % 2;
        rows += used;
        bins += int64_t{used} * SlantBin(fit.slope);
      }
    }
    first = end;
  }
  if (rows > 0) {
    CountSlant(edges_, static_cast<int>(bins / rows), kLastSlant, static_cast<int>(rows));
  }
}

// By how far the letter's top stands beside its bottom.
void StrokeStyle::AddWholeSlant(const StrokeLetter& letter) {
  constexpr size_t kRuns = 3;
  const auto centre = [](std::span<const StrokeRun> runs) {
    int left = runs[0].left, right = runs[0].right;
    for (const StrokeRun& run : runs) {
      left = std::min(left, run.left);
      right = std::max(right, run.right);
    }
    return (left + right) / 2;
  };
  const size_t count = std::min(letter.runs.size(), kRuns);
  const int rows = letter.runs.back().row - letter.runs.front().row;
  if (rows == 0) return;
  const int shift = centre(letter.runs.last(count)) - centre(letter.runs.first(count));
  CountSlant(wholes_, SlantBin(int64_t{shift} * kOne / rows), kLastSlant + 1, 1);
}

StyleVote StrokeStyle::SlantVote(const Histogram& slants) {
  constexpr int kLeaningEnd = 55, kFirstUpright = 61;
  const int64_t leaning = Sum(slants, kFirstSlant, kLeaningEnd);
  const int64_t upright = Sum(slants, kFirstUpright, kLastSlant + 1);
  if (leaning + upright > 0) return upright <= leaning ? StyleVote::kYes : StyleVote::kNo;
  return Sum(slants, kLeaningEnd, kFirstUpright) > 0 ? StyleVote::kUnclear : StyleVote::kNothing;
}

StyleVote StrokeStyle::Italic() const {
  int lead = 0;
  for (const Histogram* slants : {&strokes_, &edges_, &wholes_}) {
    const StyleVote vote = SlantVote(*slants);
    if (vote == StyleVote::kYes) ++lead;
    if (vote == StyleVote::kNo) --lead;
  }
  return lead > 0 ? StyleVote::kYes : lead < 0 ? StyleVote::kNo : StyleVote::kUnclear;
}

// Ends as wide as their strokes are plain, much wider ones have serifs. The finer the strokes, the
// wider a serif must be for its width to be no accident of scanning.
StyleVote StrokeStyle::Serif(int stroke_width, StyleVote italic) const {
  constexpr int kFine = 6 * kOne, kFinest = 5 * kOne / 2;
  if (stroke_width <= 0) return StyleVote::kNothing;
  const bool is_italic = italic == StyleVote::kYes;
  const auto pixels = [](int width) { return std::min((width + kOne / 2) >> 10, kBins - 1); };
  const int plain = pixels(3 * stroke_width / 4);
  const int plain_end = std::min(pixels(11 * stroke_width / 10) + 1, kBins - 1);
  const int serif = pixels(stroke_width < kFine
                               ? stroke_width * (205 - 25 * ((stroke_width - kFinest) >> 10)) / 100
                               : 13 * stroke_width / 10);
  const int serif_end = pixels((is_italic ? 6 : 4) * stroke_width);

  const Histogram& tops = is_italic ? joined_tops_ : tops_;
  const Histogram& bottoms = is_italic ? joined_bottoms_ : bottoms_;
  Histogram ends{};
  for (int i = plain; i < serif_end; ++i) {
    const auto bin = static_cast<size_t>(i);
    ends[bin] = tops[bin] + bottoms[bin];
    if (italic != StyleVote::kNo && i < plain_end) ends[bin] -= never_plain_[bin];
  }
  const int64_t without = Sum(ends, plain, plain_end);
  const int64_t with = Sum(ends, serif, serif_end);
  if (with + without != 0) {
    return with > without ? StyleVote::kYes : with < without ? StyleVote::kNo : StyleVote::kNothing;
  }
  return Sum(ends, plain_end, serif) > 0 ? StyleVote::kUnclear : StyleVote::kNothing;
}

}  // namespace dorvane
