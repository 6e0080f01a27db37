#ifndef KORVANE_BASE_PARTITION_PARAMETERS_H_
#define KORVANE_BASE_PARTITION_PARAMETERS_H_

#include <cstdint>

namespace base {

// How a look-up table is dealt out over memory banks: neighbouring groups of
// `granularity` entries lie in different partitions.
class PartitionParameters {
 public:
  // What the constructor takes for either number.
  static bool IsSupported(int32_t number);

  PartitionParameters() = default;
  // Each must be 1, 2, 4 or 8.
  PartitionParameters(int32_t partitions, int32_t granularity);

  int32_t partitions() const { return 1 << log2_partitions_; }
  int32_t granularity() const { return 1 << log2_granularity_; }
  int32_t log2_partitions() const { return log2_partitions_; }
  int32_t log2_granularity() const { return log2_granularity_; }

 private:
  int32_t log2_partitions_ = 0;
  int32_t log2_granularity_ = 0;
};

inline bool operator==(const PartitionParameters& a,
                       const PartitionParameters& b) {
  return a.log2_partitions() == b.log2_partitions() &&
         a.log2_granularity() == b.log2_granularity();
}
inline bool operator!=(const PartitionParameters& a,
                       const PartitionParameters& b) {
  return !(a == b);
}

}  // namespace base

#endif  // KORVANE_BASE_PARTITION_PARAMETERS_H_
