/*
 * Runs the wrapped closure at most once, whichever of Run and WaitUntil gets there first. The
 * state moves under the lock from pending through running to finished, and the lock is free during
 * the run, so others can wait with a deadline.
 */
#include "util/callback/cancellable_closure.h"

#include "base/check.h"

namespace util::callback {

void CancellableClosure::CheckIsRepeatable() const {
  FailIsRepeatable("CancellableClosure");
}

void CancellableClosure::Run() {
  RunIfPending();
  Unref();
}

bool CancellableClosure::WaitUntil(absl::Time deadline, bool run_if_pending) {
  {
    absl::MutexLock lock(&mutex_);
    CHECK(refcount_ > 0) << "Call to CancellableClosure::WaitUntil with "
                            "reference count==0";
  }
  if (run_if_pending && RunIfPending()) return true;
  absl::MutexLock lock(&mutex_);
  const auto finished = [this] {
    mutex_.AssertReaderHeld();
    return state_ == kFinished;
  };
  return mutex_.AwaitWithDeadline(absl::Condition(&finished), deadline);
}

void CancellableClosure::Unref() {
  bool last;
  {
    absl::MutexLock lock(&mutex_);
    last = --refcount_ == 0;
    CHECK(refcount_ >= 0);
  }
  // Deleted after the unlock, because the mutex is a member.
  if (last) delete this;
}

bool CancellableClosure::RunIfPending() {
  {
    absl::MutexLock lock(&mutex_);
    if (state_ != kPending) return false;
    state_ = kRunning;
  }
  // A one-shot closure deletes itself when run, so ownership is given up first.
  closure_.release()->Run();
  absl::MutexLock lock(&mutex_);
  state_ = kFinished;
  return true;
}

}  // namespace util::callback
