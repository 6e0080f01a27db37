/*
 * Keeps a process-wide list of watchdogs and acts on those whose time has run out. Most of the
 * path is lock-free: Alive goes on to the kennel only when the expiry would gain a second or more,
 * or after a pause. The kennel renews the caller and, if over a second has passed since the last
 * check, looks at every watchdog. An expired one without a callback ends the process there; the
 * others are marked with the checking thread's id, and their callbacks run once the lock is
 * released. That mark makes a deletion from another thread wait.
 */
#include "thread/watchdog.h"

#include <unistd.h>

#include <algorithm>
#include <map>
#include <vector>

#include "absl/base/internal/raw_logging.h"
#include "absl/base/thread_annotations.h"
#include "absl/strings/str_format.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/check.h"
#include "base/cycle_clock.h"
#include "base/process_file.h"
#include "base/stack_trace.h"
#include "thread/live_thread.h"
#include "thread/thread_stacks.h"

namespace {

constexpr int kReportedFrames = 20;

void PrintKernelStack(pid_t thread_id) {
  std::string stack;
  if (ReadProcFile("/proc/%d/stack", thread_id, 1024, &stack) < 0) {
    WriteToStderr("Kernel Stack Unavailable\n", nullptr);
    return;
  }
  WriteToStderr("Unable to extract user stack.  Kernel stack is:\n", nullptr);
  WriteToStderr(stack.c_str(), nullptr);
}

// The thread is looked up among the live threads, so one that isn't listed there gets only the
// "not found" line.
void PrintStack(pid_t thread_id) {
  bool found = false;
  VisitLiveThreads(WhenBusy::kWait, [&](const LiveThread& thread) {
    if (thread.thread_id != thread_id) return true;
    found = true;
    ABSL_RAW_LOG(ERROR, "Stack trace of thread %d:", thread_id);
    ThreadStack stack;
    if (CaptureThreadStack(thread, WhenBusy::kWait, absl::Seconds(10),
                           &stack)) {
      DumpPCAndStackTrace(stack.pc, stack.frames,
                          std::min(stack.depth, kReportedFrames),
                          &WriteToStderr, nullptr);
    } else {
      PrintKernelStack(thread_id);
    }
    ABSL_RAW_LOG(ERROR, "Stack dump of thread %d done.", thread_id);
    return false;
  });
  if (!found) ABSL_RAW_LOG(ERROR, "Thread %d not found.", thread_id);
}

}  // namespace

// All watchdogs of the process.
class Kennel {
 public:
  static Kennel& Get() {
    // Never deleted, so watchdogs destroyed while the process exits still find it.
    static Kennel* const kennel = new Kennel;
    return *kennel;
  }

  void Add(WatchDog* dog);
  void Remove(WatchDog* dog);
  void SetCallback(WatchDog* dog, Callback1<WatchDog*>* callback);
  void Alive(WatchDog* dog, int64_t now);

 private:
  struct Expired {
    int64_t number;
    WatchDog* dog;
    std::shared_ptr<Callback1<WatchDog*>> callback;
  };

  std::vector<Expired> Check(int64_t now) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  [[noreturn]] void FailExpired(const WatchDog& dog, int64_t now)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void RunCallbacks(const std::vector<Expired>& expired)
      ABSL_LOCKS_EXCLUDED(mutex_);

  const int64_t check_interval_ = CycleClock::Frequency();  // One second.
  absl::Mutex mutex_;
  // By number, because another watchdog may get an old one's address.
  std::map<int64_t, WatchDog*> dogs_ ABSL_GUARDED_BY(mutex_);
  int64_t next_number_ ABSL_GUARDED_BY(mutex_) = 0;
  int64_t last_check_ ABSL_GUARDED_BY(mutex_) = 0;
};

void Kennel::Add(WatchDog* dog) {
  absl::MutexLock lock(&mutex_);
  dog->number_ = next_number_++;
  dogs_.emplace(dog->number_, dog);
}

void Kennel::Remove(WatchDog* dog) {
  absl::MutexLock lock(&mutex_);
  // The id is taken beforehand because absl may evaluate a condition in another thread, one that
  // releases the mutex. A callback that deletes its own watchdog matches this id and doesn't wait
  // for itself.
  const auto idle = [dog, self = gettid()] {
    return dog->callback_thread_id_ == 0 || dog->callback_thread_id_ == self;
  };
  mutex_.Await(absl::Condition(&idle));
  dogs_.erase(dog->number_);
}

