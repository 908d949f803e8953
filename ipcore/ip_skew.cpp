#include "ipcore/ip_skew.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <span>

#include "ipcore/ip_memory.h"
#include "ipcore/ip_trig.h"
#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

// Slopes are whole rows that a line falls over this many columns.
constexpr int32_t kSlopeColumns = 1024;

struct Image {
  // Edges are followed in groups of half a word; outside the image everything is white.
  static constexpr int32_t kGroupPixels = 16;
  bool HasInk(int32_t row, int32_t group) const {
    const uint32_t half = group % 2 == 0 ? 0xFFFF0000 : 0x0000FFFF;
    return (Word(row, group / 2) & half) != 0;
  }
  uint32_t Word(int32_t row, int32_t word) const {
    return row < 0 || row >= height || word >= IpRowWords(width) ? 0 : rows[row][word];
  }

  IpSourceRows rows;
  int32_t width, height;
};

// ---- The first estimate ----

struct Travel {
  void Add(int32_t moved_down) {
    ++steps;
    rows += moved_down;
  }

  int32_t steps = 0;  // of one group to the right each
  int32_t rows = 0;   // downwards
};

enum class StepKind { kSmall, kLarge, kGap, kLost };

struct Step {
  StepKind kind;
  int32_t moved_down = 0;
};

// Two steps of a kind after one another settle what a trace does next.
class Streak {
 public:
  Streak() = default;
  explicit Streak(StepKind kind) { Add(kind); }
  void Add(StepKind kind) {
    length_ = kind == kind_ ? length_ + 1 : 1;
    kind_ = kind;
  }
  bool IsSteady() const { return kind_ == StepKind::kSmall && length_ >= 2; }
  bool IsOver() const {
    return kind_ == StepKind::kLost || (kind_ == StepKind::kGap && length_ >= 2);
  }

 private:
  StepKind kind_ = StepKind::kLarge;
  int length_ = 0;
};

// Follows the lower edge of ink to the right.
class EdgeTrace {
 public:
  // Starts at the lowest ink above the first gap below a sample word.
  static std::optional<EdgeTrace> From(const Image& image, int32_t row, int32_t word) {
    const auto is_white = [&](int32_t y) { return image.Word(y, word) == 0; };
    const int32_t below_sample = row + 24;
    while (row < below_sample && is_white(row)) row += 8;
    if (row == below_sample) return std::nullopt;
    int32_t gap = row + 8;
    while (gap <= row + 24 && !is_white(gap)) gap += 8;
    if (gap > row + 24) return std::nullopt;
    while (is_white(gap)) --gap;
    return EdgeTrace(image, gap, 2 * word);
  }

  Step Next() {
    ++group_;
    if (row_ >= (image_.height / 32 - 2) * 32) return {StepKind::kLost};
    const int32_t before = row_;
    if (image_.HasInk(row_, group_)) {
      while (image_.HasInk(row_ + 1, group_)) {
        if (++row_ == before + 2 * kReach) return {StepKind::kLost};
      }
    } else {
      do {
        if (--row_ == before - kReach) {
          row_ = before;
          return {StepKind::kGap};
        }
      } while (!image_.HasInk(row_, group_));
    }
    const int32_t moved = row_ - before;
    return {std::abs(moved) < 4 ? StepKind::kSmall : StepKind::kLarge, moved};
  }

 private:
  static constexpr int32_t kReach = 16;  // rows that an edge may jump up; down, twice as many

  EdgeTrace(const Image& image, int32_t row, int32_t group)
      : image_(image), row_(row), group_(group) {}

  const Image& image_;
  int32_t row_, group_;
};

// After a gap or a jump the edge has five steps to become steady again.
bool Recovers(EdgeTrace& edge, StepKind disturbance, Travel& travel) {
  Streak streak(disturbance);
  for (int i = 0; i < 5; ++i) {
    const Step step = edge.Next();
    travel.Add(step.moved_down);
    streak.Add(step.kind);
    if (streak.IsOver()) return false;
    if (streak.IsSteady()) return true;
  }
  return false;
}

