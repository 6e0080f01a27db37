#ifndef THREAD_THREAD_STACKS_H_
#define THREAD_THREAD_STACKS_H_

#include <functional>

#include "absl/time/time.h"
#include "base/stack_trace.h"
#include "thread/live_thread.h"

// The stacks of running threads. A signal interrupts them, and each records its
// own:
//
//   const auto print = [](const LiveThread& thread, const ThreadStack* stack) {
//     PrintThreadStack(thread, stack, &WriteToStderr, nullptr);
//   };
//   DumpThreadStacks(WhenBusy::kWait, absl::Seconds(1), print);
//
// The host's process may need that signal itself: unless the signal policy
// admits the user "stackdump", only the calling thread's stack can be had.
struct ThreadStack {
  void* pc;  // Where the thread was interrupted; null for the calling thread.
  void* frames[kMaxStackFrames];
  int depth;
};

// Makes other threads' stacks available, if the policy admits it, and offers
// all of them to whoever handles fatal signals. Repeated calls do nothing.
void SetUpThreadStacks();

// Calls `print` for every registered thread, with null where no stack came
// within `wait`. Returns the number of those, or -1 if others use the registry
// and the caller gives up then.
using ThreadStackPrinter =
    std::function<void(const LiveThread& thread, const ThreadStack* stack)>;
int DumpThreadStacks(WhenBusy when_busy, absl::Duration wait,
                     const ThreadStackPrinter& print);

// Takes the stack of another thread, which must be registered. False if none
// came.
bool CaptureThreadStack(const LiveThread& thread, WhenBusy when_busy,
                        absl::Duration wait, ThreadStack* stack);

// Writes a thread's name, its stack, if there is one, and that of its creator.
void PrintThreadStack(const LiveThread& thread, const ThreadStack* stack,
                      DebugWriter writer, void* argument);

#endif  // THREAD_THREAD_STACKS_H_
