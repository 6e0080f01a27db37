#ifndef KORVANE_INTERFACES_HARDWARE_DMA_CHANNEL_CONFIG_H_
#define KORVANE_INTERFACES_HARDWARE_DMA_CHANNEL_CONFIG_H_

#include <cstdint>
#include <ostream>

#include "korvane/interfaces/hardware/line_buffer_address.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace common::hardware {

// Where a transfer starts or ends.
enum DmaChannelTerminal : int32_t {
  DMA_CHANNEL_TERMINAL_LBP = 0,
  DMA_CHANNEL_TERMINAL_STP = 1,
  DMA_CHANNEL_TERMINAL_DRAM = 2,
  DMA_CHANNEL_TERMINAL_MIPI = 3,
};

// "DRAM"; "UNKNOWN" for other numbers.
std::ostream& operator<<(std::ostream& stream, DmaChannelTerminal terminal);

// One transfer between an image in memory, or a camera link, and the image
// processor.
struct DmaChannelConfig {
  struct Pixels {
    int32_t x = 0, y = 0;
  };

  DmaChannelTerminal src_terminal = DMA_CHANNEL_TERMINAL_LBP;
  DmaChannelTerminal dst_terminal = DMA_CHANNEL_TERMINAL_LBP;
  LineBufferAddress line_buffer_address;
  software::BufferDescription buffer_description;  // The side in memory.

  Pixels line_buffer_offset;
  Pixels image_offset;
  Pixels sheet_size;  // What is moved at once.
  int32_t stripe_height = 0;
  bool gather_mode = false;
  int64_t length_in_bytes = 0;

  int32_t noc_outstanding = 0;  // Requests under way on the network.
  int32_t retry_interval = 0;
  int32_t noc_terminal_index = 0;
};

std::ostream& operator<<(std::ostream& stream, const DmaChannelConfig& config);

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_DMA_CHANNEL_CONFIG_H_
