/*
 * Finds the device node of an image processor, asks its driver what it offers and turns the answer
 * into a hardware configuration. Configuring uses a descriptor of its own and closes it again.
 * What remains is the description and the device path, from which CreateHal later opens a new
 * descriptor for the HAL. ReadHardwareInfo runs the same steps on a temporary setup and falls back
 * to a companion chip. Failures travel as negative errno values, or as null where an object is
 * returned.
 */
#include "korvane/host_sw/hal/ipu_hardware_setup.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <optional>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"
#include "korvane/system/comm/link_driver_interface.h"
#include "platform/device_node.h"

namespace imx_hal {
namespace {

using common::hardware::ExecutionPlatform;
using common::hardware::HwConfig;

// Empty if there is none.
std::string FindDevice() {
  // The order is a preference: if both nodes exist, the Korvane one is used.
  for (const char* const node : {driver::kKorvaneNode, driver::kIpuNode}) {
    if (platform::DeviceNodeExists(node)) return node;
  }
  return "";
}

// The driver's descriptor, or a negative errno.
int32_t OpenDevice(const std::string& path) {
  const int fd = platform::OpenDeviceNode(path.c_str(), O_RDWR | O_CLOEXEC);
  if (fd >= 0) return fd;
  // Saved first, because logging may itself change errno.
  const int32_t error = errno;
  LOG(ERROR) << "Failed to open IPU device. Error: " << base::StrError(error)
             << " File: " << path;
  return -error;
}

// 0, or a negative errno.
int32_t ReadCapabilities(int fd, bool is_korvane,
                         driver::Capabilities* capabilities) {
  // The two nodes have different request codes but fill the same structure. A call interrupted by
  // a signal is repeated.
  const int answer = TEMP_FAILURE_RETRY(platform::DeviceNodeIoctl(
      fd, is_korvane ? driver::kGetCapabilities : driver::kGetIpuCapabilities,
      capabilities));
  if (answer >= 0) return 0;
  const int32_t error = errno;
  LOG(ERROR) << "Failed to get " << (is_korvane ? "Korvane" : "IPU")
             << " capabilities. Error: " << base::StrError(error);
  return -error;
}

// An emulator may also say that it is an FPGA.
ExecutionPlatform PlatformOf(const driver::Capabilities& capabilities) {
  if (capabilities.is_emulator != 0) return ExecutionPlatform::EMULATION;
  if (capabilities.is_fpga != 0) return ExecutionPlatform::FPGA;
  return ExecutionPlatform::DEVICE;
}

// The known processor of that id, with the units that the driver offers.
std::optional<HwConfig> MakeConfig(const driver::Capabilities& capabilities) {
  std::optional<HwConfig> config =
      korvane::HardwareConfigForHardwareId(capabilities.hardware_id);
  if (!config.has_value()) return std::nullopt;
  // The table supplies the fixed properties of the chip. These counts replace its own, so the
  // configuration has no more units than the driver reports.
  config->num_stencil_processors = capabilities.num_stencil_processors;
  config->interrupt_controller_config.num_interrupts =
      capabilities.num_interrupts;
  config->num_line_buffer_pools = capabilities.num_line_buffer_pools;
  config->dma_config.num_channels = capabilities.num_dma_channels;
  config->execution_platform = PlatformOf(capabilities);
  return config;
}

}  // namespace

int32_t IpuHardwareSetup::ConfigureHardwareFromDevPath(
    const std::string& path) {
  const std::string device = path.empty() ? FindDevice() : path;
  if (device.empty()) {
    LOG(ERROR) << "No valid korvane/ipu device.";
    return OpenDevice(device);
  }
  const bool is_korvane = device == driver::kKorvaneNode;
  // Compares the exact text, so another path to the same device is refused before it is opened.
  if (!is_korvane && device != driver::kIpuNode) {
    LOG(ERROR) << "Invalid korvane/ipu device path: " << device;
    return -EINVAL;
  }
  const int32_t fd = OpenDevice(device);
  if (fd < 0) return fd;
  auto capabilities = driver::Capabilities();
  const int32_t error = ReadCapabilities(fd, is_korvane, &capabilities);
  // Closed before the error is looked at, so none of the returns below leaks the descriptor.
  platform::CloseDeviceNode(fd);
  if (error != 0) return error;
  VLOG(1) << "version = " << capabilities.version_major << "."
          << capabilities.version_minor << "." << capabilities.version_build
          << " running on QEMU = " << int{capabilities.is_emulator}
          << " hardware id = " << capabilities.hardware_id;

  const std::optional<HwConfig> config = MakeConfig(capabilities);
  if (!config.has_value()) {
    LOG(ERROR) << "invalid hardware id " << capabilities.hardware_id;
    return -EINVAL;
  }
  // May still refuse counts that do not make a possible processor, since they came from the driver
  // unchecked.
  const util::Status status = SetHardware(
      *config, {capabilities.version_major, capabilities.version_minor,
                capabilities.version_build});
  if (!status.ok()) {
    LOG(ERROR) << "The IPU driver offers an impossible processor: " << status;
    return -EINVAL;
  }
  // Set last, because CreateHal takes a path here as proof of a finished configuration. If a later
  // call fails, the earlier path stays.
  device_path_ = device;
  VLOG(1) << *this;
  return 0;
}

std::unique_ptr<HalInterface> IpuHardwareSetup::CreateHal() {
  CHECK(!device_path_.empty()) << "Not configured";
  const int32_t fd = OpenDevice(device_path_);
  if (fd < 0) return nullptr;
  // The HAL gets a pointer to this setup's description, not a copy, so the setup has to outlive
  // it.
  return std::make_unique<IpuHardwareHal>(fd, &ipu_description());
}

std::unique_ptr<IpuHardwareSetup> CreateHardwareSetup(const std::string& path) {
  auto setup = std::make_unique<IpuHardwareSetup>();
  const int32_t error = setup->ConfigureHardwareFromDevPath(path);
  if (error == 0) return setup;
  // The code is only logged here. Callers just see null, whatever went wrong.
  LOG(ERROR) << "ConfigureHardware failed with return code " << error;
  return nullptr;
}

int32_t ReadHardwareInfo(HardwareInfo* info) {
  const std::string& path = info->device_path;
  // Stays the result if there is no node. Once a node is found, the error from configuring it
  // takes its place.
  int32_t error = -ENOENT;
  if (path.empty() ? !FindDevice().empty()
                   : platform::DeviceNodeExists(path.c_str())) {
    IpuHardwareSetup setup;
    error = setup.ConfigureHardwareFromDevPath(path);
    if (error == 0) {
      info->hardware_version_major = setup.version().version_major;
      info->execution_platform = setup.hw_config().execution_platform;
      return 0;
    }
  }
  // Reached when no node exists and also when configuring one has failed. A companion chip then
  // counts as success, with 0 as its major version because none is read from it.
  if (HasCompanionLink()) {
    info->hardware_version_major = 0;
    info->execution_platform = ExecutionPlatform::DEVICE;
    return 0;
  }
  LOG(ERROR) << "Failed to read HardwareInfo; device_path='" << path << "'";
  return error;
}

bool HasCompanionLink() {
  // Looks only for the node and does not open it, so true does not mean that the link works.
  return platform::DeviceNodeExists(tavik::driver::kClientNode);
}

}  // namespace imx_hal
