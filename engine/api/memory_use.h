// The engine calls for its memory budget (engine/runtime/memory.h).
#ifndef DORVANE_ENGINE_API_MEMORY_USE_H_
#define DORVANE_ENGINE_API_MEMORY_USE_H_

#include <cstdint>
#include <span>

#include "engine/runtime/property.h"

namespace dorvane {

enum class MemoryProperty : int {
  kLimit = 1,    // in bytes; -1 for none
  kReserve = 2,  // -1 for one that suits the limit
};

// kBadArgument, and the old limits, unless the reserve is below the limit.
int MemorySettingsSet(PropertyRequests requests);
int MemorySettingsGet(std::span<PropertyRequest> requests);

struct MemoryUse {
  int32_t used = 0;
  int32_t available = 0;  // may be negative
  int32_t peak = 0;
};
int GetMemoryUse(MemoryUse& use);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_API_MEMORY_USE_H_
