// A Histogram counts integer values: heights, widths, gaps and run lengths of fragments, lines and
// words.
//
// Bins run from 0 to Size() - 1; behind them stands one spare entry, which may be written to and
// counts for nothing. Either count through HistogramCount, or change `counts` directly and call
// HistogramUpdateTotals before asking anything: the queries rely on `total` and `highest`.
// In every range an end of -1, or above the highest bin in use, means that bin.
//
// Only tests call HistogramAdd, HistogramCopy, HistogramCumulate, HistogramMinMax,
// HistogramSquaredSteps and HistogramWeightedSum so far.
#ifndef DORVANE_ENGINE_RUNTIME_HISTOGRAM_H_
#define DORVANE_ENGINE_RUNTIME_HISTOGRAM_H_

#include <cstdint>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct Histogram {
  EngineVector<uint32_t> counts;
  EngineVector<uint32_t> cumulative;  // empty until HistogramCumulate: the counts up to each bin
  uint32_t total = 0;
  int32_t highest = 0;  // the highest bin in use, 0 when all are empty

  int32_t Size() const { return counts.empty() ? 0 : static_cast<int32_t>(counts.size()) - 1; }
};

struct HistogramBin {
  uint32_t count = 0;
  int32_t bin = 0;
};

// An empty histogram of `size` bins.
void HistogramResize(Histogram& histogram, int32_t size);

// Counts one value; values outside go to the first or the last bin.
void HistogramCount(Histogram& histogram, int32_t value);

void HistogramUpdateTotals(Histogram& histogram);
void HistogramCumulate(Histogram& histogram);

// The first bin at which the counts so far reach `percent` of the total; 50 gives the median.
int32_t HistogramPercentile(const Histogram& histogram, uint32_t percent);

// How many bins it takes to reach `percent` of the total, without ever taking the highest.
int32_t HistogramPercentileCount(const Histogram& histogram, uint32_t percent);

// The whole range 0 to -1 answers the total as it was last updated.
uint32_t HistogramSumRange(const Histogram& histogram, int32_t from, int32_t to);

// The sum of bin times count.
uint32_t HistogramWeightedSum(const Histogram& histogram, int32_t from, int32_t to);

// The sum of the squared differences between neighbouring bins.
uint32_t HistogramSquaredSteps(const Histogram& histogram, int32_t from, int32_t to);

// The fullest and the emptiest bin of a range; the first one wins ties.
void HistogramMinMax(const Histogram& histogram, int32_t from, int32_t to, HistogramBin& maximum,
                     HistogramBin& minimum);

// Both make the destination larger where the source needs it. A copy of nothing is nothing.
void HistogramCopy(Histogram& destination, const Histogram& source);
void HistogramAdd(Histogram& destination, const Histogram& source);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_HISTOGRAM_H_
