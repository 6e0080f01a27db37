#ifndef PELLUX_BASE_TASK_SYSTEM_H_
#define PELLUX_BASE_TASK_SYSTEM_H_

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/synchronization/notification.h"
#include "thread/thread_pool.h"

// Work that splits into independent tasks, and the threads that share it:
//
//   pellux::ThreadPoolTaskSystem threads(4, "rows", false, 0);
//   pellux::Context context;
//   context.task_system = &threads;
//   pellux::ParallelFor(rows, context, [&](int row) { ChangeRow(row); });
//
// None of the library's engines uses the pool: their tasks run one after the
// other, on the thread that calls.
namespace pellux {

// Tasks numbered from 0, which may run at the same time.
class TaskGroup {
 public:
  virtual ~TaskGroup() = default;
  virtual int NumTasks() const = 0;
  // How many threads may work on the group; at least the caller does.
  virtual int MaxThreads() const = 0;
  virtual const char* Name() const = 0;
  virtual void RunTask(int index) = 0;
};

class TaskSystem {
 public:
  virtual ~TaskSystem() = default;
  // Returns when every task has finished. Any thread may call.
  virtual void Run(TaskGroup* group) = 0;
  virtual int NumThreads() const = 0;
};

// Runs the tasks in order on the calling thread.
class UnthreadedTaskSystem : public TaskSystem {
 public:
  // One for the whole process.
  static UnthreadedTaskSystem* Default();

  void Run(TaskGroup* group) override;
  int NumThreads() const override { return 1; }
};

// Shares the tasks between the calling thread and its own workers, which start
// with the first group. These serve the groups of several callers in the order
// in which they came; every caller begins with its own and then helps. Tasks
// may run groups themselves.
class ThreadPoolTaskSystem : public TaskSystem {
 public:
  // The caller is one of the `num_threads`. Workers take the given nice level,
  // or that of the constructing thread.
  ThreadPoolTaskSystem(int num_threads, const char* name, bool has_priority,
                       int priority);
  ThreadPoolTaskSystem(const ThreadPoolTaskSystem&) = delete;
  ThreadPoolTaskSystem& operator=(const ThreadPoolTaskSystem&) = delete;
  ~ThreadPoolTaskSystem() override;

  void Run(TaskGroup* group) override;
  int NumThreads() const override { return num_workers_ + 1; }

 private:
  struct Job;

  void StartWorkers() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void WorkerMain(int thread_index, const std::string& name);
  bool CanRunTask(int thread_index) const ABSL_SHARED_LOCKS_REQUIRED(mutex_);
  void RunNextTask(Job* job) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  const int num_workers_;
  const std::string name_;
  const int priority_;
  absl::Mutex mutex_;
  bool shutting_down_ ABSL_GUARDED_BY(mutex_) = false;
  // Jobs with tasks to hand out, oldest first. They live in their callers' Run.
  std::deque<Job*> pending_ ABSL_GUARDED_BY(mutex_);
  bool started_ ABSL_GUARDED_BY(mutex_) = false;
  std::vector<std::thread> workers_ ABSL_GUARDED_BY(mutex_);
};

// Where parallel work runs. Its address also serves the image pipelines as
// their user context.
struct Context {
  TaskSystem* task_system = UnthreadedTaskSystem::Default();
  // Share of the task system's threads that one group may take.
  float thread_scale = 1.0f;
  std::function<void()> callback;  // For pipelines; nothing here calls it.
};

// Calls body(0) to body(n - 1) on the context's task system and returns when
// all have returned.
void ParallelFor(int n, const Context& context,
                 const std::function<void(int)>& body);

// One thread on which functions run one at a time, in the order of dispatch.
class Dispatcher {
 public:
  Dispatcher();

  // The notification comes after `function` has returned. It must not be empty.
  std::shared_ptr<absl::Notification> Dispatch(std::function<void()> function);

 private:
  ThreadPool pool_{1};
};

}  // namespace pellux

#endif  // PELLUX_BASE_TASK_SYSTEM_H_
