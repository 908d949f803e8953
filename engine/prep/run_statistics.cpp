/*
 * Counts the horizontal black runs of the page by length, strip by strip, and writes a short or
 * long class to the status word. The strips share one histogram, and the class is settled after
 * the walk. Ink under the solid mask is taken out before a strip is counted, so pictures have no
 * say in it.
 */
#include "engine/prep/run_statistics.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <span>

#include "engine/bitmap/bitmap_measures.h"
#include "engine/bitmap/bitmap_scale.h"
#include "engine/bitmap/raster_op.h"
#include "engine/prep/page_strips.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

constexpr int32_t kLongestRun = 21;

// The numbers themselves go into the status word, so they have to stay as they are.
enum class RunLengthClass : int32_t { kShort = 1, kLong = 2 };

}  // namespace

void RunStatsEvaluate(const PageRecord& page, const PrepMaskParams& params, Bitmap& solid_mask,
                      SolidRegions solid_regions) {
  // Runs of this length and more count together.
  const int32_t long_run = std::min(page.x_resolution / 100 + 2, kLongestRun);
  // One entry more than the longest run, as the length is the index: at 300 dpi long_run is 300 /
  // 100 + 2 = 5, and entries 0 to 5 are in use.
  std::array<int32_t, kLongestRun + 1> room = {};
  const std::span counts = std::span(room).first(static_cast<size_t>(long_run) + 1);
  const ReductionShifts shifts = {params.resolution.shifts.x + 1, params.resolution.shifts.y + 1};

  const auto count = [&](int32_t first_row, int32_t row_count) {
    constexpr int kRowStep = 3;
    constexpr IpRunCounting kCounting = {.edge_runs = true, .overflow = true};
    Bitmap strip = PageRows(page, first_row, row_count);
    const Bitmap solid = ReducedRows(solid_mask, shifts.y, first_row, row_count);
    if (!BitmapIsEmpty(solid)) {
      // The strip shares its pixels with the page, so without a copy the erasing would reach the
      // page itself.
      if (solid_regions == SolidRegions::kKeep) strip = BitmapClone(strip);
      BitmapCombineScaled(strip, solid, shifts.x, shifts.y, RasterOpCode::kAndNot);
    }
    BitmapRunHistogram(strip, counts, kRowStep, kCounting);
  };
  constexpr int32_t kUnit = 32;
  PrepStripWalk((page.height + kUnit - 1) / kUnit * kUnit, 2 << shifts.y, count);

  const int64_t total = std::accumulate(counts.begin() + 1, counts.end(), int64_t{0});
  // Long if over 57 percent of the runs fall into the last entry. A page without runs gives 0 > 0
  // and so counts as short.
  const bool is_long = int64_t{counts.back()} * 100 > total * 57;
  StatusSet(StatusWord::kRunLengthClass,
            static_cast<int32_t>(is_long ? RunLengthClass::kLong : RunLengthClass::kShort));
}

}  // namespace dorvane
