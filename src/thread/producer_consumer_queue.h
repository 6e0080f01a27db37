#ifndef THREAD_PRODUCER_CONSUMER_QUEUE_H_
#define THREAD_PRODUCER_CONSUMER_QUEUE_H_

#include <atomic>
#include <deque>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "base/callback.h"

// Closures on their way from producing threads to consuming ones, first in,
// first out. Of the consumers that wait, the one that came last wakes first:
// its caches are the warmest.
//
// The queue never runs or deletes a closure, not even when it ends with entries
// left. Null is an entry like any other. Any thread may call.
class ProducerConsumerQueue {
 public:
  static constexpr int kUnbounded = 2147483647;

  // Holds at most `n` closures, unless a caller ignores that.
  explicit ProducerConsumerQueue(int n);
  ProducerConsumerQueue(const ProducerConsumerQueue&) = delete;
  ProducerConsumerQueue& operator=(const ProducerConsumerQueue&) = delete;

  // Waits while the queue is full.
  void Put(Closure* closure);
  void PutIgnoringCapacity(Closure* closure);
  // False if the queue is full.
  bool TryPut(Closure* closure);
  // False unless a waiting consumer is sure to take the closure.
  bool TryPutIfConsumerWaiting(Closure* closure);

  // Waits for an entry.
  Closure* Get();

  // A moment's view, while others put and get.
  int count() const { return count_.load(std::memory_order_relaxed); }
  int capacity() const { return capacity_; }

 private:
  bool full() const ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Append(Closure* closure) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void WaitForEntry() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void WakeLatestConsumer() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  const int capacity_;
  absl::Mutex mutex_;
  // One condition per consumer that waits, the latest last.
  std::vector<absl::CondVar*> waiting_consumers_ ABSL_GUARDED_BY(mutex_);
  absl::CondVar not_full_;
  std::deque<Closure*> entries_ ABSL_GUARDED_BY(mutex_);
  std::atomic<int> count_{0};  // Of entries_, for readers without the lock.
};

#endif  // THREAD_PRODUCER_CONSUMER_QUEUE_H_
