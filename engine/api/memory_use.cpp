/*
 * Lets the host set and read the memory limits as numbered properties and ask how much of the
 * budget is in use, with each call checking first whether the engine's state allows it.
 */
#include "engine/api/memory_use.h"

#include <algorithm>
#include <array>

#include "engine/runtime/memory.h"
#include "engine/runtime/status.h"

namespace dorvane {
namespace {

// The order has to match the slots of CurrentSettings(): limit first, then reserve.
constexpr std::array<PropertyDescriptor, 2> kTable = {{
    {.id = static_cast<uint32_t>(MemoryProperty::kLimit)},
    {.id = static_cast<uint32_t>(MemoryProperty::kReserve)},
}};

std::array<PropertySlot, 2> CurrentSettings() {
  const MemoryBudget& budget = MemoryUseGet();
  std::array<PropertySlot, 2> slots;
  slots[0].number = static_cast<int32_t>(budget.limit);
  slots[1].number = static_cast<int32_t>(budget.reserve);
  return slots;
}

// Larger counts stop at the end of the range and don't wrap: 3,000,000,000 becomes 2,147,483,647.
int32_t InRange(int64_t bytes) {
  return static_cast<int32_t>(std::clamp<int64_t>(bytes, INT32_MIN, INT32_MAX));
}

}  // namespace

int MemorySettingsSet(PropertyRequests requests) {
  if (const int refused = ApiStateCheck(ApiCall::kMemorySettingsSet)) return refused;
  // Starts from the current values, so a property that is not in the request keeps its own. An
  // error returns before the budget is touched.
  auto slots = CurrentSettings();
  if (const int error = PropertySetAll(requests, kTable, slots)) return error;
  return MemoryLimitsSet(slots[0].number, slots[1].number);
}

int MemorySettingsGet(std::span<PropertyRequest> requests) {
  if (const int refused = ApiStateCheck(ApiCall::kSettingsGetList)) return refused;
  auto slots = CurrentSettings();
  return PropertyGetAll(requests, kTable, slots);
}

int GetMemoryUse(MemoryUse& use) {
  // Cleared first, so that a refused call leaves zeros.
  use = {};
  if (const int refused = ApiStateCheck(ApiCall::kGetMemoryUse)) return refused;
  const MemoryBudget& budget = MemoryUseGet();
  use = {InRange(budget.used), InRange(budget.Available()), InRange(budget.peak_used)};
  return 0;
}

}  // namespace dorvane
