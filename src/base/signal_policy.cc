/*
 * Answers from one process-wide policy whether a handler may be installed, whether it runs on an
 * alternate stack and how large that stack is. The policy is read afresh on each call and without
 * a lock, so it must not change while these functions run. The hook for fatal signals is kept
 * apart from it in an atomic.
 */
#include "base/signal_policy.h"

#include <unistd.h>

#include <atomic>
#include <csignal>

#include "absl/strings/str_split.h"
#include "absl/strings/string_view.h"
#include "absl/strings/strip.h"
#include "base/allocator_extension.h"

// A runtime that shares the process and keeps thread stacks of its own defines
// this. Handlers must never run on those.
extern "C" void x_foreign_runtime_init() __attribute__((weak));

namespace {

constexpr size_t kAlternateStackSize = 64 * 1024;

void* ReturnArgument(void* argument) { return argument; }

// Starts as a function instead of null, so the result of GetFailureHook() can be called before
// anyone sets a hook.
std::atomic<FailureHook> failure_hook{&ReturnArgument};

bool IsFailureSignal(int signal) {
  switch (signal) {
    case SIGILL:
    case SIGTRAP:
    case SIGABRT:
    case SIGBUS:
    case SIGFPE:
    case SIGSEGV:
    case SIGTERM:
      return true;
    default:
      return false;
  }
}

}  // namespace

SignalPolicy& CurrentSignalPolicy() {
  static SignalPolicy* const policy = new SignalPolicy;
  return *policy;
}

bool ShouldInstallSignalHandler(const std::string& user, int signal) {
  const SignalPolicy& policy = CurrentSignalPolicy();
  bool allowed = user == "hup" || user == "pipe";
  if (!allowed && !policy.list_decides) return false;
  // The last match decides: for user "a" and signal 30, the list "a,-30" first allows and then
  // forbids.
  for (absl::string_view item : absl::StrSplit(policy.users, ',')) {
    const bool forbids = absl::ConsumePrefix(&item, "-");
    if (item == user || item == std::to_string(signal)) allowed = !forbids;
  }
  return allowed;
}

bool ShouldInstallSignalHandlerNow(const std::string& user, int signal) {
  if (!ShouldInstallSignalHandler(user, signal)) return false;
  struct sigaction current;
  if (sigaction(signal, nullptr, &current) != 0) return true;
  return current.sa_handler == SIG_DFL || current.sa_handler == SIG_IGN;
}

bool UseAlternateSignalStack(int signal) {
  // The foreign runtime overrides both the policy and the kind of signal.
  if (x_foreign_runtime_init != nullptr) return true;
  return CurrentSignalPolicy().alternate_stacks && IsFailureSignal(signal);
}

bool NeedsAlternateSignalStack() {
  const SignalPolicy& policy = CurrentSignalPolicy();
  return policy.list_decides && policy.alternate_stacks &&
         !policy.users.empty();
}

size_t AlternateSignalStackSize() {
  const size_t page = getpagesize();
  // Rounds up to whole pages before multiplying: with pages of 4096, (65536 + 4095) / 4096 is 16,
  // which gives 65536 again.
  return (kAlternateStackSize + page - 1) / page * page *
         allocator_extension::StackSizeMultiplier();
}

void SetFailureHook(FailureHook hook) { failure_hook = hook; }

FailureHook GetFailureHook() { return failure_hook; }
