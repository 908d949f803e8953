// Chance that is the same in every run.
#ifndef DORVANE_DATAKIT_RANDOM_H_
#define DORVANE_DATAKIT_RANDOM_H_

#include <cstddef>
#include <cstdint>
#include <random>

namespace dorvane::datakit {

class Random {
 public:
  explicit Random(uint32_t seed) : engine_(seed) {}
  uint32_t Below(size_t end) { return static_cast<uint32_t>(engine_() % end); }
  double Between(double low, double high) {
    return low + (high - low) * static_cast<double>(engine_()) / 4294967296.0;
  }

 private:
  std::mt19937 engine_;
};

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_RANDOM_H_
