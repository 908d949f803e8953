// An IntProfile is a row of numbers along the page: ink counts of rows or columns, histograms of
// run lengths. Page preparation looks for peaks and drops in it.
#ifndef DORVANE_ENGINE_BITMAP_INT_PROFILE_H_
#define DORVANE_ENGINE_BITMAP_INT_PROFILE_H_

#include <cstddef>
#include <cstdint>
#include <span>

#include "engine/runtime/engine_vector.h"

namespace dorvane {

using IntProfile = EngineVector<int32_t>;

enum class PeakKind { kLeast, kGreatest };

// The place of the first greatest or least value from `first` to `last`, both included; `first`
// when the range is empty.
size_t IntProfileFindPeak(std::span<const int32_t> profile, size_t first, size_t last,
                          PeakKind kind);

// For each value, how far it lies above the lowest one that can be reached from it, in either
// direction, without ever climbing by more than a quarter.
IntProfile ProfileValleyDepths(std::span<const int32_t> profile);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_BITMAP_INT_PROFILE_H_
