#ifndef BASE_SIGNAL_POLICY_H_
#define BASE_SIGNAL_POLICY_H_

#include <cstddef>
#include <string>

// Which signal handlers this library may install in a process that belongs to
// its host. Unless `list_decides` is set, only the users "hup" and "pipe" may.
struct SignalPolicy {
  // Users and signal numbers, separated by commas; a '-' in front forbids.
  // Later items win.
  std::string users = "failure,profiling,rtselectserver,stackdump";
  bool list_decides = false;
  // Whether handlers of failure signals get a stack of their own.
  bool alternate_stacks = true;
};

// The process's policy. Change it before the first thread starts.
SignalPolicy& CurrentSignalPolicy();

bool ShouldInstallSignalHandler(const std::string& user, int signal);
// Also asks that nobody else handles the signal yet.
bool ShouldInstallSignalHandlerNow(const std::string& user, int signal);

// Whether the signal's handler runs on the alternate stack.
bool UseAlternateSignalStack(int signal);
// Whether new threads need an alternate stack, and its size in bytes.
bool NeedsAlternateSignalStack();
size_t AlternateSignalStackSize();

// What a handler of fatal signals calls to describe the process. It receives
// and returns the handler's own argument. Unless replaced, it does nothing
// else.
using FailureHook = void* (*)(void* argument);
void SetFailureHook(FailureHook hook);
FailureHook GetFailureHook();

#endif  // BASE_SIGNAL_POLICY_H_
