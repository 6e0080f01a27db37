/*
 * Checks which threads run a group's tasks, in what order and how often. ThreadsOf finds the
 * participants by thread name, which works because the pool names its workers after itself, their
 * number and their nice level. Other tests hammer one pool from several callers or from within
 * tasks, where a lost task or an early return would show in the results. ParallelFor's thread
 * limit is read with a fake task system that runs nothing.
 */
#include "pellux/base/task_system.h"

#include <pthread.h>

#include <atomic>
#include <numeric>
#include <set>
#include <string>
#include <vector>

#include "absl/time/clock.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace pellux {
namespace {

using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

std::string CurrentThreadName() {
  // Room for the 15 characters that Linux allows and the terminating zero.
  char name[16];
  pthread_getname_np(pthread_self(), name, sizeof(name));
  return name;
}

// The names of the threads that work on a group which admits `max_threads`.
std::set<std::string> ThreadsOf(ThreadPoolTaskSystem* system, int max_threads) {
  struct Group : TaskGroup {
    int NumTasks() const override { return 20; }
    int MaxThreads() const override { return max_threads; }
    const char* Name() const override { return "test"; }
    void RunTask(int) override {
      // The lock guards the set, and waiting below gives it up so that other tasks can add their
      // names.
      absl::MutexLock lock(&mutex);
      threads.insert(CurrentThreadName());
      // All that are admitted come in time, and others could come, too.
      const auto complete = [this] {
        return static_cast<int>(threads.size()) >= max_threads;
      };
      // Holds early tasks back until enough threads have shown up, so that a fast one can't take
      // all 20 alone. The timeout turns a missing thread into a failed expectation instead of a
      // hang.
      mutex.AwaitWithTimeout(absl::Condition(&complete), absl::Seconds(10));
      mutex.Unlock();
      // Sleeping without the lock gives a thread beyond the limit the time to take a task and be
      // noticed.
      absl::SleepFor(absl::Milliseconds(1));
      // The MutexLock above releases the mutex at the end of the scope, so it must be held again.
      mutex.Lock();
    }
    int max_threads;
    absl::Mutex mutex;
    std::set<std::string> threads;
  } group;
  group.max_threads = max_threads;
  system->Run(&group);
  return group.threads;
}

TEST(UnthreadedTaskSystemTest, RunsInOrderOnTheCaller) {
  const auto caller = std::this_thread::get_id();
  std::vector<int> order;
  ParallelFor(3, Context(), [&](int i) {
    EXPECT_EQ(std::this_thread::get_id(), caller);
    order.push_back(i);
  });
  EXPECT_THAT(order, ElementsAre(0, 1, 2));
}

TEST(ThreadPoolTaskSystemTest, EveryTaskRunsOnce) {
  ThreadPoolTaskSystem system(4, "pool", false, 0);
  Context context;
  context.task_system = &system;
  for (const int n : {0, 1, 3, 1000}) {
    // Tasks write to separate elements and need no lock. With n = 0 the test only shows that Run
    // returns.
    std::vector<int> runs(n);
    ParallelFor(n, context, [&](int i) { ++runs[i]; });
    EXPECT_THAT(runs, Each(1));
  }
}

TEST(ThreadPoolTaskSystemTest, OneThreadMeansTheCallerInOrder) {
  ThreadPoolTaskSystem system(1, "pool", false, 0);
  EXPECT_EQ(system.NumThreads(), 1);
  Context context;
  context.task_system = &system;
  std::vector<int> order;
  // A pool of one has no workers, so push_back runs on this thread alone.
  ParallelFor(4, context, [&](int i) { order.push_back(i); });
  EXPECT_THAT(order, ElementsAre(0, 1, 2, 3));
}

TEST(ThreadPoolTaskSystemTest, GroupLimitsItsThreads) {
  // A fixed nice level of 0 makes the "p0" in the names below predictable.
  ThreadPoolTaskSystem system(4, "p", true, 0);
  const std::string caller = CurrentThreadName();
  // A limit of 0 still admits the caller.
  EXPECT_THAT(ThreadsOf(&system, 0), ElementsAre(caller));
  EXPECT_THAT(ThreadsOf(&system, 2), UnorderedElementsAre(caller, "p: 0 p0"));
  EXPECT_THAT(ThreadsOf(&system, 4),
              UnorderedElementsAre(caller, "p: 0 p0", "p: 1 p0", "p: 2 p0"));
}

TEST(ThreadPoolTaskSystemTest, WorkerNamesAreCutAtFifteenCharacters) {
  ThreadPoolTaskSystem system(2, "a name of 20 letters", false, 0);
  // The worker's number and priority fall victim to the cut. The caller is in the set as well,
  // hence Contains.
  EXPECT_THAT(ThreadsOf(&system, 2), Contains("a name of 20 le"));
}

TEST(ThreadPoolTaskSystemTest, CallersShareTheWorkers) {
  ThreadPoolTaskSystem system(3, "pool", false, 0);
  Context context;
  context.task_system = &system;
  std::vector<std::thread> callers;
  for (int caller = 0; caller < 4; ++caller) {
    callers.emplace_back([&] {
      for (int round = 0; round < 200; ++round) {
        std::vector<int> squares(10);
        ParallelFor(10, context, [&](int i) { squares[i] = i * i; });
        // The squares of 0 to 9 add up to 285; a task that was skipped or still running would make
        // the sum smaller.
        ASSERT_EQ(std::accumulate(squares.begin(), squares.end(), 0), 285);
      }
    });
  }
  for (std::thread& caller : callers) caller.join();
}

TEST(ThreadPoolTaskSystemTest, TasksMayRunGroups) {
  // With 1 the caller nests all groups itself; with 4 workers become callers of Run, too.
  for (const int num_threads : {1, 4}) {
    ThreadPoolTaskSystem system(num_threads, "pool", false, 0);
    Context context;
    context.task_system = &system;
    constexpr int kGroups = 30000;  // More than a thread can have begun.
    std::atomic<int> runs = 0;
    ParallelFor(kGroups, context,
                [&](int) { ParallelFor(2, context, [&](int) { ++runs; }); });
    EXPECT_EQ(runs, 2 * kGroups);
  }
}

TEST(ParallelForTest, ScaleDecidesHowManyThreadsTakePart) {
  struct Recorder : TaskSystem {
    // Keeps the limit that ParallelFor worked out and runs no task.
    void Run(TaskGroup* group) override { max_threads = group->MaxThreads(); }
    int NumThreads() const override { return 5; }
    int max_threads = 0;
  } recorder;
  Context context;
  context.task_system = &recorder;
  ParallelFor(1, context, [](int) {});
  EXPECT_EQ(recorder.max_threads, 5);
  context.thread_scale = 0.5f;
  ParallelFor(1, context, [](int) {});
  // 0.5 * 5 = 2.5, rounded up.
  EXPECT_EQ(recorder.max_threads, 3);
  context.thread_scale = 0;
  ParallelFor(1, context, [](int) {});
  EXPECT_EQ(recorder.max_threads, 1);
}

TEST(DispatcherTest, RunsInOrderOnOneThread) {
  std::vector<std::thread::id> threads;
  std::string order;
  {
    Dispatcher dispatcher;
    for (const char c : {'a', 'b', 'c'}) {
      dispatcher.Dispatch([&, c] {
        threads.push_back(std::this_thread::get_id());
        order += c;
      });
    }
    // Waiting for the last function is enough for all four, as they run in order, and it makes
    // their writes visible here.
    dispatcher.Dispatch([&] { order += 'd'; })->WaitForNotification();
    EXPECT_EQ(order, "abcd");
    // Nobody waits for this one: the expectation after the scope holds only if the Dispatcher's
    // destructor lets it finish.
    dispatcher.Dispatch([&] { order += 'e'; });
  }
  EXPECT_EQ(order, "abcde");
  EXPECT_THAT(threads, Each(threads[0]));
  EXPECT_NE(threads[0], std::this_thread::get_id());
}

}  // namespace
}  // namespace pellux
