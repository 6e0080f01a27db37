#ifndef IPU_RUNTIME_IPU_HARDWARE_H_
#define IPU_RUNTIME_IPU_HARDWARE_H_

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_set>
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
//   hardware.KeepForJobs(std::move(all_that_it_needs), inputs, results);
//   ...
//   if (hardware.WaitForJobs(result) != 0) ...
//
// A job that fails costs the device and all jobs that were queued behind it.
// Then all pipelines fail until somebody acquires a new device. Those who wait
// for lost jobs later find out by their results.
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

  // Creates the device if there is none or it has failed, and keeps it for
  // good, or at least until a counted user has released it.
  int Acquire();
  int AcquireCounted();
  // Fails if the device cannot be given back. Then nobody gets one any more.
  int ReleaseCounted();
  // For copies to the host, also after a job has failed. Null if nobody has
  // acquired it, or a copy has failed.
  ImxDevice* device() const ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_) {
    return can_copy_ ? device_ : nullptr;
  }
  // Acquires it if nobody has. Null if it has failed.
  ImxDevice* GetOrAcquireDevice()
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  // Programs are compiled for one of these. -1 without a device.
  int32_t device_hash() const ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_) {
    return device_hash_;
  }

  // Held by the thread that uses the device, until its job is over or queued:
  // pipelines borrow the same graphs, and an image processor on another chip
  // gets its commands on the way. Whoever waits for jobs holds it, too, as that
  // fails when new ones come.
  absl::Mutex& pipeline_mutex() ABSL_LOCK_RETURNED(pipeline_mutex_) {
    return pipeline_mutex_;
  }
  // Destroys the object once the jobs that are queued now have finished. The
  // newest of them reads the inputs and writes the results.
  void KeepForJobs(std::shared_ptr<void> object,
                   const std::vector<ImxDeviceBuffer*>& inputs,
                   const std::vector<ImxDeviceBuffer*>& results)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  // For those who replace the buffer's contents: waits if a queued job uses it.
  void FinishJobsWith(const ImxDeviceBuffer* buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  // Fails if one of the jobs has or, for a given buffer, if that was to be
  // written by one that has.
  int WaitForJobs(const ImxDeviceBuffer* buffer = nullptr);
  // For those who see anything else fail on the device. Each copy from one that
  // does not answer would take long.
  void GiveUpDevice(bool can_copy)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  // Whether the job that should have written the buffer has failed, and nobody
  // has written it since.
  bool IsLost(const ImxDeviceBuffer* buffer) const
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_) {
    return lost_.count(buffer) != 0;
  }
  void MarkWritten(const ImxDeviceBuffer* buffer)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_) {
    lost_.erase(buffer);
  }
  // When no job uses it any more.
  ImxError DeleteBuffer(ImxDeviceBuffer* buffer);

  // Graphs that were made in advance, or null.
  ImxPrecompiledGraphs* precompiled_graphs() const;
  // Makes those that the library carries. Tells whether all went well.
  int PreloadGraphs();

 private:
  IpuHardware() = default;

  std::vector<const char*> GetOptions() const
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int AcquireLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  int CreateDevice() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  void GiveBackFailedDevice() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  int GiveBackDevice() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  int ReleaseLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  int WaitForJobsLocked() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  int PreloadStoredGraphs() ABSL_EXCLUSIVE_LOCKS_REQUIRED(pipeline_mutex_);
  void SetPrecompiledGraphs(ImxPrecompiledGraphs* graphs);

  absl::Mutex pipeline_mutex_ ABSL_ACQUIRED_BEFORE(mutex_);
  ImxDevice* device_ ABSL_GUARDED_BY(pipeline_mutex_) = nullptr;
  int32_t device_hash_ ABSL_GUARDED_BY(pipeline_mutex_) = -1;
  bool has_failed_ ABSL_GUARDED_BY(pipeline_mutex_) = false;
  bool can_copy_ ABSL_GUARDED_BY(pipeline_mutex_) = true;
  // It is being given back, or could not be. On another chip, each try may take
  // a minute.
  bool is_stuck_ ABSL_GUARDED_BY(pipeline_mutex_) = false;
  int32_t num_counted_users_ ABSL_GUARDED_BY(pipeline_mutex_) = 0;
  std::vector<std::shared_ptr<void>> kept_ ABSL_GUARDED_BY(pipeline_mutex_);
  // Of the queued jobs, and what failed ones should have written.
  std::unordered_set<const ImxDeviceBuffer*> inputs_
      ABSL_GUARDED_BY(pipeline_mutex_);
  std::unordered_set<const ImxDeviceBuffer*> results_
      ABSL_GUARDED_BY(pipeline_mutex_);
  std::unordered_set<const ImxDeviceBuffer*> lost_
      ABSL_GUARDED_BY(pipeline_mutex_);

  mutable absl::Mutex mutex_;
  std::vector<std::string> options_ ABSL_GUARDED_BY(mutex_);
  bool has_new_options_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_async_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_session_open_ ABSL_GUARDED_BY(mutex_) = false;
  ImxPrecompiledGraphs* precompiled_graphs_ ABSL_GUARDED_BY(mutex_) = nullptr;
};

}  // namespace ipu_runtime

// What the low-light engine calls once, before its first pipeline.
void add_simulator_option(const char* key, const char* value);
void set_use_async_ipu_runtime(bool is_async);
int preload_precompiled_graphs();

#endif  // IPU_RUNTIME_IPU_HARDWARE_H_
