/*
 * Keeps what is known about a device's image processor and prints it. SetHardware() derives the
 * full description from a short configuration and stores both together with the version, which the
 * accessors and the output operator then read.
 */
#include "korvane/host_sw/hal/hardware_setup.h"

#include "korvane/compiler/hardware_setup/ipu_description_builder.h"

namespace imx_hal {

util::Status HardwareSetup::SetHardware(
    const common::hardware::HwConfig& hw_config, const Version& version) {
  const util::StatusOr<common::hardware::IpuDescription> description =
      korvane::BuildIpuDescription(hw_config);
  if (!description.ok()) return description.status();
  // Nothing is assigned until the description has been built, so the three members always belong
  // together. They are overwritten in place: a HAL that looks into the description sees the new
  // one at once.
  hw_config_ = hw_config;
  ipu_description_ = *description;
  version_ = version;
  return util::OkStatus();
}

std::ostream& operator<<(std::ostream& stream, const HardwareSetup& setup) {
  const common::hardware::IpuDescription& ipu = setup.ipu_description();
  const common::hardware::LineBufferPoolDescription& lbp = ipu.lbp_desc;
  return stream << "Hardware setup:"
                << "\n STP cores= " << ipu.num_stencil_processors
                << "\n LBP cores= " << ipu.num_line_buffer_pools
                << "\n interrupts=" << ipu.interrupt_desc.num_interrupts
                << "\n master_clock_period_ps=" << ipu.clock_period_ps
                << "\n stp_clock_period_ps=" << ipu.stp_clock_period_ps
                << "\n per-LBP:"
                << "\n   line_buffers=" << lbp.max_num_line_buffers
                << "\n   max_consumers=" << lbp.max_num_line_buffer_consumers
                << "\n   max_channels=" << lbp.max_num_line_buffer_channels
                << "\n   max_fb_rows=" << lbp.max_num_line_buffer_fb_rows
                << "\n   size_in_KB=" << lbp.size_kbytes;
}

}  // namespace imx_hal
