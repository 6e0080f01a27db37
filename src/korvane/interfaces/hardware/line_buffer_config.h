#ifndef KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_CONFIG_H_
#define KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_CONFIG_H_

#include <cstdint>
#include <ostream>

#include "korvane/base/buffer_padding.h"

namespace common::hardware {

enum class LineBufferAddressMode : int32_t { ABSTRACT = 0, PHYSICAL = 1 };

// What a line buffer is told before an image passes through it. It keeps the
// last `fb_rows` rows of the frame, its "fb". A sliding buffer ("sb") adds a
// window of a few more rows that moves along them. Addresses are bytes in the
// pool.
struct LineBufferConfig {
  int32_t image_width = 0;
  int32_t image_height = 0;
  int32_t num_components = 0;
  struct {
    int32_t x = 0, y = 0, z = 0;
  } image_offset;  // Of the image's origin in the stored data.
  int32_t num_consumers = 0;

  int32_t fb_rows = 0;
  int32_t num_reuse_rows = 0;
  int32_t fb_base_address = 0;
  bool sb_enable = false;
  int32_t sb_rows = 0;
  int32_t sb_cols = 0;
  int32_t fb_offset = 0;
  int32_t sb_base_address = 0;

  BufferPadding padding;
  bool enable_chaining = false;  // The next line buffer serves more consumers.
  LineBufferAddressMode address_mode = LineBufferAddressMode::ABSTRACT;
};

std::ostream& operator<<(std::ostream& stream, const LineBufferConfig& config);

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_LINE_BUFFER_CONFIG_H_
