#ifndef THREAD_EXECUTOR_H_
#define THREAD_EXECUTOR_H_

#include <functional>

#include "absl/time/time.h"
#include "base/callback.h"

namespace thread {

// Runs closures somewhere else: on a pool's workers, on the timer thread. Any
// thread may add.
//
//   executor->Add([=] { Track(frame); });
//   executor->AddAfter(200, NewCallback(&cache, &Cache::Trim));
//
// One-shot closures belong to the executor once accepted, repeatable ones stay
// with the caller.
class Executor {
 public:
  virtual ~Executor() = default;

  virtual void Add(Closure* closure) = 0;
  virtual void Add(std::function<void()> function);

  // Adds in array order.
  virtual void AddMany(Closure* const* closures, int n);
  virtual void AddMany(const std::function<void()>* functions, int n);

  // Refuse, instead of waiting, when there is no room. A refused closure stays
  // with the caller, a refused function is dropped.
  virtual bool TryAdd(Closure* closure) = 0;
  virtual bool TryAdd(std::function<void()> function);

  // Refuse unless somebody is free to run the work at once; an executor that
  // cannot tell always refuses.
  virtual bool TryAddIfIdle(Closure* closure);
  virtual bool TryAddIfIdle(std::function<void()> function);

  virtual void AddAfter(int milliseconds, Closure* closure) = 0;
  // However far away the deadline is. The executor must live until then.
  virtual void AddAt(absl::Time deadline, std::function<void()> function);

  // Work that waits to be run.
  virtual int NumPending() const { return 0; }
};

}  // namespace thread

#endif  // THREAD_EXECUTOR_H_
