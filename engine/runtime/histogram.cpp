/*
 * Counts values into bins and answers sums, percentiles and extremes from them. Counts arrive
 * through HistogramCount, which keeps total and highest in step, or by direct writes that
 * HistogramUpdateTotals then scans. Range clips the range queries to the highest bin in use, so
 * both fields must be current first. Changing the counts through these functions drops the
 * cumulative ones until HistogramCumulate runs again.
 */
#include "engine/runtime/histogram.h"

#include <algorithm>
#include <cassert>
#include <numeric>
#include <span>

namespace dorvane {
namespace {

// The bins of a range as far as they are in use; none when it ends before it begins.
std::span<const uint32_t> Range(const Histogram& histogram, int32_t from, int32_t to) {
  assert(from >= 0);
  // With 7 as the highest bin in use, 3 to 100 becomes 3 to 7, and 8 to 9 becomes 8 to 7, which is
  // empty.
  if (to == -1 || to > histogram.highest) to = histogram.highest;
  if (from > to || histogram.counts.empty()) return {};
  return std::span(histogram.counts)
      .subspan(static_cast<size_t>(from), static_cast<size_t>(to - from) + 1);
}

}  // namespace

void HistogramResize(Histogram& histogram, int32_t size) {
  histogram.counts.assign(size > 0 ? static_cast<size_t>(size) + 1 : 0, 0);
  histogram.cumulative.clear();
  histogram.total = 0;
  histogram.highest = 0;
}

void HistogramCount(Histogram& histogram, int32_t value) {
  assert(histogram.Size() > 0);
  const int32_t bin = std::clamp(value, 0, histogram.Size() - 1);
  ++histogram.counts[static_cast<size_t>(bin)];
  ++histogram.total;
  histogram.highest = std::max(histogram.highest, bin);
  histogram.cumulative.clear();
}

void HistogramUpdateTotals(Histogram& histogram) {
  histogram.cumulative.clear();
  histogram.total = 0;
  histogram.highest = 0;
  for (int32_t bin = 0; bin < histogram.Size(); ++bin) {
    const uint32_t count = histogram.counts[static_cast<size_t>(bin)];
    histogram.total += count;
    if (count != 0) histogram.highest = bin;
  }
}

void HistogramCumulate(Histogram& histogram) {
  const auto bins = std::span(histogram.counts).first(static_cast<size_t>(histogram.Size()));
  histogram.cumulative.resize(bins.size());
  std::partial_sum(bins.begin(), bins.end(), histogram.cumulative.begin());
}

int32_t HistogramPercentile(const Histogram& histogram, uint32_t percent) {
  if (histogram.counts.empty()) return 0;
  const uint64_t target = uint64_t{percent} * histogram.total;
  uint64_t sum = histogram.counts[0];
  int32_t bin = 0;
  // Both sides are scaled by 100 in 64 bits, so nothing is rounded: with 4 counts each in bins 3
  // and 7, 50 percent needs 400 and stops at 3, while 51 needs 408 and runs on to 7.
  while (sum * 100 < target && bin < histogram.highest) {
    sum += histogram.counts[static_cast<size_t>(++bin)];
  }
  return bin;
}

int32_t HistogramPercentileCount(const Histogram& histogram, uint32_t percent) {
  const uint64_t target = uint64_t{percent} * histogram.total;
  uint64_t sum = 0;
  int32_t bins = 0;
  // Stops before the highest bin is added, so the same 51 percent answers 7 bins although those
  // hold only half.
  while (sum * 100 < target && bins < histogram.highest) {
    sum += histogram.counts[static_cast<size_t>(bins++)];
  }
  return bins;
}

uint32_t HistogramSumRange(const Histogram& histogram, int32_t from, int32_t to) {
  if (from == 0 && to == -1) return histogram.total;
  const auto range = Range(histogram, from, to);
  return std::accumulate(range.begin(), range.end(), uint32_t{0});
}

uint32_t HistogramWeightedSum(const Histogram& histogram, int32_t from, int32_t to) {
  auto bin = static_cast<uint32_t>(from);
  uint32_t sum = 0;
  for (const uint32_t count : Range(histogram, from, to)) sum += bin++ * count;
  return sum;
}

uint32_t HistogramSquaredSteps(const Histogram& histogram, int32_t from, int32_t to) {
  const auto range = Range(histogram, from, to);
  uint32_t sum = 0;
  for (size_t i = 1; i < range.size(); ++i) {
    // A falling step wraps around, but its square is still right modulo 2^32: from 4 down to 0
    // adds 16.
    const uint32_t step = range[i] - range[i - 1];
    sum += step * step;
  }
  return sum;
}

void HistogramMinMax(const Histogram& histogram, int32_t from, int32_t to, HistogramBin& maximum,
                     HistogramBin& minimum) {
  const bool exists = from < histogram.Size();
  // Seeding with the bin at from gives an answer even for an empty range; past the last bin its
  // count is taken as 0.
  maximum = minimum = {exists ? histogram.counts[static_cast<size_t>(from)] : 0, from};
  int32_t bin = from;
  for (const uint32_t count : Range(histogram, from, to)) {
    if (count > maximum.count) maximum = {count, bin};
    if (count < minimum.count) minimum = {count, bin};
    ++bin;
  }
}

void HistogramCopy(Histogram& destination, const Histogram& source) {
  // The destination keeps its own number of bins, set to 0, and HistogramAdd then enlarges it if
  // needed.
  HistogramResize(destination, source.counts.empty() ? 0 : destination.Size());
  HistogramAdd(destination, source);
}

void HistogramAdd(Histogram& destination, const Histogram& source) {
  if (source.counts.empty()) return;
  destination.cumulative.clear();
  if (source.highest >= destination.Size()) {
    // The spare entry becomes a bin and must not bring along what was written to it.
    if (!destination.counts.empty()) destination.counts.back() = 0;
    // Sized by the source's highest bin in use, not by its Size(): a highest of 6 gives 7 bins and
    // the spare.
    destination.counts.resize(static_cast<size_t>(source.highest) + 2);
  }
  for (size_t bin = 0; bin <= static_cast<size_t>(source.highest); ++bin) {
    destination.counts[bin] += source.counts[bin];
    destination.total += source.counts[bin];
  }
  destination.highest = std::max(destination.highest, source.highest);
}

}  // namespace dorvane
