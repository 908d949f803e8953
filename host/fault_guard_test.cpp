/*
 * Provokes real faults, by a write to a forbidden page and by endless recursion, and checks that
 * RunGuarded reports them and that the host's signal handlers stay in force around it.
 */
#include "host/fault_guard.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>

#include <stdexcept>
#include <thread>

namespace dorvane {
namespace {

// An address that the processor refuses to write to.
class ForbiddenPage {
 public:
  ForbiddenPage() : page_(mmap(nullptr, 4096, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) {}
  ~ForbiddenPage() { munmap(page_, 4096); }
  void Write() const { *static_cast<volatile int*>(page_) = 1; }

 private:
  void* page_;
};

// Started at 0, the depth grows and the recursion goes on until the stack is full. The volatile
// array and the addition after the call keep it from becoming a loop.
[[gnu::noinline]] int UseUpTheStack(int depth) {
  volatile char room[4096] = {};
  room[0] = static_cast<char>(depth);
  return depth < 0 ? room[0] : UseUpTheStack(depth + 1) + room[0];
}

TEST(FaultGuardTest, NothingLeavesTheWork) {
  const ForbiddenPage page;
  for (int round = 0; round < 3; ++round) {
    EXPECT_EQ(RunGuarded([] {}), WorkEnd::kDone);
    EXPECT_EQ(RunGuarded([] { throw std::runtime_error("lost"); }), WorkEnd::kException);
    EXPECT_EQ(RunGuarded([&] { page.Write(); }), WorkEnd::kFault);
    EXPECT_EQ(RunGuarded([] { UseUpTheStack(0); }), WorkEnd::kFault);
    bool went_on = false;
    // The inner fault may end the inner work alone; the outer one has to go on after it.
    RunGuarded([&] {
      EXPECT_EQ(RunGuarded([&] { page.Write(); }), WorkEnd::kFault);
      went_on = true;
    });
    EXPECT_TRUE(went_on);
  }
}

int g_signals_of_host = 0;

TEST(FaultGuardTest, HandlersOfTheHostStayInForceOutsideAndForOtherThreads) {
  g_signals_of_host = 0;
  struct sigaction ours = {}, before = {}, after = {};
  ours.sa_handler = [](int) { ++g_signals_of_host; };
  sigaction(SIGFPE, &ours, &before);
  // raise() signals the calling thread, here one without a guard, so OnFault passes the signal on
  // and the host's handler counts 1.
  EXPECT_EQ(RunGuarded([] { std::thread([] { raise(SIGFPE); }).join(); }), WorkEnd::kDone);
  EXPECT_EQ(g_signals_of_host, 1);
  EXPECT_EQ(RunGuarded([] { raise(SIGFPE); }), WorkEnd::kFault);
  EXPECT_EQ(g_signals_of_host, 1);
  // Restores what was there before the test and fetches the handler that was in force, which must
  // be the host's again.
  sigaction(SIGFPE, &before, &after);
  EXPECT_EQ(after.sa_handler, ours.sa_handler);
}

}  // namespace
}  // namespace dorvane
