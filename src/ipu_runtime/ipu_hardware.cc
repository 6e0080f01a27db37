/*
 * Manages the one image processor of the process: it opens the session, creates the device when
 * first needed, counts its users and keeps what queued jobs depend on. pipeline_mutex_ guards the
 * device's state and the jobs' bookkeeping, and methods ending in Locked expect it to be held.
 * mutex_ guards options, switches and the session, and is taken second where both are needed. A
 * failed wait marks the device as failed and pending results as lost; the next acquire then
 * replaces the device.
 */
#include "ipu_runtime/ipu_hardware.h"

#include <thread>
#include <utility>

#include "absl/strings/str_cat.h"
#include "absl/time/time.h"
#include "ipu_runtime/precompiled_graph_path.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// Each holds device memory.
constexpr size_t kMaxKept = 32;

}  // namespace

IpuHardware& IpuHardware::GetInstance() {
  // Buffers may be freed until the very end.
  static IpuHardware* const hardware = new IpuHardware;
  return *hardware;
}

void IpuHardware::AddOption(const std::string& key, const std::string& value) {
  absl::MutexLock lock(&mutex_);
  // The first text of a command line is the program's name.
  if (options_.empty()) options_.push_back("dummy_binary");
  options_.push_back(absl::StrCat("--", key, "=", value));
  // Stays set until CreateDevice has made a device with these options.
  has_new_options_ = true;
}

bool IpuHardware::HasNewOptions() const {
  absl::MutexLock lock(&mutex_);
  return has_new_options_;
}

// The pointers lead into options_, so the caller has to hold mutex_ for as long as it uses them.
std::vector<const char*> IpuHardware::GetOptions() const {
  std::vector<const char*> options;
  for (const std::string& option : options_) options.push_back(option.c_str());
  return options;
}

void IpuHardware::SetAsync(bool is_async) {
  absl::MutexLock lock(&mutex_);
  is_async_ = is_async;
}

bool IpuHardware::IsAsync() const {
  absl::MutexLock lock(&mutex_);
  return is_async_;
}

int IpuHardware::OpenSession() {
  absl::MutexLock lock(&mutex_);
  // Opened once. Later options can reach only new devices, through CreateDevice. After a failure
  // the flag stays false, and the next call repeats both steps.
  if (is_session_open_) return 0;
  const std::vector<const char*> options = GetOptions();
  if (!Succeeds(ImxSetCommandLineOptions(options.data(),
                                         static_cast<int32_t>(options.size())),
                "ImxSetCommandLineOptions(simulator_options->get_argv(), "
                "simulator_options->get_argc())") ||
      !Succeeds(ImxOpenSession(""), "ImxOpenSession( \"\")")) {
    return kFailure;
  }
  is_session_open_ = true;
  return 0;
}

int IpuHardware::Acquire() {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  return AcquireLocked();
}

int IpuHardware::AcquireCounted() {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  const int error = AcquireLocked();
  // Only a success counts, so a failed call must not be paired with ReleaseCounted.
  if (error == 0) ++num_counted_users_;
  return error;
}

// A working device is reused, a failed one is given back first, and a stuck one makes the call
// fail. Giving back may let go of the lock for a while, which is why the state is then examined
// from the start.
int IpuHardware::AcquireLocked() {
  if (device_ != nullptr && !has_failed_) return 0;
  if (is_stuck_) return ReportUnmet("s->hw_handle == NULL");
  if (device_ != nullptr) {
    GiveBackFailedDevice();
    return AcquireLocked();  // Somebody else may have come first.
  }
  if (OpenSession() != 0) {
    return ReportUnmet("open_ipu_session( false) == halide_error_code_success");
  }
  if (CreateDevice() != 0) return kFailure;
  has_failed_ = false;
  can_copy_ = true;
  return 0;
}

