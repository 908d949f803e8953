#include "engine/runtime/memory.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "engine/runtime/error.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr int64_t kDefaultReserve = 51'200;
constexpr size_t kSmallBytes = 16;
constexpr size_t kMediumBytes = 40;

struct MemoryState {
  MemoryBudget budget;
  void (*refusal_hook)(size_t bytes) = nullptr;
  MemPool small{"small", kPageLifetime, kSmallBytes, 100};
  MemPool medium{"medium", kPageLifetime, kMediumBytes, 30};
  MemPool large{"large", kPageLifetime};
  MemPool permanent_small{"permanent small", kPermanentLifetime, kSmallBytes, 100};
  MemPool permanent_medium{"permanent medium", kPermanentLifetime, kMediumBytes, 30};
  MemPool permanent_large{"permanent large", kPermanentLifetime};
  MemPool trials{"try", kPageLifetime};
};

constinit MemoryState g_memory;

void* AllocByClass(size_t bytes, MemPool& small, MemPool& medium, MemPool& large) {
  if (bytes <= kSmallBytes) return small.Alloc();
  if (bytes <= kMediumBytes) return medium.Alloc();
  return large.AllocSized(bytes);
}

}  // namespace

const MemoryBudget& MemoryUseGet() {
  return g_memory.budget;
}

int MemoryLimitsSet(int64_t limit, int64_t reserve) {
  if (limit == -1) limit = kUnlimitedMemory;
  if (reserve == -1) reserve = std::min(kDefaultReserve, limit / 2);
  if (limit < 1 || reserve < 0 || reserve >= limit) return Result(EngineError::kBadArgument);
  g_memory.budget.limit = limit;
  g_memory.budget.reserve = reserve;
  return 0;
}

int MemoryInit(int64_t limit, int64_t reserve) {
  if (const int error = MemoryLimitsSet(limit, reserve)) return error;
  g_memory.budget.peak_used = g_memory.budget.used;
  return 0;
}

bool MemoryIsLow() {
  return g_memory.budget.Available() <= g_memory.budget.reserve;
}

bool MemoryCanAllocate(size_t bytes) {
  if (static_cast<int64_t>(bytes) >= g_memory.budget.Available()) return false;
  void* block = MemAllocTry(bytes);
  MemFree(block);
  return block != nullptr;
}

void* HeapAllocate(size_t bytes) {
  void* block = ::operator new(bytes, std::nothrow);
  if (block == nullptr && g_memory.refusal_hook != nullptr) g_memory.refusal_hook(bytes);
  return block;
}

void* C_malloc(size_t bytes) {
  void* block = HeapAllocate(bytes);
  if (block != nullptr) std::memset(block, 0, bytes);
  return block;
}

void C_free(void* block) {
  ::operator delete(block);
}

void MemoryCharge(int64_t bytes) {
  MemoryBudget& budget = g_memory.budget;
  budget.used += bytes;
  budget.peak_used = std::max(budget.peak_used, budget.used);
}

void SetHeapRefusalHook(void (*hook)(size_t bytes)) {
  g_memory.refusal_hook = hook;
}

void* MemAlloc(size_t bytes) {
  return AllocByClass(bytes, g_memory.small, g_memory.medium, g_memory.large);
}

void* PermAlloc(size_t bytes) {
  return AllocByClass(bytes, g_memory.permanent_small, g_memory.permanent_medium,
                      g_memory.permanent_large);
}

void* MemAllocTry(size_t bytes) {
  return g_memory.trials.TryAllocSized(bytes);
}

void* MemCalloc(int64_t count, int64_t size) {
  // Counts come from data files; beyond 2 GB they are broken.
  const __int128 bytes = static_cast<__int128>(count) * size;
  if (bytes > INT32_MAX) throw EngineStop{EngineError::kOutOfMemory};
  const size_t wanted = bytes > 0 ? static_cast<size_t>(bytes) : 0;
  void* block = MemAlloc(wanted);
  std::memset(block, 0, wanted);
  return block;
}

void* MemRealloc(void* block, size_t bytes) {
  const bool of_page = (PoolOf(block)->lifetime() & kPageLifetime) != 0;
  void* grown = of_page ? MemAlloc(bytes) : PermAlloc(bytes);
  std::memcpy(grown, block, std::min(bytes, PoolObjectSize(block)));
  MemFree(block);
  return grown;
}

void MemFree(void* block) {
  PoolFree(block);
}

}  // namespace dorvane
