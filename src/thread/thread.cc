/*
 * Turns a Thread object into a POSIX thread. Start builds the attributes, records the caller's
 * stack and creates the thread, which enters Main; Main waits for the handle, lists the thread in
 * the registry and calls Run. The options decide whether Join must follow or the system cleans up
 * by itself. Failures to create a thread end the process, while a refused real-time priority or
 * nice level is only logged.
 */
#include "thread/thread.h"

#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "absl/base/internal/raw_logging.h"
#include "absl/strings/ascii.h"
#include "base/check.h"
#include "base/memory_map.h"
#include "base/vlog.h"
#include "thread/housekeeping.h"
#include "thread/live_thread.h"
#include "thread/stack_size.h"
#include "thread/thread_stacks.h"

namespace {

constexpr size_t kDefaultGuardSize = 16384;

// Owns the attributes that a new thread gets.
class ThreadAttributes {
 public:
  explicit ThreadAttributes(const ThreadOptions& options);
  ThreadAttributes(const ThreadAttributes&) = delete;
  ThreadAttributes& operator=(const ThreadAttributes&) = delete;
  // Threads already created keep their settings when the attributes go.
  ~ThreadAttributes() { pthread_attr_destroy(&attr_); }

  void SetPolicy(int policy, int priority);
  const pthread_attr_t* get() const { return &attr_; }

 private:
  pthread_attr_t attr_;
};

ThreadAttributes::ThreadAttributes(const ThreadOptions& options) {
  CHECK(pthread_attr_init(&attr_) == 0);
  const int detach =
      options.joinable ? PTHREAD_CREATE_JOINABLE : PTHREAD_CREATE_DETACHED;
  CHECK(pthread_attr_setdetachstate(&attr_, detach) == 0);

  // The result can exceed the request, as it is raised to the machine's minimum, scaled and
  // rounded up to whole pages.
  const size_t stack_size =
      SystemStackSize(options.stack_size == 0 ? ThreadOptions::kDefaultStackSize
                                              : options.stack_size);
  if (VLOG_IS_ON(2)) {
    ABSL_RAW_LOG(INFO, "Thread stack size: %zu", stack_size);
  }
  // The pthread functions return their error instead of setting errno, hence strerror(error)
  // below.
  int error = pthread_attr_setstacksize(&attr_, stack_size);
  if (error != 0) {
    ABSL_RAW_LOG(FATAL,
                 "pthread_attr_setstacksize: (%s) required_stack = %zu, "
                 "PTHREAD_STACK_MIN= %ld",
                 strerror(error), stack_size, sysconf(_SC_THREAD_STACK_MIN));
  }
  // Rounded up as well: with pages of 65,536 bytes, the default of 16,384 becomes 65,536.
  error = pthread_attr_setguardsize(
      &attr_, RoundUpToPages(options.guard_size == 0 ? kDefaultGuardSize
                                                     : options.guard_size));
  if (error != 0) {
    ABSL_RAW_LOG(FATAL, "pthread_attr_setguardsize: (%s)", strerror(error));
  }
  if (options.priority == ThreadOptions::kRealTime) {
    // One below the highest priority: on Linux, where that is 99, the thread gets 98.
    SetPolicy(SCHED_FIFO, sched_get_priority_max(SCHED_FIFO) - 1);
  }
}

void ThreadAttributes::SetPolicy(int policy, int priority) {
  sched_param parameters = {};
  parameters.sched_priority = priority;
  pthread_attr_setschedpolicy(&attr_, policy);
  pthread_attr_setschedparam(&attr_, &parameters);
  // Otherwise the creator's policy counts.
  pthread_attr_setinheritsched(&attr_, PTHREAD_EXPLICIT_SCHED);
}

// Does not return: each case logs at FATAL, which ends the process.
void FailToCreate(int error) {
  switch (error) {
    case EAGAIN:
      ABSL_RAW_LOG(
          FATAL,
          "pthread_create failed due to being unable to allocate resources "
          "(e.g. memory, tid) to construct the thread. This generally "
          "indicates that you are trying to create too many threads; either by "
          "implementation error (leaking threads, unbounded thread creation) "
          "or specification error (memory or address space limits).");
      break;
    case ENOMEM:
      ABSL_RAW_LOG(
          FATAL,
          "pthread_create failed due to lack of memory. This might be "
          "due to thread stack size issue, a possible workaround it to "
          "try running with --default_thread_stack_size set to "
          "something reasonable, or better yet, fixing it by with a "
          "call to Thread::SetDefaultStackSize() at the start of the "
          "program.");
      break;
    default:
      ABSL_RAW_LOG(FATAL, "pthread_create: %s", strerror(error));
  }
}

// Runs when a thread is cancelled or ended from inside Run, which leaves its
// locks locked.
void ReportEarlyEnd(void*) {
  // Stack and memory map go to stderr before LOG is used. Should logging block on a lock that this
  // thread left locked, they are already out.
  const std::string stack = CurrentStackTrace();
  std::string memory_map;
  DumpMemoryMap(&AppendToString, &memory_map);
  WriteToStderr(stack.c_str(), nullptr);
  WriteToStderr(memory_map.c_str(), nullptr);
  LOG(ERROR) << "Thread " << LiveThread::Current()->name
             << " ended before its work did";
  LOG(ERROR) << stack;
  LOG(ERROR) << memory_map;
}

void AdjustNiceLevel(int delta) {
  // -1 is also a valid new level, for example after a delta of -1 from level 0. Only errno tells
  // that from a failure, so it must be cleared first.
  errno = 0;
  if (nice(delta) == -1 && errno != 0) {
    LOG(ERROR) << "Error : " << strerror(errno)
               << "\nCould not change the nice priority level by " << delta;
  } else {
    LOG(INFO) << "Changed the nice priority level by " << delta;
  }
}

}  // namespace

