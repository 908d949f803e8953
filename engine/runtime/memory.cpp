/*
 * Keeps one process-wide record of limit, reserve, use and peak, and wraps the global heap.
 * Allocating or freeing here moves no counter, so whoever takes a block must pass its size to
 * MemoryCharge, and the negative of that size when giving it back.
 */
#include "engine/runtime/memory.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "engine/runtime/error.h"

namespace dorvane {
namespace {

constexpr int64_t kDefaultReserve = 51'200;

struct MemoryState {
  MemoryBudget budget;
  void (*refusal_hook)(size_t bytes) = nullptr;
};

constinit MemoryState g_memory;

}  // namespace

const MemoryBudget& MemoryUseGet() {
  return g_memory.budget;
}

int MemoryLimitsSet(int64_t limit, int64_t reserve) {
  if (limit == -1) limit = kUnlimitedMemory;
  // Runs once the limit is resolved: a limit of 1000 gives a reserve of 500, an unlimited one
  // 51200.
  if (reserve == -1) reserve = std::min(kDefaultReserve, limit / 2);
  if (limit < 1 || reserve < 0 || reserve >= limit) return Result(EngineError::kBadArgument);
  g_memory.budget.limit = limit;
  g_memory.budget.reserve = reserve;
  return 0;
}

int MemoryInit(int64_t limit, int64_t reserve) {
  if (const int error = MemoryLimitsSet(limit, reserve)) return error;
  // The new peak starts from current use, not zero, since blocks may still be charged.
  g_memory.budget.peak_used = g_memory.budget.used;
  return 0;
}

bool MemoryIsLow() {
  return g_memory.budget.Available() <= g_memory.budget.reserve;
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

}  // namespace dorvane
