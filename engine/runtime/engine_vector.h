// EngineVector<T>: a std::vector in the engine's memory. It takes from the partition that is
// current when it grows (partitions.h). Images, shapes, lists and profiles own their data in one.
#ifndef DORVANE_ENGINE_RUNTIME_ENGINE_VECTOR_H_
#define DORVANE_ENGINE_RUNTIME_ENGINE_VECTOR_H_

#include <vector>

#include "engine/runtime/partitions.h"

namespace dorvane {

template <typename T>
struct PartitionAllocator {
  using value_type = T;

  PartitionAllocator() = default;
  template <typename U>
  PartitionAllocator(const PartitionAllocator<U>&) {}

  T* allocate(size_t count) {
    static_assert(alignof(T) <= 16);
    return static_cast<T*>(PartitionAllocOwned(count * sizeof(T)));
  }
  void deallocate(T* data, size_t) { PoolFree(data); }

  friend bool operator==(const PartitionAllocator&, const PartitionAllocator&) { return true; }
};

template <typename T>
using EngineVector = std::vector<T, PartitionAllocator<T>>;

// Gives a vector's memory back. Assigning {} would keep it for the next use.
template <typename T>
void VectorFree(EngineVector<T>& vector) {
  EngineVector<T>().swap(vector);
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_ENGINE_VECTOR_H_
