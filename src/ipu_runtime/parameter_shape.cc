/*
 * Translates pipeline parameters into the structures of the host API. The element type and shape
 * come first; transfer nodes and settings are built on them, while a binding takes its strides
 * straight from the buffer. What a node's shape says and what a binding's strides say must agree,
 * so both go through the same two orders of dimensions. A parameter that doesn't fit is reported
 * where the check fails, and the empty result is then handed up without a second report.
 */
#include "ipu_runtime/parameter_shape.h"

#include <array>
#include <cstdint>

#include "absl/strings/str_cat.h"
#include "ipu_runtime/buffer_layout.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// Which dimension of a buffer stands where in the host API: components come
// last, even if they lie innermost.
constexpr std::array<int, 4> kPlanarOrder = {0, 1, 2, 3};
// Host dimension 3 gets the buffer's dimension 2. An interleaved buffer of 192 x 1024 x 2 thus
// becomes 192 x 1024 x 1 x 2.
constexpr std::array<int, 4> kInterleavedOrder = {0, 1, 3, 2};

constexpr int64_t kHistogramTileWidth = 16;
constexpr int64_t kHistogramTileSize =
    kHistogramTileWidth * kHistogramTileWidth;

// Passes the condition on, so that checks can be chained with ||. The chain ends at the first that
// fails, which gives one report and keeps later checks from reading what an earlier one has ruled
// out.
bool Require(bool condition, const char* text) {
  if (!condition) ReportUnmet(text);
  return condition;
}

int64_t CountElements(const halide_buffer_t& buffer) {
  int64_t count = 1;
  for (int i = 0; i < buffer.dimensions; ++i) count *= buffer.dim[i].extent;
  return count;
}

ImxShape GetImageShape(const halide_buffer_t& buffer, ImxLayout layout) {
  const bool is_planar = layout == IMX_LAYOUT_PLANAR;
  ImxShape shape;
  // Interleaved images have four dimensions even if the buffer has three, as their components
  // stand in the last. Those that the buffer lacks get an extent of 1.
  shape.dimensions = is_planar ? buffer.dimensions : 4;
  for (size_t i = 0; i < kPlanarOrder.size(); ++i) {
    const int from = is_planar ? kPlanarOrder[i] : kInterleavedOrder[i];
    shape.dimension[i].extent = 1;
    if (from >= buffer.dimensions) continue;
    shape.dimension[i].extent = buffer.dim[from].extent;
    shape.dimension[i].min = buffer.dim[from].min;
  }
  return shape;
}

// A row of bins, as it lies in memory.
std::optional<ImxShape> GetHistogramShape(const halide_buffer_t& buffer) {
  const halide_dimension_t* const dim = buffer.dim;
  // The number of dimensions has to be checked before dim[2] is read.
  if (!Require(IsDense(buffer), "is_buffer_tightly_packed(buffer)") ||
      !Require(buffer.dimensions == 3, "buffer->dimensions == 3") ||
      !Require(dim[0].extent == 1 && dim[1].extent == 1,
               "dim[0].extent == 1") ||
      !Require(dim[0].min == 0 && dim[1].min == 0 && dim[2].min == 0,
               "dim[2].min == 0") ||
      !Require(dim[2].extent % kHistogramTileSize == 0,
               "num_elements % tile_size == 0")) {
    return std::nullopt;
  }
  ImxShape shape;
  shape.dimensions = 3;
  shape.dimension[0].extent = kHistogramTileWidth;
  shape.dimension[1].extent = kHistogramTileWidth;
  // 1024 bins make 4 tiles of 16 x 16. The check above makes sure that no bins are left over.
  shape.dimension[2].extent = dim[2].extent / kHistogramTileSize;
  return shape;
}

