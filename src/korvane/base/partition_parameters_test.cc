/*
 * Checks that logarithms and numbers agree, and that the constructor refuses either argument if it
 * is not supported.
 */
#include "korvane/base/partition_parameters.h"

#include "gtest/gtest.h"

namespace base {
namespace {

TEST(PartitionParametersTest, KeepsLogarithms) {
  const PartitionParameters layout(8, 2);
  EXPECT_EQ(layout.log2_partitions(), 3);
  EXPECT_EQ(layout.log2_granularity(), 1);
  EXPECT_EQ(layout.partitions(), 8);
  EXPECT_EQ(layout.granularity(), 2);
}

TEST(PartitionParametersDeathTest, RefusesOtherNumbers) {
  for (int32_t number : {-2, 0, 3, 16}) {
    EXPECT_FALSE(PartitionParameters::IsSupported(number));
    // Both arguments are bad here, and the partitions are checked first; the 1 below lets the
    // granularity check be reached.
    EXPECT_DEATH(PartitionParameters(number, number),
                 "number of partitions must be 1, 2, 4, or 8");
    EXPECT_DEATH(PartitionParameters(1, number),
                 "granularity must be 1, 2, 4, or 8");
  }
}

}  // namespace
}  // namespace base
