// The arena: long-lived pool blocks share a few large chunks, charged to the budget as a whole and
// given back together when the engine shuts down.
#ifndef DORVANE_ENGINE_RUNTIME_ARENA_H_
#define DORVANE_ENGINE_RUNTIME_ARENA_H_

#include <cstddef>

namespace dorvane {

// Takes the first, large chunk, so that start-up fails early on a machine without memory: 0 or
// kOutOfMemory. Without it the arena starts with its first allocation.
int ArenaCreate();

// Every block must have been freed.
void ArenaDestroy();

void* ArenaAlloc(size_t bytes);  // 16-byte aligned; null when the heap refuses
void ArenaFree(void* block);

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ARENA_H_
