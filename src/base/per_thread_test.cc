/*
 * Runs PerThread on short-lived threads and joins them before reading the counters, because
 * destructors run while a thread ends and join() makes their plain int writes visible.
 */
#include "base/per_thread.h"

#include <thread>

#include "gtest/gtest.h"

namespace {

PerThread::Key counted_key;
int destroyed = 0;

void CountDestroyed(void*) { ++destroyed; }

TEST(PerThreadTest, EveryThreadHasItsOwnSlot) {
  PerThread::RegisterKey(&counted_key, &CountDestroyed);
  int here, there;
  *PerThread::GetOrCreate(counted_key) = &here;
  std::thread([&] {
    EXPECT_EQ(PerThread::Get(counted_key), nullptr);
    // Creating the slot gives this thread its block, so the next line may dereference what Get()
    // returns.
    EXPECT_EQ(*PerThread::GetOrCreate(counted_key), nullptr);
    *PerThread::Get(counted_key) = &there;
  }).join();
  EXPECT_EQ(*PerThread::Get(counted_key), &here);
  // One, because only the joined thread has ended; this thread's slot still holds &here.
  EXPECT_EQ(destroyed, 1);
  *PerThread::Get(counted_key) = nullptr;
}

TEST(PerThreadTest, RegisteringAgainKeepsTheSlot) {
  static PerThread::Key key;
  PerThread::RegisterKey(&key, nullptr);
  const size_t slot = key;
  PerThread::RegisterKey(&key, nullptr);
  EXPECT_EQ(key, slot);
}

PerThread::Key stubborn_key;
int rounds = 0;

void StoreAgain(void* value) {
  ++rounds;
  *PerThread::Get(stubborn_key) = value;
}

TEST(PerThreadTest, ValuesStoredByDestructorsAreDroppedAfterFourRounds) {
  PerThread::RegisterKey(&stubborn_key, &StoreAgain);
  std::thread([] { *PerThread::GetOrCreate(stubborn_key) = &rounds; }).join();
  EXPECT_EQ(rounds, 4);
}

TEST(PerThreadDeathTest, SlotsRunOut) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  // One key more than there are slots, so registration must fail at the last key if not before.
  static PerThread::Key keys[512];
  EXPECT_DEATH(
      {
        for (PerThread::Key& key : keys) PerThread::RegisterKey(&key, nullptr);
      },
      "too many PerThread keys in use");
}

}  // namespace
