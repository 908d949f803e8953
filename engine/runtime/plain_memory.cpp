/*
 * Sorts untyped requests by size into pools of fixed slots or single blocks, with one set for the
 * page and one for permanent memory. A block leads back to its pool, so freeing and resizing need
 * no word on where it came from. Trial requests have their own pool and answer null where the
 * others throw.
 */
#include "engine/runtime/plain_memory.h"

#include <algorithm>
#include <cstring>

#include "engine/runtime/error.h"
#include "engine/runtime/memory.h"
#include "engine/runtime/pool.h"

namespace dorvane {
namespace {

constexpr size_t kSmallBytes = 16;
constexpr size_t kMediumBytes = 40;

struct Pools {
  MemPool small{"small", kPageLifetime, kSmallBytes, 100};
  MemPool medium{"medium", kPageLifetime, kMediumBytes, 30};
  MemPool large{"large", kPageLifetime};
  MemPool permanent_small{"permanent small", kPermanentLifetime, kSmallBytes, 100};
  MemPool permanent_medium{"permanent medium", kPermanentLifetime, kMediumBytes, 30};
  MemPool permanent_large{"permanent large", kPermanentLifetime};
  MemPool trials{"try", kPageLifetime};
};

constinit Pools g_pools;

// 16 bytes go to small, 17 to medium and 41 to large; 0 still takes a small slot.
void* AllocByClass(size_t bytes, MemPool& small, MemPool& medium, MemPool& large) {
  if (bytes <= kSmallBytes) return small.Alloc();
  if (bytes <= kMediumBytes) return medium.Alloc();
  return large.AllocSized(bytes);
}

}  // namespace

void* MemAlloc(size_t bytes) {
  return AllocByClass(bytes, g_pools.small, g_pools.medium, g_pools.large);
}

void* PermAlloc(size_t bytes) {
  return AllocByClass(bytes, g_pools.permanent_small, g_pools.permanent_medium,
                      g_pools.permanent_large);
}

void* MemAllocTry(size_t bytes) {
  return g_pools.trials.TryAllocSized(bytes);
}

void* MemCalloc(int64_t count, int64_t size) {
  // Counts come from data files; beyond 2 GB they are broken.
  const __int128 bytes = static_cast<__int128>(count) * size;
  if (bytes > INT32_MAX) throw EngineStop{EngineError::kOutOfMemory};
  // A zero or negative product becomes 0 bytes, for which MemAlloc still returns a block.
  const size_t wanted = bytes > 0 ? static_cast<size_t>(bytes) : 0;
  void* block = MemAlloc(wanted);
  std::memset(block, 0, wanted);
  return block;
}

void* MemRealloc(void* block, size_t bytes) {
  // The block must be live and not null, since its pool is found through the word ahead of it.
  const bool of_page = (PoolOf(block)->lifetime() & kPageLifetime) != 0;
  void* grown = of_page ? MemAlloc(bytes) : PermAlloc(bytes);
  // A small block reports its slot size, so growing 15 bytes to 100 copies 16. The old block is
  // freed last and survives a throw from the allocation.
  std::memcpy(grown, block, std::min(bytes, PoolObjectSize(block)));
  MemFree(block);
  return grown;
}

void MemFree(void* block) {
  PoolFree(block);
}

bool MemoryCanAllocate(size_t bytes) {
  if (static_cast<int64_t>(bytes) >= MemoryUseGet().Available()) return false;
  void* block = MemAllocTry(bytes);
  // Only a probe: the block goes back at once, so a later request may still be refused.
  MemFree(block);
  return block != nullptr;
}

}  // namespace dorvane
