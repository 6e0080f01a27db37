#ifndef KORVANE_SIMULATOR_SIMULATED_IPU_DRIVER_H_
#define KORVANE_SIMULATOR_SIMULATED_IPU_DRIVER_H_

#include <cstdint>
#include <map>
#include <string>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/simulator/simulated_ipu.h"
#include "platform/simulated_device_node.h"

namespace korvane {

// The kernel driver of a simulated image processor:
//
//   SimulatedIpu ipu(kTavik);
//   SimulatedIpuDriver driver(&ipu, "/dev/korvane");
//
// It reads and writes records where the real one does, by offsets of its own,
// so that whoever uses it is tested down to each byte. Every open descriptor is
// a user of the image processor. Any thread may call.
class SimulatedIpuDriver {
 public:
  // "/dev/korvane" or "/dev/ipu". The image processor must live longer than all
  // descriptors, and so must this object.
  SimulatedIpuDriver(SimulatedIpu* ipu, const std::string& path);

  // Makes a request fail, once or until further notice (-1).
  void Fail(uint32_t request, int error, int times = 1);
  // As capabilities say it.
  void SetPlatform(bool is_emulator, bool is_fpga);

 private:
  class File;
  struct Failure {
    int error;
    int times;
  };

  // 0 if the request may go on.
  int TakeFailure(uint32_t request);

  SimulatedIpu* const ipu_;
  const bool is_korvane_;
  absl::Mutex mutex_;
  std::map<uint32_t, Failure> failures_ ABSL_GUARDED_BY(mutex_);
  bool is_emulator_ ABSL_GUARDED_BY(mutex_) = true;
  bool is_fpga_ ABSL_GUARDED_BY(mutex_) = false;
  const platform::SimulatedDeviceNode node_;
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_IPU_DRIVER_H_
