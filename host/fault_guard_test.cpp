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

[[gnu::noinline]] int UseUpTheStack(int depth) {
  volatile char room[4096] = {};
  room[0] = static_cast<char>(depth);
  return depth < 0 ? room[0] : UseUpTheStack(depth + 1) + room[0];
}

TEST(FaultGuardTest, NothingLeavesTheWork) {
  const ForbiddenPage page;
  for (int round = 0; round < 3; ++round) {
    EXPECT_TRUE(RunGuarded([] {}));
    EXPECT_FALSE(RunGuarded([] { throw std::runtime_error("lost"); }));
    EXPECT_FALSE(RunGuarded([&] { page.Write(); }));
    EXPECT_FALSE(RunGuarded([] { UseUpTheStack(0); }));
    bool went_on = false;
    EXPECT_TRUE(RunGuarded([&] {
      EXPECT_FALSE(RunGuarded([&] { page.Write(); }));
      went_on = true;
    }));
    EXPECT_TRUE(went_on);
  }
}

int g_signals_of_host = 0;

TEST(FaultGuardTest, HandlersOfTheHostStayInForceOutsideAndForOtherThreads) {
  g_signals_of_host = 0;
  struct sigaction ours = {}, before = {}, after = {};
  ours.sa_handler = [](int) { ++g_signals_of_host; };
  sigaction(SIGFPE, &ours, &before);
  EXPECT_TRUE(RunGuarded([] { std::thread([] { raise(SIGFPE); }).join(); }));
  EXPECT_EQ(g_signals_of_host, 1);
  EXPECT_FALSE(RunGuarded([] { raise(SIGFPE); }));
  EXPECT_EQ(g_signals_of_host, 1);
  sigaction(SIGFPE, &before, &after);
  EXPECT_EQ(after.sa_handler, ours.sa_handler);
}

}  // namespace
}  // namespace dorvane
