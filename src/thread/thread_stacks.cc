/*
 * Collects stacks by sending a signal to one thread at a time and letting its handler copy the
 * stack into a single shared request. CaptureThreadStack holds the request's mutex, names the
 * target, sends the signal and waits on a semaphore that the handler posts. DumpThreadStacks does
 * this for each registered thread but the caller, whose stack it takes directly. SetUpThreadStacks
 * must have run first, or other threads come out without a stack.
 */
#include "thread/thread_stacks.h"

#include <semaphore.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <string>

#include "absl/base/attributes.h"
#include "absl/base/call_once.h"
#include "absl/strings/str_format.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "base/log.h"
#include "base/memory_map.h"
#include "base/signal_policy.h"

namespace {

constexpr int kStackSignal = 30;
// Bounds how long a wait goes on after its thread has ended.
constexpr absl::Duration kLifeCheckInterval = absl::Milliseconds(20);

// The one request for a stack that can be under way. Whoever sets `target` back
// to null, the interrupted thread or the one that waits no longer, decides
// whether `stack` will be written; `written` then follows.
struct Request {
  std::atomic<const LiveThread*> target{nullptr};
  ThreadStack stack;
  // A semaphore, because sem_post may be called in a signal handler and a mutex may not.
  sem_t written;
};

// Held from naming the target until the stack has been copied out, so that requests never overlap.
ABSL_CONST_INIT absl::Mutex request_mutex(absl::kConstInit);
Request request;
std::atomic<bool> handler_installed{false};

// Just one side can swap the target for null, and the other then sees that it lost. A signal that
// arrives late finds null or another thread as the target and writes nothing.
bool ClaimRequest(const LiveThread* thread) {
  return request.target.compare_exchange_strong(thread, nullptr);
}

// Runs on the interrupted thread.
ABSL_ATTRIBUTE_NOINLINE void RecordOwnStack(int, siginfo_t*, void*) {
  // The interrupted code may be about to read errno, which the calls below can change.
  const int saved_errno = errno;
  const LiveThread* const self = LiveThread::Current();
  if (self != nullptr && ClaimRequest(self)) {
    // This function and the kernel's way back from it stand in front.
    void* frames[kMaxStackFrames + 1];
    const int depth = CaptureStack(frames, kMaxStackFrames + 1, 2);
    // The first frame is the point of interruption and the others are its callers. With 5 captured
    // frames, one goes to `pc` and 4 to `frames`; with none, `pc` is null and the depth is 0, not
    // -1.
    ThreadStack& stack = request.stack;
    stack.pc = depth > 0 ? frames[0] : nullptr;
    stack.depth = std::max(depth - 1, 0);
    std::copy_n(frames + 1, stack.depth, stack.frames);
    sem_post(&request.written);
  }
  errno = saved_errno;
}

// Signal 0 delivers nothing and just tells whether the thread still exists. With a wait of 50 ms
// the sleeps end after about 20, 40 and 50 ms, and a last attempt that does not sleep follows. An
// interrupted sleep simply goes round again.
bool WaitForStack(const LiveThread& thread, absl::Time deadline) {
  while (SignalLiveThread(thread, 0)) {
    const absl::Time now = absl::Now();
    const timespec until =
        absl::ToTimespec(std::min(deadline, now + kLifeCheckInterval));
    if (sem_timedwait(&request.written, &until) == 0) return true;
    if (now >= deadline) return false;
  }
  return false;
}

bool InstallHandler() {
  if (!ShouldInstallSignalHandlerNow("stackdump", kStackSignal)) return false;
  // The semaphore must exist before the handler that posts it.
  if (sem_init(&request.written, 0, 0) != 0) return false;
  struct sigaction action = {};
  action.sa_sigaction = &RecordOwnStack;
  action.sa_flags = SA_SIGINFO | SA_RESTART;
  if (UseAlternateSignalStack(kStackSignal)) action.sa_flags |= SA_ONSTACK;
  sigfillset(&action.sa_mask);
  // Other signals wait until the stack is written. These stay deliverable, since a fault raised
  // while its signal is blocked would end the process without running its handler.
  for (const int signal :
       {SIGILL, SIGTRAP, SIGABRT, SIGBUS, SIGFPE, SIGSEGV, SIGTERM, SIGPROF}) {
    sigdelset(&action.sa_mask, signal);
  }
  return sigaction(kStackSignal, &action, nullptr) == 0;
}

void LogWarning(const char* text, void*) { LOG(WARNING) << text; }

// Several threads may fail at once; the first one tells it all.
void* LogAllThreads(void* argument) {
  ABSL_CONST_INIT static absl::Mutex mutex(absl::kConstInit);
  if (!mutex.TryLock()) return argument;
  // Gives up rather than waits, because the failing thread may itself hold the locks needed here.
  // A result of -1 logs no count.
  const int without_stack =
      DumpThreadStacks(WhenBusy::kGiveUp, absl::Milliseconds(10),
                       [](const LiveThread& thread, const ThreadStack* stack) {
                         PrintThreadStack(thread, stack, &LogWarning, nullptr);
                       });
  if (without_stack > 0) {
    LOG(WARNING) << "---- no stack trace for " << without_stack
                 << " threads ----\n";
  }
  DumpMemoryMap(&LogWarning, nullptr);
  mutex.Unlock();
  return argument;
}

// Breaks a line before it would reach 80 characters. With no PC and addresses of 14 characters,
// each takes 15 with its blank: four bring the line to 5 + 60 = 65, and a fifth would make it 80,
// so it starts the next line.
std::string FormatAddresses(const ThreadStack& stack) {
  std::string text =
      stack.pc == nullptr ? "     " : absl::StrFormat("  PC: %p", stack.pc);
  size_t line_start = 0;
  for (int i = 0; i < stack.depth; ++i) {
    const std::string address = absl::StrFormat(" %p", stack.frames[i]);
    if (text.size() + address.size() - line_start >= 80) {
      text += "\n";
      line_start = text.size();
      text += "     ";
    }
    text += address;
  }
  return text + "\n";
}

}  // namespace

