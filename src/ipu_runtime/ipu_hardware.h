#ifndef IPU_RUNTIME_IPU_HARDWARE_H_
#define IPU_RUNTIME_IPU_HARDWARE_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// The process's image processor, as all its pipelines share it. The session
// begins with the first use and lasts for ever; the device is there while
// somebody has acquired it.
//
//   IpuHardware& hardware = IpuHardware::GetInstance();
//   if (hardware.Acquire() != 0) return ipu_runtime::kFailure;
//   absl::MutexLock lock(&hardware.pipeline_mutex());
//   ImxExecuteJobAsync(job);
//   hardware.KeepForJobs(std::move(everything_that_the_job_needs));
//   ...
//   if (hardware.WaitForJobs() != 0) ...
//
// Functions that return an int return 0 or kFailure. Any thread may call.
class IpuHardware {
 public:
  static IpuHardware& GetInstance();

  // For the host API, as a flag. Reaches it when the device is created.
  void AddOption(const std::string& key, const std::string& value);
  // Whether options are waiting for a new device.
  bool HasNewOptions() const;

  // Whether jobs run while the host goes on. At first they don't.
  void SetAsync(bool is_async);
  bool IsAsync() const;

  int OpenSession();

  // Creates the device if there is none, and keeps it for good, or at least
  // until a counted user has released it.
  int Acquire();
  int AcquireCounted();
  int ReleaseCounted();
  // Null if it is not acquired. The second acquires it.
  ImxDevice* device() const;
  ImxDevice* GetOrAcquireDevice();
  // Programs are compiled for one of these. -1 without a device.
  int32_t device_hash() const;

  // Held by the thread whose pipeline runs, until its job is over or queued:
  // pipelines borrow the same graphs, and an image processor on another chip
  // gets its commands on the way. Whoever waits for jobs holds it, too, as that
  // fails when new ones come.
  absl::Mutex& pipeline_mutex() ABSL_LOCK_RETURNED(pipeline_mutex_) {
    return pipeline_mutex_;
  }
  // Destroys the object once the jobs that are queued now have finished. For
  // the thread whose pipeline runs.
  void KeepForJobs(std::shared_ptr<void> object);
  // Fails if one of the jobs has.
  int WaitForJobs();

  // Graphs that were made in advance, or null.
  ImxPrecompiledGraphs* precompiled_graphs() const;
  // Makes those that the library carries. Tells whether all went well.
  int PreloadGraphs();

 private:
  IpuHardware() = default;

  int OpenSessionLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int CreateDevice() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int AcquireLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int ReleaseLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int WaitForJobsLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int PreloadStoredGraphs() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  std::vector<const char*> GetOptions() const
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  absl::Mutex pipeline_mutex_ ABSL_ACQUIRED_BEFORE(mutex_);
  mutable absl::Mutex mutex_;
  std::vector<std::string> options_ ABSL_GUARDED_BY(mutex_);
  bool has_new_options_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_async_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_session_open_ ABSL_GUARDED_BY(mutex_) = false;
  ImxDevice* device_ ABSL_GUARDED_BY(mutex_) = nullptr;
  int32_t device_hash_ ABSL_GUARDED_BY(mutex_) = -1;
  int32_t num_counted_users_ ABSL_GUARDED_BY(mutex_) = 0;
  std::vector<std::shared_ptr<void>> kept_ ABSL_GUARDED_BY(mutex_);
  ImxPrecompiledGraphs* precompiled_graphs_ ABSL_GUARDED_BY(mutex_) = nullptr;
};

}  // namespace ipu_runtime

// What the low-light engine calls once, before its first pipeline.
void add_simulator_option(const char* key, const char* value);
void set_use_async_ipu_runtime(bool is_async);
int preload_precompiled_graphs();

#endif  // IPU_RUNTIME_IPU_HARDWARE_H_
