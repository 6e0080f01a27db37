#ifndef IPU_RUNTIME_DEVICE_KEEPER_H_
#define IPU_RUNTIME_DEVICE_KEEPER_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/synchronization/notification.h"
#include "absl/time/time.h"
#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// Acquires the image processor and gives it back, on a thread of its own: on
// another chip, either may take a minute if an answer is lost.
//
//   std::shared_ptr<ImxDevice> device = keeper.Acquire(options);
//   if (device == nullptr) return false;
//   ...
//   if (has_failed) keeper.Replace(options, std::move(jobs));
//
// A device is only given back when nobody holds it any more. Any thread may
// call.
class DeviceKeeper {
 public:
  // For the host API.
  using Options = std::vector<std::string>;
  // All that queued jobs need.
  using Jobs = std::vector<std::shared_ptr<void>>;

  // Null if there is none now.
  std::shared_ptr<ImxDevice> device() const;
  // Programs are compiled for one of these. -1 without a device.
  int32_t device_hash() const;
  // Of the newest device.
  size_t num_options() const;

  // The device, or a new one. After a failure, waits for it only a moment. Null
  // if there is still none.
  std::shared_ptr<ImxDevice> Acquire(const Options& options);
  // Waits until it is done. False if the device could not be given back. That
  // is tried again before there is a new one.
  bool Release();
  // After a failure, when nobody knows what the image processor still does.
  // Destroys the jobs as soon as none runs, and does not wait for anything.
  void Replace(const Options& options, Jobs jobs);

  // Deletes the buffer when the jobs of a device that was replaced have ended.
  // False if they have.
  bool DeleteAfterJobs(ImxDeviceBuffer* buffer);

 private:
  struct Change {
    bool acquires;
    Options options;
    Jobs jobs;  // Of the former device.
  };

  void Start(Change change) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Run(Change change) ABSL_LOCKS_EXCLUDED(mutex_);
  void EndJobs(Jobs jobs) ABSL_LOCKS_EXCLUDED(mutex_);
  bool GiveBackFormer() ABSL_LOCKS_EXCLUDED(mutex_);
  void Wait(absl::Time deadline) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // The thread has nothing left to do.
  void Join() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  mutable absl::Mutex mutex_;
  std::shared_ptr<ImxDevice> device_ ABSL_GUARDED_BY(mutex_);
  int32_t device_hash_ ABSL_GUARDED_BY(mutex_) = -1;
  size_t num_options_ ABSL_GUARDED_BY(mutex_) = 0;

  // The device that has to be given back, if any. The notification is that of
  // the newest device: it comes when nobody holds that.
  ImxDevice* former_device_ ABSL_GUARDED_BY(mutex_) = nullptr;
  std::shared_ptr<absl::Notification> is_unused_ ABSL_GUARDED_BY(mutex_);
  bool has_former_jobs_ ABSL_GUARDED_BY(mutex_) = false;
  std::vector<ImxDeviceBuffer*> deleted_buffers_ ABSL_GUARDED_BY(mutex_);

  std::thread thread_ ABSL_GUARDED_BY(mutex_);
  bool is_changing_ ABSL_GUARDED_BY(mutex_) = false;
  bool has_failed_ ABSL_GUARDED_BY(mutex_) = false;
  absl::Time patience_ends_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_DEVICE_KEEPER_H_
