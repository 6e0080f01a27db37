#include "korvane/apps/halide/common/zero_copy_buffer.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <vector>

#include "base/check.h"
#include "ipu_runtime/device_interface.h"

namespace korvane::halide {
namespace {

constexpr int64_t kRowAlignment = 64;

// Nothing if it has more elements than Halide can count.
std::vector<halide_dimension_t> GetDimensions(const ZeroCopyShape& shape,
                                              int64_t elements_per_unit) {
  const int64_t width = shape.width + 2 * int64_t{shape.margin};
  const int64_t height = shape.height + 2 * int64_t{shape.margin};
  const int64_t channels = std::max(shape.channels, 0);
  const int64_t step =
      shape.is_interleaved ? std::max<int64_t>(channels, 1) : 1;
  const int64_t row = (step * width + elements_per_unit - 1) /
                      elements_per_unit * elements_per_unit;
  const int64_t plane = row * height;
  const int64_t size = plane * std::max<int64_t>(channels, 1) *
                       std::max<int64_t>(shape.fourth_extent, 1);
  if (width <= 0 || height <= 0 || row > std::numeric_limits<int32_t>::max() ||
      plane > std::numeric_limits<int32_t>::max() ||
      size > std::numeric_limits<int32_t>::max()) {
    return {};
  }
  const auto to_int = [](int64_t value) { return static_cast<int32_t>(value); };
  std::vector<halide_dimension_t> dimensions = {
      {-shape.margin, to_int(width), to_int(step)},
      {-shape.margin, to_int(height), to_int(row)}};
  if (channels > 0) {
    dimensions.push_back(
        {0, shape.channels, to_int(shape.is_interleaved ? 1 : plane)});
    if (shape.fourth_extent > 0) {
      dimensions.push_back({0, shape.fourth_extent, to_int(plane * channels)});
    }
  }
  return dimensions;
}

}  // namespace

template <typename T>
bool MakeZeroCopyIpuBuffer(const ZeroCopyShape& shape,
                           Halide::Runtime::Buffer<T>* buffer) {
  const std::vector<halide_dimension_t> dimensions =
      GetDimensions(shape, kRowAlignment / static_cast<int64_t>(sizeof(T)));
  if (dimensions.empty()) return false;
  *buffer = Halide::Runtime::Buffer<T>(static_cast<T*>(nullptr),
                                       static_cast<int>(dimensions.size()),
                                       dimensions.data());
  if (buffer->device_and_host_malloc(halide_ipu_device_interface()) == 0) {
    CHECK(halide_ipu_is_zero_copy(nullptr, buffer->raw_buffer()));
    return true;
  }
  *buffer = {};
  return false;
}

template bool MakeZeroCopyIpuBuffer(const ZeroCopyShape&,
                                    Halide::Runtime::Buffer<uint8_t>*);
template bool MakeZeroCopyIpuBuffer(const ZeroCopyShape&,
                                    Halide::Runtime::Buffer<int16_t>*);
template bool MakeZeroCopyIpuBuffer(const ZeroCopyShape&,
                                    Halide::Runtime::Buffer<uint16_t>*);

float FixedToFloat(int32_t value, int32_t fraction_bits) {
  return static_cast<float>(std::ldexp(value, -fraction_bits));
}

}  // namespace korvane::halide
