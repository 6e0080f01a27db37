/*
 * Compares the printed text of records with one value for all, with rows, and with the optional
 * parts.
 */
#include "korvane/compiler/trace/register_record.h"

#include <sstream>

#include "gtest/gtest.h"

namespace korvane {
namespace {

std::string TextOf(const RegisterRecord& record) {
  std::ostringstream text;
  text << record;
  return text.str();
}

TEST(RegisterRecordTest, SameValuesPrintOnce) {
  // In 10 bits, -683 is 1024 - 683 = 341 = 0x155, so both values print alike.
  RegisterRecord record = {{"1", 4, "t2"}, {}, {}, 10, 2, {0x155, -683}};
  EXPECT_EQ(TextOf(record), "stage:1 pc:4 reg:t2 bits:10 155");
  record = {{"1", 4, "p0"}, {}, 3, 8, 1, {-1}};
  EXPECT_EQ(TextOf(record), "stage:1 pc:4 reg:p0 bits:8 launch:3 ff");
}

TEST(RegisterRecordTest, DifferentValuesPrintAsRows) {
  // Four values at width 2 make two rows, and the unknown one fills four digits.
  const RegisterRecord record = {
      {"1", 4, "t2"},          TraceLocation{"blur", 9, "t7"}, {}, 16, 2,
      {1, 2, 3, kUnknownValue}};
  EXPECT_EQ(TextOf(record),
            "stage:1 pc:4 reg:t2 bits:16 (stage:blur pc:9 reg:t7)\n"
            "0001 0002\n0003 xxxx");
}

}  // namespace
}  // namespace korvane
