#ifndef KORVANE_HOST_SW_API_SIMULATED_DEVICE_H_
#define KORVANE_HOST_SW_API_SIMULATED_DEVICE_H_

#include <optional>

#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace imx_internal {

// A simulated image processor as the API's device.
class SimulatedDevice {
 public:
  // With its driver, or on one of two kinds of other chips that take commands:
  // over a link, or in job queues. These decide how the whole process works, so
  // they must be the first thing there.
  enum class Place { kHere, kLinkedChip, kOtherChip };

  static ImxDeviceDescription AllUnits();
  SimulatedDevice(korvane::Chip chip, Place place,
                  const ImxDeviceDescription& units = AllUnits());
  ~SimulatedDevice();
  SimulatedDevice(const SimulatedDevice&) = delete;
  SimulatedDevice& operator=(const SimulatedDevice&) = delete;

  korvane::SimulatedIpu& ipu() { return ipu_; }
  // Of the linked chip.
  ipu::SimulatedCommandProcessor& processor() { return *processor_; }
  ImxDevice* get() const { return device_; }

 private:
  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu_;
  std::optional<korvane::SimulatedIpuDriver> driver_;
  std::optional<ipu::SimulatedCommandProcessor> processor_;
  std::optional<ipu::SimulatedMirloxChip> chip_;
  ImxDevice* device_ = nullptr;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_SIMULATED_DEVICE_H_
