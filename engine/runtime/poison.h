// Marks memory that nobody may touch, for the address sanitizer. Does nothing without it.
#ifndef DORVANE_ENGINE_RUNTIME_POISON_H_
#define DORVANE_ENGINE_RUNTIME_POISON_H_

#include <cstddef>

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#define DORVANE_UNCHECKED __attribute__((no_sanitize("address"), noinline))
#else
#define DORVANE_UNCHECKED
#endif

namespace dorvane {

inline void PoisonMemory([[maybe_unused]] const void* start, [[maybe_unused]] size_t bytes) {
#if defined(__SANITIZE_ADDRESS__)
  __asan_poison_memory_region(start, bytes);
#endif
}

inline void UnpoisonMemory([[maybe_unused]] const void* start, [[maybe_unused]] size_t bytes) {
#if defined(__SANITIZE_ADDRESS__)
  __asan_unpoison_memory_region(start, bytes);
#endif
}

}  // namespace dorvane

#endif  // DORVANE_ENGINE_RUNTIME_POISON_H_
