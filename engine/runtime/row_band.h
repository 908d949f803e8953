// The band of page rows that recognition looks at. Preprocessing cuts off a header band above it,
// which then becomes a zone of its own; letters and lines outside are left aside.
//
// Only tests call RowBandSetBottom so far.
#ifndef DORVANE_ENGINE_RUNTIME_ROW_BAND_H_
#define DORVANE_ENGINE_RUNTIME_ROW_BAND_H_

#include <cstdint>

#include "engine/runtime/rect.h"

namespace dorvane {

// The whole page.
void RowBandReset();

void RowBandSetTop(int32_t row);
void RowBandSetBottom(int32_t row);
int32_t RowBandGetTop();

// True when the box has its middle row outside the band.
bool RowBandExcludes(const Rect& box);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ROW_BAND_H_
