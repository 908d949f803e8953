/*
 * Fits a straight line to collected points by least squares and gives its row at a given column.
 * Add fills a fixed store, and RowAt sums the points relative to the upper left corner of the
 * line's box. With too little for a slope it falls back to the mean row, or to the box's lower
 * edge.
 */
#include "engine/document/line_baseline.h"

#include <algorithm>
#include <cstdlib>

#include "engine/document/document_records.h"

namespace dorvane {
namespace {

// Samples are taken in steps, so that a long line is seen from end to end before the sum is full.
size_t VisitStep(size_t count) {
  // The count must not be 0, for which RowAt returns earlier. 34 samples give 16, as 17 divides
  // 34.
  size_t step = 17;
  if (count % step != 0) return step;
  do --step;
  while (count % step == 0);
  return step;
}

}  // namespace

void BaselineSamples::Add(int32_t x, int32_t y) {
  // Once the store is full, each new sample overwrites the last one.
  if (count_ < samples_.size()) ++count_;
  samples_[count_ - 1] = {x, y};
}

int32_t BaselineSamples::RowAt(int32_t x, const Rect& line) const {
  constexpr int64_t kFullSum = 32'767, kEnoughForFit = 10, kSteepest = 4;
  if (count_ == 0) return line.bottom;
  const int32_t first_x = line.left - 1, first_y = line.top + 1;
  int64_t n = 0, sum_x = 0, sum_y = 0, sum_xx = 0, sum_xy = 0;
  const size_t step = VisitStep(count_);
  for (size_t start = 0; start < step && sum_x <= kFullSum; ++start) {
    for (size_t i = start; i < count_; i += step) {
      const int64_t dx = samples_[i].x - first_x, dy = samples_[i].y - first_y;
      if (sum_x + dx > kFullSum) {
        start = step;
        break;
      }
      ++n;
      sum_x += dx;
      sum_y += dy;
      sum_xx += dx * dx;
      sum_xy += dx * dy;
    }
  }
  if (n == 0) return line.bottom;
  const int64_t spread = n * sum_xx - sum_x * sum_x;
  if (n < kEnoughForFit || spread <= 0) return static_cast<int32_t>(first_y + sum_y / n);

  const int64_t rise = n * sum_xy - sum_x * sum_y;
  int64_t slope_divisor = rise == 0 ? kNoSkew : spread / rise;
  // Columns per row, so small numbers are steep: at 4, 100 columns make 25 rows. The bound also
  // keeps a quotient of 0 out of the division below.
  if (std::abs(slope_divisor) < kSteepest) slope_divisor = rise < 0 ? -kSteepest : kSteepest;
  const int64_t intercept = (sum_y * sum_xx - sum_xy * sum_x) / spread;
  return static_cast<int32_t>(first_y + intercept + (x - first_x) / slope_divisor);
}

}  // namespace dorvane