std::optional<ImxShape> GetShape(const PipelineParameter& parameter) {
  // Scalars have to leave here, before the buffer is dereferenced.
  if (parameter.is_scalar()) return ImxShape();
  const halide_buffer_t& buffer = *parameter.buffer;
  if (!Require(parameter.type.bits == buffer.type.bits,
               "param.type_bits == buffer->type.bits") ||
      !Require(buffer.dimensions <= IMX_DIM_MAX, "buffer->dimensions <= 4")) {
    return std::nullopt;
  }
  switch (parameter.usage) {
    case Usage::kHistogram:
      return GetHistogramShape(buffer);
    case Usage::kConstant:
    case Usage::kLookupTable: {
      if (!Require(IsDense(buffer), "is_buffer_tightly_packed(buffer)")) {
        return std::nullopt;
      }
      // All dimensions are folded into one, so a table of 4 x 256 has 1024 elements. That holds
      // only without gaps between them, hence the check.
      ImxShape shape;
      shape.dimensions = 1;
      shape.dimension[0].extent = CountElements(buffer);
      return shape;
    }
    default: {
      const std::optional<ImxLayout> layout = GetLayout(buffer);
      if (!layout.has_value()) return std::nullopt;
      return GetImageShape(buffer, *layout);
    }
  }
}

ImxBorder GetBorder(const InternalBuffer* buffer) {
  ImxBorder border;
  // Without a buffer the border stays as the host API's type initializes it. The same goes for
  // padding with the constant 0.
  if (buffer == nullptr) return border;
  if (buffer->padding == InternalBuffer::kRepeatEdge) {
    border.mode = IMX_BORDER_REPEAT_EDGE;
  } else if (buffer->padding_value != 0) {
    border.mode = IMX_BORDER_CONSTANT;
    border.constant = buffer->padding_value;
  }
  return border;
}

// Storage of pixels that are not elements.
bool SetPackedStorage(int32_t packed_type, ImxCreateTransferNodeInfo* info) {
  if (packed_type == 0) return true;
  // Type 3 has an entry in the table of packed types but is refused here, so its images can't be
  // transferred.
  if (!Require(packed_type != 3 && packed_type >= 1 && packed_type <= 5,
               "Images of this packed type can be transferred")) {
    return false;
  }
  info->storage.element_type = packed_type == 2 ? IMX_UINT12 : IMX_UINT10;
  // Replaces the layout that the caller has set, also a tiled one.
  if (packed_type == 4) info->storage.layout = IMX_LAYOUT_PACKED_UINT10;
  info->conversion = IMX_CONVERT_LOWBITS;
  if (packed_type == 5) {
    // Type 5 changes the shape, too: a fourth dimension with an extent of 2. The caller must have
    // filled in the parameter type before, or it would overwrite this.
    ImxShape& shape = info->parameter_type.shape;
    shape.dimensions = 4;
    shape.dimension[3] = {IMX_ACTUAL_SIZE, 2, 0};
  }
  return true;
}

}  // namespace

std::optional<ImxParameterType> GetParameterType(
    const PipelineParameter& parameter) {
  const std::optional<ImxNumericType> type = parameter.GetElementType();
  if (!type.has_value()) return std::nullopt;
  const std::optional<ImxShape> shape = GetShape(parameter);
  if (!shape.has_value()) return std::nullopt;
  return ImxParameterType{*shape, *type};
}

std::optional<ImxCreateTransferNodeInfo> GetTransferNodeInfo(
    const PipelineParameter& parameter, const InternalBuffer* border) {
  ImxCreateTransferNodeInfo info;
  if (!Succeeds(ImxDefaultCreateTransferNodeInfo(&info),
                "ImxDefaultCreateTransferNodeInfo(&tni)")) {
    return std::nullopt;
  }
  const DeviceHandle* const handle = FindDeviceHandle(*parameter.buffer);
  if (!Require(handle != nullptr, "handle != NULL")) return std::nullopt;
  const auto type = GetParameterType(parameter);
  const auto layout = GetLayout(*parameter.buffer);
  if (!type.has_value() || !layout.has_value()) return std::nullopt;
  info.parameter_type = *type;
  info.storage = {type->element_type, *layout};
  if (parameter.is_tiled) {
    // 4 and 5 are the tiled forms of 0 and 1.
    info.storage.layout = static_cast<ImxLayout>(*layout + 4);
  }
  // Comes after the type and the storage are set, because it changes both for packed images.
  if (!SetPackedStorage(handle->packed_type, &info)) return std::nullopt;
  if (parameter.kind == PipelineParameter::kInput) {
    info.type = IMX_DMA_INPUT_NODE;
    info.border = GetBorder(border);
  } else {
    info.type = IMX_DMA_OUTPUT_NODE;
  }
  info.stripe_tag = parameter.stripe_tag;
  return info;
}

