/*
 * Keeps delayed closures in a numbered map until the timer or Shutdown passes them to the
 * callback; whichever of HandOver and Shutdown takes an entry out of the map also drops the map's
 * reference.
 */
#include "thread/add_after_helper.h"

#include "thread/timed_call.h"

namespace thread {

AddAfterHelper::AddAfterHelper(Executor* timer,
                               Callback1<Closure*>* add_callback)
    : timer_(timer != nullptr ? timer : TimedCallExecutor::Get()),
      add_callback_(add_callback) {
  add_callback->CheckIsRepeatable();
}

AddAfterHelper::~AddAfterHelper() { Shutdown(); }

void AddAfterHelper::ScheduleAddAfter(int milliseconds, Closure* closure) {
  CancellableClosure* cancellable;
  {
    absl::MutexLock lock(&mutex_);
    if (shut_down_) {
      if (!closure->IsRepeatable()) delete closure;
      return;
    }
    const int64_t number = ++last_number_;
    cancellable = new CancellableClosure(
        NewCallback(this, &AddAfterHelper::HandOver, number, closure));
    delayed_.emplace(number, cancellable);
  }
  // Not under the lock: a timer that runs the closure on the spot gets to HandOver, which locks
  // mutex_.
  timer_->AddAfter(milliseconds, cancellable);
}

void AddAfterHelper::HandOver(int64_t number, Closure* closure) {
  add_callback_->Run(closure);
  absl::MutexLock lock(&mutex_);
  const auto delayed = delayed_.find(number);
  if (delayed == delayed_.end()) return;  // Shutdown has it.
  delayed->second->Unref();
  delayed_.erase(delayed);
}

void AddAfterHelper::Shutdown() {
  std::map<int64_t, CancellableClosure*> delayed;
  {
    absl::MutexLock lock(&mutex_);
    shut_down_ = true;
    delayed.swap(delayed_);
  }
  for (const auto& [number, cancellable] : delayed) {
    // Runs or awaits HandOver, which needs mutex_, so the lock must be free by now. HandOver then
    // finds delayed_ empty and leaves the Unref to this loop.
    cancellable->WaitUntil(absl::InfiniteFuture(), /*run_if_pending=*/true);
    cancellable->Unref();
  }
}

}  // namespace thread
