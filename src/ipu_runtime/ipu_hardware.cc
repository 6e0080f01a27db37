#include "ipu_runtime/ipu_hardware.h"

#include <utility>

#include "absl/strings/str_cat.h"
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
}

DeviceKeeper::Options IpuHardware::options() const {
  absl::MutexLock lock(&mutex_);
  return options_;
}

bool IpuHardware::HasNewOptions() const {
  return options().size() != keeper_.num_options();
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
  return OpenSessionLocked();
}

int IpuHardware::OpenSessionLocked() {
  if (is_session_open_) return 0;
  std::vector<const char*> options;
  for (const std::string& option : options_) options.push_back(option.c_str());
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
  if (OpenSession() != 0) {
    return ReportUnmet("open_ipu_session( false) == halide_error_code_success");
  }
  return keeper_.Acquire(options()) != nullptr
             ? 0
             : Report("create_ipu_hardware call failed");
}

int IpuHardware::AcquireCounted() {
  const int error = Acquire();
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  if (error == 0) ++num_counted_users_;
  return error;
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
  WaitForJobsLocked();
  return keeper_.Release() ? 0 : kFailure;
}

std::shared_ptr<ImxDevice> IpuHardware::GetOrAcquireDevice() {
  std::shared_ptr<ImxDevice> device = keeper_.device();
  if (device != nullptr) return device;
  if (Acquire() != 0) Report("acquire_ipu_hardware(false) failed");
  return keeper_.device();
}

void IpuHardware::KeepForJobs(std::shared_ptr<void> object,
                              const std::vector<ImxDeviceBuffer*>& inputs,
                              const std::vector<ImxDeviceBuffer*>& results) {
  jobs_.push_back(std::move(object));
  {
    absl::MutexLock lock(&mutex_);
    inputs_.insert(inputs.begin(), inputs.end());
    for (const ImxDeviceBuffer* const result : results) {
      results_.insert(result);
      lost_.erase(result);
    }
  }
  // What goes wrong is known to those who wait for results.
  if (jobs_.size() > kMaxKept) WaitForJobsLocked();
}

void IpuHardware::FinishJobsWith(const ImxDeviceBuffer* buffer) {
  {
    absl::MutexLock lock(&mutex_);
    if (inputs_.count(buffer) == 0 && results_.count(buffer) == 0) return;
  }
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  WaitForJobsLocked();
}

int IpuHardware::WaitForJobs(const ImxDeviceBuffer* buffer) {
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  const int error = WaitForJobsLocked();
  return error == 0 && IsLost(buffer)
             ? Report("The image processor failed before it wrote the buffer.")
             : error;
}

int IpuHardware::WaitForJobsLocked() {
  const std::shared_ptr<ImxDevice> device = keeper_.device();
  // Some may still run after the switch was turned off.
  if (device == nullptr || (!IsAsync() && jobs_.empty())) return 0;
  const bool has_succeeded = Succeeds(ImxWaitForQueueEmpty(device.get()),
                                      "ImxWaitForQueueEmpty(hw_handle)");
  {
    absl::MutexLock lock(&mutex_);
    if (!has_succeeded) lost_.insert(results_.begin(), results_.end());
    inputs_.clear();
    results_.clear();
  }
  if (!has_succeeded) {
    keeper_.Replace(options(), std::exchange(jobs_, {}));
    return kFailure;
  }
  // Newer jobs may use what belongs to older ones.
  while (!jobs_.empty()) jobs_.pop_back();
  return 0;
}

void IpuHardware::ReplaceDevice(const ImxDevice* device) {
  // Others' jobs end first. If one of them fails, the device is replaced, too.
  if (device == keeper_.device().get() && WaitForJobsLocked() == 0) {
    keeper_.Replace(options(), {});
  }
}

bool IpuHardware::IsLost(const ImxDeviceBuffer* buffer) const {
  absl::MutexLock lock(&mutex_);
  return lost_.count(buffer) != 0;
}

void IpuHardware::MarkWritten(const ImxDeviceBuffer* buffer) {
  absl::MutexLock lock(&mutex_);
  lost_.erase(buffer);
}

ImxError IpuHardware::DeleteBuffer(ImxDeviceBuffer* buffer) {
  // The queue may get it.
  absl::MutexLock pipeline_lock(&pipeline_mutex_);
  {
    absl::MutexLock lock(&mutex_);
    inputs_.erase(buffer);
    results_.erase(buffer);
    lost_.erase(buffer);
  }
  if (keeper_.DeleteAfterJobs(buffer)) return IMX_SUCCESS;
  const std::shared_ptr<ImxDevice> device = keeper_.device();
  return device != nullptr && !jobs_.empty()
             ? ImxDeleteDeviceBufferAsync(buffer, device.get())
             : ImxDeleteDeviceBuffer(buffer);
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
  if (Acquire() != 0) return kFailure;
  ++num_counted_users_;
  ImxPrecompiledGraphs* graphs = precompiled_graphs();
  const bool has_succeeded = Succeeds(
      ImxPreloadCompiledGraphsFromPipelineIrs(keeper_.device().get(), &graphs),
      "ImxPreloadCompiledGraphsFromPipelineIrs( get_ipu_hardware_handle(), "
      "get_precompiled_graphs_handle())");
  SetPrecompiledGraphs(graphs);
  const int error = ReleaseLocked();
  return has_succeeded ? error : kFailure;
}

int IpuHardware::PreloadStoredGraphs() {
  const std::string root = GetPrecompiledGraphRoot();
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

void add_simulator_option(const char* key, const char* value) {
  IpuHardware::GetInstance().AddOption(key, value);
}

void set_use_async_ipu_runtime(bool is_async) {
  IpuHardware::GetInstance().SetAsync(is_async);
}

int preload_precompiled_graphs() {
  return IpuHardware::GetInstance().PreloadGraphs();
}
