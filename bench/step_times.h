// The best time of each step of a benchmark, in milliseconds: shown as counters beside the whole.
#ifndef DORVANE_BENCH_STEP_TIMES_H_
#define DORVANE_BENCH_STEP_TIMES_H_

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstddef>

namespace dorvane {

template <size_t kSteps>
class StepTimes {
 public:
  explicit StepTimes(const char* const (&names)[kSteps]) : names_(names) { best_.fill(1e9); }

  // Returns what the work returns.
  template <typename Work>
  auto operator()(int step, Work&& work) {
    const Watch watch{best_[static_cast<size_t>(step)]};
    return work();
  }

  void Show(benchmark::State& state) const {
    for (size_t step = 0; step < kSteps; ++step) state.counters[names_[step]] = best_[step];
  }

 private:
  using Clock = std::chrono::steady_clock;
  struct Watch {
    ~Watch() {
      const std::chrono::duration<double, std::milli> taken = Clock::now() - start;
      best = std::min(best, taken.count());
    }
    double& best;
    const Clock::time_point start = Clock::now();
  };

  const char* const (&names_)[kSteps];
  std::array<double, kSteps> best_;
};

}  // namespace dorvane

#endif  // DORVANE_BENCH_STEP_TIMES_H_
