#ifndef KORVANE_HOST_SW_API_JOB_QUEUE_H_
#define KORVANE_HOST_SW_API_JOB_QUEUE_H_

#include <cstdint>
#include <deque>
#include <functional>
#include <thread>
#include <utility>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/host_sw/api/imx.h"

namespace imx_internal {

// Runs a device's jobs one after the other, on a thread of its own:
//
//   queue.Enqueue([job] { return job->Run(); });
//   queue.EnqueueCleanUp([buffer] { return Release(buffer); });
//   if (queue.WaitForQueueEmpty() != IMX_SUCCESS) ...
//
// Once something has failed, nobody knows what the image processor does, so no
// later job runs. Only clean-ups go on.
//
// The thread starts when it is needed, and ends after a while without work. Any
// thread may call.
class JobQueue {
 public:
  using Work = std::function<ImxError()>;

  // How long to wait for a job, or for something to do.
  explicit JobQueue(absl::Duration timeout) : timeout_(timeout) {}
  ~JobQueue() { Stop(); }
  JobQueue(const JobQueue&) = delete;
  JobQueue& operator=(const JobQueue&) = delete;

  void Enqueue(Work job) { Enqueue({std::move(job), /*is_job=*/true}); }
  // Runs in its turn, too, but whatever became of the jobs before it.
  void EnqueueCleanUp(Work work) {
    Enqueue({std::move(work), /*is_job=*/false});
  }

  // Returns the first failure since the queue was made. It is one, too, if
  // somebody enqueues meanwhile.
  ImxError WaitForQueueEmpty();

  // For who works with the image processor on another thread.
  void WaitUntilIdle();

  // Waits for the job that runs, leaves out the others, and cleans up.
  void Stop();

 private:
  struct Item {
    Work work;
    bool is_job;
  };

  void Enqueue(Item item);
  void Run();

  const absl::Duration timeout_;
  absl::Mutex mutex_;
  std::deque<Item> items_ ABSL_GUARDED_BY(mutex_);  // The first one may run.
  int64_t num_finished_ ABSL_GUARDED_BY(mutex_) = 0;
  ImxError first_error_ ABSL_GUARDED_BY(mutex_) = IMX_SUCCESS;
  bool stops_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_running_ ABSL_GUARDED_BY(mutex_) = false;  // The thread.
  std::thread thread_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_JOB_QUEUE_H_
