/*
 * Writes DMA channel settings as one run of labelled text. The printer for a whole configuration
 * goes through the terminal printer above it for both ends, and through the printers of the line
 * buffer address and the buffer description for those two fields.
 */
#include "korvane/interfaces/hardware/dma_channel_config.h"

#include <tuple>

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
  // The enum can hold any int32_t, so a number such as 7 ends up here and its value is lost from
  // the text.
  return stream << "UNKNOWN";
}

std::ostream& operator<<(std::ostream& stream, const DmaChannelConfig& config) {
  // std::tie makes a tuple of references and the const reference keeps that tuple alive, so the
  // three names read the config itself without copying it.
  const auto& [lb_offset, image_offset, sheet] = std::tie(
      config.line_buffer_offset, config.image_offset, config.sheet_size);
  return stream << " src: " << config.src_terminal
                << " dst: " << config.dst_terminal
                << " lb_address: " << config.line_buffer_address
                << " buffer: " << config.buffer_description
                << " lb offset: " << lb_offset.x << ":" << lb_offset.y
                << " image offset: " << image_offset.x << ":" << image_offset.y
                << " sheet_size: " << sheet.x << ":" << sheet.y
                << " stripe height: " << config.stripe_height
                << " gather_mode: " << config.gather_mode
                << " length_in_bytes: " << config.length_in_bytes
                << " noc_outstanding: " << config.noc_outstanding
                << " retry_interval: " << config.retry_interval
                << " noc_terminal_index: " << config.noc_terminal_index;
}

}  // namespace common::hardware
