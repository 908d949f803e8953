/*
 * Cuts a profile into runs in one pass when constructed; the searches then go over the stored runs
 * from either end.
 */
#include "engine/lines/profile_runs.h"

#include <algorithm>

namespace dorvane {

ProfileRuns::ProfileRuns(std::span<const int32_t> profile, int32_t first, int32_t last) {
  bool is_open = false;
  for (int32_t i = first; i <= last; ++i) {
    const int32_t value = profile[static_cast<size_t>(i)];
    if (value > 0) {
      if (!is_open) runs_[count_++] = {.first = i};
      ProfileRun& run = runs_[count_ - 1];
      run.last = i;
      run.sum += value;
    } else if (is_open && count_ == runs_.size()) {
      count_ = 0;
      return;
    }
    is_open = value > 0;
  }
}

const ProfileRun* ProfileRuns::FirstLarge() const {
  const int32_t limit = LargeSum();
  for (const ProfileRun& run : Runs()) {
    if (run.sum > limit) return &run;
  }
  return nullptr;
}

const ProfileRun* ProfileRuns::LastLarge() const {
  const int32_t limit = LargeSum();
  for (size_t i = count_; i > 0; --i) {
    if (runs_[i - 1].sum > limit) return &runs_[i - 1];
  }
  return nullptr;
}

// Rounds down: a total of 15 gives 1, so a run of 2 is large.
int32_t ProfileRuns::LargeSum() const {
  int32_t sum = 0;
  for (const ProfileRun& run : Runs()) sum += run.sum;
  return sum / 8;
}

}  // namespace dorvane
