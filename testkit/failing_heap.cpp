/*
 * Replaces operator new and delete by versions over malloc and free in which a chosen request can
 * fail. The forms of new defined here go through Take, which counts down a number that the
 * FailingHeap sets and its destructor clears. The state is per thread, so requests of other
 * threads neither count nor fail.
 */
#include "testkit/failing_heap.h"

#include <cstdlib>
#include <new>

namespace dorvane::testkit {
namespace {

thread_local int g_requests_until_refusal = 0;
thread_local bool g_refused = false;
thread_local bool g_stays_empty = false;

void* Take(std::size_t bytes) noexcept {
  // Zero means nothing is to fail. Set to 3, it lets two requests pass and refuses the third,
  // which leaves it at 0.
  if (g_requests_until_refusal > 0 && --g_requests_until_refusal == 0) {
    g_refused = true;
    // At 1 again, the very next request is refused too.
    if (g_stays_empty) g_requests_until_refusal = 1;
    return nullptr;
  }
  // malloc may answer null for 0 bytes, which would pass for a refusal.
  return std::malloc(bytes > 0 ? bytes : 1);
}

void* TakeOrThrow(std::size_t bytes) {
  void* block = Take(bytes);
  if (block == nullptr) throw std::bad_alloc();
  return block;
}

}  // namespace

FailingHeap::FailingHeap(int nth_request, bool stays_empty) {
  g_refused = false;
  g_stays_empty = stays_empty;
  g_requests_until_refusal = nth_request;
}
FailingHeap::~FailingHeap() {
  g_requests_until_refusal = 0;
}
bool FailingHeap::Refused() const {
  return g_refused;
}

}  // namespace dorvane::testkit

void* operator new(std::size_t bytes) {
  return dorvane::testkit::TakeOrThrow(bytes);
}
void* operator new[](std::size_t bytes) {
  return dorvane::testkit::TakeOrThrow(bytes);
}
void* operator new(std::size_t bytes, const std::nothrow_t&) noexcept {
  return dorvane::testkit::Take(bytes);
}
void* operator new[](std::size_t bytes, const std::nothrow_t&) noexcept {
  return dorvane::testkit::Take(bytes);
}
void operator delete(void* block) noexcept {
  std::free(block);
}
void operator delete[](void* block) noexcept {
  std::free(block);
}
void operator delete(void* block, std::size_t) noexcept {
  std::free(block);
}
void operator delete[](void* block, std::size_t) noexcept {
  std::free(block);
}
void operator delete(void* block, const std::nothrow_t&) noexcept {
  std::free(block);
}
void operator delete[](void* block, const std::nothrow_t&) noexcept {
  std::free(block);
}