void Kennel::SetCallback(WatchDog* dog, Callback1<WatchDog*>* callback) {
  // Declared before the lock, so the old callback, swapped into it, is let go after the unlock. A
  // run in progress holds its own reference.
  std::shared_ptr<Callback1<WatchDog*>> shared(callback);
  absl::MutexLock lock(&mutex_);
  dog->callback_.swap(shared);
}

void Kennel::Alive(WatchDog* dog, int64_t now) {
  std::vector<Expired> expired;
  {
    absl::MutexLock lock(&mutex_);
    // The constructor recorded its own thread; the first Alive replaces it with the calling one.
    if (!dog->thread_known_) {
      dog->thread_id_ = gettid();
      dog->thread_handle_ = pthread_self();
      dog->thread_known_ = true;
    }
    dog->slack_ = check_interval_;
    dog->expiry_ = now + dog->timeout_;
    dog->last_alive_ = now;
    dog->paused_ = false;
    // The caller has been renewed above, so it can't expire in its own call.
    if (last_check_ + check_interval_ < now) expired = Check(now);
  }
  if (!expired.empty()) RunCallbacks(expired);
}

std::vector<Kennel::Expired> Kennel::Check(int64_t now) {
  last_check_ = now;
  std::vector<Expired> expired;
  for (const auto& [number, dog] : dogs_) {
    if (dog->expiry_ >= now || dog->paused_ || dog->callback_thread_id_ != 0) {
      continue;
    }
    if (dog->callback_ == nullptr) FailExpired(*dog, now);
    // The mark makes checks during a slow callback skip this watchdog, and the new expiry lets a
    // thread that stays silent expire again.
    dog->callback_thread_id_ = gettid();
    dog->expiry_ = now + dog->timeout_;
    expired.push_back({number, dog, dog->callback_});
  }
  return expired;
}

void Kennel::RunCallbacks(const std::vector<Expired>& expired) {
  for (const Expired& e : expired) {
    {
      // An earlier callback may have deleted the watchdog.
      absl::MutexLock lock(&mutex_);
      if (dogs_.count(e.number) == 0) continue;
    }
    // Runs without the lock, which the callback needs for deleting watchdogs. Other threads can't
    // delete this one meanwhile, since Remove waits until the mark is cleared below.
    e.callback->Run(e.dog);
    absl::MutexLock lock(&mutex_);
    if (dogs_.count(e.number) != 0) e.dog->callback_thread_id_ = 0;
  }
}

void Kennel::FailExpired(const WatchDog& dog, int64_t now) {
  const CycleTimer& timer = CycleTimerInit();
  const double silent_s = (now - dog.last_alive_) * timer.seconds_per_cycle;
  const std::string last_alive = absl::FormatTime(
      "%H:%M:%S", absl::Now() - absl::Seconds(silent_s), absl::LocalTimeZone());
  // Adding 0.5 before the cut to whole seconds shows a timeout computed as 9.99 as 10.
  const std::string report = absl::StrFormat(
      "Watchdog: %s (pthread id: %x, tid: %d) expired; "
      "Thread id %d last called Alive() %ds ago (%s) timeout is %d\n",
      dog.name_, dog.thread_handle_, dog.thread_id_, dog.thread_id_,
      static_cast<int>(silent_s), last_alive,
      static_cast<int>(dog.timeout_ * timer.seconds_per_cycle + 0.5));
  ABSL_RAW_LOG(ERROR, "%s", report.c_str());
  PrintStack(dog.thread_id_);
  LOG(FATAL) << report;
}

WatchDog::WatchDog(const std::string& name, int timeout_sec)
    : name_(name),
      timeout_(static_cast<int64_t>(CycleClock::Frequency() * timeout_sec)),
      expiry_(CycleClock::Now() + timeout_),
      last_alive_(CycleClock::Now()),
      thread_id_(gettid()),
      thread_handle_(pthread_self()) {
  CHECK(timeout_sec >= 1);
  Kennel::Get().Add(this);
}

WatchDog::~WatchDog() { Kennel::Get().Remove(this); }

void WatchDog::Alive() {
  const int64_t now = CycleClock::Now();
  // The left side is what expiry_ would gain. With a timeout of 10 s and an expiry_ of 110 s, a
  // call at 100.4 s gains 0.4 s and returns, while one at 101.2 s goes on. The initial slack_ of 0
  // lets the first call through.
  if (now + timeout_ - expiry_ < slack_ && !paused_) return;
  Kennel::Get().Alive(this, now);
}

// Null takes the callback away, so that the next expiry ends the process.
void WatchDog::SetCallback(Callback1<WatchDog*>* callback) {
  CHECK(callback == NULL || callback->IsRepeatable())
      << "callback should be NULL or repeatable";
  Kennel::Get().SetCallback(this, callback);
}
