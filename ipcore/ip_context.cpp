#include "ipcore/ip_context.h"

#include <cstdlib>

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

template <bool kComplement>
void ConvertWords(const uint32_t* source, uint32_t* destination, size_t word_count) {
  for (size_t i = 0; i < word_count; ++i) {
    const uint32_t word = __builtin_bswap32(source[i]);
    destination[i] = kComplement ? ~word : word;
  }
}

}  // namespace

IpStatus IpContextInit(IpContext* context, const IpAllocators& memory, int (*progress)(void* user),
                       void* progress_user) {
  if (context == nullptr) return kIpNoContext;
  *context = IpContext{memory, progress, progress_user, true};
  if (memory.allocate == nullptr) context->memory.allocate = StandardAllocate;
  if (memory.allocate_zeroed == nullptr) context->memory.allocate_zeroed = StandardAllocateZeroed;
  if (memory.release == nullptr) context->memory.release = StandardRelease;
  return kIpOk;
}

IpStatus IpContextSetOption(IpContext* context, bool wide_words) {
  if (context == nullptr) return kIpNoContext;
  context->wide_words = wide_words;
  return kIpOk;
}

uint32_t IpContextWordSize(const IpContext* context) {
  return context->wide_words ? 8 : 4;
}

uint32_t IpQueryWordSize(const IpContext* context, const void* first, size_t stride,
                         const void* second, uintptr_t third) {
  const uintptr_t low_bits =
      reinterpret_cast<uintptr_t>(first) | stride | reinterpret_cast<uintptr_t>(second) | third;
  return (low_bits & 7) == 0 ? IpContextWordSize(context) : 4;
}

IpStatus IpConvertRows(IpContext*, void* first_row, uint32_t stride, int32_t row_count) {
  if (row_count < 1) return kIpOk;
  auto* words = static_cast<uint32_t*>(first_row);
  ConvertWords<false>(words, words, size_t{stride / 4} * static_cast<size_t>(row_count));
  return kIpOk;
}

IpRowConverter IpSelectRowConverter(bool complement) {
  return complement ? ConvertWords<true> : ConvertWords<false>;
}

void* IpCtxAlloc(IpContext* context, size_t bytes) {
  return context == nullptr ? nullptr : context->memory.allocate(bytes, context->memory.user);
}

void* IpCtxAllocZeroed(IpContext* context, size_t count, size_t size) {
  return context == nullptr ? nullptr
                            : context->memory.allocate_zeroed(count, size, context->memory.user);
}

void IpCtxFree(IpContext* context, void* block) {
  if (context != nullptr && block != nullptr) context->memory.release(block, context->memory.user);
}

}  // namespace dorvane
