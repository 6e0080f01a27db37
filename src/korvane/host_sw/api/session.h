#ifndef KORVANE_HOST_SW_API_SESSION_H_
#define KORVANE_HOST_SW_API_SESSION_H_

#include <memory>
#include <string>
#include <unordered_set>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/command/queue/command_issuer.h"
#include "korvane/host_sw/command/queue/command_recorder.h"

namespace imx_internal {

// What the process has once, whatever devices come and go: the way in which
// image processors are reached, and a list of all buffers. It lasts as long as
// the process. Any thread may call.
class Session {
 public:
  // Decides how image processors are reached. After a failure, another try may
  // follow; after anything else, this ends the process.
  static ImxError Open(const std::string& device_path);
  // If none was opened, the one for kernel drivers.
  static Session& GetInstance();

  // Sends commands to the image processor's chip. Null if the image processor
  // has a kernel driver instead.
  ipu::CommandIssuer* issuer() const { return issuer_.get(); }
  bool UsesCommandQueues() const { return issuer_ != nullptr; }
  ipu::CommandRecorder& command_recorder() { return command_recorder_; }

  // Each buffer from its creation to its deletion.
  void TrackDeviceBuffer(const ImxDeviceBuffer* buffer);
  // False for a buffer that nobody tracks any more.
  bool UntrackDeviceBuffer(const ImxDeviceBuffer* buffer);

 private:
  Session() = default;

  ipu::CommandRecorder command_recorder_;
  std::unique_ptr<ipu::CommandIssuer> issuer_;
  absl::Mutex buffers_mutex_;
  std::unordered_set<const ImxDeviceBuffer*> buffers_
      ABSL_GUARDED_BY(buffers_mutex_);
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_SESSION_H_
