// Work on many things at a time.
#ifndef DORVANE_DATAKIT_IN_PARALLEL_H_
#define DORVANE_DATAKIT_IN_PARALLEL_H_

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <thread>
#include <vector>

namespace dorvane::datakit {

// Calls work(i) for each i below `count`, on all processors.
template <typename Work>
void InParallel(size_t count, Work work) {
  std::atomic<size_t> next = 0;
  std::vector<std::jthread> threads;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    threads.emplace_back([&] {
      for (size_t item = next++; item < count; item = next++) work(item);
    });
  }
}

}  // namespace dorvane::datakit

#endif  // DORVANE_DATAKIT_IN_PARALLEL_H_
