/*
 * Keeps scheduled calls in a map ordered by deadline and runs them one after another on a single
 * thread. Schedule and Cancel change the map under the timer's mutex, while the thread sleeps
 * until the earliest deadline. The mutex is released while a function runs, so functions may use
 * the timer themselves; `running_` tells other threads which call to wait for.
 */
#include "thread/timed_call.h"

#include <utility>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "thread/thread.h"

namespace thread {
namespace {

// Scheduled functions have to fit in this stack of 64 KiB.
constexpr uint32_t kTimerStackSize = 65536;

// Lets CancelLocked tell that it was called from a scheduled function, which would wait for itself
// forever.
thread_local bool on_timer_thread = false;

}  // namespace

// Owns the timer thread, which starts with the first call and never ends.
class Timer {
 public:
  static Timer& Get() {
    // Never deleted, so calls destroyed during exit still find it.
    static Timer* const timer = new Timer;
    return *timer;
  }

  void Schedule(TimedCall* call, absl::Time deadline,
                std::function<void()> function);
  void Cancel(TimedCall* call);
  // Cancels a call that ends, perhaps inside its own function.
  void Release(TimedCall* call);

 private:
  void CancelLocked(TimedCall* call) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Main();
  void RunEarliest() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  absl::Mutex mutex_;
  absl::CondVar earliest_changed_;
  // Several threads may wait for the same run, hence SignalAll.
  absl::CondVar run_ended_;
  // Calls with equal deadlines run in the order they were scheduled.
  TimedCall::Calls calls_ ABSL_GUARDED_BY(mutex_);
  // Only compared, never dereferenced, since the call may be gone already.
  const TimedCall* running_ ABSL_GUARDED_BY(mutex_) = nullptr;
  std::unique_ptr<Thread> thread_ ABSL_GUARDED_BY(mutex_);
};

void Timer::Schedule(TimedCall* call, absl::Time deadline,
                     std::function<void()> function) {
  absl::MutexLock lock(&mutex_);
  if (thread_ == nullptr) {
    ThreadOptions options;
    options.stack_size = kTimerStackSize;
    thread_ = std::make_unique<ClosureThread>(
        options, "timedcall", NewPermanentCallback([this] { Main(); }));
    // The new thread first needs the mutex held here, so it sees the map with this call in it.
    thread_->Start();
  }
  CancelLocked(call);
  call->function_ = std::move(function);
  call->position_ = calls_.emplace(deadline, call);
  call->scheduled_ = true;
  // A later deadline leaves the thread's current wait right, so it is not woken.
  if (call->position_ == calls_.begin()) earliest_changed_.Signal();
}

void Timer::Cancel(TimedCall* call) {
  absl::MutexLock lock(&mutex_);
  CancelLocked(call);
}

void Timer::Release(TimedCall* call) {
  absl::MutexLock lock(&mutex_);
  CancelLocked(call);
  // The next call at this address is another one.
  if (running_ == call) running_ = nullptr;
}

void Timer::CancelLocked(TimedCall* call) {
  while (running_ == call && !on_timer_thread) run_ended_.Wait(&mutex_);
  // Without this, `position_` would be stale or unset. Removing the earliest call wakes nobody:
  // the thread wakes at the old deadline, finds nothing due and waits again.
  if (!call->scheduled_) return;
  calls_.erase(call->position_);
  call->scheduled_ = false;
}

void Timer::Main() {
  on_timer_thread = true;
  absl::MutexLock lock(&mutex_);
  while (true) {
    if (calls_.empty()) {
      earliest_changed_.Wait(&mutex_);
    } else if (calls_.begin()->first > absl::Now()) {
      earliest_changed_.WaitWithDeadline(&mutex_, calls_.begin()->first);
    } else {
      RunEarliest();
    }
  }
}

// The function may schedule, cancel or delete its call, so nothing of that is
// used while it runs or afterwards.
void Timer::RunEarliest() {
  TimedCall* const call = calls_.begin()->second;
  calls_.erase(calls_.begin());
  // Marked before the run, so that the function can schedule its call again.
  call->scheduled_ = false;
  running_ = call;
  // Moved out, so that replacing or deleting the call does not destroy the function while it runs.
  std::function<void()> function = std::move(call->function_);
  mutex_.Unlock();
  function();
  // Destroys the captures while the mutex is free, since one of them may own a TimedCall whose
  // destructor locks it. `running_` is still set, so a Cancel on another thread waits for this
  // too.
  function = nullptr;
  mutex_.Lock();
  running_ = nullptr;
  run_ended_.SignalAll();
}

TimedCall::~TimedCall() { Timer::Get().Release(this); }

void TimedCall::Schedule(absl::Time deadline, std::function<void()> function) {
  Timer::Get().Schedule(this, deadline, std::move(function));
}

void TimedCall::Cancel() { Timer::Get().Cancel(this); }

// The call deletes itself after its function has run.
void NewOneShotTimedCall(absl::Time deadline, std::function<void()> function) {
  auto* const call = new TimedCall;
  call->Schedule(deadline, [call, function = std::move(function)] {
    function();
    delete call;
  });
}

TimedCallExecutor* TimedCallExecutor::Get() {
  static TimedCallExecutor* const executor = new TimedCallExecutor;
  return executor;
}

bool TimedCallExecutor::TryAdd(Closure* closure) {
  Add(closure);
  return true;
}

void TimedCallExecutor::AddAfter(int milliseconds, Closure* closure) {
  // A negative delay gives a time in the past and so runs at once.
  NewOneShotTimedCall(absl::Now() + absl::Milliseconds(milliseconds),
                      [closure] { closure->Run(); });
}

}  // namespace thread
