// How much the ink of a fragment is like texture, and how thick its strokes are.
//
// From row to row the strokes of a letter go on smoothly. Halftones, noise and photographs fall
// into runs that jump, begin and end everywhere.
#ifndef DORVANE_ENGINE_LINES_FRAGMENT_TEXTURE_H_
#define DORVANE_ENGINE_LINES_FRAGMENT_TEXTURE_H_

#include <cstdint>

#include "engine/fragments/fragment.h"
#include "engine/runtime/engine_vector.h"

namespace dorvane {

struct FragmentTexture {
  int64_t score = 0;        // high for texture, when compared with `pixels`
  int64_t pixels = 0;       // without those in the shortest runs, which are edges and corners
  int32_t stroke = 1;       // the usual length of a run
  int32_t longest_run = 0;  // 0 when the runs have not been counted

  bool IsSmooth() const { return score * 14 < pixels * 10; }
  bool IsRough() const { return score * 7 > pixels * 10; }
};

// Fragments as wide as `run_counts` or wider are measured by their mean run. For others the vector
// counts their runs: those of length n at n - 1. It must be all 0 before, and is not cleared.
FragmentTexture MeasureTexture(Fragment& fragment, int32_t x_resolution,
                               EngineVector<int32_t>& run_counts);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_LINES_FRAGMENT_TEXTURE_H_
