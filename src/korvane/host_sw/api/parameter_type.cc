/*
 * Checks, converts and prints the types, shapes and storage that callers describe. The checks take
 * whatever values come in and lean on the order of the enums; the same order indexes the two
 * tables, so a change to ImxNumericType has to be matched there. The conversions expect types that
 * have passed the checks, while the stream operators cope with invalid values too.
 */
#include "korvane/host_sw/api/parameter_type.h"

#include <cstring>
#include <limits>

#include "base/check.h"

namespace imx_internal {
namespace {

using common::software::DataType;

// By ImxNumericType.
constexpr const char* kTypeNames[] = {
    "int8",      "uint8",      "int16",      "uint16",        "int32",
    "uint32",    "float16",    "float32",    "uint10",        "uint12",
    "packed656", "packed5551", "packed1555", "packed2101010", "packed1010102"};
// Covers just the types that IsProcessorType() accepts, which ToDataType() checks before it looks
// here.
constexpr DataType kDataTypes[] = {
    common::software::DATA_TYPE_INT8,    common::software::DATA_TYPE_UINT8,
    common::software::DATA_TYPE_INT16,   common::software::DATA_TYPE_UINT16,
    common::software::DATA_TYPE_INT32,   common::software::DATA_TYPE_UINT32,
    common::software::DATA_TYPE_FLOAT16, common::software::DATA_TYPE_FLOAT32};

// How many components a packed type holds, or 0.
int32_t PackedComponents(ImxNumericType type) {
  if (type == IMX_PACKED656) return 3;
  return type > IMX_PACKED656 ? 4 : 0;
}

template <typename T>
int64_t Read(const void* value) {
  // A copy works even where the value is not aligned for T.
  T result;
  std::memcpy(&result, value, sizeof(T));
  return result;
}

}  // namespace

bool IsProcessorType(ImxNumericType type) {
  return type >= IMX_INT8 && type <= IMX_FLOAT32;
}

bool IsStorageType(ImxNumericType type) {
  return type >= IMX_INT8 && type <= IMX_PACKED1010102;
}

bool IsValidShape(const ImxShape& shape, ImxSizeKind last_kind) {
  // No dimensions at all is valid: that is a scalar.
  if (shape.dimensions < 0 || shape.dimensions > IMX_DIM_MAX) return false;
  for (int32_t i = 0; i < shape.dimensions; ++i) {
    const ImxDimension& dimension = shape.dimension[i];
    if (dimension.kind < IMX_ACTUAL_SIZE || dimension.kind > last_kind) {
      return false;
    }
    if (dimension.kind != IMX_UNKNOWN_SIZE && dimension.extent <= 0) {
      return false;
    }
  }
  return true;
}

bool IsValidParameterType(const ImxParameterType& type, ImxSizeKind last_kind) {
  return IsProcessorType(type.element_type) &&
         IsValidShape(type.shape, last_kind);
}

bool IsValidInternalNodeShape(const ImxShape& shape) {
  return shape.dimensions == 2 && IsValidShape(shape, IMX_MAXIMUM_SIZE) &&
         shape.dimension[0].kind == IMX_MAXIMUM_SIZE &&
         shape.dimension[1].kind == IMX_MAXIMUM_SIZE;
}

bool IsValidStorage(const ImxStorage& storage, const ImxShape& shape) {
  if (!IsStorageType(storage.element_type)) return false;
  switch (storage.layout) {
    case IMX_LAYOUT_PACKED_UINT10:
      // This layout is bound to one type, but that type may use the other layouts too.
      return storage.element_type == IMX_UINT10;
    case IMX_LAYOUT_LINEAR:
    case IMX_LAYOUT_PLANAR:
    case IMX_LAYOUT_LINEAR_PLANAR:
    case IMX_LAYOUT_TILED:
      break;
    default:
      return false;
  }
  const int32_t components = PackedComponents(storage.element_type);
  if (components == 0) return true;
  if (shape.dimensions < 1 || shape.dimensions > IMX_DIM_MAX) return false;
  // The components must be the last dimension, in their exact number: IMX_PACKED656 fits a shape
  // of 640 x 480 x 3, but neither 640 x 480 nor 640 x 480 x 4.
  const ImxDimension& last = shape.dimension[shape.dimensions - 1];
  return last.kind == IMX_ACTUAL_SIZE && last.extent == components;
}

int32_t NumericTypeSizeInBytes(ImxNumericType type) {
  return GetDataTypeSizeInBytes(ToDataType(type));
}

int64_t NumElements(const ImxShape& shape) {
  int64_t count = 1;
  for (int32_t i = 0; i < shape.dimensions; ++i) {
    // Nobody has that much memory.
    if (__builtin_mul_overflow(count, shape.dimension[i].extent, &count)) {
      // Stops at the highest value instead of wrapping around: three extents of 4194304 would make
      // 2^66.
      return std::numeric_limits<int64_t>::max();
    }
  }
  return count;
}

DataType ToDataType(ImxNumericType type) {
  // Ends the process for types that only storage may have, such as IMX_UINT10, and so does
  // NumericTypeSizeInBytes() through this call.
  CHECK(IsProcessorType(type)) << type;
  return kDataTypes[type];
}

std::optional<int64_t> ReadScalarAsInt64(ImxNumericType type,
                                         const void* value) {
  switch (type) {
    case IMX_INT8:  // Stored symbols hold such values.
    case IMX_UINT8:
      // The byte 0xFF gives 255 even for IMX_INT8, while 0xFFFF as IMX_INT16 gives -1.
      return Read<uint8_t>(value);
    case IMX_INT16:
      return Read<int16_t>(value);
    case IMX_UINT16:
      return Read<uint16_t>(value);
    case IMX_INT32:
      return Read<int32_t>(value);
    case IMX_UINT32:
    case IMX_FLOAT32:
      // A float is not converted: 1.0 gives its bits 0x3F800000, which is 1065353216.
      return Read<uint32_t>(value);
    default:
      return std::nullopt;
  }
}

}  // namespace imx_internal

std::ostream& operator<<(std::ostream& stream, ImxNumericType type) {
  // Keeps the lookup within the table: a value of 15 is printed as "type 15".
  if (!imx_internal::IsStorageType(type)) {
    return stream << "type " << static_cast<int32_t>(type);
  }
  return stream << imx_internal::kTypeNames[type];
}

std::ostream& operator<<(std::ostream& stream, const ImxShape& shape) {
  stream << "(" << shape.dimensions << ")";
  // The count is printed as it is, but the loop ends with the array, so a shape with too many
  // dimensions can still be logged.
  for (int32_t i = 0; i < shape.dimensions && i < IMX_DIM_MAX; ++i) {
    const ImxDimension& dimension = shape.dimension[i];
    stream << "[" << dimension.min << ":" << dimension.extent << "]";
  }
  return stream;
}

std::ostream& operator<<(std::ostream& stream, const ImxParameterType& type) {
  return stream << type.shape << "," << type.element_type;
}