// Adds what one edge travels from its first steady steps to its last ones.
void IpSkewTraceEdge(const Image& image, int32_t row, int32_t word, Travel& total) {
  std::optional<EdgeTrace> edge = EdgeTrace::From(image, row, word);
  if (!edge) return;
  Travel travel;
  for (Streak streak; !streak.IsSteady();) {
    const Step step = edge->Next();
    streak.Add(step.kind);
    if (streak.IsOver()) return;
    if (step.kind == StepKind::kSmall) {
      travel.Add(step.moved_down);
    } else {
      travel = {};
    }
  }
  Travel steady;
  for (bool goes_on = true; goes_on;) {
    steady = travel;
    const Step step = edge->Next();
    travel.Add(step.moved_down);
    goes_on = step.kind == StepKind::kSmall ||
              (step.kind != StepKind::kLost && Recovers(*edge, step.kind, travel));
  }
  if (steady.steps < 4) return;
  total.steps += steady.steps;
  total.rows += steady.rows;
}

// The mean slope of edges all over the page. The more steps the better: tracing goes on until
// there are ten page widths of them, and what has reached five, two or one is second choice.
std::optional<int32_t> EstimateSlope(const Image& image) {
  if (image.width < 256 || image.height < 96) return std::nullopt;
  constexpr int32_t kPageWidths[] = {1, 2, 5, 10};
  std::span<const int32_t> goals = kPageWidths;
  Travel total, reached;
  for (int32_t x = 128; x < image.width + 128 && !goals.empty(); x += 256) {
    for (int32_t y = 0; y < image.height - 16 && !goals.empty(); y += 32) {
      IpSkewTraceEdge(image, y, x / 32, total);
      while (!goals.empty() && total.steps >= image.width / Image::kGroupPixels * goals.front()) {
        reached = total;
        goals = goals.subspan(1);
      }
    }
  }
  if (reached.steps == 0) return std::nullopt;
  return static_cast<int32_t>(int64_t{reached.rows} * kSlopeColumns /
                              (int64_t{reached.steps} * Image::kGroupPixels));
}

// ---- The search ----

// Entry f spreads f rows over 32 columns; the first column is the highest bit.
constexpr uint32_t kSlopePatterns[32] = {
    0x00000000, 0x00010000, 0x00400800, 0x01010100, 0x04082040, 0x08210820, 0x10884220, 0x11111110,
    0x22444890, 0x24892448, 0x24922492, 0x49494948, 0x4A5294A4, 0x52A552A4, 0x552AA554, 0x55555554,
    0xAAAAAAAA, 0xAAD55AAA, 0xAD5AAD5A, 0xB5AD6B5A, 0xB6B6B6B6, 0xDB6DDB6C, 0xDB76DBB6, 0xDDBBB76E,
    0xEEEEEEEE, 0xEF77BDDE, 0xF7DEF7DE, 0xFBF7DFBE, 0xFEFEFEFE, 0xFFBFF7FE, 0xFFFEFFFE, 0xFFFFFFFE};

// How far from the best slope the page is scored once more, to see how much it stands out.
constexpr int32_t kNearProbe = 32;
constexpr int32_t kFarProbe = 48;

// The words of a page that take part in the search.
struct SampleGrid {
  static constexpr int32_t kMostColumns = 127;

  const Image& image;
  int32_t first_row, end_row, row_step;
  int32_t columns;
  int column_shift = 0;  // columns lie 2 to this power words apart
};

// How many of a word's four bytes gain or lose their ink from a row to the next but one: entry 2
// compares the first row with the third. Each column of words stands from the top down, so that
// many rows are added up at once.
class ChangeMap {
 public:
  ChangeMap(IpContext* context, const SampleGrid& grid)
      : height_(grid.image.height + kReach), counts_(context) {
    if (!counts_.ResizeZeroed(static_cast<size_t>(grid.columns) * static_cast<size_t>(height_))) {
      return;
    }
    uint8_t* count = counts_.data();
    for (int32_t column = 0; column < grid.columns; ++column) {
      const int32_t word = column << grid.column_shift;
      uint32_t row_before = 0, here = 0;
      for (int32_t row = 0; row < height_; ++row) {
        const uint32_t beyond = InkedBytes(grid.image.Word(row, word));
        *count++ = static_cast<uint8_t>(std::popcount(row_before ^ beyond));
        row_before = here;
        here = beyond;
      }
    }
  }

