#ifndef KORVANE_COMPILER_MAPPING_MANUAL_IMAGE_REGIONS_H_
#define KORVANE_COMPILER_MAPPING_MANUAL_IMAGE_REGIONS_H_

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// Takes the image regions of buffers from the programs, whose author has chosen
// them all, and from the transfers. Compute stages then need none of their own.
// Regions that contradict each other, or are missing, end the process.
void ApplyManualImageRegions(bool emulate_32bit_io, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_MANUAL_IMAGE_REGIONS_H_
