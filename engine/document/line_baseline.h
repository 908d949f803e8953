// The baseline of a text line, from the feet of its letters.
#ifndef DORVANE_ENGINE_DOCUMENT_LINE_BASELINE_H_
#define DORVANE_ENGINE_DOCUMENT_LINE_BASELINE_H_

#include <array>
#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

class BaselineSamples {
 public:
  // The lower left corner of a letter that stands on the baseline.
  void Add(int32_t x, int32_t y);
  void Clear() { count_ = 0; }

  // The baseline's row at column `x` of a line with this box. Without samples the line's lower
  // edge.
  int32_t RowAt(int32_t x, const Rect& line) const;

 private:
  struct Sample {
    int32_t x, y;
  };
  std::array<Sample, 200> samples_;
  size_t count_ = 0;
};

}  // namespace dorvane

#endif  // DORVANE_ENGINE_DOCUMENT_LINE_BASELINE_H_