Thread::Thread() : Thread(ThreadOptions(), "") {}

Thread::Thread(const ThreadOptions& options, const std::string& name_prefix)
    : name_prefix_(name_prefix), options_(options) {
  // Only reported here, whereas SetNamePrefix ends the process for the same prefix.
  if (!IsValidThreadNamePrefix(name_prefix)) {
    ABSL_RAW_LOG(ERROR,
                 "Thread name prefix \"%s\" contains a disallowed character: "
                 "names may contain only A-Z, a-z, 0-9, - and _ and may not "
                 "start with a digit.",
                 name_prefix.c_str());
  }
}

Thread::~Thread() {
  // True from Start until Join for a joinable thread. Detaching does not stop the thread; it lets
  // the system free its resources when it ends.
  if (needs_join_) {
    ABSL_RAW_LOG(ERROR,
                 "Joinable thread was not joined.  This will likely leak "
                 "resources associated with the thread.");
    // At least the system's.
    pthread_detach(handle_);
  }
}

bool Thread::IsValidThreadNamePrefix(const std::string& prefix) {
  // "reader-2" and the empty prefix pass, "2reader" does not.
  return (prefix.empty() || !absl::ascii_isdigit(prefix[0])) &&
         std::all_of(prefix.begin(), prefix.end(), [](unsigned char c) {
           return absl::ascii_isalnum(c) || c == '-' || c == '_';
         });
}

void Thread::SetNamePrefix(const std::string& name_prefix) {
  // Once started, the new thread reads the prefix without a lock.
  CHECK(!created_) << "Only call SetNamePrefix() *before* Start!";
  CHECK(IsValidThreadNamePrefix(name_prefix))
      << "Thread name prefix \"" << name_prefix
      << "\" contains a disallowed character.";
  name_prefix_ = name_prefix;
}

void Thread::Start() {
  CHECK(!created_)
      << "Thread is not restartable! Do not call Start() more than once.";
  // All members are written before the notification at the end, after which the object may be
  // gone.
  created_ = true;
  needs_join_ = options_.joinable;
  SetUpThreadStacks();
  StartHousekeeping();

  ThreadAttributes attributes(options_);
  // Taken here because the new thread's own stack begins at Main and does not show who started it.
  creator_stack_depth_ = CaptureStack(creator_stack_, kMaxStackFrames, 0);
  int error = pthread_create(&handle_, attributes.get(), &Main, this);
  // The system refuses real-time scheduling to a process without the privilege. Any other error,
  // or EPERM at normal priority, is final.
  if (error == EPERM && options_.priority == ThreadOptions::kRealTime) {
    ABSL_RAW_LOG(INFO,
                 "###### Warning: not running as root -- can't use "
                 "high-priority threads");
    // On Linux, SCHED_OTHER accepts only priority 0. Stack, guard and detach state stay as they
    // were for the second attempt.
    attributes.SetPolicy(SCHED_OTHER, 0);
    error = pthread_create(&handle_, attributes.get(), &Main, this);
  }
  if (error != 0) FailToCreate(error);
  // From here on, a thread that owns this object may have deleted it.
  handle_set_.Notify();
}

void Thread::Join() {
  CHECK(options_.joinable);
  CHECK(created_) << "Thread was not started before attempting to join";
  const int result = pthread_join(handle_, nullptr);
  CHECK(0 == result) << ": Error code returned was " << result << ". "
                     << (result == EDEADLK
                             ? "(Maybe thread tries to join itself?) "
                             : "")
                     << "See the pthread_join man page for error codes.";
  // Keeps the destructor from detaching a handle that is no longer valid.
  needs_join_ = false;
}

void* Thread::Main(void* argument) {
  Thread* const thread = static_cast<Thread*>(argument);
  // The new thread may run before pthread_create has stored handle_ and before Start has finished
  // with the object.
  thread->handle_set_.WaitForNotification();
  // Must come before the cleanup handler is pushed, since ReportEarlyEnd reads the name from
  // LiveThread::Current().
  RegisterLiveThread(thread->name_prefix_, thread->creator_stack_,
                     thread->creator_stack_depth_);
  pthread_cleanup_push(&ReportEarlyEnd, nullptr);
  if (thread->options_.nice_delta != 0) {
    // On Linux the nice level belongs to the single thread, so it is changed from inside the new
    // one.
    AdjustNiceLevel(thread->options_.nice_delta);
  }
  // Run may delete the object, so `thread` must not be used after this.
  thread->Run();
  // 0 removes the handler without running it, so a normal return is not reported. Push and pop are
  // macros that must stand as a pair in the same block.
  pthread_cleanup_pop(0);
  return nullptr;
}

ClosureThread::ClosureThread(const ThreadOptions& options,
                             const std::string& name_prefix, Closure* closure)
    : Thread(options, name_prefix), closure_(closure) {}

ClosureThread::~ClosureThread() = default;

void ClosureThread::Run() {
  // A one-shot closure deletes itself.
  if (closure_->IsRepeatable()) {
    // Stays owned and is deleted with this object, as is a closure that never ran.
    closure_->Run();
  } else {
    // Ownership is given up first, or the closure would be deleted twice.
    closure_.release()->Run();
  }
}
