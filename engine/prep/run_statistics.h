// Solid print or broken print: how long the black runs of the page are. Text lines hold letters
// together by their corners where print is thin.
#ifndef DORVANE_ENGINE_PREP_RUN_STATISTICS_H_
#define DORVANE_ENGINE_PREP_RUN_STATISTICS_H_

#include "engine/bitmap/bitmap.h"
#include "engine/prep/prep_params.h"
#include "engine/zones/page_record.h"

namespace dorvane {

enum class SolidRegions { kKeep, kErase };

// Sets StatusWord::kRunLengthClass by what lies outside the solid regions of the page, which are
// erased from it if the caller wants so.
void RunStatsEvaluate(const PageRecord& page, const PrepMaskParams& params, Bitmap& solid_mask,
                      SolidRegions solid_regions);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_PREP_RUN_STATISTICS_H_
