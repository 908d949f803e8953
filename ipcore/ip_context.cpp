/*
 * Fills an IpContext with allocators, passes requests for memory on to them, and swaps the byte
 * order of image rows in place.
 */
#include "ipcore/ip_context.h"

#include <cstdlib>

#include "ipcore/ip_wide_loops.h"

namespace dorvane {
namespace {

void* StandardAllocate(size_t bytes, void*) {
  return std::malloc(bytes);
}
void* StandardAllocateZeroed(size_t count, size_t size, void*) {
  return std::calloc(count, size);
}
void StandardRelease(void* block, void*) {
  std::free(block);
}

}  // namespace

IpStatus IpContextInit(IpContext* context, const IpAllocators& memory, int (*progress)(void* user),
                       void* progress_user) {
  if (context == nullptr) return kIpNoContext;
  *context = IpContext{memory, progress, progress_user};
  // Each function is replaced separately, so a caller who supplies only `allocate` has its blocks
  // released by std::free.
  if (memory.allocate == nullptr) context->memory.allocate = StandardAllocate;
  if (memory.allocate_zeroed == nullptr) context->memory.allocate_zeroed = StandardAllocateZeroed;
  if (memory.release == nullptr) context->memory.release = StandardRelease;
  return kIpOk;
}

IP_WIDE_LOOPS
IpStatus IpConvertRows(IpContext*, void* first_row, uint32_t stride, int32_t row_count) {
  // A negative count must end here, as the cast to size_t below would make it huge.
  if (row_count < 1) return kIpOk;
  auto* words = static_cast<uint32_t*>(first_row);
  const size_t count = size_t{stride / 4} * static_cast<size_t>(row_count);
  // 0x11223344 becomes 0x44332211, and a second swap restores it, so one loop serves both
  // directions.
  for (size_t i = 0; i < count; ++i) words[i] = __builtin_bswap32(words[i]);
  return kIpOk;
}

void* IpCtxAlloc(IpContext* context, size_t bytes) {
  return context == nullptr ? nullptr : context->memory.allocate(bytes, context->memory.user);
}

void* IpCtxAllocZeroed(IpContext* context, size_t count, size_t size) {
  return context == nullptr ? nullptr
                            : context->memory.allocate_zeroed(count, size, context->memory.user);
}

// A null block stops here, so a caller's release function isn't handed one.
void IpCtxFree(IpContext* context, void* block) {
  if (context != nullptr && block != nullptr) context->memory.release(block, context->memory.user);
}

}  // namespace dorvane
