#ifndef KORVANE_COMPILER_MAPPING_GATHER_STAGE_EXTRACTOR_H_
#define KORVANE_COMPILER_MAPPING_GATHER_STAGE_EXTRACTOR_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::mapping {

// For stages that compute where they read next, and may look far away: adds a
// stage that computes the places, and a transfer that takes them out of the
// pipeline. The transfer that brings the image then brings the pixels at these
// places only.
//
// Fails unless such an image comes from a transfer, and for programs that need
// more than one.
util::Status ExtractGatherStages(
    const common::hardware::StencilProcessorDescription& processor,
    Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_GATHER_STAGE_EXTRACTOR_H_
