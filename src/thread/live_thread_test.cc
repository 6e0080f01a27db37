/*
 * Checks the registry of running threads through its public calls: a thread registers itself,
 * visitors see it by name, and it is gone after its end or, for threads left behind, in a forked
 * process. Plain std::thread objects stand in for Thread, so each test decides which threads
 * register. Notifications hold a thread at a known point while the registry is examined.
 */
#include "thread/live_thread.h"

#include <sys/wait.h>
#include <unistd.h>

#include <thread>
#include <vector>

#include "absl/synchronization/notification.h"
#include "absl/time/time.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Matches;

// The visitor returns true each time, since false would cut the list short.
std::vector<std::string> VisitedNames() {
  std::vector<std::string> names;
  VisitLiveThreads(WhenBusy::kWait, [&](const LiveThread& thread) {
    names.push_back(thread.name);
    return true;
  });
  return names;
}

TEST(LiveThreadTest, ListsThreadsWhileTheyRun) {
  // On Linux the first thread's kernel id equals the process id.
  const std::string main = "main/" + std::to_string(getpid());
  EXPECT_THAT(VisitedNames(), ElementsAre(main));
  std::string name;
  std::thread([&] {
    RegisterLiveThread("worker", nullptr, 0);
    name = "worker/" + std::to_string(gettid());
    EXPECT_EQ(LiveThread::Current()->name, name);
    EXPECT_THAT(VisitedNames(), ElementsAre(main, name));
  }).join();
  EXPECT_THAT(VisitedNames(), ElementsAre(main));
}

// A host that becomes a daemon would be ended for its vanished threads.
TEST(LiveThreadTest, ForkedProcessListsOnlyTheThreadThatWentAlong) {
  absl::Notification registered, may_end;
  std::thread left_behind([&] {
    RegisterLiveThread("worker", nullptr, 0);
    registered.Notify();
    may_end.WaitForNotification();
  });
  registered.WaitForNotification();
  const pid_t child = fork();
  // The child reports by exit status, because a failed expectation would be recorded only in its
  // own copy of memory. _exit skips the exit handlers inherited from the parent.
  if (child == 0) {
    const std::string main = "main/" + std::to_string(getpid());
    _exit(VisitedNames() == std::vector<std::string>{main} ? 0 : 1);
  }
  int status = -1;
  EXPECT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  // Only now may the worker end: it had to be registered and running at the fork.
  may_end.Notify();
  left_behind.join();
}

TEST(LiveThreadTest, ThreadWithoutPrefixIsUnnamed) {
  std::thread([] {
    RegisterLiveThread("", nullptr, 0);
    EXPECT_EQ(LiveThread::Current()->name,
              "unnamed/" + std::to_string(gettid()));
  }).join();
}

TEST(LiveThreadTest, VisitedThreadDoesNotEnd) {
  absl::Notification registered, may_end, ended;
  std::thread thread([&] {
    RegisterLiveThread("short", nullptr, 0);
    registered.Notify();
    may_end.WaitForNotification();
  });
  registered.WaitForNotification();
  // A separate thread joins, as the visitor would wait forever for a thread that cannot end during
  // its visit.
  std::thread joiner([&] {
    thread.join();
    ended.Notify();
  });
  VisitLiveThreads(WhenBusy::kWait, [&](const LiveThread& visited) {
    // The main thread's own record is passed over, as it will not end here.
    if (&visited == LiveThread::Current()) return true;
    may_end.Notify();
    // Others may use the registry during a visit. Once the thread is about to
    // end, they no longer find it.
    while (Matches(Contains(visited.name))(VisitedNames())) {
    }
    EXPECT_FALSE(ended.WaitForNotificationWithTimeout(absl::Milliseconds(50)));
    EXPECT_TRUE(SignalLiveThread(visited, 0));
    return true;
  });
  joiner.join();
}

TEST(LiveThreadTest, VanishedThreadCannotBeSignalled) {
  // Only the kernel's id is filled in, so the answer cannot come from the POSIX handle.
  LiveThread record = {};
  std::thread([&] { record.thread_id = gettid(); }).join();
  while (SignalLiveThread(record, 0)) {  // The kernel may lag behind join.
  }
}

}  // namespace
