/*
 * Drives the queue with small closures that leave a trace, such as a letter in a string or a
 * count, and checks it after a wait or after the destructor, which also finishes the clean-ups.
 * Queue timeouts are short where running out is the point, and otherwise long.
 */
#include "korvane/host_sw/api/job_queue.h"

#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "gtest/gtest.h"

namespace imx_internal {
namespace {

constexpr absl::Duration kTimeout = absl::Seconds(20);

JobQueue::Work Append(char name, std::string* names,
                      ImxError error = IMX_SUCCESS) {
  // The string has no lock of its own, so read it only once a wait or the destructor has seen the
  // work finish.
  return [=] {
    names->push_back(name);
    return error;
  };
}

TEST(JobQueueTest, RunsInOrderAndWaitsForAll) {
  JobQueue queue(kTimeout);
  EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_SUCCESS);
  std::string names;
  for (const char name : {'a', 'b', 'c'}) queue.Enqueue(Append(name, &names));
  EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_SUCCESS);
  EXPECT_EQ(names, "abc");
}

TEST(JobQueueTest, AfterAFailureOnlyCleansUp) {
  std::string names;
  {
    JobQueue queue(kTimeout);
    queue.Enqueue(Append('a', &names, IMX_MIPI_INPUT_OVERFLOW));
    queue.Enqueue(Append('b', &names, IMX_CANCELLED));
    queue.EnqueueCleanUp(Append('c', &names));
    EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_MIPI_INPUT_OVERFLOW);
    // b is skipped, so its IMX_CANCELLED never shows; c runs as a clean-up.
    EXPECT_EQ(names, "ac");
    queue.Enqueue(Append('d', &names));
    EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_MIPI_INPUT_OVERFLOW);
    queue.EnqueueCleanUp(Append('e', &names));
  }
  EXPECT_EQ(names, "ace");
}

TEST(JobQueueTest, WorksAgainAfterAPause) {
  const absl::Duration pause = absl::Milliseconds(1);
  JobQueue queue(pause);
  for (int i = 0; i < 50; ++i) {
    absl::Notification done;
    queue.Enqueue([&done] {
      done.Notify();
      return IMX_SUCCESS;
    });
    ASSERT_TRUE(done.WaitForNotificationWithTimeout(kTimeout));
    // Sleeps 0, 1 or 2 ms against a worker that gives up after 1 ms, so Enqueue can meet one that
    // is waiting, ending or gone.
    absl::SleepFor(pause * (i % 3));
  }
}

TEST(JobQueueTest, DoesNotWaitForEver) {
  absl::Notification go_on;
  JobQueue queue(absl::Milliseconds(20));
  queue.Enqueue([&go_on] {
    go_on.WaitForNotification();
    return IMX_SUCCESS;
  });
  EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_TIMEOUT);
  // The queue's destructor joins the worker, which would never end without this.
  go_on.Notify();
}

TEST(JobQueueTest, NoticesWhoEnqueuesMeanwhile) {
  const auto pause = [] {
    absl::SleepFor(absl::Milliseconds(2));
    return IMX_SUCCESS;
  };
  JobQueue queue(kTimeout);
  ImxError error = IMX_SUCCESS;
  // If the wait begins too late, it sees only the second job.
  for (int i = 0; error == IMX_SUCCESS && i < 1000; ++i) {
    // The first job enqueues the second from the worker itself. If the wait has counted only the
    // first, it finds the second left over and returns IMX_FAILURE.
    queue.Enqueue([&] {
      queue.Enqueue(pause);
      return pause();
    });
    error = queue.WaitForQueueEmpty();
  }
  EXPECT_EQ(error, IMX_FAILURE);
}

TEST(JobQueueTest, TakesWorkFromAllThreads) {
  std::atomic<int> sum = 0;
  JobQueue queue(kTimeout);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int j = 0; j < 200; ++j) {
        queue.Enqueue([&sum] {
          sum = sum + 1;  // Two at a time would lose some.
          return IMX_SUCCESS;
        });
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(queue.WaitForQueueEmpty(), IMX_SUCCESS);
  EXPECT_EQ(sum, 800);
}

}  // namespace
}  // namespace imx_internal
