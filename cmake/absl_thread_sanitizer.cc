// Debian builds Abseil without ThreadSanitizer, which therefore cannot see that
// an absl::Mutex orders accesses and would call all that it guards a race.
// These functions stand in front of Abseil's and announce the order. Every
// program of a build with ThreadSanitizer contains them.

#include <dlfcn.h>

#include "absl/synchronization/mutex.h"

extern "C" {

void __tsan_acquire(void* address);
void __tsan_release(void* address);
void AnnotateIgnoreReadsBegin(const char* file, int line);
void AnnotateIgnoreReadsEnd(const char* file, int line);

// Abseil's own function. A program that opens the finished library itself does
// not see Abseil behind its own functions, which Abseil calls all the same.
static void* Find(const char* symbol) {
  if (void* const next = dlsym(RTLD_NEXT, symbol)) return next;
  return dlsym(dlopen("libabsl_synchronization.so.20220623", RTLD_LAZY),
               symbol);
}

// Calls Abseil's own function. Inside, a mutex may evaluate the conditions of
// waiting threads, an order that cannot be announced from here.
#define FORWARD(Result, symbol, parameters, arguments)                \
  [&] {                                                               \
    static const auto forward =                                       \
        reinterpret_cast<Result(*) parameters>(Find(#symbol));        \
    const struct IgnoreReads {                                        \
      IgnoreReads() { AnnotateIgnoreReadsBegin(__FILE__, __LINE__); } \
      ~IgnoreReads() { AnnotateIgnoreReadsEnd(__FILE__, __LINE__); }  \
    } ignore_reads;                                                   \
    return forward arguments;                                         \
  }()

struct AcquireOnReturn {
  ~AcquireOnReturn() { __tsan_acquire(mutex); }
  void* mutex;
};

#define LOCKS(Result, symbol, parameters, arguments)       \
  Result symbol parameters {                               \
    const AcquireOnReturn acquire{mutex};                  \
    return FORWARD(Result, symbol, parameters, arguments); \
  }

#define UNLOCKS(symbol)                            \
  void symbol(void* mutex) {                       \
    __tsan_release(mutex);                         \
    FORWARD(void, symbol, (void* mutex), (mutex)); \
  }

#define WAITS(Result, symbol, parameters, arguments)       \
  Result symbol parameters {                               \
    __tsan_release(mutex);                                 \
    const AcquireOnReturn acquire{mutex};                  \
    return FORWARD(Result, symbol, parameters, arguments); \
  }

using Condition = const absl::Condition&;

LOCKS(void, _ZN4absl7debian35Mutex4LockEv, (void* mutex), (mutex))
LOCKS(bool, _ZN4absl7debian35Mutex7TryLockEv, (void* mutex), (mutex))
LOCKS(void, _ZN4absl7debian35Mutex10ReaderLockEv, (void* mutex), (mutex))
LOCKS(bool, _ZN4absl7debian35Mutex13ReaderTryLockEv, (void* mutex), (mutex))
LOCKS(void, _ZN4absl7debian35Mutex8LockWhenERKNS0_9ConditionE,
      (void* mutex, Condition condition), (mutex, condition))
LOCKS(void, _ZN4absl7debian35Mutex14ReaderLockWhenERKNS0_9ConditionE,
      (void* mutex, Condition condition), (mutex, condition))
LOCKS(
    bool,
    _ZN4absl7debian35Mutex19LockWhenWithTimeoutERKNS0_9ConditionENS0_8DurationE,
    (void* mutex, Condition condition, absl::Duration timeout),
    (mutex, condition, timeout))
LOCKS(bool,
      _ZN4absl7debian35Mutex20LockWhenWithDeadlineERKNS0_9ConditionENS0_4TimeE,
      (void* mutex, Condition condition, absl::Time deadline),
      (mutex, condition, deadline))

UNLOCKS(_ZN4absl7debian35Mutex6UnlockEv)
UNLOCKS(_ZN4absl7debian35Mutex12ReaderUnlockEv)

WAITS(void, _ZN4absl7debian35Mutex5AwaitERKNS0_9ConditionE,
      (void* mutex, Condition condition), (mutex, condition))
WAITS(bool,
      _ZN4absl7debian35Mutex16AwaitWithTimeoutERKNS0_9ConditionENS0_8DurationE,
      (void* mutex, Condition condition, absl::Duration timeout),
      (mutex, condition, timeout))
WAITS(bool,
      _ZN4absl7debian35Mutex17AwaitWithDeadlineERKNS0_9ConditionENS0_4TimeE,
      (void* mutex, Condition condition, absl::Time deadline),
      (mutex, condition, deadline))
WAITS(void, _ZN4absl7debian37CondVar4WaitEPNS0_5MutexE,
      (void* self, void* mutex), (self, mutex))
WAITS(bool,
      _ZN4absl7debian37CondVar15WaitWithTimeoutEPNS0_5MutexENS0_8DurationE,
      (void* self, void* mutex, absl::Duration timeout), (self, mutex, timeout))
WAITS(bool, _ZN4absl7debian37CondVar16WaitWithDeadlineEPNS0_5MutexENS0_4TimeE,
      (void* self, void* mutex, absl::Time deadline), (self, mutex, deadline))

// A notification begins with its mutex; the flag that HasBeenNotified reads
// without the lock follows.
void _ZN4absl7debian312Notification6NotifyEv(void* notification) {
  __tsan_release(static_cast<absl::Mutex*>(notification) + 1);
  __tsan_release(notification);
  FORWARD(void, _ZN4absl7debian312Notification6NotifyEv, (void*),
          (notification));
}
LOCKS(void, _ZNK4absl7debian312Notification19WaitForNotificationEv,
      (void* mutex), (mutex))
LOCKS(
    bool,
    _ZNK4absl7debian312Notification30WaitForNotificationWithTimeoutENS0_8DurationE,
    (void* mutex, absl::Duration timeout), (mutex, timeout))
LOCKS(
    bool,
    _ZNK4absl7debian312Notification31WaitForNotificationWithDeadlineENS0_4TimeE,
    (void* mutex, absl::Time deadline), (mutex, deadline))

}  // extern "C"