int IpuHardware::CreateDevice() {
  absl::MutexLock lock(&mutex_);
  ImxDeviceDescription description;
  description.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  const std::vector<const char*> options = GetOptions();
  ImxDevice* device = nullptr;
  if (!Succeeds(
          ImxGetDeviceWithOptions(&description,
                                  static_cast<int32_t>(options.size()),
                                  options.data(), &device),
          "ImxGetDeviceWithOptions(&device_description, num_simulator_options, "
          "simulator_options, hw_handle)")) {
    return Report("create_ipu_hardware call failed");
  }
  if (device == nullptr) return ReportUnmet("s->hw_handle != NULL");
  ImxResetDevice(device);
  ImxDeviceIdentifier identifier;
  if (!Succeeds(ImxGetDeviceIdentifier(device, &identifier),
                "ImxGetDeviceIdentifier(s->hw_handle, &s->hw_identifier)")) {
    ImxReleaseDevice(device);
    return kFailure;
  }
  // Set only once every step has succeeded, so other methods never see a device without its hash.
  // Until then the local pointer owns it.
  device_ = device;
  device_hash_ = identifier.device_hash;
  has_new_options_ = false;
  return 0;
}

// On another chip that does not answer any more, this takes a minute, and a
// camera is waiting.
void IpuHardware::GiveBackFailedDevice() {
  // Set before the lock can be let go, so that nobody creates a second device while the old one is
  // being released.
  is_stuck_ = true;
  device_hash_ = -1;
  // The object from GetInstance is never deleted, so the detached thread can go on using it. It
  // gets the lock once the wait below lets go of it.
  std::thread([this, device = std::exchange(device_, nullptr)] {
    const bool is_free =
        Succeeds(ImxReleaseDevice(device), "ImxReleaseDevice(hw_handle)");
    absl::MutexLock lock(&pipeline_mutex_);
    is_stuck_ = !is_free;
  }).detach();
  const auto is_free = [this] {
    pipeline_mutex_.AssertReaderHeld();
    return !is_stuck_;
  };
  // After a second the caller goes on, and AcquireLocked reports a failure. A later acquire
  // succeeds if the thread has released the device by then.
  pipeline_mutex_.AwaitWithTimeout(absl::Condition(&is_free), absl::Seconds(1));
}

int IpuHardware::GiveBackDevice() {
  if (device_ == nullptr) return 0;
  is_stuck_ =
      !Succeeds(ImxReleaseDevice(device_), "ImxReleaseDevice(hw_handle)");
  // The device stays in device_, and AcquireLocked refuses to replace it.
  if (is_stuck_) {
    has_failed_ = true;
    return kFailure;
  }
  device_ = nullptr;
  device_hash_ = -1;
  return 0;
}

int IpuHardware::ReleaseCounted() {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  return ReleaseLocked();
}

int IpuHardware::ReleaseLocked() {
  if (num_counted_users_ <= 0) {
    return Report(
        "release_ipu_hardware called when an IPU hardware resource hasn't been "
        "acquired previously.");
  }
  if (--num_counted_users_ > 0) return 0;
  // Queued jobs still need the device, so it can't go before them.
  WaitForJobsLocked();
  return GiveBackDevice();
}

ImxDevice* IpuHardware::GetOrAcquireDevice() {
  // A failed device is not replaced here, unlike in Acquire: the caller gets null.
  if (!has_failed_ && AcquireLocked() == 0) return device_;
  Report("acquire_ipu_hardware(false) failed");
  return nullptr;
}

void IpuHardware::KeepForJobs(std::shared_ptr<void> object,
                              const std::vector<ImxDeviceBuffer*>& inputs,
                              const std::vector<ImxDeviceBuffer*>& results) {
  // Keeps the object alive until the queue is empty. Buffers are only remembered by address, and a
  // result that is written anew no longer counts as lost.
  kept_.push_back(std::move(object));
  inputs_.insert(inputs.begin(), inputs.end());
  for (const ImxDeviceBuffer* const result : results) {
    results_.insert(result);
    lost_.erase(result);
  }
  // What goes wrong is known to those who wait for results.
  if (kept_.size() > kMaxKept) WaitForJobsLocked();
}

void IpuHardware::FinishJobsWith(const ImxDeviceBuffer* buffer) {
  // Inputs matter as well, since a queued job may not have read them yet.
  if (inputs_.count(buffer) != 0 || results_.count(buffer) != 0) {
    WaitForJobsLocked();
  }
}

int IpuHardware::WaitForJobs(const ImxDeviceBuffer* buffer) {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  const int error = WaitForJobsLocked();
  if (buffer == nullptr) return error;
  // Asks only about this buffer: if the device failed but the buffer was finished earlier, the
  // answer is 0.
  return IsLost(buffer)
             ? Report("The image processor failed before it wrote the buffer.")
             : 0;
}

