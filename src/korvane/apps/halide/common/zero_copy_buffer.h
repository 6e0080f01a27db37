#ifndef KORVANE_APPS_HALIDE_COMMON_ZERO_COPY_BUFFER_H_
#define KORVANE_APPS_HALIDE_COMMON_ZERO_COPY_BUFFER_H_

#include <HalideBuffer.h>

#include <cstdint>

namespace korvane::halide {

// How an image is to lie in the memory that host and image processor share.
// Its rows begin at multiples of 64 bytes.
struct ZeroCopyShape {
  int32_t width = 0;
  int32_t height = 0;
  int32_t channels = 0;       // 0 for none: then it has two dimensions.
  int32_t fourth_extent = 0;  // Only with channels.
  int32_t margin = 0;         // Around the image, which begins at (0, 0).
  bool is_interleaved = false;
};

// Gives the buffer new memory. False if there is not enough; then it has none.
// For uint8_t, int16_t and uint16_t.
template <typename T>
bool MakeZeroCopyIpuBuffer(const ZeroCopyShape& shape,
                           Halide::Runtime::Buffer<T>* buffer);

// What pipelines return as numbers with so many bits behind the point.
float FixedToFloat(int32_t value, int32_t fraction_bits);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_COMMON_ZERO_COPY_BUFFER_H_