ImxCreateInternalNodeInfo GetInternalNodeInfo(const InternalBuffer& buffer) {
  ImxCreateInternalNodeInfo info;
  info.border = GetBorder(&buffer);
  info.shape.dimensions = 2;
  // Both bounds belong to the buffer, hence the 1: from -8 to 647 are 656 pixels. The difference
  // is taken in 64 bits so that distant bounds don't overflow.
  info.shape.dimension[0] = {
      IMX_MAXIMUM_SIZE, int64_t{buffer.right} - buffer.left + 1, buffer.left};
  info.shape.dimension[1] = {
      IMX_MAXIMUM_SIZE, int64_t{buffer.bottom} - buffer.top + 1, buffer.top};
  return info;
}

std::optional<ImxTransferNodeBinding> GetBinding(
    const PipelineParameter& parameter, ImxNode* node) {
  const halide_buffer_t& buffer = *parameter.buffer;
  const DeviceHandle* const handle = FindDeviceHandle(buffer);
  const std::optional<ImxLayout> layout = GetLayout(buffer);
  // A binding needs the device buffer itself, whereas the node above only needs the handle.
  if (!Require(handle != nullptr && handle->buffer != nullptr,
               "cfg.buffer != NULL") ||
      !layout.has_value()) {
    return std::nullopt;
  }
  const bool is_packed = handle->packed_type != 0;
  const bool is_planar = *layout == IMX_LAYOUT_PLANAR;
  ImxTransferNodeBinding binding;
  binding.node = node;
  binding.buffer_config.device_buffer = handle->buffer;
  binding.buffer_config.offset_in_bytes = handle->offset_in_bytes;
  for (size_t i = 0; i < kPlanarOrder.size(); ++i) {
    const int from = is_planar ? kPlanarOrder[i] : kInterleavedOrder[i];
    if (from >= buffer.dimensions) continue;
    // What is 0 follows from the shape.
    const bool follows = is_packed
                             ? i == 0 || i == 3
                             : is_planar && IsDenseDimension(buffer, from);
    if (follows) continue;
    // Strides are counted in elements, the host wants bytes: 704 elements of 16 bits are 1408
    // bytes.
    binding.buffer_config.host_strides_in_bytes[i] =
        int64_t{buffer.dim[from].stride} * ((buffer.type.bits + 7) / 8);
  }
  return binding;
}

std::optional<ImxParameterSetting> GetSetting(
    const PipelineParameter& parameter, const char* symbol_name) {
  const std::optional<ImxParameterType> type = GetParameterType(parameter);
  if (!type.has_value()) return std::nullopt;
  ImxParameterSetting setting;
  setting.name = symbol_name;
  setting.type = *type;
  if (parameter.is_scalar()) {
    // Programs get late values as whole numbers.
    if (!parameter.is_early && type->element_type == IMX_FLOAT32) {
      Report(absl::StrCat("Unsupported parameter type ", ToText(parameter)));
      return std::nullopt;
    }
    // The setting points into the parameter, which therefore has to outlive it and stay in its
    // place.
    setting.value = &parameter.value;
  } else {
    // The host gets an address without strides, so gaps would be read as values.
    if (!Require(IsDense(*parameter.buffer),
                 "is_buffer_tightly_packed(buffer)")) {
      return std::nullopt;
    }
    setting.value = parameter.buffer->host;
  }
  return setting;
}

}  // namespace ipu_runtime
