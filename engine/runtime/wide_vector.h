// WideVector<T>: an EngineVector for records that are aligned to more than 16 bytes, as those are
// that wide registers load.
#ifndef DORVANE_ENGINE_RUNTIME_WIDE_VECTOR_H_
#define DORVANE_ENGINE_RUNTIME_WIDE_VECTOR_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "engine/runtime/partitions.h"

namespace dorvane {

// Partitions give memory on multiples of 16. So there is some more of it, and the word before the
// records leads to its start.
template <typename T>
struct WideAllocator {
  using value_type = T;
  static_assert(alignof(T) > 16);

  WideAllocator() = default;
  template <typename U>
  WideAllocator(const WideAllocator<U>&) {}

  T* allocate(size_t count) {
    char* const start = static_cast<char*>(PartitionAllocOwned(count * sizeof(T) + alignof(T)));
    char* const records = start + alignof(T) - reinterpret_cast<uintptr_t>(start) % alignof(T);
    reinterpret_cast<void**>(records)[-1] = start;
    return reinterpret_cast<T*>(records);
  }
  void deallocate(T* records, size_t) { PoolFree(reinterpret_cast<void**>(records)[-1]); }

  friend bool operator==(const WideAllocator&, const WideAllocator&) { return true; }
};

template <typename T>
using WideVector = std::vector<T, WideAllocator<T>>;

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_WIDE_VECTOR_H_
