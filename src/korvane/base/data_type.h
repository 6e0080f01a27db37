#ifndef KORVANE_BASE_DATA_TYPE_H_
#define KORVANE_BASE_DATA_TYPE_H_

#include <cstdint>
#include <ostream>

namespace common::software {

// The type of the elements in a block of a compiled application's data. Stored
// with the application, so the numbers are fixed.
enum DataType : int32_t {
  DATA_TYPE_UNKNOWN = 0,
  DATA_TYPE_INT8 = 1,
  DATA_TYPE_INT16 = 2,
  DATA_TYPE_INT32 = 3,
  DATA_TYPE_UINT8 = 4,
  DATA_TYPE_UINT16 = 5,
  DATA_TYPE_UINT32 = 6,
  DATA_TYPE_FLOAT16 = 7,
  DATA_TYPE_FLOAT32 = 8,
};

// Whether the type is known, and therefore has a size.
bool HasSize(DataType type);
// The type must have a size.
int32_t GetDataTypeSizeInBytes(DataType type);

// "int8"; "unknown" for what has no size.
std::ostream& operator<<(std::ostream& stream, DataType type);

}  // namespace common::software

#endif  // KORVANE_BASE_DATA_TYPE_H_
