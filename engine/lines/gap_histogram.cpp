#include "engine/lines/gap_histogram.h"

#include <algorithm>
#include <cstdlib>
#include <span>

namespace dorvane {
namespace {

constexpr int32_t kWindow = 5;

size_t HighestPeak(std::span<const int32_t> sums) {
  return static_cast<size_t>(std::ranges::max_element(sums) - sums.begin());
}

// Clears one side of a peak, from `i` on, as far as the values don't climb again. `slack` is how
// much they may climb; each step on level ground takes one off it. `on_fall` may change what slack
// the ground starts with after each step down.
template <typename OnFall>
void ClearFlank(std::span<int32_t> sums, size_t peak, int step, int32_t slack, OnFall on_fall) {
  int32_t ground = sums[peak];
  for (size_t i = peak + static_cast<size_t>(step); i < sums.size();
       i += static_cast<size_t>(step)) {
    if (sums[i] > ground + slack) return;
    if (sums[i] < ground) {
      ground = sums[i];
      slack = on_fall(ground);
    } else if (sums[i] == ground) {
      --slack;
    }
    sums[i] = 0;
  }
}

// Each bin of `sums` gets what a window of bins that ends there holds; the last one stays 0.
// Answers what all windows hold together.
int32_t SumWindows(std::span<const int32_t> counts, std::span<int32_t> sums) {
  int32_t total = 0;
  for (int32_t end = 0; end + 1 < std::ssize(sums); ++end) {
    int32_t& sum = sums[static_cast<size_t>(end)];
    for (int32_t bin = std::max(end - kWindow + 1, 0); bin <= end; ++bin) {
      sum += counts[static_cast<size_t>(bin)];
    }
    total += sum;
  }
  return total;
}

// What is left behind a peak.
struct Rest {
  int32_t sum = 0;
  int32_t mean_place = 0;
};
Rest RestBehind(std::span<const int32_t> sums, size_t peak) {
  Rest rest;
  int32_t places = 0, place_sum = 0;
  for (size_t i = peak + 1; i < sums.size(); ++i) {
    if (sums[i] == 0) continue;
    rest.sum += sums[i];
    ++places;
    place_sum += static_cast<int32_t>(i);
  }
  if (places > 0) rest.mean_place = (places / 2 + place_sum) / places;
  return rest;
}

int32_t SlackOf(int32_t peak) {
  return std::max(peak * 10 / 100, 1);
}

}  // namespace

void GapHistogram::Count(int32_t gap, int32_t times) {
  const int32_t bin = std::clamp(gap, 0, kWidest);
  counts_[static_cast<size_t>(bin)] += times;
  largest_ = std::max(largest_, bin);
}

int32_t GapHistogram::Threshold() const {
  constexpr int32_t kNarrow = 10;
  if (largest_ < kNarrow) return largest_ + 1;
  std::array<int32_t, kWidest + 1> windows = {};
  const std::span sums = std::span(windows).first(static_cast<size_t>(largest_) + 1);
  const int32_t total = SumWindows(counts_, sums);

  // The first peak goes with both its flanks. Far down its right one, less of a rise begins the
  // next peak; the left one is measured the same way.
  const size_t first = HighestPeak(sums);
  const int32_t first_height = sums[first];
  int32_t slack = SlackOf(first_height);
  ClearFlank(sums, first, 1, slack, [&](int32_t ground) {
    if (ground * 100 < first_height * 25) slack = std::min(slack, 2);
    return slack;
  });
  ClearFlank(sums, first, -1, slack, [slack](int32_t) { return slack; });
  sums[first] = 0;

  const size_t second = HighestPeak(sums);
  const int32_t second_height = sums[second];
  const int32_t second_slack = SlackOf(second_height);
  ClearFlank(sums, second, 1, second_slack, [=](int32_t) { return second_slack; });

  constexpr int32_t kClose = 7;
  constexpr int32_t kUsualGap = 22;
  auto within = static_cast<int32_t>(first);
  auto between = static_cast<int32_t>(second);
  const Rest rest = RestBehind(sums, second);
  if (rest.sum * 100 > total * 10 && std::abs(between - within) < kClose) {
    between = rest.mean_place;  // the second peak was a part of the first one
  } else if (second_height == 0) {
    within = kUsualGap;  // there is only one
  }
  return (within + between) / 2 - 1;
}

}  // namespace dorvane
