#ifndef KORVANE_HOST_SW_API_IMX_DEBUG_H_
#define KORVANE_HOST_SW_API_IMX_DEBUG_H_

#include <cstdint>
#include <string>
#include <vector>

#include "absl/strings/string_view.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// What developers see of an image processor at work.
namespace imx_internal {

// A program's wish to print something. It raises its processor's interrupt and
// waits until that is done.
struct DebugStatement {
  int32_t width = 16;  // Of each value, in bits.
  // "\"text\"", or a place such as "sheet3" or "sconst12". A value of 32 bits
  // takes two places, the low half first.
  std::vector<std::string> tokens;
};

// The text with the values that the places have now. What cannot be read is
// said so.
std::string FormatDebugStatement(const DebugStatement& statement,
                                 int32_t stp_id,
                                 const common::hardware::IpuDescription& ipu,
                                 imx_hal::HalInterface* hal);

// Logs what the driver tells about a DMA channel, if it does.
void LogDmaChannelRegisters(int32_t channel_id);

std::string DescribeDeviceBuffer(ImxDeviceBuffer* buffer, bool with_contents);

// Everything before the last dot. Dump files are named like that, so "a.b/c" is
// "a".
absl::string_view FileNameWithoutExtension(absl::string_view path);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_IMX_DEBUG_H_
