#include "thread/housekeeping.h"

#include <pthread.h>
#include <semaphore.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <limits>

#include "absl/base/call_once.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/allocator_extension.h"
#include "base/build_info.h"
#include "base/check.h"
#include "base/stack_trace.h"
#include "thread/live_thread.h"
#include "thread/stack_size.h"

bool FLAGS_watch_exit = true;
int FLAGS_exit_timeout_s = 30;
bool FLAGS_check_live_threads = true;
int64_t FLAGS_memory_release_rate = 1048576;

namespace {

constexpr size_t kServiceStackSize = 28672;
constexpr absl::Duration kLiveCheckInterval = absl::Seconds(31);

// Service threads have no records and run no user code. Returns an error
// number.
int StartServiceThread(void* (*body)(void*)) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  int err = pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  CHECK(err == 0) << ": pthread_attr_setdetachstate " << base::StrError(err);
  err = pthread_attr_setstacksize(&attributes,
                                  SystemStackSize(kServiceStackSize));
  CHECK(err == 0) << ": pthread_attr_setstacksize " << base::StrError(err);
  pthread_t handle;
  err = pthread_create(&handle, &attributes, body, nullptr);
  pthread_attr_destroy(&attributes);
  return err;
}

void StartOrFail(void* (*body)(void*)) {
  const int err = StartServiceThread(body);
  CHECK(err == 0) << ": can't start helper thread: " << base::StrError(err);
}

// Posted when the process exits. That must not take a lock: in a process that
// the host forks, it may belong to a thread that is not there.
sem_t exiting;

// How long an exit may take, and then the SIGABRT that ends it.
absl::Duration ExitTimeout() {
  return absl::Seconds(FLAGS_exit_timeout_s) * (build_info::IsSlow() ? 5 : 1);
}
absl::Duration AbortGrace() {
  return absl::Seconds(build_info::IsSlow() ? 75 : 15);
}

// Does what WatchExit should have done, in case that hangs as well.
void* BackUpExitWatcher(void*) {
  absl::SleepFor(ExitTimeout() + AbortGrace() + absl::Seconds(5));
  _exit(2);
}

void* WatchExit(void*) {
  while (sem_wait(&exiting) != 0) {
  }
  if (StartServiceThread(&BackUpExitWatcher) != 0) _exit(2);
  absl::SleepFor(ExitTimeout());
  WriteToStderr("exit() hanging: killing process with SIGABRT\n", nullptr);
  kill(getpid(), SIGABRT);
  absl::SleepFor(AbortGrace());
  WriteToStderr("exit() hanging: exiting process with _exit()\n", nullptr);
  _exit(2);
}

void AbortIfDead(const LiveThread& thread) {
  if (SignalLiveThread(thread, 0)) return;
  char message[100];
  snprintf(message, sizeof(message),
           "Thread pthread_t=0x%lx gettid=%lu is dead\n",
           static_cast<unsigned long>(thread.handle),
           static_cast<unsigned long>(thread.thread_id));
  WriteToStderr(message, nullptr);
  // Whatever else goes wrong may still be said.
  absl::SleepFor(absl::Milliseconds(2500));
  abort();
}

void* CheckLiveThreads(void*) {
  absl::SleepFor(absl::Seconds(1));
  while (true) {
    VisitLiveThreads(WhenBusy::kWait, [](const LiveThread& thread) {
      AbortIfDead(thread);
      return true;
    });
    absl::SleepFor(kLiveCheckInterval);
  }
}

}  // namespace

void StartHousekeeping() {
  static absl::once_flag once;
  absl::call_once(once, [] {
    if (FLAGS_watch_exit) {
      sem_init(&exiting, 0, 0);
      atexit([] { sem_post(&exiting); });
      StartOrFail(&WatchExit);
    }
    if (FLAGS_check_live_threads) StartOrFail(&CheckLiveThreads);
  });
}

void ReleaseMemoryForever() {
  absl::Time last_round = absl::Now();
  while (true) {
    const absl::Time now = absl::Now();
    const double bytes =
        absl::ToDoubleSeconds(now - last_round) * FLAGS_memory_release_rate;
    last_round = now;
    if (bytes >= 1) {
      allocator_extension::ReleaseMemoryToSystem(static_cast<size_t>(std::min(
          bytes, static_cast<double>(std::numeric_limits<int32_t>::max()))));
    }
    absl::SleepFor(absl::Seconds(1));
  }
}
