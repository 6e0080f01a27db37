/*
 * Looks up names and sizes of element types in one table, with HasSize() guarding the index.
 */
#include "korvane/base/data_type.h"

#include "base/check.h"

namespace common::software {
namespace {

struct TypeProperties {
  const char* name;
  int32_t bytes;
};

// Indexed by the stored number, so the rows must stay in the order of the enum.
constexpr TypeProperties kTypes[] = {
    {"unknown", 0}, {"int8", 1},   {"int16", 2},   {"int32", 4},  {"uint8", 1},
    {"uint16", 2},  {"uint32", 4}, {"float16", 2}, {"float32", 4}};

}  // namespace

bool HasSize(DataType type) {
  return type >= DATA_TYPE_INT8 && type <= DATA_TYPE_FLOAT32;
}

int32_t GetDataTypeSizeInBytes(DataType type) {
  CHECK(HasSize(type)) << "Unreachable code " << static_cast<int32_t>(type);
  return kTypes[type].bytes;
}

std::ostream& operator<<(std::ostream& stream, DataType type) {
  // Numbers outside the table, negative ones included, fall back to row 0.
  return stream << kTypes[HasSize(type) ? type : DATA_TYPE_UNKNOWN].name;
}

}  // namespace common::software
