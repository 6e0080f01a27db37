/*
 * Writes a line buffer's settings as one line of text. Each label has a blank before it, so the
 * text can follow other output directly. The config test compares the whole string, so labels and
 * order must change in both places.
 */
#include "korvane/interfaces/hardware/line_buffer_config.h"

namespace common::hardware {

std::ostream& operator<<(std::ostream& stream, const LineBufferConfig& config) {
  // The offset's struct has no name, hence `auto`.
  const auto& offset = config.image_offset;
  // Flags print as 0 or 1 unless the stream is set to boolalpha.
  return stream << " w: " << config.image_width << " h: " << config.image_height
                << " z: " << config.num_components << " offset: " << offset.x
                << ":" << offset.y << ":" << offset.z
                << " consumers: " << config.num_consumers
                << " fb_rows: " << config.fb_rows
                << " reuse_rows: " << config.num_reuse_rows
                << " fb_base: " << config.fb_base_address
                << " sb_enable: " << config.sb_enable
                << " sb_rows: " << config.sb_rows
                << " sb_cols: " << config.sb_cols
                << " fb_offset: " << config.fb_offset
                << " sb_base: " << config.sb_base_address
                << " padding: " << config.padding
                << " chained: " << config.enable_chaining
                << (config.address_mode == LineBufferAddressMode::PHYSICAL
                        ? " mode: physical"
                        : " mode: abstract");
}

}  // namespace common::hardware
