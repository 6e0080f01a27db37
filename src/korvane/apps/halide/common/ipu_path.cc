#include "korvane/apps/halide/common/ipu_path.h"

#include <atomic>

#include "absl/flags/flag.h"
#include "korvane/system/comm/link_driver_interface.h"
#include "platform/device_node.h"

ABSL_FLAG(bool, force_ipu_path, false,
          "Use the image processor also on machines with a companion chip.");

namespace korvane::halide {

bool IsOnIpuHardware() {
  static const bool is_on_hardware =
      platform::DeviceNodeExists(tavik::driver::kClientNode) ||
      platform::DeviceNodeExists("/sys/kernel/debug/mirlox") ||
      platform::DeviceNodeExists(tavik::driver::kServerNode);
  return is_on_hardware;
}

bool IpuPathAllowed(bool refresh) {
  enum Decision { kUndecided, kAllowed, kForbidden };
  static std::atomic<Decision> last_decision = {kUndecided};
  Decision decision = last_decision;
  if (decision == kUndecided || refresh) {
    decision = !IsOnIpuHardware() || absl::GetFlag(FLAGS_force_ipu_path)
                   ? kAllowed
                   : kForbidden;
    last_decision = decision;
  }
  return decision == kAllowed;
}

}  // namespace korvane::halide
