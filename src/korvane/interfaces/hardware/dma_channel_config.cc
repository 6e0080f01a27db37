#include "korvane/interfaces/hardware/dma_channel_config.h"

namespace common::hardware {

std::ostream& operator<<(std::ostream& stream, DmaChannelTerminal terminal) {
  switch (terminal) {
    case DMA_CHANNEL_TERMINAL_LBP:
      return stream << "LBP";
    case DMA_CHANNEL_TERMINAL_STP:
      return stream << "STP";
    case DMA_CHANNEL_TERMINAL_DRAM:
      return stream << "DRAM";
    case DMA_CHANNEL_TERMINAL_MIPI:
      return stream << "MIPI";
  }
  return stream << "UNKNOWN";
}

}  // namespace common::hardware