  bool IsComplete() const { return counts_.size() > 0; }

  // Adds the changes of a column, from this row on, to the totals.
  IP_WIDE_LOOPS
  void Add(int32_t column, int32_t row, const IpArray<uint16_t>& totals) const {
    const int32_t first = std::max(-row, 0);
    const int32_t end = std::min(static_cast<int32_t>(totals.size()), height_ - row);
    const uint8_t* counts = counts_.data() + ptrdiff_t{column} * height_ + row;
    uint16_t* total = totals.data();
    for (int32_t i = first; i < end; ++i) total[i] += counts[i];
  }

  static constexpr int32_t kReach = 2;  // rows

 private:
  // The top bit of every byte tells whether it has ink, its first pixel apart.
  static uint32_t InkedBytes(uint32_t word) {
    return ((word & 0x7F7F7F7F) + 0x7F7F7F7F) & 0x80808080;
  }

  int32_t height_;  // the last rows are compared with what lies below the image
  IpArray<uint8_t> counts_;
};

// The slopes that have been tried. The search narrows less than a hundred rows down by at least one
// at a time, so there is room for all.
class Candidates {
 public:
  Candidates(IpContext* context, const SampleGrid& grid)
      : grid_(grid), changes_(context, grid), totals_(context) {
    has_memory_ = changes_.IsComplete() &&
                  totals_.ResizeZeroed(static_cast<size_t>(grid.end_row - grid.first_row));
  }

  bool HasMemory() const { return has_memory_; }

  uint64_t Score(int32_t slope) {
    assert(count_ < tried_.size());
    tried_[count_++] = {slope, IpSkewScore(slope)};
    return tried_[count_ - 1].score;
  }

  // 100 when the best slope alone scores, less the further the scores are spread around it.
  uint32_t Confidence(int32_t best) const {
    unsigned __int128 spread = 0;
    uint64_t total = 0;
    for (const Candidate& candidate : std::span(tried_).first(count_)) {
      const auto distance = static_cast<uint32_t>(std::abs(candidate.slope - best));
      spread += static_cast<unsigned __int128>(candidate.score) * distance;
      total += candidate.score;
    }
    if (total == 0) return 0;
    const auto mean_distance = static_cast<uint32_t>(spread / total);
    return mean_distance < 16 ? (1600 - 100 * mean_distance) / 16 : 0;
  }

 private:
  struct Candidate {
    int32_t slope;
    uint64_t score;
  };

  // How sharply rows change along a slope. A row that changes in many places at once counts for far
  // more than many rows that change in a few.
  uint64_t IpSkewScore(int32_t slope) {
    const int32_t downhill = slope < 0 ? -1 : 1;
    const int32_t steepness = std::abs(slope) << grid_.column_shift;
    std::ranges::fill(totals_, uint16_t{0});
    int32_t row = grid_.first_row + (downhill > 0 ? ChangeMap::kReach : 0);
    for (int32_t column = 0; column < grid_.columns; ++column) {
      changes_.Add(column, row, totals_);
      const bool extra_row = kSlopePatterns[steepness % 32] << column % 32 >> 31 != 0;
      row += downhill * (steepness / 32 + extra_row);
    }
    uint64_t score = 0;
    for (size_t i = 0; i < totals_.size(); i += static_cast<size_t>(grid_.row_step)) {
      score += uint64_t{totals_[i]} << (totals_[i] >> 4);
    }
    return score;
  }

  const SampleGrid& grid_;
  ChangeMap changes_;
  IpArray<uint16_t> totals_;  // of the rows that take part and those between them
  bool has_memory_;
  std::array<Candidate, 100> tried_;
  size_t count_ = 0;
};

// Moves the end with the lower score inwards until both meet. The estimate in the middle is never
// stepped over.
int32_t FindSteepestChange(Candidates& candidates, int32_t low, int32_t high, int32_t row_step) {
  const int32_t middle = (low + high) / 2;
  const int narrowing = row_step == 1 ? 4 : row_step == 2 ? 3 : 2;
  uint64_t low_score = candidates.Score(low), high_score = candidates.Score(high);
  while (high - low > 1) {
    const int32_t step = std::max(1, (high - low) >> narrowing);
    if (low_score > high_score) {
      high = high > middle ? std::max(middle, high - step) : high - step;
      high_score = candidates.Score(high);
    } else {
      low = low < middle ? std::min(middle, low + step) : low + step;
      low_score = candidates.Score(low);
    }
  }
  return high_score >= low_score ? high : low;
}

