#ifndef THREAD_ADD_AFTER_HELPER_H_
#define THREAD_ADD_AFTER_HELPER_H_

#include <cstdint>
#include <map>
#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/callback.h"
#include "thread/executor.h"
#include "util/callback/cancellable_closure.h"

namespace thread {

// Gives an executor its AddAfter: closures wait in a timer and then go to the
// executor's own queue.
//
//   AddAfterHelper delayed(nullptr, NewPermanentCallback1<Closure*>(enqueue));
//   delayed.ScheduleAddAfter(200, closure);
//   delayed.Shutdown();  // Enqueues what still waits, at once.
//
// Any thread may schedule, even while another shuts down.
class AddAfterHelper {
 public:
  // Without a timer, the process's TimedCallExecutor serves. The callback must
  // be repeatable and belongs to this object.
  AddAfterHelper(Executor* timer, Callback1<Closure*>* add_callback);
  AddAfterHelper(const AddAfterHelper&) = delete;
  AddAfterHelper& operator=(const AddAfterHelper&) = delete;
  ~AddAfterHelper();

  // After Shutdown, drops the closure.
  void ScheduleAddAfter(int milliseconds, Closure* closure);

  // Once it returns, the callback is not called any more.
  void Shutdown();

 private:
  using CancellableClosure = util::callback::CancellableClosure;

  void HandOver(int64_t number, Closure* closure);

  Executor* const timer_;
  const std::unique_ptr<Callback1<Closure*>> add_callback_;
  absl::Mutex mutex_;
  bool shut_down_ ABSL_GUARDED_BY(mutex_) = false;
  int64_t last_number_ ABSL_GUARDED_BY(mutex_) = 0;
  // By number, so in the order in which they were scheduled.
  std::map<int64_t, CancellableClosure*> delayed_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace thread

#endif  // THREAD_ADD_AFTER_HELPER_H_
