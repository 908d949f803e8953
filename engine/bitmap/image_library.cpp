/*
 * Routes the image library's allocations to the engine's partition functions through one shared
 * context, and turns library statuses into engine return codes or a thrown EngineStop.
 */
#include "engine/bitmap/image_library.h"

#include <cstring>

#include "engine/runtime/error.h"
#include "engine/runtime/partitions.h"

namespace dorvane {
namespace {

void* Allocate(size_t bytes, void*) {
  return PartitionAllocTry(bytes);
}

void* AllocateZeroed(size_t count, size_t size, void*) {
  void* block = PartitionAllocTry(count * size);
  if (block != nullptr) std::memset(block, 0, count * size);
  return block;
}

void Release(void* block, void*) {
  PoolFree(block);
}

// Initialised at compile time, so it is ready before any dynamic initialiser could ask for it.
constinit IpContext g_context{.memory = {Allocate, AllocateZeroed, Release}};

}  // namespace

IpContext* EngineIpContext() {
  return &g_context;
}

int IpResult(IpStatus status) {
  if (status == kIpNoMemory) throw EngineStop{EngineError::kOutOfMemory};
  return status == kIpOk ? 0 : -8;
}

}  // namespace dorvane
