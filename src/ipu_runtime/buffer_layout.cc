#include "ipu_runtime/buffer_layout.h"

#include <cstdint>
#include <iterator>

#include "absl/strings/str_cat.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/packed_type.h"
#include "ipu_runtime/report.h"

// Halide's headers don't name it.
extern "C" char* halide_buffer_to_string(char* begin, char* end,
                                         const halide_buffer_t* buffer);

namespace ipu_runtime {
namespace {

std::optional<ImxLayout> Refuse(const char* why,
                                const halide_buffer_t& buffer) {
  Report(absl::StrCat(why, ToText(buffer), "\n"));
  return std::nullopt;
}

}  // namespace

std::string ToText(const halide_buffer_t& buffer) {
  char text[1024];
  return {text, halide_buffer_to_string(text, std::end(text), &buffer)};
}

std::optional<ImxLayout> GetLayout(const halide_buffer_t& buffer) {
  if (buffer.dimensions == 0) return IMX_LAYOUT_PLANAR;
  const halide_dimension_t* const dim = buffer.dim;
  if (buffer.dimensions >= 2) {
    const DeviceHandle* const handle = FindDeviceHandle(buffer);
    const PackedType* const packed =
        handle != nullptr ? FindPackedType(handle->packed_type) : nullptr;
    if (packed == nullptr && handle != nullptr && handle->packed_type != 0) {
      Report("get_bits_for_packed_type called for unknown type\n");
    }
    if (packed != nullptr) {
      if (int64_t{dim[1].stride} * buffer.type.bits <
          int64_t{dim[0].extent} * packed->bits) {
        return Refuse("Packed buffer y stride is not big enough: ", buffer);
      }
    } else if (dim[1].stride < int64_t{dim[0].extent} * dim[0].stride) {
      return Refuse("Unknown buffer layout: ", buffer);
    }
  }
  if (dim[0].stride == 1) return IMX_LAYOUT_PLANAR;
  if (buffer.dimensions >= 3 && dim[2].stride == 1 &&
      dim[0].stride >= dim[2].extent) {
    return IMX_LAYOUT_LINEAR;
  }
  return Refuse("Invalid buffer layout: ", buffer);
}

bool IsDense(const halide_buffer_t& buffer) {
  if (buffer.dimensions == 0) return true;
  if (GetLayout(buffer) != IMX_LAYOUT_PLANAR) return false;
  int64_t span = 1, elements = 1;
  for (int i = 0; i < buffer.dimensions; ++i) {
    const halide_dimension_t& d = buffer.dim[i];
    span += (int64_t{d.extent} - 1) * std::abs(int64_t{d.stride});
    elements *= d.extent;
  }
  return span == elements;
}

bool IsDenseDimension(const halide_buffer_t& buffer, int dimension) {
  if (buffer.dimensions == 0) return true;
  if (GetLayout(buffer) != IMX_LAYOUT_PLANAR) return false;
  if (dimension == 0) return true;
  const halide_dimension_t& before = buffer.dim[dimension - 1];
  return buffer.dim[dimension].stride == int64_t{before.extent} * before.stride;
}

}  // namespace ipu_runtime