void SetUpThreadStacks() {
  static absl::once_flag once;
  absl::call_once(once, [] {
    handler_installed = InstallHandler();
    // Set even if no handler could be installed: the failing thread's stack and the others' names
    // can still be logged.
    SetFailureHook(&LogAllThreads);
  });
}

// Must not be inlined, since the capture below skips one frame to leave out this function. `wait`
// applies to each thread, so three silent ones can take three times as long.
ABSL_ATTRIBUTE_NOINLINE int DumpThreadStacks(WhenBusy when_busy,
                                             absl::Duration wait,
                                             const ThreadStackPrinter& print) {
  ThreadStack own;
  own.pc = nullptr;
  own.depth = CaptureStack(own.frames, kMaxStackFrames, 1);
  int without_stack = 0;
  const auto dump = [&](const LiveThread& thread) {
    ThreadStack other;
    if (&thread == LiveThread::Current()) {
      print(thread, &own);
    } else if (CaptureThreadStack(thread, when_busy, wait, &other)) {
      print(thread, &other);
    } else {
      ++without_stack;
      print(thread, nullptr);
    }
    return true;
  };
  return VisitLiveThreads(when_busy, dump) ? without_stack : -1;
}

// The lock is taken in one of two ways, which the static analysis cannot follow. `thread` must
// stay valid throughout, as the handler compares its address.
bool CaptureThreadStack(const LiveThread& thread, WhenBusy when_busy,
                        absl::Duration wait,
                        ThreadStack* stack) ABSL_NO_THREAD_SAFETY_ANALYSIS {
  if (!handler_installed) return false;
  if (when_busy == WhenBusy::kWait) {
    request_mutex.Lock();
  } else if (!request_mutex.TryLock()) {
    return false;
  }
  // Must be set before the signal goes out, or the handler would find no request and ignore it.
  request.target = &thread;
  bool written = SignalLiveThread(thread, kStackSignal) &&
                 WaitForStack(thread, absl::Now() + wait);
  // Taking the request back keeps a late handler from writing. If that fails, the handler has
  // already claimed it, and leaving now would let its stack and its post run into the next
  // request.
  if (!written && !ClaimRequest(&thread)) {
    // The thread is recording its stack after all.
    while (sem_wait(&request.written) != 0) {
    }
    written = true;
  }
  if (written) *stack = request.stack;
  request_mutex.Unlock();
  return written;
}

void PrintThreadStack(const LiveThread& thread, const ThreadStack* stack,
                      DebugWriter writer, void* argument) {
  std::string text = absl::StrFormat("--- Thread %x (name: %s) stack: ---\n",
                                     thread.handle, thread.name);
  if (stack != nullptr && FLAGS_symbolize_stack_traces) {
    DumpPCAndStackTrace(stack->pc, stack->frames, stack->depth, &AppendToString,
                        &text);
  } else if (stack != nullptr) {
    text += FormatAddresses(*stack);
  }
  if (thread.creator_stack_depth > 0) {
    text += "      creator:";
    for (int i = 0; i < thread.creator_stack_depth; ++i) {
      text += absl::StrFormat(" %p", thread.creator_stack[i]);
    }
    text += "\n";
  }
  // One call with the whole text, so that a writer such as the log gets each thread in one piece.
  writer(text.c_str(), argument);
}
