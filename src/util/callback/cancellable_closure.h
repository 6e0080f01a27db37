#ifndef UTIL_CALLBACK_CANCELLABLE_CLOSURE_H_
#define UTIL_CALLBACK_CANCELLABLE_CLOSURE_H_

#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "base/callback.h"

namespace util::callback {

// Lets a one-shot closure that waits in a timer run earlier, and only once:
//
//   auto* closure = new CancellableClosure(save);
//   timer->AddAfter(60000, closure);
//   ...
//   closure->WaitUntil(absl::InfiniteFuture(), /*run_if_pending=*/true);
//   closure->Unref();
//
// Two parties hold it: one calls Run and the other Unref, each once. The later
// call deletes it. Any thread may call.
class CancellableClosure : public Closure {
 public:
  explicit CancellableClosure(Closure* closure) : closure_(closure) {}

  bool IsRepeatable() const override { return false; }
  void CheckIsRepeatable() const override;
  void Run() override;

  // Waits until the closure has run and says whether it has. With
  // `run_if_pending`, runs it here unless it has begun already.
  bool WaitUntil(absl::Time deadline, bool run_if_pending);
  void Unref();

 private:
  enum State { kPending, kRunning, kFinished };

  ~CancellableClosure() override = default;
  bool RunIfPending();

  absl::Mutex mutex_;
  int refcount_ ABSL_GUARDED_BY(mutex_) = 2;
  State state_ ABSL_GUARDED_BY(mutex_) = kPending;
  std::unique_ptr<Closure> closure_;
};

}  // namespace util::callback

#endif  // UTIL_CALLBACK_CANCELLABLE_CLOSURE_H_
