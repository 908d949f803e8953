/*
 * Runs a piece of work so that an exception or a processor fault becomes a result. RunGuarded puts
 * a FaultHandlers into its own frame, which links itself into g_fault; the outermost one also
 * installs the signal handlers and their stack. On a fault, OnFault jumps back to the sigsetjmp of
 * the innermost guard. The state is one global for the whole process, so guarded work has to run
 * on one thread at a time.
 */
#include "host/fault_guard.h"

#include <pthread.h>
#include <setjmp.h>
#include <signal.h>

#include <array>
#include <cstddef>

namespace dorvane {
namespace {

constexpr int kFaults[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};
constexpr size_t kSignalStackSize = 64 * 1024;

class FaultHandlers;

struct FaultState {
  FaultHandlers* handlers = nullptr;  // of the innermost guarded work
  // A handler needs a stack of its own when the work has used up the thread's.
  alignas(16) std::array<std::byte, kSignalStackSize> stack;
};
FaultState g_fault;

// The signal handlers, for as long as it lives. The host's own come back afterwards.
class FaultHandlers {
 public:
  FaultHandlers();
  ~FaultHandlers();
  FaultHandlers(const FaultHandlers&) = delete;
  FaultHandlers& operator=(const FaultHandlers&) = delete;

  sigjmp_buf way_out;

 private:
  static void OnFault(int signal, siginfo_t* info, void* context);
  void PassOn(int signal, siginfo_t* info, void* context) const;

  // Null for the outermost guard, the one that installs the handlers and puts the host's back.
  FaultHandlers* const outer_;
  // Signal handlers hold for the whole process, so OnFault compares this to tell the guarded
  // thread's faults from others.
  const pthread_t thread_;
  stack_t previous_stack_ = {};
  std::array<struct sigaction, std::size(kFaults)> previous_ = {};
};

FaultHandlers::FaultHandlers() : outer_(g_fault.handlers), thread_(pthread_self()) {
  g_fault.handlers = this;
  // An inner guard finds the handlers in place. Saving them again would record OnFault as the
  // host's own.
  if (outer_ != nullptr) return;
  stack_t stack = {};
  stack.ss_sp = g_fault.stack.data();
  stack.ss_size = g_fault.stack.size();
  sigaltstack(&stack, &previous_stack_);
  struct sigaction action = {};
  action.sa_sigaction = OnFault;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigemptyset(&action.sa_mask);
  for (size_t i = 0; i < previous_.size(); ++i) sigaction(kFaults[i], &action, &previous_[i]);
}

FaultHandlers::~FaultHandlers() {
  g_fault.handlers = outer_;
  if (outer_ != nullptr) return;
  // The handlers go back before the stack that they run on.
  for (size_t i = 0; i < previous_.size(); ++i) sigaction(kFaults[i], &previous_[i], nullptr);
  sigaltstack(&previous_stack_, nullptr);
}

void FaultHandlers::OnFault(int signal, siginfo_t* info, void* context) {
  FaultHandlers* innermost = g_fault.handlers;
  if (pthread_equal(innermost->thread_, pthread_self())) siglongjmp(innermost->way_out, 1);
  innermost->PassOn(signal, info, context);
}

// Another thread's fault is the host's.
void FaultHandlers::PassOn(int signal, siginfo_t* info, void* context) const {
  // The host's handlers are saved in the outermost guard alone.
  if (outer_ != nullptr) return outer_->PassOn(signal, info, context);
  for (size_t i = 0; i < previous_.size(); ++i) {
    if (kFaults[i] != signal) continue;
    const struct sigaction& previous = previous_[i];
    if ((previous.sa_flags & SA_SIGINFO) != 0) {
      previous.sa_sigaction(signal, info, context);
    } else if (previous.sa_handler == SIG_DFL || previous.sa_handler == SIG_IGN) {
      sigaction(signal, &previous, nullptr);  // and the fault happens again
    } else {
      previous.sa_handler(signal);
    }
  }
}

}  // namespace

WorkEnd RunGuarded(void (*work)(void* context), void* context) noexcept {
  FaultHandlers handlers;
  // The 1 saves the signal mask too. A signal is blocked while its handler runs, and the jump has
  // to unblock it, or a second fault of that kind would end the process.
  if (sigsetjmp(handlers.way_out, 1) != 0) return WorkEnd::kFault;
  try {
    work(context);
    return WorkEnd::kDone;
  } catch (...) {
    return WorkEnd::kException;
  }
}

}  // namespace dorvane
