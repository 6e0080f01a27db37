#ifndef THREAD_THREAD_POOL_H_
#define THREAD_THREAD_POOL_H_

#include <memory>
#include <string>
#include <vector>

#include "base/callback.h"
#include "thread/executor.h"
#include "thread/producer_consumer_queue.h"
#include "thread/thread.h"

class WatchDog;

namespace thread {
class AddAfterHelper;
}  // namespace thread

// Runs closures on a fixed number of threads, in the order in which they were
// added:
//
//   {
//     ThreadPool pool(4);
//     pool.StartWorkers();
//     for (Cell& cell : cells) {
//       pool.Schedule(NewCallback(&detector, &Detector::Detect, &cell));
//     }
//   }  // Waits until all have run.
//
// Any thread may add closures, the pool's own included, until the destructor
// begins; that must not run on one of the workers. Closures that AddAfter
// delays run at the latest when the pool ends.
class ThreadPool : public thread::Executor {
 public:
  explicit ThreadPool(int num_threads);
  ThreadPool(const ThreadPool&) = delete;
  ThreadPool& operator=(const ThreadPool&) = delete;
  ~ThreadPool() override;

  // Nothing runs before. Once.
  void StartWorkers();

  // All settings must be made before StartWorkers.
  //
  // A closure that runs longer than this many seconds ends the process, or runs
  // the callback, which must be repeatable and belongs to the pool. 0, the
  // default, lets closures run for as long as they like.
  void SetWatchdogTimeout(int seconds);
  void SetWatchdogCallback(Callback1<WatchDog*>* callback);
  void SetWatchdogClosure(Closure* closure);
  void SetStackSize(int bytes);
  void SetHighPriority();
  void SetNicePriority(int nice_delta);
  void SetNamePrefix(const std::string& name_prefix);

  int watchdog_timeout() const { return watchdog_timeout_; }
  const ThreadOptions& thread_options() const { return thread_options_; }
  std::string name_prefix() const { return name_prefix_; }
  int queue_size() const { return queue_.count(); }
  int queue_capacity() const { return queue_.capacity(); }

  void Schedule(Closure* closure) { Add(closure); }

  // A null closure is refused with an error in the log.
  using Executor::Add;
  using Executor::TryAdd;
  using Executor::TryAddIfIdle;
  void Add(Closure* closure) override;
  bool TryAdd(Closure* closure) override;
  bool TryAddIfIdle(Closure* closure) override;
  void AddAfter(int milliseconds, Closure* closure) override;
  int NumPending() const override { return queue_size(); }

 private:
  class Worker;

  static bool Accepts(const Closure* closure);

  const int num_threads_;
  ProducerConsumerQueue queue_;
  std::unique_ptr<thread::AddAfterHelper> add_after_;
  ThreadOptions thread_options_;
  std::string name_prefix_;
  int watchdog_timeout_ = 0;
  std::unique_ptr<Callback1<WatchDog*>> watchdog_callback_;
  std::vector<std::unique_ptr<Worker>> workers_;
  bool started_ = false;
};

#endif  // THREAD_THREAD_POOL_H_
