// A heap that refuses on demand: the nth request after FailingHeap begins, and no other unless it
// stays empty, gets nothing, whether it comes from a pool, a vector or a plain new. A program that includes this
// gets its operator new and delete from here.
//
//   for (int n = 1;; ++n) {
//     FailingHeap heap(n);
//     ... the work; it must end in its error ...
//     if (!heap.Refused()) break;  // the work needs fewer than n requests
//   }
#ifndef DORVANE_TESTKIT_FAILING_HEAP_H_
#define DORVANE_TESTKIT_FAILING_HEAP_H_

namespace dorvane::testkit {

class FailingHeap {
 public:
  explicit FailingHeap(int nth_request, bool stays_empty = false);
  ~FailingHeap();
  FailingHeap(const FailingHeap&) = delete;
  FailingHeap& operator=(const FailingHeap&) = delete;

  bool Refused() const;
};

}  // namespace dorvane::testkit

#endif  // DORVANE_TESTKIT_FAILING_HEAP_H_
