// A heap that refuses on demand: the nth request after FailingHeap begins, and no other unless it
// stays empty, gets nothing, whether it comes from a pool, a vector or a plain new. A program that
// includes this gets its operator new and delete from here.
//
//   const int refusals = RefuseEachRequest([&] { ... the work ... });
#ifndef DORVANE_TESTKIT_FAILING_HEAP_H_
#define DORVANE_TESTKIT_FAILING_HEAP_H_

#include <stdexcept>

#include "engine/runtime/error.h"

namespace dorvane::testkit {

class FailingHeap {
 public:
  explicit FailingHeap(int nth_request, bool stays_empty = false);
  ~FailingHeap();
  FailingHeap(const FailingHeap&) = delete;
  FailingHeap& operator=(const FailingHeap&) = delete;

  bool Refused() const;
};

// Does the work again and again, refusing its first request, then its second, until it needs no
// more. Each time it must stop for lack of memory. Answers how many requests there were.
template <typename Work>
int RefuseEachRequest(Work work) {
  for (int refusals = 0;; ++refusals) {
    const FailingHeap heap(refusals + 1);
    try {
      work();
      if (!heap.Refused()) return refusals;
    } catch (const EngineStop& stop) {
      if (stop.code == EngineError::kOutOfMemory) continue;
      throw;
    }
    throw std::logic_error("the work went on without its memory");
  }
}

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_FAILING_HEAP_H_
