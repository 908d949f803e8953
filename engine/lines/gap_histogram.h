// The gaps between the fragments of a line fall into two piles: those within words and those
// between them.
#ifndef DORVANE_ENGINE_LINES_GAP_HISTOGRAM_H_
#define DORVANE_ENGINE_LINES_GAP_HISTOGRAM_H_

#include <array>
#include <cstddef>
#include <cstdint>

namespace dorvane {

class GapHistogram {
 public:
  static constexpr int32_t kWidest = 90;  // stands for all wider ones

  // Gaps below 0 count as 0.
  void Count(int32_t gap, int32_t times = 1);

  // The widest gap within a word.
  int32_t Threshold() const;

 private:
  std::array<int32_t, kWidest + 1> counts_ = {};
  int32_t largest_ = -4;  // of the gaps counted
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_GAP_HISTOGRAM_H_
