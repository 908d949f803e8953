// Blocks without a type, for the few callers that hand plain bytes across an interface.
//
// MemAlloc takes memory of the page, PermAlloc memory that lives until the engine shuts down. All
// of them go back through MemFree, which ignores null. Only tests call MemAlloc, PermAlloc,
// MemCalloc and MemRealloc so far.
#ifndef DORVANE_ENGINE_RUNTIME_PLAIN_MEMORY_H_
#define DORVANE_ENGINE_RUNTIME_PLAIN_MEMORY_H_

#include <cstddef>
#include <cstdint>

namespace dorvane {

void* MemAlloc(size_t bytes);
void* PermAlloc(size_t bytes);
void* MemAllocTry(size_t bytes);
void* MemCalloc(int64_t count, int64_t size);
void* MemRealloc(void* block, size_t bytes);
void MemFree(void* block);

bool MemoryCanAllocate(size_t bytes);  // by the budget, and by the heap

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_PLAIN_MEMORY_H_
