// The engine's memory budget and the heap below it.
//
// Records live in a Pool<T> (pool.h), everything that grows in an EngineVector<T>
// (engine_vector.h). Both charge what they take here. The budget never refuses anything: long
// loops ask MemoryIsLow and cut their work short. What the heap itself refuses leaves as
// EngineStop{EngineError::kOutOfMemory}, except through the calls named Try.
#ifndef DORVANE_ENGINE_RUNTIME_MEMORY_H_
#define DORVANE_ENGINE_RUNTIME_MEMORY_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

inline constexpr int64_t kUnlimitedMemory = INT32_MAX;

struct MemoryBudget {
  int64_t limit = kUnlimitedMemory;
  int64_t reserve = 0;  // memory is low when no more than this is available
  int64_t used = 0;
  int64_t peak_used = 0;

  int64_t Available() const { return limit - used; }  // may be negative
};

const MemoryBudget& MemoryUseGet();

// A limit of -1 is unlimited, a reserve of -1 one that suits the limit. kBadArgument, and no
// change, unless the reserve is within [0, limit).
int MemoryLimitsSet(int64_t limit, int64_t reserve);

// The same, and starts a new peak.
int MemoryInit(int64_t limit, int64_t reserve);

bool MemoryIsLow();

// The heap is operator new and delete. Both calls answer null when it refuses, after telling the
// refusal hook; C_malloc fills with zeros. Who takes a block charges it.
void* C_malloc(size_t bytes);
void* HeapAllocate(size_t bytes);
void C_free(void* block);
void MemoryCharge(int64_t bytes);  // negative: gives back

// Called with the size of every request that the heap refuses; the host logs it.
void SetHeapRefusalHook(void (*hook)(size_t bytes));

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_MEMORY_H_