int IpuHardware::WaitForJobsLocked() {
  if (has_failed_) return kFailure;
  // Some may still run after the switch was turned off.
  if (device_ == nullptr || (!IsAsync() && kept_.empty())) return 0;
  has_failed_ = !Succeeds(ImxWaitForQueueEmpty(device_),
                          "ImxWaitForQueueEmpty(hw_handle)");
  // The queue has one error for all jobs, so each pending result counts as lost.
  if (has_failed_) lost_.insert(results_.begin(), results_.end());
  inputs_.clear();
  results_.clear();
  // Newer jobs may use what belongs to older ones.
  while (!kept_.empty()) kept_.pop_back();
  return has_failed_ ? kFailure : 0;
}

void IpuHardware::GiveUpDevice(bool can_copy) {
  // Has to come before the flag is set, because WaitForJobsLocked returns at once for a failed
  // device and would leave kept_ full.
  WaitForJobsLocked();  // Others'.
  has_failed_ = true;
  can_copy_ = can_copy;
}

ImxError IpuHardware::DeleteBuffer(ImxDeviceBuffer* buffer) {
  // The queue may get it.
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  // A new buffer may get the same address and must not inherit these entries.
  inputs_.erase(buffer);
  results_.erase(buffer);
  lost_.erase(buffer);
  return kept_.empty() ? ImxDeleteDeviceBuffer(buffer)
                       : ImxDeleteDeviceBufferAsync(buffer, device_);
}

ImxPrecompiledGraphs* IpuHardware::precompiled_graphs() const {
  absl::MutexLock lock(&mutex_);
  return precompiled_graphs_;
}

void IpuHardware::SetPrecompiledGraphs(ImxPrecompiledGraphs* graphs) {
  absl::MutexLock lock(&mutex_);
  precompiled_graphs_ = graphs;
}

int IpuHardware::PreloadGraphs() {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  if (OpenSession() != 0) return Report("open_ipu_session(false) failed");
  if (PreloadStoredGraphs() != 0) return kFailure;
  bool has_graphs = false;
  if (!Succeeds(
          ImxHasStaticallyCompiledGraphs(&has_graphs),
          "ImxHasStaticallyCompiledGraphs(&has_statically_compiled_graph)")) {
    return kFailure;
  }
  if (!has_graphs) return 0;
  if (AcquireLocked() != 0) return kFailure;
  // Counted by hand because the lock is already held. ReleaseLocked undoes it and gives the device
  // back if nobody else uses it.
  ++num_counted_users_;
  ImxPrecompiledGraphs* graphs = precompiled_graphs();
  const bool has_succeeded = Succeeds(
      ImxPreloadCompiledGraphsFromPipelineIrs(device_, &graphs),
      "ImxPreloadCompiledGraphsFromPipelineIrs( get_ipu_hardware_handle(), "
      "get_precompiled_graphs_handle())");
  SetPrecompiledGraphs(graphs);
  const int error = ReleaseLocked();
  return has_succeeded ? error : kFailure;
}

int IpuHardware::PreloadStoredGraphs() {
  const std::string root = GetPrecompiledGraphRoot();
  // Having nothing to load is a success.
  if (GetPrecompiledGraphMode() != "load" || root.empty()) return 0;
  const std::string programs = GetProgramBinaryFolder(root);
  ImxPrecompiledGraphs* graphs = precompiled_graphs();
  const bool has_succeeded = Succeeds(
      ImxPreloadPrecompiledGraphs(root.c_str(), IMX_kPcgFileName,
                                  programs.c_str(), &graphs),
      "ImxPreloadPrecompiledGraphs( root_dir, IMX_kPcgFileName, bpisa_dir, "
      "get_precompiled_graphs_handle())");
  SetPrecompiledGraphs(graphs);
  return has_succeeded ? 0 : kFailure;
}

}  // namespace ipu_runtime

using ipu_runtime::IpuHardware;

// Neither text may be null, as both are turned into std::string.
void add_simulator_option(const char* key, const char* value) {
  IpuHardware::GetInstance().AddOption(key, value);
}

void set_use_async_ipu_runtime(bool is_async) {
  IpuHardware::GetInstance().SetAsync(is_async);
}

int preload_precompiled_graphs() {
  return IpuHardware::GetInstance().PreloadGraphs();
}
