/*
 * Hands out one shared device, and replaces or returns it on a background thread so that slow
 * calls run without the lock. Start takes the device away from new callers and launches Run, which
 * ends the old jobs, waits until the last holder lets go, releases the old device and, if asked,
 * creates the next. Run then publishes the result under the lock and clears is_changing_, which
 * Wait watches.
 */
#include "ipu_runtime/device_keeper.h"

#include <utility>

#include "absl/time/clock.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// Enough for a new device if all answers come. Pipelines wait that long.
constexpr absl::Duration kPatience = absl::Seconds(1);

struct NewDevice {
  ImxDevice* device = nullptr;
  int32_t hash = -1;
};

// Without a device after a failure.
NewDevice CreateDevice(const DeviceKeeper::Options& options) {
  ImxDeviceDescription description;
  description.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  std::vector<const char*> texts;
  for (const std::string& option : options) texts.push_back(option.c_str());
  ImxDevice* device = nullptr;
  if (!Succeeds(
          ImxGetDeviceWithOptions(&description,
                                  static_cast<int32_t>(texts.size()),
                                  texts.data(), &device),
          "ImxGetDeviceWithOptions(&device_description, num_simulator_options, "
          "simulator_options, hw_handle)")) {
    return {};
  }
  if (device == nullptr) {
    ReportUnmet("s->hw_handle != NULL");
    return {};
  }
  ImxResetDevice(device);
  ImxDeviceIdentifier identifier;
  if (!Succeeds(ImxGetDeviceIdentifier(device, &identifier),
                "ImxGetDeviceIdentifier(s->hw_handle, &s->hw_identifier)")) {
    ImxReleaseDevice(device);
    return {};
  }
  return {device, identifier.device_hash};
}

}  // namespace

std::shared_ptr<ImxDevice> DeviceKeeper::device() const {
  absl::MutexLock lock(&mutex_);
  return device_;
}

int32_t DeviceKeeper::device_hash() const {
  absl::MutexLock lock(&mutex_);
  return device_hash_;
}

size_t DeviceKeeper::num_options() const {
  absl::MutexLock lock(&mutex_);
  return num_options_;
}

std::shared_ptr<ImxDevice> DeviceKeeper::Acquire(const Options& options) {
  absl::MutexLock lock(&mutex_);
  // Returns at once if no change is running, even if the deadline has passed. The deadline belongs
  // to the change, so after a failure all callers share one second.
  if (device_ == nullptr) Wait(patience_ends_);  // It may be on its way.
  if (device_ == nullptr && !is_changing_) {
    Start({/*acquires=*/true, options, {}});
    Wait(patience_ends_);
  }
  return device_;
}

// The caller must let go of its own pointer first, because this waits without a limit for every
// holder.
bool DeviceKeeper::Release() {
  absl::MutexLock lock(&mutex_);
  Wait(absl::InfiniteFuture());
  if (device_ != nullptr || former_device_ != nullptr) {
    Start({/*acquires=*/false, {}, {}});
    Wait(absl::InfiniteFuture());
  }
  return former_device_ == nullptr;
}

void DeviceKeeper::Replace(const Options& options, Jobs jobs) {
  absl::MutexLock lock(&mutex_);
  if (device_ == nullptr) return;
  has_failed_ = true;
  Start({/*acquires=*/true, options, std::move(jobs)});
}

// True hands the buffer over to the keeper. After false, the caller still has to delete it.
// EndJobs clears the flag and takes the list under one lock, so no buffer is added too late.
bool DeviceKeeper::DeleteAfterJobs(ImxDeviceBuffer* buffer) {
  absl::MutexLock lock(&mutex_);
  if (has_former_jobs_) deleted_buffers_.push_back(buffer);
  return has_former_jobs_;
}

void DeviceKeeper::Start(Change change) {
  // Without a device, former_device_ keeps what an earlier attempt failed to give back, and Run
  // tries that again.
  if (device_ != nullptr) former_device_ = device_.get();
  device_ = nullptr;
  device_hash_ = -1;
  has_former_jobs_ = !change.jobs.empty();
  is_changing_ = true;
  patience_ends_ =
      has_failed_ ? absl::Now() + kPatience : absl::InfiniteFuture();
  // Cannot deadlock although the lock is held: callers get here only when no change is running, so
  // the old thread has finished its last locked section.
  Join();
  thread_ = std::thread(&DeviceKeeper::Run, this, std::move(change));
}

void DeviceKeeper::Wait(absl::Time deadline) {
  const auto is_over = [this] {
    mutex_.AssertReaderHeld();
    return !is_changing_;
  };
  if (mutex_.AwaitWithDeadline(absl::Condition(&is_over), deadline)) Join();
}

void DeviceKeeper::Join() {
  if (thread_.joinable()) thread_.join();
}

void DeviceKeeper::Run(Change change) {
  EndJobs(std::move(change.jobs));
  const bool is_free = GiveBackFormer();
  NewDevice created;
  if (is_free && change.acquires) created = CreateDevice(change.options);

  absl::MutexLock lock(&mutex_);
  if (is_free) former_device_ = nullptr;
  if (created.device != nullptr) {
    // A notification can be given just once, so each device gets its own. The deleter does not
    // release the device. GiveBackFormer does, where a failure can be noticed.
    is_unused_ = std::make_shared<absl::Notification>();
    device_ = {created.device,
               [unused = is_unused_](ImxDevice*) { unused->Notify(); }};
    device_hash_ = created.hash;
    num_options_ = change.options.size();
  }
  // A change that succeeds clears this, and the next one is again waited for without a limit.
  has_failed_ = !is_free || (change.acquires && device_ == nullptr);
  is_changing_ = false;
}

void DeviceKeeper::EndJobs(Jobs jobs) {
  // Newer jobs may use what belongs to older ones. They wait for the queue.
  while (!jobs.empty()) jobs.pop_back();
  std::vector<ImxDeviceBuffer*> buffers;
  {
    absl::MutexLock lock(&mutex_);
    has_former_jobs_ = false;
    buffers.swap(deleted_buffers_);
  }
  for (ImxDeviceBuffer* const buffer : buffers) ImxDeleteDeviceBuffer(buffer);
}

bool DeviceKeeper::GiveBackFormer() {
  ImxDevice* device;
  std::shared_ptr<absl::Notification> is_unused;
  {
    absl::MutexLock lock(&mutex_);
    device = former_device_;
    is_unused = is_unused_;
  }
  if (device == nullptr) return true;
  is_unused->WaitForNotification();
  return Succeeds(ImxReleaseDevice(device), "ImxReleaseDevice(hw_handle)");
}

}  // namespace ipu_runtime
