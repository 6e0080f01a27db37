/*
 * Brings up the image processor's runtime for the whole process and reports whether it can be
 * used. One mutex guards two flags that outlive the call: simulator options and trace handlers are
 * installed once, and the precompiled graphs are preloaded until that succeeds. The settings in
 * Configure are applied on each call, and the hardware is acquired on each call that has its
 * graphs.
 */
#include "wireless/android/camera/llv/lib_ipu/initialize_ipu_runtime.h"

#include <cstdlib>
#include <string>
#include <utility>

#include "absl/base/const_init.h"
#include "absl/synchronization/mutex.h"
#include "base/check.h"
#include "base/flags.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/common/runtime_trace.h"
#include "korvane/apps/halide/common/simulator_options.h"

DEFINE_FLAG(std::string, simulator_options, "",
            "Usage: --simulator_options=<key0>:<val0>,<key1>:<val1>,...");
DEFINE_FLAG(bool, use_async_ipu_runtime, true,
            "Use Async Korvane runtime API to run IPU jobs.");

namespace wireless_android_camera {
namespace llv {
namespace {

void Configure() {
  set_use_async_ipu_runtime(FlagValue(FLAGS_use_async_ipu_runtime));
  // The 1 overwrites a value that is already there, so "save" from the environment becomes "load".
  const int result = setenv("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", "load", 1);
  CHECK(result == 0) << "Fail to set HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH";
}

}  // namespace

bool InitializeIpuRuntime() {
  static absl::Mutex mutex(absl::kConstInit);
  static bool has_options = false;
  static bool is_ready = false;
  absl::MutexLock lock(&mutex);
  // Options would add up, and new graphs replace those in use.
  if (!std::exchange(has_options, true)) {
    korvane::halide::ApplySimulatorOptions(FlagValue(FLAGS_simulator_options));
    korvane::halide::InstallRuntimeTraceHandlers();
  }
  // Precedes the preload, so that the variable is set by then.
  Configure();
  if (!is_ready) is_ready = preload_precompiled_graphs() == 0;
  // After a failure, this gets another one.
  return is_ready && ipu_runtime::IpuHardware::GetInstance().Acquire() == 0;
}

}  // namespace llv
}  // namespace wireless_android_camera
