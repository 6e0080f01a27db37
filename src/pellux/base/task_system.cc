/*
 * Spreads numbered tasks over threads. ParallelFor wraps a function in a TaskGroup and passes it
 * to the context's task system, which runs it in order or shares it out. In the pool, Run queues a
 * Job from its own stack; callers and workers claim one index at a time under mutex_ and release
 * the lock while the task runs. Run returns once the last index is claimed and no claimed task is
 * still running, so nothing refers to the Job afterwards.
 */
#include "pellux/base/task_system.h"

#include <pthread.h>
#include <sys/resource.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <system_error>
#include <utility>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "absl/time/clock.h"
#include "base/log.h"
#include "base/vlog.h"

namespace pellux {
namespace {

// Linux allows 16 bytes with the terminating zero and refuses longer names instead of cutting
// them.
constexpr size_t kLongestThreadName = 15;

// Since the first call.
double ElapsedMs() {
  static const absl::Time start = absl::Now();
  return absl::ToDoubleMilliseconds(absl::Now() - start);
}

void NameCurrentThread(const std::string& name) {
  if (name.empty()) return;
  const int error = pthread_setname_np(
      pthread_self(), name.substr(0, kLongestThreadName).c_str());
  if (error != 0) {
    LOG(ERROR) << "Couldn't set thread name to '" << name
               << "': " << base::StrError(error);
  }
}

void SetCurrentThreadPriority(int priority) {
  // On Linux the nice level belongs to a thread, and 0 means the calling one, so the rest of the
  // process keeps its level.
  if (setpriority(PRIO_PROCESS, 0, priority) != 0) {
    LOG(ERROR) << "Couldn't set thread priority to '" << priority
               << "': " << base::StrError(errno);
  }
}

class ParallelForGroup : public TaskGroup {
 public:
  ParallelForGroup(int n, int max_threads, const std::function<void(int)>& body)
      : n_(n), max_threads_(max_threads), body_(body) {}

  int NumTasks() const override { return n_; }
  int MaxThreads() const override { return max_threads_; }
  const char* Name() const override { return "ParallelFor"; }
  void RunTask(int index) override { body_(index); }

 private:
  const int n_;
  const int max_threads_;
  // Only a reference, which is enough because ParallelFor doesn't return before Run has.
  const std::function<void(int)>& body_;
};

}  // namespace

UnthreadedTaskSystem* UnthreadedTaskSystem::Default() {
  static UnthreadedTaskSystem task_system;
  return &task_system;
}

void UnthreadedTaskSystem::Run(TaskGroup* group) {
  const int num_tasks = group->NumTasks();
  for (int i = 0; i < num_tasks; ++i) group->RunTask(i);
}

struct ThreadPoolTaskSystem::Job {
  explicit Job(TaskGroup* group)
      : group(group),
        num_tasks(group->NumTasks()),
        max_threads(std::max(1, group->MaxThreads())) {}

  bool handed_out() const { return next_task == num_tasks; }
  // Claimed tasks may still be running after the last index is gone, hence both conditions.
  bool finished() const { return handed_out() && running == 0; }

