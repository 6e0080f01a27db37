/*
 * Turns shapes, types, strides and borders into the descriptions of buffers and images that the
 * compiler and transfers need. Shapes of images and parameters go through DescribeShape, which
 * checks them and makes a dense linear description; its callers then add the type, the layout or
 * the address. For a transfer the order counts: the layout comes first, then the dense strides
 * that follow from it, and then those of the host, which are compared with the dense ones. Bad
 * input comes back as an invalid-argument status, while IsWithinHardwareLimits logs and returns
 * false.
 */
#include "korvane/host_sw/api/image_description.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <vector>

#include "base/log.h"
#include "korvane/base/data_type.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;
using common::software::BufferDescription;
using common::software::BufferNumericType;
using korvane::mapping::DataBlob;
using korvane::mapping::GraphImage;

// Bounds the number of elements in a shape as well as the strides that a host may ask for.
constexpr int32_t kMaxSize = std::numeric_limits<int32_t>::max();

// Programs count to less, and compilers would take forever to get there.
constexpr int64_t kMaxCoordinate = 1 << 20;

// Far more than the memories of all processors hold.
constexpr int64_t kMaxDataBytes = 1 << 26;

int64_t PointerToAddress(const void* pointer) {
  return static_cast<int64_t>(reinterpret_cast<uintptr_t>(pointer));
}

// Of the types in memory that a single component has.
int32_t GetBits(ImxNumericType type) {
  // The packed types need cases of their own, as 10 and 12 bits are no whole number of bytes.
  switch (type) {
    case IMX_UINT10:
      return 10;
    case IMX_UINT12:
      return 12;
    default:
      return 8 * NumericTypeSizeInBytes(type);
  }
}

BufferNumericType ToBufferType(ImxNumericType type) {
  switch (type) {
    case IMX_INT8:
    case IMX_INT16:
    case IMX_INT32:
      return common::software::BUFFER_NUMERIC_TYPE_SINT;
    case IMX_FLOAT16:
    case IMX_FLOAT32:
      return common::software::BUFFER_NUMERIC_TYPE_FLOAT;
    // Besides the unsigned types, this takes whatever has no case above. DescribeTransferImage
    // therefore sorts out the types that have no description before it gets here.
    default:
      return common::software::BUFFER_NUMERIC_TYPE_UINT;
  }
}

// Columns, rows, planes and components.
util::StatusOr<BufferDescription> DescribeShape(const ImxShape& shape,
                                                int32_t bits_per_component) {
  // NumElements comes last, so it only sees shapes that IsValidShape has accepted.
  if (shape.dimensions < 1 || !IsValidShape(shape, IMX_ACTUAL_SIZE) ||
      NumElements(shape) > kMaxSize) {
    return util::MakeInvalidArgumentStatus() << "No image can be " << shape;
  }
  // Dimensions that a shape lacks count as 1, so 640 x 480 becomes 640, 480, 1 and 1.
  int64_t extents[IMX_DIM_MAX] = {1, 1, 1, 1};
  for (int32_t i = 0; i < shape.dimensions; ++i) {
    extents[i] = shape.dimension[i].extent;
  }
  return BufferDescription(common::software::BUFFER_LAYOUT_LINEAR, extents[0],
                           extents[1], extents[2], bits_per_component,
                           extents[3]);
}

// Conversions only happen between a program's type and one in memory, and not
// for wide ones.
bool CanConvert(const ImxNode& node) {
  const ImxNumericType program_type = node.parameter_type.element_type;
  const ImxNumericType memory_type = node.storage.element_type;
  // Without a conversion both types must be equal, and with one the linear and planar layouts want
  // them to differ. A program with 16 bits can thus read bytes if the node asks for a conversion,
  // but a needless conversion is refused as well.
  if (node.conversion == IMX_CONVERT_NONE) return program_type == memory_type;
  if (memory_type == IMX_INT32 || memory_type == IMX_UINT32) return false;
  switch (node.storage.layout) {
    case IMX_LAYOUT_LINEAR:
    case IMX_LAYOUT_PLANAR:
    case IMX_LAYOUT_LINEAR_PLANAR:
      return program_type != memory_type;
    case IMX_LAYOUT_PACKED_UINT10:
      return program_type == IMX_UINT16;
    // Tiled images end up here, so they can be moved as they are but not converted.
    default:
      return false;
  }
}

