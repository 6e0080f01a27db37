/*
 * Checks names and sizes for the stored numbers and for those next to them, and that asking for a
 * missing size ends the program.
 */
#include "korvane/base/data_type.h"

#include <sstream>

#include "gtest/gtest.h"

namespace common::software {
namespace {

TEST(DataTypeTest, NamesAndSizesFollowTheStoredNumbers) {
  std::ostringstream text;
  // -1, 0 and 9 have no size and print as "unknown" without a number.
  for (int32_t code = -1; code <= 9; ++code) {
    const auto type = static_cast<DataType>(code);
    text << type;
    if (HasSize(type)) text << ":" << GetDataTypeSizeInBytes(type);
    text << " ";
  }
  EXPECT_EQ(text.str(),
            "unknown unknown int8:1 int16:2 int32:4 uint8:1 uint16:2 uint32:4 "
            "float16:2 float32:4 unknown ");
}

TEST(DataTypeDeathTest, UnknownTypesHaveNoSize) {
  EXPECT_DEATH(GetDataTypeSizeInBytes(DATA_TYPE_UNKNOWN), "Unreachable code 0");
}

}  // namespace
}  // namespace common::software
