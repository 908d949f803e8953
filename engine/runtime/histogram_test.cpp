/*
 * Checks the histogram on small hand-made counts whose answers can be worked out on paper. Make
 * writes the bins directly and updates the totals, so the tests cover both that way of filling and
 * HistogramCount.
 */
#include "engine/runtime/histogram.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <utility>

namespace dorvane {
namespace {

Histogram Make(int32_t size, std::initializer_list<std::pair<int32_t, uint32_t>> counts) {
  Histogram histogram;
  HistogramResize(histogram, size);
  // A bin equal to size lands in the spare entry, which one test relies on; naming a bin twice
  // keeps the later count.
  for (const auto& [bin, count] : counts) histogram.counts[static_cast<size_t>(bin)] = count;
  HistogramUpdateTotals(histogram);
  return histogram;
}

TEST(Histogram, PercentilesStayWithinTheBinsInUse) {
  const struct {
    Histogram histogram;
    uint32_t percent;
    int32_t bin, bins;
  } kCases[] = {
      {Make(10, {{3, 4}, {7, 4}}), 0, 0, 0},
      {Make(10, {{3, 4}, {7, 4}}), 50, 3, 4},
      {Make(10, {{3, 4}, {7, 4}}), 51, 7, 7},
      {Make(2, {{0, 5}, {1, 5}}), 50, 0, 1},
      {Make(9, {{5, 3}}), 100, 5, 5},
      {Make(5, {{1, 60'000'000}, {3, 30'000'000}}), 60, 1, 2},  // times 100 it needs 64 bits
      {Make(0, {}), 50, 0, 0},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << c.percent << " percent of " << c.histogram.total);
    EXPECT_EQ(HistogramPercentile(c.histogram, c.percent), c.bin);
    EXPECT_EQ(HistogramPercentileCount(c.histogram, c.percent), c.bins);
  }
}

TEST(Histogram, RangesEndAtTheHighestBin) {
  Histogram histogram = Make(10, {{2, 1}, {3, 4}, {7, 4}});
  EXPECT_EQ(HistogramSumRange(histogram, 3, 100), 8u);
  EXPECT_EQ(HistogramSumRange(histogram, 3, -1), 8u);
  EXPECT_EQ(HistogramSumRange(histogram, 8, 9), 0u);
  EXPECT_EQ(HistogramWeightedSum(histogram, 3, 7), 40u);
  // The range is clipped to bins 2 to 7, with counts 1, 4, 0, 0, 0, 4 and so steps of 3, -4, 0, 0
  // and 4.
  EXPECT_EQ(HistogramSquaredSteps(histogram, 2, 9), 9u + 16u + 16u);

  HistogramBin most, least;
  HistogramMinMax(histogram, 2, -1, most, least);
  // Bins 3 and 7 tie at 4 and bins 4 to 6 at 0; the lowest bin is answered each time.
  EXPECT_EQ(std::pair(most.count, most.bin), std::pair(4u, 3));
  EXPECT_EQ(std::pair(least.count, least.bin), std::pair(0u, 4));

  HistogramCumulate(histogram);
  EXPECT_EQ(histogram.cumulative.size(), 10u);
  EXPECT_EQ(histogram.cumulative[6], 5u);
}

TEST(Histogram, SpareEntryCountsForNothing) {
  Histogram histogram = Make(4, {{1, 2}, {4, 9}});
  EXPECT_EQ(histogram.total, 2u);
  EXPECT_EQ(histogram.highest, 1);

  HistogramAdd(histogram, Make(8, {{6, 1}}));  // makes a bin of it
  HistogramCount(histogram, 99);               // the last bin is 6
  HistogramCount(histogram, -1);
  // 2 from the start, 1 added and 2 counted; the 9 in the old spare entry would have made it 14.
  EXPECT_EQ(histogram.total, 5u);
  const Histogram added = histogram;
  // Recounting from the bins must agree with the totals that were kept up step by step.
  HistogramUpdateTotals(histogram);
  EXPECT_EQ(histogram.total, added.total);
  EXPECT_EQ(histogram.highest, added.highest);
  EXPECT_EQ(histogram.counts[6], 2u);
}

TEST(Histogram, CopyForgetsWhatWasThere) {
  const Histogram source = Make(9, {{2, 1}, {6, 3}});
  for (const int32_t size : {0, 3, 20}) {
    Histogram copy = Make(size, {});
    // Clamped into the last bin, so that the copy has an old count to lose.
    if (size > 0) HistogramCount(copy, size);
    HistogramCumulate(copy);
    HistogramCopy(copy, source);
    EXPECT_TRUE(copy.cumulative.empty());
    EXPECT_EQ(copy.total, 4u);
    EXPECT_EQ(copy.highest, 6);
    // 2 * 1 + 6 * 3, whether the copy had to grow or already had 20 bins.
    EXPECT_EQ(HistogramWeightedSum(copy, 0, -1), 20u);
    HistogramCopy(copy, Histogram());
    EXPECT_EQ(HistogramSumRange(copy, 0, -1), 0u);
    EXPECT_EQ(HistogramPercentile(copy, 50), 0);
  }
}

}  // namespace
}  // namespace dorvane
