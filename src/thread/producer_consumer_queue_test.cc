/*
 * Checks order, capacity, wake-up order and behaviour under load of the queue. Entries are small
 * numbers cast to pointers, which the tests compare or add up but never run. Where a test depends
 * on a consumer being asleep, it waits for that instead of guessing a delay.
 */
#include "thread/producer_consumer_queue.h"

#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "absl/synchronization/notification.h"
#include "gtest/gtest.h"

namespace {

// The queue never looks into its entries, so any addresses will do.
Closure* Entry(uintptr_t number) { return reinterpret_cast<Closure*>(number); }

// Returns once a consumer waits: only then is a closure accepted.
void PutWhenConsumerWaits(ProducerConsumerQueue* queue, Closure* closure) {
  while (!queue->TryPutIfConsumerWaiting(closure)) std::this_thread::yield();
}

// Returns once the thread that stores its id has nothing to do.
void WaitUntilAsleep(const std::atomic<pid_t>& id) {
  // The stat file begins with the thread id, the name in parentheses and the state, where S is an
  // interruptible sleep. Reading by words works only while the name has no space.
  std::string number, name, state;
  while (state != "S") {
    std::this_thread::yield();
    // Zero means that the thread has not stored its id yet.
    if (id == 0) continue;
    std::ifstream("/proc/self/task/" + std::to_string(id) + "/stat") >>
        number >> name >> state;
  }
}

TEST(ProducerConsumerQueueTest, KeepsOrderAndTakesNullAsEntry) {
  ProducerConsumerQueue queue(ProducerConsumerQueue::kUnbounded);
  queue.Put(Entry(1));
  queue.Put(nullptr);
  queue.Put(Entry(2));
  EXPECT_EQ(queue.count(), 3);
  EXPECT_EQ(queue.Get(), Entry(1));
  EXPECT_EQ(queue.Get(), nullptr);
  EXPECT_EQ(queue.Get(), Entry(2));
  EXPECT_EQ(queue.count(), 0);
}

TEST(ProducerConsumerQueueTest, BoundedPutsRespectTheCapacity) {
  ProducerConsumerQueue queue(1);
  // There is room, but no consumer waits: 0 <= 0 refuses.
  EXPECT_FALSE(queue.TryPutIfConsumerWaiting(Entry(0)));
  EXPECT_TRUE(queue.TryPut(Entry(1)));
  EXPECT_FALSE(queue.TryPut(Entry(2)));
  queue.PutIgnoringCapacity(Entry(3));
  EXPECT_EQ(queue.count(), 2);

  absl::Notification put;
  std::thread producer([&] {
    queue.Put(Entry(4));
    put.Notify();
  });
  // This takes the count from 2 to 1, which is still the capacity, so the producer has to go on
  // waiting. The next Get brings it to 0 and lets entry 4 in.
  EXPECT_EQ(queue.Get(), Entry(1));
  EXPECT_FALSE(put.WaitForNotificationWithTimeout(absl::Milliseconds(50)));
  EXPECT_EQ(queue.Get(), Entry(3));
  producer.join();
  EXPECT_EQ(queue.Get(), Entry(4));
}

TEST(ProducerConsumerQueueTest, LatestConsumerWakesFirst) {
  ProducerConsumerQueue queue(ProducerConsumerQueue::kUnbounded);
  absl::Mutex mutex;
  std::string order;
  std::vector<std::thread> consumers;
  for (const char name : {'A', 'B', 'C'}) {
    // May be local to the loop body: the thread's only use of it is over once WaitUntilAsleep
    // returns.
    std::atomic<pid_t> id{0};
    consumers.emplace_back([&, name] {
      id = gettid();
      queue.Get();
      absl::MutexLock lock(&mutex);
      order += name;
    });
    // Each consumer sleeps before the next one starts, so they wait in the order A, B, C.
    WaitUntilAsleep(id);
  }
  for (size_t woken = 1; woken <= 3; ++woken) {
    queue.Put(Entry(0));
    // The next put waits until the woken consumer has added its letter; otherwise two of them
    // could race for the mutex and blur the order. Await releases the mutex meanwhile.
    absl::MutexLock lock(&mutex);
    const auto one_more = [&] { return order.size() == woken; };
    mutex.Await(absl::Condition(&one_more));
  }
  for (std::thread& consumer : consumers) consumer.join();
  EXPECT_EQ(order, "CBA");
}

TEST(ProducerConsumerQueueTest, EntriesInOneGoWakeSeveralConsumers) {
  ProducerConsumerQueue queue(ProducerConsumerQueue::kUnbounded);
  std::vector<std::thread> consumers;
  for (int i = 0; i < 2; ++i) consumers.emplace_back([&] { queue.Get(); });
  PutWhenConsumerWaits(&queue, Entry(0));
  // Accepted either while both consumers are still listed, 2 > 1, or after the first has left with
  // its entry, 1 > 0.
  PutWhenConsumerWaits(&queue, Entry(1));
  for (std::thread& consumer : consumers) consumer.join();
  EXPECT_FALSE(queue.TryPutIfConsumerWaiting(Entry(2)));
}

TEST(ProducerConsumerQueueTest, ManyThreadsLoseAndDoubleNothing) {
  constexpr uintptr_t kThreads = 4;
  constexpr uintptr_t kEntries = 5000;
  // Fewer slots than producers, so that both sides have to wait at times.
  ProducerConsumerQueue queue(3);
  std::atomic<uintptr_t> sum{0};
  std::vector<std::thread> threads;
  for (uintptr_t i = 0; i < kThreads; ++i) {
    threads.emplace_back([&] {
      for (uintptr_t j = 0; j < kEntries; ++j) queue.Put(Entry(j % 10));
    });
    threads.emplace_back([&] {
      for (uintptr_t j = 0; j < kEntries; ++j) {
        sum += reinterpret_cast<uintptr_t>(queue.Get());
      }
    });
  }
  // A lost entry would leave a consumer waiting here forever, even if it was a 0, which the sum
  // cannot show.
  for (std::thread& thread : threads) thread.join();
  // Every ten entries add up to 0 + 1 + ... + 9 = 45, so 20,000 entries give 2,000 * 45 = 90,000.
  EXPECT_EQ(sum, kThreads * kEntries / 10 * 45);
  EXPECT_EQ(queue.count(), 0);
}

TEST(ProducerConsumerQueueDeathTest, CapacityMustBePositive) {
  // This style runs the test binary anew for the death test instead of going on from a bare fork.
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  EXPECT_DEATH(ProducerConsumerQueue(0), "Check failed: n > 0");
}

}  // namespace
