#ifndef IPU_RUNTIME_BUFFER_LAYOUT_H_
#define IPU_RUNTIME_BUFFER_LAYOUT_H_

#include <HalideRuntime.h>

#include <optional>
#include <string>

#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// How the image processor's transfers would describe a buffer: planar if its
// columns lie side by side, linear if its components do. Nothing, after a
// report, for all others, and if rows overlap.
std::optional<ImxLayout> GetLayout(const halide_buffer_t& buffer);

// As Halide describes it, with minimum, extent and stride of each dimension:
// "buffer(0, 0x0, 0x7fa4, 1, uint8, {0, 640, 1}, {0, 480, 640})".
std::string ToText(const halide_buffer_t& buffer);

// Both are only true for planar buffers: whether there are no gaps at all, and
// whether this dimension continues the one before it.
bool IsDense(const halide_buffer_t& buffer);
bool IsDenseDimension(const halide_buffer_t& buffer, int dimension);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_BUFFER_LAYOUT_H_