util::Status MakeBadStrideStatus(int32_t dimension, int64_t stride,
                                 const BufferDescription& image) {
  return util::MakeInvalidArgumentStatus()
         << "Dimension " << dimension << " cannot have a stride of " << stride
         << " bytes in " << image;
}

// Puts the strides of the host in place of the dense ones that ComputeStrides has left in the
// image; 0 keeps the dense one. Rows and planes may have gaps but must not overlap, while pixels
// and components must be dense. The loop has to go upwards: a new stride of rows also changes that
// of planes, which is the least that the next step accepts. For 480 rows, 1300 bytes make it
// 624000, so planes may then be 700000 bytes apart.
util::Status ApplyStrides(const ImxNode& node, const int64_t* strides,
                          BufferDescription* image) {
  const bool is_packed = node.storage.layout == IMX_LAYOUT_PACKED_UINT10;
  for (int32_t i = 0; i < node.parameter_type.shape.dimensions; ++i) {
    const int64_t stride = strides[i];
    if (stride == 0) continue;
    // This has to come before the arithmetic below, since 8 * stride would overflow for a stride
    // near the end of 64 bits.
    if (stride < 0 || stride > kMaxSize) {
      return MakeBadStrideStatus(i, stride, *image);
    }
    bool is_good = true;
    switch (i) {
      // Pixels of 16 bits take exactly 2 bytes, and 4 are refused. A packed value of 10 bits has
      // no stride in whole bytes, so there the host's number changes nothing.
      case 0:
        is_good &= is_packed || 8 * stride == image->pixelgroup_stride_in_bits;
        break;
      case 1: {
        is_good &= stride >= image->row_stride_in_bytes;
        // A row of tiles covers four rows of pixels, so a plane has a quarter as many, rounded up.
        // With 480 rows and a stride of 5120 bytes, it takes 120 * 5120 = 614400 bytes.
        const bool is_tiled =
            image->layout == common::software::BUFFER_LAYOUT_TILED;
        image->row_stride_in_bytes = stride;
        image->plane_stride_in_bytes =
            stride *
            (is_tiled ? base::CeilOfRatio(image->height, 4) : image->height);
        break;
      }
      case 2:
        // A single plane has no next one, so the distance to it does not matter.
        if (image->planes < 2) break;
        is_good &= stride >= image->plane_stride_in_bytes;
        image->plane_stride_in_bytes = stride;
        break;
      default:
        is_good &= is_packed || 8 * stride == image->bits_per_component;
    }
    if (!is_good) return MakeBadStrideStatus(i, stride, *image);
  }
  return util::OkStatus();
}

GraphImage::Kind GetKind(const ImxNode& node) {
  // The direction only counts for transfers. Other nodes are internal whatever is_input says.
  if (!node.IsTransfer()) return GraphImage::Kind::kInternal;
  return node.is_input ? GraphImage::Kind::kInput : GraphImage::Kind::kOutput;
}

// Gives the method and its value or period. The region stays empty, and DescribeGraphImages fills
// it in.
BufferPadding GetPadding(const ImxBorder& border) {
  switch (border.mode) {
    case IMX_BORDER_ZERO:
      return {PaddingMethod::CONSTANT, 0, {}};
    case IMX_BORDER_CONSTANT:
      return {PaddingMethod::CONSTANT, border.constant, {}};
    // Repeating the edge is the same as a period of one pixel.
    case IMX_BORDER_REPEAT_EDGE:
      return {PaddingMethod::PERIODIC, 1, {}};
    case IMX_BORDER_PERIODIC:
      return {PaddingMethod::PERIODIC, border.period, {}};
  }
  return {};
}

}  // namespace