  TaskGroup* const group;
  const int num_tasks;
  // At least 1, so that callers, who have index 0, are admitted even if the group says 0.
  const int max_threads;
  int next_task = 0;
  int running = 0;
};

ThreadPoolTaskSystem::ThreadPoolTaskSystem(int num_threads, const char* name,
                                           bool has_priority, int priority)
    : num_workers_(std::max(0, num_threads - 1)),
      name_(name),
      priority_(has_priority ? priority : getpriority(PRIO_PROCESS, 0)) {}

ThreadPoolTaskSystem::~ThreadPoolTaskSystem() {
  std::vector<std::thread> workers;
  {
    absl::MutexLock lock(&mutex_);
    shutting_down_ = true;
    // Joining must happen without the lock, because the workers need mutex_ to see shutting_down_
    // and return.
    workers.swap(workers_);
  }
  for (std::thread& worker : workers) worker.join();
}

void ThreadPoolTaskSystem::Run(TaskGroup* group) {
  VLOG(2) << absl::StrFormat(
      "Thread pool %p starting group %p with %d threads, pri=%d @ %.2f ms",
      this, group, NumThreads(), priority_, ElapsedMs());
  Job job(group);
  // An empty job would count as finished at once and never be taken out of pending_, leaving a
  // dangling pointer there.
  if (job.num_tasks > 0) {
    absl::MutexLock lock(&mutex_);
    if (!std::exchange(started_, true)) StartWorkers();
    pending_.push_back(&job);
    const auto has_news = [&] {
      mutex_.AssertReaderHeld();
      return job.finished() || CanRunTask(0);
    };
    while (!job.finished()) {
      mutex_.Await(absl::Condition(&has_news));
      // Past this check pending_ can't be empty: the wait ended because CanRunTask(0) held.
      if (job.finished()) break;
      // Others' tasks may run groups, too, which would pile up on this thread.
      RunNextTask(job.handed_out() ? pending_.front() : &job);
    }
  }
  VLOG(2) << absl::StrFormat("Thread pool %p finished group %p @ %.2f ms", this,
                             group, ElapsedMs());
}

// The caller of Run can do all the work itself, so missing threads only cost
// time.
void ThreadPoolTaskSystem::StartWorkers() {
  for (int i = 0; i < num_workers_; ++i) {
    const std::string name = absl::StrCat(name_, ": ", i, " p", priority_);
    VLOG(2) << "Creating new thread '" << name << "' (override priority "
            << priority_ << ")";
    try {
      // Index 0 stands for callers, so workers count from 1 although their names count from 0.
      workers_.emplace_back(&ThreadPoolTaskSystem::WorkerMain, this, i + 1,
                            name);
    } catch (const std::system_error& error) {
      LOG(ERROR) << "Couldn't create thread '" << name << "': " << error.what();
      return;
    }
  }
}

void ThreadPoolTaskSystem::WorkerMain(int thread_index,
                                      const std::string& name) {
  NameCurrentThread(name);
  SetCurrentThreadPriority(priority_);
  // Held for the rest of the thread's life, except while it waits or runs a task.
  absl::MutexLock lock(&mutex_);
  const auto has_news = [&] {
    mutex_.AssertReaderHeld();
    return shutting_down_ || CanRunTask(thread_index);
  };
  while (true) {
    mutex_.Await(absl::Condition(&has_news));
    if (shutting_down_) return;
    RunNextTask(pending_.front());
  }
}

bool ThreadPoolTaskSystem::CanRunTask(int thread_index) const {
  // With a limit of 2, callers (0) and worker 1 are admitted, worker 2 is not. Only the oldest job
  // is looked at.
  return !pending_.empty() && pending_.front()->max_threads > thread_index;
}

void ThreadPoolTaskSystem::RunNextTask(Job* job) {
  const int task = job->next_task++;
  // The job must leave the queue under the same lock that claimed its last index, or another
  // thread would claim one past the end.
  if (job->handed_out()) {
    pending_.erase(std::find(pending_.begin(), pending_.end(), job));
  }
  // Counted before the lock is released; otherwise finished() could hold during the last task and
  // Run would destroy the job.
  ++job->running;
  mutex_.Unlock();
  job->group->RunTask(task);
  mutex_.Lock();
  --job->running;
}

void ParallelFor(int n, const Context& context,
                 const std::function<void(int)>& body) {
  const float threads =
      context.thread_scale * context.task_system->NumThreads();
  // Rounds up and never goes below the caller: 0.5 * 5 = 2.5 gives 3, and 0 gives 1.
  ParallelForGroup group(n, std::max(1, static_cast<int>(std::ceil(threads))),
                         body);
  context.task_system->Run(&group);
}

Dispatcher::Dispatcher() { pool_.StartWorkers(); }

std::shared_ptr<absl::Notification> Dispatcher::Dispatch(
    std::function<void()> function) {
  auto done = std::make_shared<absl::Notification>();
  // The copy of the pointer keeps the notification alive even if the caller drops the returned
  // one.
  pool_.Add([done, function = std::move(function)] {
    function();
    done->Notify();
  });
  return done;
}

}  // namespace pellux
