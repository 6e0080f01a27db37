/*
 * Passes closures between threads through a deque under one mutex. Producers share a single
 * condition, while each waiting consumer brings its own, so that a put can choose whom to wake.
 */
#include "thread/producer_consumer_queue.h"

#include <algorithm>

#include "base/check.h"

ProducerConsumerQueue::ProducerConsumerQueue(int n) : capacity_(n) {
  CHECK(n > 0);
}

void ProducerConsumerQueue::Put(Closure* closure) {
  absl::MutexLock lock(&mutex_);
  while (full()) not_full_.Wait(&mutex_);
  Append(closure);
}

void ProducerConsumerQueue::PutIgnoringCapacity(Closure* closure) {
  absl::MutexLock lock(&mutex_);
  Append(closure);
}

bool ProducerConsumerQueue::TryPut(Closure* closure) {
  absl::MutexLock lock(&mutex_);
  if (full()) return false;
  Append(closure);
  return true;
}

bool ProducerConsumerQueue::TryPutIfConsumerWaiting(Closure* closure) {
  absl::MutexLock lock(&mutex_);
  // Entries already queued are set against the waiting consumers: with two waiting and one entry,
  // 2 > 1 lets another in; with two entries, 2 <= 2 refuses it.
  if (full() || waiting_consumers_.size() <= entries_.size()) return false;
  Append(closure);
  return true;
}

Closure* ProducerConsumerQueue::Get() {
  absl::MutexLock lock(&mutex_);
  if (entries_.empty()) WaitForEntry();
  Closure* const closure = entries_.front();
  entries_.pop_front();
  count_.store(entries_.size(), std::memory_order_relaxed);
  // One slot at most came free, so one producer is enough. It checks full() again, as the queue
  // may still be over its capacity.
  not_full_.Signal();
  // One consumer may have been woken for several entries.
  if (!entries_.empty()) WakeLatestConsumer();
  return closure;
}

bool ProducerConsumerQueue::full() const {
  return entries_.size() >= static_cast<size_t>(capacity_);
}

void ProducerConsumerQueue::Append(Closure* closure) {
  entries_.push_back(closure);
  count_.store(entries_.size(), std::memory_order_relaxed);
  WakeLatestConsumer();
}

void ProducerConsumerQueue::WaitForEntry() {
  absl::CondVar not_empty;
  // The condition lives on this stack, so it must leave the list before the return. Another
  // consumer may take the entry first, hence the loop.
  waiting_consumers_.push_back(&not_empty);
  while (entries_.empty()) not_empty.Wait(&mutex_);
  // Later consumers may stand behind this one, so it need not be the last.
  waiting_consumers_.erase(std::find(waiting_consumers_.begin(),
                                     waiting_consumers_.end(), &not_empty));
}

void ProducerConsumerQueue::WakeLatestConsumer() {
  if (!waiting_consumers_.empty()) waiting_consumers_.back()->Signal();
}
