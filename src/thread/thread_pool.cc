/*
 * Runs closures on workers that share one queue. Adding puts a closure into the queue, directly or
 * through the helper for delayed ones, and each worker loops over Get until it draws a null. The
 * destructor relies on this: it queues one null per worker behind the remaining work and joins
 * them. Settings are copied into the workers or read by them, so they are fixed once StartWorkers
 * has begun.
 */
#include "thread/thread_pool.h"

#include "base/check.h"
#include "thread/add_after_helper.h"
#include "thread/live_thread.h"
#include "thread/watchdog.h"

// Takes closures from the queue until it finds a null one.
class ThreadPool::Worker : public Thread {
 public:
  explicit Worker(ThreadPool* pool)
      : Thread(pool->thread_options_, pool->name_prefix_), pool_(pool) {}

 protected:
  void Run() override;

 private:
  std::unique_ptr<WatchDog> CreateWatchDog() const;

  ThreadPool* const pool_;
};

void ThreadPool::Worker::Run() {
  const std::unique_ptr<WatchDog> dog = CreateWatchDog();
  while (true) {
    // The wait in Get must not count as running time of a closure.
    if (dog != nullptr) dog->Pause();
    Closure* const closure = pool_->queue_.Get();
    if (closure == nullptr) return;
    if (dog != nullptr) dog->Alive();
    // The pool does not delete a repeatable closure, which stays with whoever added it.
    closure->Run();
  }
}

std::unique_ptr<WatchDog> ThreadPool::Worker::CreateWatchDog() const {
  if (pool_->watchdog_timeout_ < 1) return nullptr;
  // Must run on the worker's own thread, as the name comes from the calling thread's record.
  auto dog = std::make_unique<WatchDog>(
      "ThreadPool worker " + LiveThread::Current()->name,
      pool_->watchdog_timeout_);
  if (Callback1<WatchDog*>* const callback = pool_->watchdog_callback_.get()) {
    // Every worker has its own watchdog but the pool has one callback, so each watchdog gets a
    // wrapper that only borrows it. The watchdogs end with Run, before the pool's members do.
    dog->SetCallback(NewPermanentCallback1<WatchDog*>(
        [callback](WatchDog* dog) { callback->Run(dog); }));
  }
  return dog;
}

ThreadPool::ThreadPool(int num_threads)
    : num_threads_(num_threads == 0 ? 1 : num_threads),
      queue_(ProducerConsumerQueue::kUnbounded),
      add_after_(std::make_unique<thread::AddAfterHelper>(
          nullptr, NewPermanentCallback1<Closure*>([this](Closure* closure) {
            // queue_ is declared before add_after_ and so outlives the helper that calls this.
            queue_.PutIgnoringCapacity(closure);
          }))) {
  CHECK(num_threads_ > 0);
  thread_options_.stack_size = ThreadOptions::kDefaultStackSize;
  thread_options_.joinable = true;
}

ThreadPool::~ThreadPool() {
  // Comes before the nulls: a delayed closure queued behind the last of them would find no worker
  // left.
  add_after_->Shutdown();
  for (size_t i = 0; i < workers_.size(); ++i) {
    // A worker stops at its first null, so four workers take exactly four. If the pool never
    // started, there are none.
    queue_.PutIgnoringCapacity(nullptr);
  }
  for (const std::unique_ptr<Worker>& worker : workers_) worker->Join();
  // What a pool that never started was given, and what closures added too late.
  while (queue_.count() > 0) {
    // Cannot wait, as the workers are gone and the count is above 0. Their nulls are used up, so
    // the entry can be dereferenced.
    Closure* const closure = queue_.Get();
    if (!closure->IsRepeatable()) delete closure;
  }
}

void ThreadPool::StartWorkers() {
  CHECK(!started_);
  started_ = true;
  for (int i = 0; i < num_threads_; ++i) {
    // The constructor copies the options and the name prefix, so later changes would not reach the
    // worker.
    workers_.push_back(std::make_unique<Worker>(this));
  }
  for (const std::unique_ptr<Worker>& worker : workers_) worker->Start();
}

void ThreadPool::SetWatchdogTimeout(int seconds) {
  CHECK(!started_);
  watchdog_timeout_ = seconds;
}

void ThreadPool::SetWatchdogCallback(Callback1<WatchDog*>* callback) {
  CHECK(!started_);
  CHECK(callback == NULL || callback->IsRepeatable());
  watchdog_callback_.reset(callback);
}

void ThreadPool::SetWatchdogClosure(Closure* closure) {
  CHECK(closure == NULL || closure->IsRepeatable());
  if (closure == nullptr) return SetWatchdogCallback(nullptr);
  // The lambda holds the closure, which is therefore deleted along with the callback.
  const std::shared_ptr<Closure> shared(closure);
  SetWatchdogCallback(
      NewPermanentCallback1<WatchDog*>([shared](WatchDog*) { shared->Run(); }));
}

void ThreadPool::SetStackSize(int bytes) {
  CHECK(!started_);
  // 0 selects the default size when the thread starts.
  thread_options_.stack_size = bytes;
}

void ThreadPool::SetHighPriority() {
  CHECK(!started_);
  // Without the privilege, Thread::Start falls back to normal scheduling.
  thread_options_.priority = ThreadOptions::kRealTime;
}

void ThreadPool::SetNicePriority(int nice_delta) {
  CHECK(!started_);
  thread_options_.nice_delta = nice_delta;
}

void ThreadPool::SetNamePrefix(const std::string& name_prefix) {
  CHECK(!started_);
  CHECK(Thread::IsValidThreadNamePrefix(name_prefix))
      << "Thread name prefix \"" << name_prefix
      << "\" contains a disallowed character.";
  name_prefix_ = name_prefix;
}

// In the queue, null stops a worker.
bool ThreadPool::Accepts(const Closure* closure) {
  if (closure != nullptr) return true;
  LOG(ERROR) << "A thread pool cannot run a null closure";
  return false;
}

void ThreadPool::Add(Closure* closure) {
  if (Accepts(closure)) queue_.Put(closure);
}

bool ThreadPool::TryAdd(Closure* closure) {
  // False leaves the closure with the caller.
  return Accepts(closure) && queue_.TryPut(closure);
}

bool ThreadPool::TryAddIfIdle(Closure* closure) {
  return Accepts(closure) && queue_.TryPutIfConsumerWaiting(closure);
}

void ThreadPool::AddAfter(int milliseconds, Closure* closure) {
  // NumPending does not count the closure until the helper has put it into the queue.
  if (Accepts(closure)) add_after_->ScheduleAddAfter(milliseconds, closure);
}