util::StatusOr<BufferDescription> DescribeTransferImage(
    const ImxNode& node, const ImxBufferConfig& binding) {
  const ImxShape& shape = node.parameter_type.shape;
  // The comparison relies on the order of the enumeration. It must come before ToBufferType, which
  // would take unknown types for unsigned integers.
  if (!CanConvert(node) || node.storage.element_type > IMX_UINT12) {
    return util::MakeInvalidArgumentStatus()
           << "Converting IMX_NUMERIC_TYPE to BUFFER_NUMERIC_TYPE not "
              "supported for: "
           << node.storage.element_type << " in memory, which programs know as "
           << node.parameter_type.element_type;
  }
  ASSIGN_OR_RETURN(BufferDescription image,
                   DescribeShape(shape, GetBits(node.storage.element_type)));
  image.numeric_type = ToBufferType(node.storage.element_type);
  if (node.storage.layout == IMX_LAYOUT_PACKED_UINT10) {
    // Four values share five bytes, and a row must end with a whole group. 640 values make 160
    // groups or 800 bytes, but 638 leave two over and are refused.
    if (image.components_per_plane > 4 ||
        image.width * image.components_per_plane % 4 != 0) {
      return util::MakeInvalidArgumentStatus()
             << "Four values of 10 bits need whole groups: " << shape;
    }
    image.is_raw_packing = true;
    image.encoding = common::software::BUFFER_ENCODING_RAW10;
  } else if (node.storage.layout == IMX_LAYOUT_TILED) {
    if (image.components_per_plane != 1) {
      return util::MakeInvalidArgumentStatus()
             << "Tiles hold one component of each pixel, not those of "
             << shape;
    }
    image.layout = common::software::BUFFER_LAYOUT_TILED;
  }
  // The result depends on the layout set above: 640 pixels of 16 bits take 1280 bytes in a row,
  // but 5120 in a row of tiles. ApplyStrides needs these values as its lower bounds.
  image.ComputeStrides();
  RETURN_IF_ERROR(ApplyStrides(node, binding.host_strides_in_bytes, &image));
  return image;
}

util::StatusOr<BufferDescription> DescribeProgramImage(const ImxNode& node) {
  const ImxNumericType type = node.storage.element_type;
  ASSIGN_OR_RETURN(BufferDescription image,
                   DescribeShape(node.parameter_type.shape, GetBits(type)));
  // The layout stays linear here, even where the memory holds tiles.
  image.numeric_type = ToBufferType(type);
  return image;
}

util::StatusOr<base::ImageRegion> GetImageRegion(const ImxShape& shape) {
  base::ImageRegion region = {0, 0, 0, 0};
  // Further dimensions have no bounds in a region. If there are no rows, top and bottom stay 0,
  // which is a single row.
  int64_t* const bounds[][2] = {{&region.left, &region.right},
                                {&region.top, &region.bottom}};
  for (int32_t i = 0; i < std::min(shape.dimensions, 2); ++i) {
    const auto& [kind, extent, min] = shape.dimension[i];
    // Both ends of the region belong to it: 64 columns from -8 on reach to 55. The last comparison
    // subtracts the extent, which is known to be small by then, rather than adding it to a minimum
    // that could overflow.
    if (extent < 1 || extent > kMaxCoordinate || min < -kMaxCoordinate ||
        min > kMaxCoordinate - extent) {
      return util::MakeInvalidArgumentStatus() << "Impossible image: " << shape;
    }
    *bounds[i][0] = min;
    *bounds[i][1] = min + extent - 1;
  }
  return region;
}

util::StatusOr<std::vector<GraphImage>> DescribeGraphImages(
    const NamedNodes& nodes) {
  std::vector<GraphImage> images;
  for (const auto& [name, node] : nodes) {
    GraphImage& image = images.emplace_back();
    image.name = name;
    image.kind = GetKind(*node);
    image.stripe_width = node->stripe_tag;
    image.padding = GetPadding(node->border);
    // Programs count on bytes from an image of bytes.
    if (image.padding.method == PaddingMethod::CONSTANT && node->IsTransfer() &&
        GetBits(node->storage.element_type) == 8) {
      // The constant becomes what a byte can hold: -5 turns into 251, and 300 into 44. A period is
      // no pixel and keeps its value.
      image.padding.value_or_period &= 0xff;
    }
    // If one node has an impossible region, the images described before it are dropped too.
    ASSIGN_OR_RETURN(image.padding.padding_region,
                     GetImageRegion(node->parameter_type.shape));
  }
  return images;
}