int64_t CountInkedWords(const Image& image, int32_t first, int32_t end, int32_t row_step) {
  int64_t count = 0;
  for (int32_t row = first; row < end; row += row_step) {
    const uint32_t* words = image.rows[row];
    const int32_t width = IpRowWords(image.width);
    count += width - std::count(words, words + width, 0u);
  }
  return count;
}

// Leaves out the rows whose paths would leave the image at the ends of the search or at the probes
// beyond them, unless most of the text stands there: a few lines at the top of a page. Nothing when
// no other rows remain.
std::optional<SampleGrid> SampleRows(const Image& image, int32_t low, int32_t high,
                                     int32_t row_step) {
  const int64_t width = image.width - 2 * kIpMargin;
  const auto rows_for = [&](int32_t slope) {
    return std::max<int64_t>(slope + kFarProbe, 0) * width / kSlopeColumns;
  };
  const int64_t above = rows_for(-low), below = rows_for(high);
  const int64_t usable = image.height - above - below - 63;
  if (usable <= row_step) return std::nullopt;

  const auto first = static_cast<int32_t>(above);
  const auto end = static_cast<int32_t>(above + usable / row_step * row_step);
  SampleGrid grid{image, first, end, row_step, static_cast<int32_t>(width / 32 - 1)};
  if (2 * CountInkedWords(image, first, end, row_step) <
      CountInkedWords(image, 0, image.height, row_step)) {
    grid.first_row = 0;
    grid.end_row = image.height;
  }
  for (; grid.columns > SampleGrid::kMostColumns; grid.columns /= 2) ++grid.column_shift;
  return grid;
}

// Finds the slope between two others.
IpStatus IpSkewSearch(IpContext* context, const Image& image, int32_t row_step, int32_t low,
                      int32_t high, int32_t* angle, uint32_t* confidence, int x_resolution,
                      int y_resolution) {
  const std::optional<SampleGrid> grid = SampleRows(image, low, high, row_step);
  if (!grid) return kIpTooLittleContent;
  Candidates candidates(context, *grid);
  if (!candidates.HasMemory()) return kIpNoMemory;
  const int32_t best = FindSteepestChange(candidates, low, high, row_step);
  if (const int answer = context->progress ? context->progress(context->progress_user) : 0) {
    return static_cast<IpStatus>(answer);
  }

  const bool square = std::abs(x_resolution - y_resolution) <= 1;
  const int32_t rise = square ? -best : -best * x_resolution / y_resolution;
  int32_t measured = 0;
  if (const IpStatus status = IpAtan2Q15(context, kSlopeColumns, rise, &measured)) return status;
  for (const int32_t distance : {-kNearProbe, kNearProbe, -kFarProbe, kFarProbe}) {
    candidates.Score(best + distance);
  }
  *angle = measured;
  *confidence = candidates.Confidence(best);
  return kIpOk;
}

}  // namespace

IpStatus IpSkewDetect(IpContext* context, IpSourceRows rows, int32_t width, int32_t height,
                      int32_t row_step, int32_t* angle, uint32_t* confidence, int x_resolution,
                      int y_resolution) {
  if (x_resolution != y_resolution && (x_resolution == 0 || y_resolution == 0)) {
    return kIpBadArgument;
  }
  if (!rows.Hold(width) || row_step < 1) return kIpBadArgument;
  if (context == nullptr) return kIpNoMemory;
  *angle = 0;
  *confidence = 0;

  const Image image{rows, width, height};
  const std::optional<int32_t> slope = EstimateSlope(image);
  if (!slope) return kIpOk;
  if (IpCancelled(context)) return kIpCancelled;
  const int32_t reach = height > width / 4 ? 32 : 16;
  return IpSkewSearch(context, image, row_step, *slope - reach, *slope + reach, angle, confidence,
                      x_resolution, y_resolution);
}

}  // namespace dorvane
