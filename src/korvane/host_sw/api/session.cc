#include "korvane/host_sw/api/session.h"

#include <cstdint>
#include <utility>

#include "absl/flags/flag.h"
#include "absl/memory/memory.h"
#include "base/check.h"
#include "base/log.h"
#include "korvane/compiler/hardware_setup/use_command_queues.h"
#include "korvane/host_sw/command/transport/command_transport_interface.h"
#include "korvane/host_sw/command/transport/mirlox_command_transport.h"
#include "korvane/host_sw/command/transport/tavik_command_transport.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/interfaces/hardware/hw_config.h"

namespace imx_internal {
namespace {

using common::hardware::ExecutionPlatform;
using common::hardware::HardwareVersionMajor;
using korvane::UseCommandQueuesValue;

ABSL_CONST_INIT absl::Mutex session_mutex(absl::kConstInit);
Session* session ABSL_GUARDED_BY(session_mutex) = nullptr;

bool NeedsCommandQueues(const imx_hal::HardwareInfo& hardware) {
  switch (absl::GetFlag(FLAGS_use_command_queues)) {
    case UseCommandQueuesValue::kTrue:
      return true;
    case UseCommandQueuesValue::kFalse:
      return false;
    case UseCommandQueuesValue::kDefault:
      break;
  }
  switch (hardware.execution_platform) {
    case ExecutionPlatform::DIRECT_LINKED_SIMULATOR:
    case ExecutionPlatform::EMULATION:
      return false;
    case ExecutionPlatform::FPGA:
    case ExecutionPlatform::DEVICE:
      return hardware.hardware_version_major != 0 ||
             imx_hal::HasCompanionLink();
    default:
      return true;
  }
}

std::unique_ptr<ipu::CommandTransportInterface> CreateTransport(
    const std::string& device_path, int32_t version_major) {
  switch (static_cast<HardwareVersionMajor>(version_major)) {
    case HardwareVersionMajor::TAVIK_MAJOR:
      LOG(INFO) << "Creating TavikCommandTransport";
      return std::make_unique<ipu::TavikCommandTransport>();
    case HardwareVersionMajor::MIRLOX_MAJOR:
      LOG(INFO) << "Creating MirloxHardwareCommandTransport";
      return std::make_unique<ipu::MirloxCommandTransport>(device_path);
    default:
      LOG(ERROR) << "Invalid hardware version major: " << version_major
                 << " for device path \"" << device_path << "\"";
      return nullptr;
  }
}

}  // namespace

ImxError Session::Open(const std::string& device_path) {
  absl::MutexLock lock(&session_mutex);
  CHECK(session == nullptr) << "Session instance has already been created";
  imx_hal::HardwareInfo hardware;
  hardware.device_path = device_path;
  if (imx_hal::ReadHardwareInfo(&hardware) != 0) return IMX_FAILURE;

  auto new_session = absl::WrapUnique(new Session);
  if (NeedsCommandQueues(hardware)) {
    auto transport =
        CreateTransport(device_path, hardware.hardware_version_major);
    if (transport != nullptr) {
      new_session->issuer_ = ipu::CommandIssuer::Start(
          std::move(transport), &new_session->command_recorder_);
    }
    if (new_session->issuer_ == nullptr) {
      LOG(ERROR) << "Failed to create command issuer.";
      return IMX_FAILURE;
    }
  }
  session = new_session.release();
  return IMX_SUCCESS;
}

Session& Session::GetInstance() {
  absl::MutexLock lock(&session_mutex);
  if (session == nullptr) session = new Session;
  return *session;
}

void Session::TrackDeviceBuffer(const ImxDeviceBuffer* buffer) {
  absl::MutexLock lock(&buffers_mutex_);
  CHECK(buffers_.insert(buffer).second) << "duplicate value: " << buffer;
}

bool Session::UntrackDeviceBuffer(const ImxDeviceBuffer* buffer) {
  absl::MutexLock lock(&buffers_mutex_);
  return buffers_.erase(buffer) == 1;
}

}  // namespace imx_internal

ImxError ImxOpenSession(const char* device_path) {
  return imx_internal::Session::Open(device_path == nullptr ? "" : device_path);
}