util::StatusOr<BufferDescription> DescribeHostParameter(
    const ImxParameterSetting& parameter) {
  const auto& [shape, element_type] = parameter.type;
  // DescribeShape has not checked the shape yet, so the loop must not trust its count of
  // dimensions and stops at the end of the array.
  for (int32_t i = 0; i < std::min(shape.dimensions, IMX_DIM_MAX); ++i) {
    if (shape.dimension[i].min != 0) {
      return util::MakeInvalidArgumentStatus()
             << "Parameters start at 0, not as " << shape;
    }
  }
  if (!IsProcessorType(element_type)) {
    return util::MakeInvalidArgumentStatus()
           << "No program has values of " << element_type;
  }
  ASSIGN_OR_RETURN(BufferDescription values,
                   DescribeShape(shape, GetBits(element_type)));
  values.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  // No values are copied. The description refers to the host's own memory, which must stay in
  // place while it is used.
  values.base_address = PointerToAddress(parameter.value);
  return values;
}

util::StatusOr<BufferDescription> DescribeDataBlob(const DataBlob& blob,
                                                   bool emulate_32bit_io) {
  const std::vector<int32_t>& extents = blob.extents();
  // The code below takes the first location and passes on up to three extents, so neither list may
  // be empty.
  if (!HasSize(blob.data_type()) || blob.ipu_locations().empty() ||
      extents.empty() || extents.size() > 3) {
    return util::MakeInvalidArgumentStatus()
           << "No processor has a place for " << blob;
  }
  // Programs that emulate wide values count their halves.
  const int32_t bytes_per_value =
      emulate_32bit_io ? 1 : GetDataTypeSizeInBytes(blob.data_type());
  // The wider of value and memory word decides, and of several locations the first one. For words
  // of 2 bytes, an 8-bit value takes 2 bytes and a 32-bit one takes 4, or 2 if it is emulated.
  const int32_t bytes_per_entry =
      std::max(bytes_per_value,
               MemoryWordSizeInBytes(
                   blob.ipu_locations().front().memory_identifier.type));
  BufferDescription values(extents[0], extents.size() > 1 ? extents[1] : 1,
                           extents.size() > 2 ? extents[2] : 1,
                           8 * bytes_per_entry);
  values.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  // AllocateDataBlobs calls this before it sets the buffer, and then uses only the size.
  values.base_address = PointerToAddress(blob.host_address());
  return values;
}

util::Status AllocateDataBlobs(
    korvane::mapping::CompiledApplication* application) {
  int64_t total_size = 0;
  for (const auto& blob : application->data_blobs()) {
    ASSIGN_OR_RETURN(const BufferDescription values,
                     DescribeDataBlob(*blob, application->emulate_32bit_io()));
    const int64_t size = values.ComputeSize();
    total_size += size;
    // The sum is checked before the next buffer is made, so the new ones never take more than 64
    // MiB together. After a failure, the blobs before this one keep theirs.
    if (total_size > kMaxDataBytes) {
      return util::MakeInvalidArgumentStatus()
             << "No processors have a place for " << total_size << " bytes";
    }
    blob->SetHostBuffer(std::vector<uint8_t>(static_cast<size_t>(size)));
  }
  return util::OkStatus();
}

bool IsWithinHardwareLimits(const ImxParameterType& type,
                            const common::hardware::DmaConfig& dma) {
  const ImxShape& shape = type.shape;
  // Extents beyond the number of dimensions are left alone, as they are not part of the shape.
  if (shape.dimensions > 2 && shape.dimension[2].extent > dma.max_planes) {
    LOG(ERROR) << "Shape specifies more planes than hardware limit; "
               << shape.dimension[2].extent << " vs " << dma.max_planes;
    return false;
  }
  // Wide ones are moved as two.
  const int32_t max_components = dma.max_components_per_plane /
                                 std::max(1, GetBits(type.element_type) / 16);
  // If the DMA moves four components, a type of 32 bits leaves two of them. For types below 16
  // bits the quotient is 0, which std::max raises to 1 so that nothing is divided by 0.
  if (shape.dimensions > 3 && shape.dimension[3].extent > max_components) {
    LOG(ERROR) << "Shape specifies more components-per-plane than hardware "
                  "limit; "
               << shape.dimension[3].extent << " vs " << max_components;
    return false;
  }
  return true;
}

}  // namespace imx_internal
