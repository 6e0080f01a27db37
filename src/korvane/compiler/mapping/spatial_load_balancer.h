#ifndef KORVANE_COMPILER_MAPPING_SPATIAL_LOAD_BALANCER_H_
#define KORVANE_COMPILER_MAPPING_SPATIAL_LOAD_BALANCER_H_

#include <cstdint>

#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/pipeline.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// How often each compute stage of a pipeline can be there, counting itself: as
// long as there are processors and DMA channels, and a stripe of the image for
// everybody. An error if there are too few even for one. Stages need their
// image regions.
util::StatusOr<int64_t> FindMaxCloneFactor(const Pipeline& pipeline,
                                           const IpuTarget& target,
                                           bool clone_dma_inputs);

// Spreads a pipeline over more processors, each of which then works on its own
// columns. As often as possible, or at most `clone_factor` times unless it is
// 0.
util::Status BalanceSpatialLoad(const IpuTarget& target, int32_t clone_factor,
                                bool clone_dma_inputs, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_SPATIAL_LOAD_BALANCER_H_
