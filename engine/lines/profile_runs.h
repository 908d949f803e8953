// The runs of a profile: stretches of values above 0. Where fragments agree about a row or a
// height, their counts pile up in one run; scattered ones give many small runs.
#ifndef DORVANE_ENGINE_LINES_PROFILE_RUNS_H_
#define DORVANE_ENGINE_LINES_PROFILE_RUNS_H_

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace dorvane {

struct ProfileRun {
  int32_t first = 0;
  int32_t last = 0;
  int32_t sum = 0;
};

class ProfileRuns {
 public:
  // Of the profile from `first` to `last`, both included.
  ProfileRuns(std::span<const int32_t> profile, int32_t first, int32_t last);

  // None at all when the profile falls into too many to say anything.
  std::span<const ProfileRun> Runs() const { return {runs_.data(), count_}; }

  // The first or the last run that holds more than an eighth of everything, or null.
  const ProfileRun* FirstLarge() const;
  const ProfileRun* LastLarge() const;

 private:
  int32_t LargeSum() const;

  std::array<ProfileRun, 20> runs_;
  size_t count_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_PROFILE_RUNS_H_
