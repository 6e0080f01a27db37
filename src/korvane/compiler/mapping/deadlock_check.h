#ifndef KORVANE_COMPILER_MAPPING_DEADLOCK_CHECK_H_
#define KORVANE_COMPILER_MAPPING_DEADLOCK_CHECK_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::mapping {

// Whether the transfers of a mapped pipeline could wait for each other all the
// way round the network's ring, each holding the link that the next one needs.
// Only the first image processors have such rings.
bool IsMappingDeadlockPossible(const Pipeline& pipeline,
                               const common::hardware::IpuDescription& ipu);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_DEADLOCK_CHECK_H_
