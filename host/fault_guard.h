// Keeps whatever goes wrong in a piece of work from the host: exceptions, and faults of the
// processor such as an access to memory that isn't there.
//
// After a fault the work's own frames are gone without their destructors. What must be released
// belongs to the caller, and what the work was changing can't be relied on.
#ifndef DORVANE_HOST_FAULT_GUARD_H_
#define DORVANE_HOST_FAULT_GUARD_H_

namespace dorvane {

enum class WorkEnd { kDone, kException, kFault };

// May be used within guarded work.
WorkEnd RunGuarded(void (*work)(void* context), void* context) noexcept;

template <typename Work>
WorkEnd RunGuarded(Work work) noexcept {
  return RunGuarded([](void* context) { (*static_cast<Work*>(context))(); }, &work);
}

}  // namespace dorvane

#endif  // DORVANE_HOST_FAULT_GUARD_H_
