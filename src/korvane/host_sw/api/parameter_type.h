#ifndef KORVANE_HOST_SW_API_PARAMETER_TYPE_H_
#define KORVANE_HOST_SW_API_PARAMETER_TYPE_H_

#include <cstdint>
#include <optional>
#include <ostream>

#include "korvane/base/data_type.h"
#include "korvane/host_sw/api/imx.h"

// What holds for the types, shapes and storage with which callers describe
// images and values.
namespace imx_internal {

// Programs compute with the first eight types; memory may hold all of them.
bool IsProcessorType(ImxNumericType type);
bool IsStorageType(ImxNumericType type);

// Dimensions may only be of the kinds up to the given one, and have an extent
// unless that is unknown.
bool IsValidShape(const ImxShape& shape, ImxSizeKind last_kind);
bool IsValidParameterType(const ImxParameterType& type, ImxSizeKind last_kind);
// Images inside a graph have a width and a height, at most.
bool IsValidInternalNodeShape(const ImxShape& shape);
// Whether an image of that shape can be stored like this.
bool IsValidStorage(const ImxStorage& storage, const ImxShape& shape);

// --- For valid types

int32_t NumericTypeSizeInBytes(ImxNumericType type);
// 1 for a scalar.
int64_t NumElements(const ImxShape& shape);
common::software::DataType ToDataType(ImxNumericType type);
// As programs get it: 8 bits without a sign, a float as its bits. Nothing for
// halves.
std::optional<int64_t> ReadScalarAsInt64(ImxNumericType type,
                                         const void* value);

}  // namespace imx_internal

// "packed656"
std::ostream& operator<<(std::ostream& stream, ImxNumericType type);
// "(2)[0:640][0:480]"
std::ostream& operator<<(std::ostream& stream, const ImxShape& shape);
// "(2)[0:640][0:480],uint8"
std::ostream& operator<<(std::ostream& stream, const ImxParameterType& type);

#endif  // KORVANE_HOST_SW_API_PARAMETER_TYPE_H_
