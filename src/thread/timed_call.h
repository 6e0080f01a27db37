#ifndef THREAD_TIMED_CALL_H_
#define THREAD_TIMED_CALL_H_

#include <functional>
#include <map>

#include "absl/time/time.h"
#include "thread/executor.h"

namespace thread {

// A call that the process's timer thread makes at a time of the wall clock:
//
//   TimedCall flush;
//   flush.Schedule(absl::Now() + absl::Seconds(5), [&] { log.Flush(); });
//
// All calls share one thread, so a slow function delays the later ones. It may
// schedule and cancel calls, its own included. Any thread may call.
class TimedCall {
 public:
  TimedCall() = default;
  TimedCall(const TimedCall&) = delete;
  TimedCall& operator=(const TimedCall&) = delete;
  ~TimedCall();

  // Takes the place of what was scheduled before. A time in the past means now.
  void Schedule(absl::Time deadline, std::function<void()> function);

  // The function does not run afterwards. If it is running, waits until it has
  // returned, except on the timer thread.
  void Cancel();

 private:
  friend class Timer;

  using Calls = std::multimap<absl::Time, TimedCall*>;

  // The timer's lock guards these.
  std::function<void()> function_;
  bool scheduled_ = false;
  Calls::iterator position_;  // While scheduled.
};

// The same without an object to keep.
void NewOneShotTimedCall(absl::Time deadline, std::function<void()> function);

// Runs closures on the timer thread.
class TimedCallExecutor : public Executor {
 public:
  static TimedCallExecutor* Get();

  using Executor::Add;
  using Executor::TryAdd;
  void Add(Closure* closure) override { AddAfter(0, closure); }
  bool TryAdd(Closure* closure) override;
  void AddAfter(int milliseconds, Closure* closure) override;
};

}  // namespace thread

#endif  // THREAD_TIMED_CALL_H_
