/*
 * Checks both numbers of a table layout and keeps only their base-2 logarithms, from which the
 * accessors shift the numbers back: 8 is kept as 3, and 1 << 3 is 8.
 */
#include "korvane/base/partition_parameters.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace base {

bool PartitionParameters::IsSupported(int32_t number) {
  return is_power_of_two(number) && number <= 8;
}

PartitionParameters::PartitionParameters(int32_t partitions,
                                         int32_t granularity) {
  CHECK(IsSupported(partitions))
      << "number of partitions must be 1, 2, 4, or 8";
  CHECK(IsSupported(granularity)) << "granularity must be 1, 2, 4, or 8";
  log2_partitions_ = Log2Floor(partitions);
  log2_granularity_ = Log2Floor(granularity);
}

}  // namespace base
